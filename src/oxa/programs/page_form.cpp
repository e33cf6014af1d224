#include "oxa/programs/page_form.h"

#include <QDir>
#include <QHBoxLayout>

#include "widgets/utilities.h"

namespace oxa {

void show_all(const Widgets &widgets, bool shown) {
    for (QWidget *widget : widgets)
        widget->setVisible(shown);
}

Widgets PageForm::add(const QString &label, const QString &label_name, QWidget *widget, const QString &name) {
    auto *title = new QLabel(label);
    title->setObjectName(label_name);
    title->setBuddy(widget);
    widget->setObjectName(name);
    layout_->addRow(title, widget);
    return {title, widget};
}

Widgets PageForm::add_help(const QString &text, const QString &name) {
    auto *help = new QLabel(text);
    help->setObjectName(name);
    help->setWordWrap(true);
    layout_->addRow("", help);
    return {help};
}

Widgets PageForm::add_line(const QString &name) {
    QWidget *line = make_line();
    line->setObjectName(name);
    layout_->addRow(line);
    return {line};
}

Widgets PageForm::add_check(QWidget *check, const QString &name) {
    check->setObjectName(name);
    layout_->addRow("", check);
    return {check};
}

PageForm::Items PageForm::add_items(const QString &label, QAbstractItemView *view,
                                    const std::pair<QString, QString> &names, const QStringList &new_item,
                                    const QString &help) {
    const auto &[several, one] = names;
    const QString view_name = view->inherits("QTreeView") ? "tree_" : "list_";
    Items items{nullptr, add(label, "label_" + several, view, view_name + several)};
    items.editor = new ItemEditor(view, one, new_item);
    for (QWidget *widget : add_help(help, "label_" + several + "_help"))
        items.widgets.push_back(widget);
    auto *row = new QHBoxLayout;
    for (QPushButton *button : items.editor->buttons()) {
        row->addWidget(button);
        items.widgets.push_back(button);
    }
    layout_->addRow("", row);
    return items;
}

QComboBox *make_path_combo(const QStringList &items) {
    auto *combo = new QComboBox;
    combo->setEditable(true);
    combo->setInsertPolicy(QComboBox::NoInsert);
    combo->addItems(items);
    return combo;
}

void set_current_text(QComboBox *combo, const QString &text) {
    if (text.isEmpty())
        return combo->clearEditText();
    if (combo->findText(text) < 0)
        combo->addItem(text);
    combo->setCurrentIndex(combo->findText(text));
}

bool is_path_inside(const QString &path) {
    const QString clean = QDir::cleanPath(path);
    return !clean.startsWith('/') && clean != ".." && !clean.startsWith("../");
}

} // namespace oxa
