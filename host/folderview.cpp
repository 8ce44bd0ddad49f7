#include "host/folderview.h"

FolderView::FolderView(QWidget *parent) : QWidget(parent) { }
