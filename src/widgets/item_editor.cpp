#include "widgets/item_editor.h"

#include <QKeyEvent>
#include <QListWidget>
#include <QTreeWidget>

ItemEditor::ItemEditor(QAbstractItemView *view, const QString &item, const QStringList &new_item)
    : QObject(view), view_(view), new_item_(new_item), initial_(rows()) {
    const auto add_button = [&](const QString &text, auto clicked) {
        auto *button = new QPushButton(text);
        button->setObjectName("button_" + text.toLower() + '_' + item);
        connect(button, &QPushButton::clicked, this, clicked);
        connect(button, &QPushButton::clicked, view, [this, view, button] {
            if (button->isEnabled())
                return;
            view->setFocus(); // otherwise "Finish" may have got it, and the next key press
            view->installEventFilter(this);
        });
        buttons_.push_back(button);
    };
    add_button("Add", [this] {
        if (!new_item_.isEmpty())
            add_new();
    });
    add_button("Remove", &ItemEditor::remove_selected);
    add_button("Edit", &ItemEditor::edit_selected);
    add_button("Up", [this] { move_selected(-1); });
    add_button("Down", [this] { move_selected(1); });

    connect(view->selectionModel(), &QItemSelectionModel::selectionChanged, this, &ItemEditor::update_buttons);
    for (const auto signal : {&QAbstractItemModel::rowsInserted, &QAbstractItemModel::rowsRemoved})
        connect(view->model(), signal, this, [this] {
            update_buttons();
            emit changed();
        });
    connect(view->model(), &QAbstractItemModel::dataChanged, this, &ItemEditor::changed);
    set_rows(initial_);
}

// Ignores the next Return after a click has disabled its button: from the view, it would press "Finish".
bool ItemEditor::eventFilter(QObject *view, QEvent *event) {
    const auto *key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event) : nullptr;
    if (event->type() == QEvent::FocusOut || (key && !key->isAutoRepeat()))
        view->removeEventFilter(this);
    return key && (key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter);
}

void ItemEditor::set_visible(bool visible) {
    view_->setVisible(visible);
    for (QPushButton *button : buttons_)
        button->setVisible(visible);
}

std::vector<QStringList> ItemEditor::rows() const {
    const QAbstractItemModel *model = view_->model();
    std::vector<QStringList> rows;
    for (int row = 0; row < model->rowCount(); ++row) {
        QStringList texts;
        for (int column = 0; column < model->columnCount(); ++column)
            texts += model->index(row, column).data().toString();
        rows.push_back(texts);
    }
    return rows;
}

QStringList ItemEditor::texts() const {
    QStringList texts;
    for (const QStringList &row : rows())
        texts += row.first();
    return texts;
}

void ItemEditor::set_rows(const std::vector<QStringList> &rows) {
    view_->model()->removeRows(0, view_->model()->rowCount());
    next_number_ = 1;
    last_edited_ = {-1, -1};
    for (const QStringList &row : rows)
        append(row);
    update_buttons();
}

void ItemEditor::set_texts(const QStringList &texts) {
    set_rows(std::vector<QStringList>(texts.size()));
    for (int i = 0; i < texts.size(); ++i)
        view_->model()->setData(view_->model()->index(i, 0), texts[i]);
}

void ItemEditor::append(const QStringList &row) {
    if (auto *list = qobject_cast<QListWidget *>(view_)) {
        auto *item = new QListWidgetItem(row.value(0));
        item->setFlags(item->flags() | Qt::ItemIsEditable);
        list->addItem(item);
    } else if (auto *tree = qobject_cast<QTreeWidget *>(view_)) {
        auto *item = new QTreeWidgetItem(row);
        item->setFlags(item->flags() | Qt::ItemIsEditable);
        tree->addTopLevelItem(item);
    }
}

void ItemEditor::reset() {
    set_rows(initial_);
}

void ItemEditor::add_new() {
    QStringList row;
    for (const QString &text : new_item_)
        row += text.arg(next_number_);
    ++next_number_;
    append(row);
    const QModelIndex index = view_->model()->index(view_->model()->rowCount() - 1, 0);
    view_->setCurrentIndex(index);
    view_->setFocus();
    view_->scrollToBottom();
    last_edited_ = {index.row(), 0};
    view_->edit(index);
}

// Collects the rows first, since the view may select another one as soon as one is removed.
void ItemEditor::remove_selected() {
    std::vector<QPersistentModelIndex> selected;
    for (const QModelIndex &index : view_->selectionModel()->selectedRows())
        selected.emplace_back(index);
    for (const QPersistentModelIndex &index : selected)
        view_->model()->removeRow(index.row());
}

// Edits the first column, or the next one if the same row was edited last.
void ItemEditor::edit_selected() {
    const int row = selected_row();
    if (row < 0)
        return;
    const int column = last_edited_.first == row ? (last_edited_.second + 1) % view_->model()->columnCount() : 0;
    last_edited_ = {row, column};
    view_->setCurrentIndex(view_->model()->index(row, column));
    view_->edit(view_->currentIndex());
}

void ItemEditor::move_selected(int step) {
    std::vector<QStringList> rows = this->rows();
    const int from = selected_row(), to = from + step;
    if (from < 0 || to < 0 || to >= int(rows.size()))
        return;
    for (int column = 0; column < rows[from].size(); ++column) {
        view_->model()->setData(view_->model()->index(from, column), rows[to][column]);
        view_->model()->setData(view_->model()->index(to, column), rows[from][column]);
    }
    view_->setCurrentIndex(view_->model()->index(to, 0));
}

int ItemEditor::selected_row() const {
    const QModelIndexList selected = view_->selectionModel()->selectedIndexes();
    return selected.isEmpty() ? -1 : selected.first().row();
}

void ItemEditor::update_buttons() {
    const int row = selected_row(), count = view_->model()->rowCount();
    buttons_[1]->setEnabled(row >= 0);
    buttons_[2]->setEnabled(row >= 0);
    buttons_[3]->setEnabled(row > 0);
    buttons_[4]->setEnabled(row >= 0 && row < count - 1);
}
