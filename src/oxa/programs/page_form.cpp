#include "oxa/programs/page_form.h"

#include <QDir>
#include <QGridLayout>
#include <QHBoxLayout>

#include "widgets/utilities.h"

namespace oxa {

void show_all(const Widgets &widgets, bool shown) {
    for (QWidget *widget : widgets)
        widget->setVisible(shown);
}

QWidget *side_by_side(const Widgets &widgets) {
    auto *row = new QWidget;
    auto *layout = new QHBoxLayout(row);
    layout->setContentsMargins(0, 0, 0, 0);
    for (QWidget *widget : widgets)
        layout->addWidget(widget);
    return row;
}

PageForm::PageForm(QWidget *page) : layout_(new QGridLayout(page)) {
    layout_->setColumnStretch(1, 1);
}

Widgets PageForm::add(const QString &label, const QString &label_name, QWidget *widget, const QString &name) {
    auto *title = new QLabel(label);
    title->setObjectName(label_name);
    title->setBuddy(widget);
    widget->setObjectName(name);
    const int row = layout_->rowCount();
    layout_->addWidget(widget, row, 1);
    if (!widget->inherits("QAbstractScrollArea")) {
        layout_->addWidget(title, row, 0);
        return {title, widget};
    }
    layout_->addWidget(title, row, 0, Qt::AlignTop);
    QSizePolicy policy = widget->sizePolicy();
    policy.setVerticalStretch(100); // takes precedence over a spacer
    widget->setSizePolicy(policy);
    return {title, widget};
}

Widgets PageForm::add_help(const QString &text, const QString &name) {
    auto *help = new QLabel(text);
    help->setWordWrap(true);
    return add_field(help, name);
}

Widgets PageForm::add_line(const QString &name) {
    QWidget *line = make_line();
    line->setObjectName(name);
    layout_->addWidget(line, layout_->rowCount(), 0, 1, 2);
    return {line};
}

Widgets PageForm::add_field(QWidget *widget, const QString &name) {
    widget->setObjectName(name);
    layout_->addWidget(widget, layout_->rowCount(), 1);
    return {widget};
}

void PageForm::add_spacer() {
    add_help("", "label_spacer");
    layout_->setRowStretch(layout_->rowCount() - 1, 1);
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
    const auto &buttons = items.editor->buttons();
    QWidget *row = side_by_side({buttons.begin(), buttons.end()});
    add_field(row, "");
    items.widgets.push_back(row);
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
