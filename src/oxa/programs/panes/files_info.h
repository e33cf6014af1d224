#pragma once

#include <QCheckBox>
#include <QDialog>

#include "oxa/programs/panes/listing_info.h"

namespace oxa {

// The files in the program's folder "bin".
class ProgramInfoFiles final : public ProgramInfoListing {
    Q_OBJECT

public:
    ProgramInfoFiles(const BoardContext &board, const QString &root_directory);

    // Sorted paths, relative to the folder.
    QStringList available_files() const;
    QStringList available_directories() const;

signals:
    void upload_wanted();

private:
    int build_tree(const nlohmann::json &listing, QStandardItem *root) override;
    QString path_of(const QStandardItem *item) const override;
    void open(QStandardItem *file) override { ask_name(file); }

    static QString kind_of(const QStandardItem *item); // "file" or "directory"
    QStringList available(Type type) const;
    void ask_name(QStandardItem *item);
    void rename(QStandardItem *item, const QString &name);
    void ask_permissions(QStandardItem *item);
    void change_permissions(QStandardItem *item, int permissions);

    const QIcon file_icon_, directory_icon_;
};

class ProgramInfoFilesPermissions final : public QDialog {
    Q_OBJECT

public:
    ProgramInfoFilesPermissions(QWidget *parent, const QString &title, int permissions);

    int permissions() const; // e.g. 0644

private:
    std::vector<std::pair<int, QCheckBox *>> checks_; // with their permission bits
};

} // namespace oxa
