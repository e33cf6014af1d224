#pragma once

#include <QAbstractItemView>
#include <QPushButton>

class QLabel;

// Makes a list or table of texts editable, with buttons to add, remove, edit and reorder its rows.
class ItemEditor final : public QObject {
    Q_OBJECT

public:
    // view is a QListWidget or a QTreeWidget. item names the buttons: "option" gives button_add_option and so on.
    // new_item has the texts of a new row by column, with %1 for its number. If it is empty, the caller handles "Add".
    ItemEditor(QAbstractItemView *view, const QString &item, const QStringList &new_item);

    const std::vector<QPushButton *> &buttons() const { return buttons_; } // Add, Remove, Edit, Up, Down
    void set_visible(bool visible);                                        // the view and the buttons

    QStringList texts() const; // of the first column
    std::vector<QStringList> rows() const;
    void set_rows(const std::vector<QStringList> &rows);
    void set_texts(const QStringList &texts);
    void append(const QStringList &row);
    void reset(); // to the initial rows of the view

signals:
    void changed();

protected:
    bool eventFilter(QObject *view, QEvent *event) override;

private:
    void add_new();
    void remove_selected();
    void edit_selected();
    void move_selected(int step);
    int selected_row() const; // -1 for none
    void update_buttons();

    QAbstractItemView *const view_;
    const QStringList new_item_;
    std::vector<QPushButton *> buttons_;
    std::vector<QStringList> initial_;
    int next_number_ = 1;
    std::pair<int, int> last_edited_{-1, -1}; // row and column
};
