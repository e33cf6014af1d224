#pragma once

#include <QAbstractItemView>
#include <QPushButton>

class QLabel;

// A list of texts, or a table of them, that the user adds to, changes and puts in order with five buttons.
class ItemEditor final : public QObject {
    Q_OBJECT

public:
    // view: a QListWidget or a QTreeWidget. new_item: the texts of what "Add" appends, by column, with %1 for its
    // number; nothing if its user does that. item names the buttons: "option" gives button_add_option and so on.
    ItemEditor(QAbstractItemView *view, const QString &item, const QStringList &new_item);

    const std::vector<QPushButton *> &buttons() const { return buttons_; } // Add, Remove, Edit, Up, Down
    void set_visible(bool visible);                                        // the view and the buttons

    QStringList texts() const; // of the first column
    std::vector<QStringList> rows() const;
    void set_rows(const std::vector<QStringList> &rows);
    void set_texts(const QStringList &texts);
    void append(const QStringList &row);
    void reset(); // to what the view held at first

signals:
    void changed();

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
