// The folders Outbox and Trash: what lies in them, and taking it out again.
#pragma once

#include "platform/service/host.h"

#include <QWidget>

class FolderView : public QWidget, public FolderManager
{
public:
    explicit FolderView(QWidget *parent = nullptr);
    void refresh() override { }
    void open(const QString &) { }
    void run(Command) { }
};
