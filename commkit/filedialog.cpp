/*
 * Runs Qt's own file dialog with icons and type names that come from a file's name instead of its
 * content. The three functions at the end set up a dialog for their mode and leave the shared
 * settings, the run and the result to ask(). For a new file, a subclass completes the name before
 * Qt checks whether it exists.
 */
#include "commkit/filedialog.h"
#include "commkit/readingtime.h"

#include <QFileDialog>
#include <QFileIconProvider>
#include <QLineEdit>
#include <QListView>
#include <QMessageBox>
#include <QTimer>

namespace {

class NamesOnly : public QFileIconProvider
{
public:
    using QFileIconProvider::icon;
    // isDir() needs only what the file system says about the entry; the file itself stays closed.
    QIcon icon(const QFileInfo &info) const override { return icon(info.isDir() ? Folder : File); }
    QString type(const QFileInfo &info) const override { return info.isDir() ? QString() : info.suffix().toUpper(); }
};

// Qt leaves a name alone that has another ending.
class NewFileDialog : public QFileDialog
{
public:
    using QFileDialog::QFileDialog;
    void accept() override
    {
        auto *name = findChild<QLineEdit *>("fileNameEdit");
        if (name->text().contains('/')) // a path that was typed counts, whatever the list has selected meanwhile
            findChild<QListView *>("listView")->clearSelection();
        // With the suffix "xml", "list.txt" becomes "list.txt.xml". A folder keeps its name, so
        // that accepting it can still open it.
        const QString ending = '.' + defaultSuffix(), file = selectedFiles().value(0);
        if (!file.endsWith(ending, Qt::CaseInsensitive) && !QFileInfo(file).isDir())
            name->setText(file + ending);
        // accept() doesn't return while its question is open, so this is set up before: the timer
        // fires in the question's own event loop and finds the box there, if there is one.
        QTimer::singleShot(0, this, [this] {
            if (auto *question = findChild<QMessageBox *>())
                new ReadingTime(question);
        });
        QFileDialog::accept(); // asks before it replaces a file
    }
};

QString ask(QFileDialog &dialog, const QString &folder, const QString &filter)
{
    // A dialog keeps a mere pointer to the provider, which therefore has to outlive it.
    static NamesOnly icons;
    // The icon provider, and the child widgets that NewFileDialog looks up by name, belong to Qt's
    // dialog; a native one has neither.
    dialog.setOption(QFileDialog::DontUseNativeDialog);
    dialog.setIconProvider(&icons);
    dialog.setDirectory(folder.isEmpty() ? QDir::homePath() : folder);
    dialog.setNameFilter(filter);
    return dialog.exec() == QDialog::Accepted ? dialog.selectedFiles().value(0) : QString();
}

}

QString askForFile(QWidget *parent, const QString &title, const QString &folder, const QString &filter)
{
    QFileDialog dialog(parent, title);
    dialog.setFileMode(QFileDialog::ExistingFile);
    return ask(dialog, folder, filter);
}

QString askForNewFile(QWidget *parent, const QString &title, const QString &folder, const QString &name, const QString &filter)
{
    NewFileDialog dialog(parent, title);
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    // What stands between the first "*." and the next ")": "Manifest files (*.xml)" gives "xml".
    dialog.setDefaultSuffix(filter.section("*.", 1).section(')', 0, 0));
    dialog.selectFile(name);
    return ask(dialog, folder, filter);
}

QString askForFolder(QWidget *parent, const QString &title, const QString &folder)
{
    QFileDialog dialog(parent, title);
    dialog.setFileMode(QFileDialog::Directory);
    dialog.setOption(QFileDialog::ShowDirsOnly);
    return ask(dialog, folder, {});
}
