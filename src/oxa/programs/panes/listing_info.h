#pragma once

#include <QLabel>
#include <QPushButton>
#include <QStandardItemModel>
#include <QTreeView>

#include "oxa/oxa_tab.h"
#include "oxa/programs/transfer.h"

class QHBoxLayout;

namespace oxa {

// Shows files of a program on the board as a tree, with buttons for the selected ones. Derived classes build the tree
// and add the buttons.
class ProgramInfoListing : public QWidget {
    Q_OBJECT

public:
    void refresh();
    bool is_refreshing() const { return refreshing_; }
    void set_blocked(bool blocked); // disables the buttons and the opening of files

signals:
    void refreshing_changed();
    void download_wanted(const QString &directory, const std::vector<Download> &files);

protected:
    struct Kind {
        QString name, folder;  // e.g. "Files" and "/bin/", relative to the program's folder
        const char *script;    // lists the files
        QStringList columns;   // the second one shows sizes
        int name_width;        // of the first column
        Qt::SortOrder order;   // of the first column
        QString all_kinds;     // "files and directories"
        bool shows_deletion;   // in a dialog with a Cancel button
        QString open_row = {}; // expanded after each refresh
    };
    ProgramInfoListing(const BoardContext &board, const QString &root_directory, const Kind &kind);

    enum Needs { NOTHING, SELECTION, ONE_ROW, ONE_FILE }; // what must be selected
    void add_button(const QString &text, const QString &name, Needs needs, std::function<void()> on_click);
    void download();
    void delete_selected();

    // Items of the first column. A GROUP doesn't exist on the board; it only groups files in the tree.
    enum Type { FILE, DIRECTORY, GROUP };
    static QStandardItem *make_item(const QString &name, Type type);
    static Type type_of(const QStandardItem *item);
    // Items of the other columns, which are sorted by number.
    static QStandardItem *make_number_item(const QString &text, qint64 number);
    static QStandardItem *make_size_item(qint64 bytes);

    void rename_item(QStandardItem *item, const QString &name);
    std::vector<QStandardItem *> selected_rows() const;

    // Returns how many files and directories the board has omitted, because their names aren't UTF-8.
    virtual int build_tree(const nlohmann::json &listing, QStandardItem *root) = 0;
    virtual QString path_of(const QStandardItem *item) const = 0; // relative to the folder
    virtual void open(QStandardItem *file) = 0;                   // after a double click, or the enter key

    const BoardContext &board_;
    const QString folder_; // on the board; ends with "/"
    QStandardItemModel model_;

private:
    void show_listing(const nlohmann::json &listing);
    void refreshed(const QString &error);
    void update_buttons();
    std::vector<QStandardItem *> topmost_selected_rows() const; // without those below another selected row
    QStringList paths_below(const QStandardItem *item) const;   // of all files
    void delete_files(const QStringList &files, const QStringList &directories);

    const Kind kind_;
    QTreeView *const tree_;
    QLabel *const left_out_, *const error_;
    QHBoxLayout *const buttons_row_;
    std::vector<std::pair<QPushButton *, Needs>> buttons_;
    QString last_directory_;
    bool refreshing_ = false, refresh_again_ = false, blocked_ = false;
};

} // namespace oxa
