#pragma once

#include <QComboBox>
#include <QLabel>

#include "widgets/item_editor.h"

class QGridLayout;

namespace oxa {

using Widgets = std::vector<QWidget *>;

void show_all(const Widgets &widgets, bool shown);
QWidget *side_by_side(const Widgets &widgets);

// Adds rows to a wizard page or a pane. Names are the object names of the widgets.
class PageForm final {
public:
    explicit PageForm(QWidget *page);

    // Each function returns the widgets that it has added, so that they can be shown and hidden together.
    Widgets add(const QString &label, const QString &label_name, QWidget *widget, const QString &name);
    Widgets add_help(const QString &text, const QString &name);
    Widgets add_line(const QString &name);
    Widgets add_field(QWidget *widget, const QString &name); // without a label, e.g. a check box
    void add_spacer();                                       // last row, which fills the space while no list is shown
    struct Items {
        ItemEditor *editor;
        Widgets widgets;
    };
    // Adds an editable list or table. The names "options" and "option" lead to list_options and button_add_option.
    Items add_items(const QString &label, QAbstractItemView *view, const std::pair<QString, QString> &names,
                    const QStringList &new_item, const QString &help);

private:
    QGridLayout *const layout_;
};

// Makes an editable combo box for a file or folder of the program.
QComboBox *make_path_combo(const QStringList &items = {});
void set_current_text(QComboBox *combo, const QString &text); // adds a missing item

// Returns whether path is relative to the program's folder "bin" and doesn't leave it.
bool is_path_inside(const QString &path);

} // namespace oxa
