#include "commkit/filedialog.h"

#include <QFileDialog>
#include <QFileIconProvider>

namespace {

class NamesOnly : public QFileIconProvider
{
public:
    using QFileIconProvider::icon;
    QIcon icon(const QFileInfo &info) const override { return icon(info.isDir() ? Folder : File); }
    QString type(const QFileInfo &info) const override { return info.isDir() ? QString() : info.suffix().toUpper(); }
};

QString ask(QFileDialog &dialog, const QString &filter)
{
    static NamesOnly icons;
    dialog.setOption(QFileDialog::DontUseNativeDialog);
    dialog.setIconProvider(&icons);
    dialog.setNameFilter(filter);
    return dialog.exec() == QDialog::Accepted ? dialog.selectedFiles().value(0) : QString();
}

}

QString askForFile(QWidget *parent, const QString &title, const QString &folder, const QString &filter)
{
    QFileDialog dialog(parent, title);
    dialog.setDirectory(folder);
    dialog.setFileMode(QFileDialog::ExistingFile);
    return ask(dialog, filter);
}

QString askForNewFile(QWidget *parent, const QString &title, const QString &path, const QString &filter)
{
    QFileDialog dialog(parent, title);
    dialog.setAcceptMode(QFileDialog::AcceptSave); // asks before it lets a file be replaced
    dialog.setDirectory(QFileInfo(path).path());
    dialog.selectFile(QFileInfo(path).fileName());
    return ask(dialog, filter);
}
