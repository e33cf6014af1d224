#pragma once

#include <QComboBox>
#include <QLabel>

#include "widgets/item_editor.h"

class QGridLayout;

namespace oxa {

using Widgets = std::vector<QWidget *>;

void show_all(const Widgets &widgets, bool shown);
QWidget *side_by_side(const Widgets &widgets);

// The rows of a wizard page, or of a pane. Every widget has the name that the user's texts suggest or that is given.
class PageForm final {
public:
    explicit PageForm(QWidget *page);

    // Each returns what belongs together, to be shown and hidden.
    Widgets add(const QString &label, const QString &label_name, QWidget *widget, const QString &name);
    Widgets add_help(const QString &text, const QString &name);
    Widgets add_line(const QString &name);
    Widgets add_field(QWidget *widget, const QString &name); // without a label, such as a check box
    void add_spacer();                                       // the last row, where none is a list
    // The view with its label, help and buttons. names: "options" and "option" give list_options and button_add_option.
    struct Items {
        ItemEditor *editor;
        Widgets widgets;
    };
    Items add_items(const QString &label, QAbstractItemView *view, const std::pair<QString, QString> &names,
                    const QStringList &new_item, const QString &help);

private:
    QGridLayout *const layout_;
};

// For files and folders of the program: the user chooses one or types it.
QComboBox *make_path_combo(const QStringList &items = {});
void set_current_text(QComboBox *combo, const QString &text); // adds an item for it if there is none

// Relative to the program's folder "bin", which it doesn't leave.
bool is_path_inside(const QString &path);

} // namespace oxa
