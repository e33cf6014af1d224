#include "data_logger/windows/logged_devices.h"

#include <set>

#include <QHeaderView>
#include <QLineEdit>
#include <QRegularExpressionValidator>

#include "bindings/uid.h"
#include "data_logger/config.h"
#include "data_logger/event_logger.h"
#include "data_logger/text.h"
#include "data_logger/windows/interval_widget.h"
#include "widgets/controls.h"

using nlohmann::json;

namespace {

enum Column { DEVICE, VALUE };
enum Group { VALUES, OPTIONS }; // the rows below a device

// Widens the first column if the row needs it. The column never shrinks.
void make_room(const QTreeWidgetItem *row) {
    QTreeWidget *tree = row->treeWidget();
    int width = tree->fontMetrics().horizontalAdvance(row->text(DEVICE)) + 2 * tree->fontMetrics().averageCharWidth();
    for (const QTreeWidgetItem *item = row; item; item = item->parent())
        width += tree->indentation();
    tree->setColumnWidth(DEVICE, std::max(width, tree->columnWidth(DEVICE)));
}

QTreeWidgetItem *add_item(QTreeWidgetItem *parent, const std::string &name, QWidget *editor = nullptr) {
    auto *row = new QTreeWidgetItem(parent, {QString::fromStdString(name)});
    make_room(row);
    if (editor) {
        (editor->focusProxy() ? editor->focusProxy() : editor)->setAccessibleName(row->text(DEVICE));
        row->treeWidget()->setItemWidget(row, VALUE, editor);
    }
    return row;
}

// Returns a member of a stored configuration, or preset if it is missing or has the wrong type.
template <class T> T stored(const json &object, const char *key, T preset) {
    const auto member = object.find(key);
    try {
        return member == object.end() ? preset : member->get<T>();
    } catch (const json::exception &) {
        return preset;
    }
}

struct OptionEditor {
    const json &option;

    QWidget *operator()(const ChoiceOption &type) const {
        auto *combo = new QComboBox;
        for (const Choice &choice : type.choices)
            combo->addItem(QString::fromStdString(choice.label), choice.argument);
        combo->setCurrentText(QString::fromStdString(stored(option, "value", type.preset)));
        return combo;
    }
    QWidget *operator()(const IntOption &type) const {
        auto *spin = new QSpinBox;
        spin->setRange(type.minimum, type.maximum);
        spin->setSuffix(QString::fromStdString(type.suffix));
        spin->setValue(stored(option, "value", type.preset));
        return spin;
    }
    QWidget *operator()(const BoolOption &type) const {
        auto *check = new QCheckBox;
        check->setChecked(stored(option, "value", type.preset));
        return check;
    }
};

json option_value(const QWidget *editor) {
    if (const auto *combo = qobject_cast<const QComboBox *>(editor))
        return combo->currentText().toStdString();
    if (const auto *spin = qobject_cast<const QSpinBox *>(editor))
        return spin->value();
    return static_cast<const QCheckBox *>(editor)->isChecked();
}

} // namespace

LoggedDevices::LoggedDevices() {
    setObjectName("tree_devices");
    setHeaderLabels({"Device", "Value"});
    setColumnWidth(DEVICE, 300);
    setSelectionMode(ExtendedSelection);
    setEditTriggers(NoEditTriggers);
}

void LoggedDevices::add_device(const json &entry) {
    const std::string name = entry.at("name"), uid = stored(entry, "uid", std::string());
    const auto &specs = device_specs();
    const auto kind = specs.find(name);
    if (kind == specs.end())
        return;
    for (int i = 0; !uid.empty() && i < topLevelItemCount(); ++i) {
        QTreeWidgetItem *device = topLevelItem(i);
        if (device->text(DEVICE).toStdString() == name && uid_of(device).toStdString() == uid) {
            EventLogger::info(fill_in("Ignoring duplicate device \"{0}\" with UID \"{1}\"", {name, uid}));
            return;
        }
    }

    auto *edit_uid = new QLineEdit(QString::fromStdString(uid));
    edit_uid->setObjectName("edit_uid");
    edit_uid->setPlaceholderText("Enter UID");
    edit_uid->setValidator(new QRegularExpressionValidator(
        QRegularExpression(QString("[%1]{1,6}").arg(QString::fromLatin1(BASE58.data(), int(BASE58.size())))),
        edit_uid));
    auto *device = new QTreeWidgetItem(this, {QString::fromStdString(name)});
    make_room(device);
    setItemWidget(device, VALUE, edit_uid);
    add_values(device, kind->second, entry);
    if (!kind->second.options.empty())
        add_options(device, kind->second, entry);
    device->setExpanded(true);
}

void LoggedDevices::add_values(QTreeWidgetItem *device, const KindSpec &kind, const json &entry) {
    QTreeWidgetItem *values = add_item(device, "Values");
    const json stored_values = stored(entry, "values", json::object());
    for (const ValueSpec &spec : kind.values) {
        const json value = stored(stored_values, spec.name.c_str(), json::object());
        QTreeWidgetItem *row = add_item(values, spec.name, new IntervalWidget(stored(value, "interval", 0.0)));
        const json flags = stored(value, "subvalues", json::object());
        for (const Subvalue &subvalue : spec.subvalues) {
            auto *check = new QCheckBox;
            check->setChecked(stored(flags, subvalue.name.c_str(), true));
            add_item(row, subvalue.name, check);
        }
    }
    values->setExpanded(true);
}

void LoggedDevices::add_options(QTreeWidgetItem *device, const KindSpec &kind, const json &entry) {
    QTreeWidgetItem *options = add_item(device, "Options");
    const json stored_options = stored(entry, "options", json::object());
    for (const OptionSpec &spec : kind.options) {
        const json option = stored(stored_options, spec.name.c_str(), json::object());
        add_item(options, spec.name, std::visit(OptionEditor{option}, spec.type));
    }
}

void LoggedDevices::remove_selected_devices() {
    std::set<QTreeWidgetItem *> devices;
    for (QTreeWidgetItem *item : selectedItems()) {
        while (item->parent())
            item = item->parent();
        devices.insert(item);
    }
    for (QTreeWidgetItem *device : devices)
        delete device;
}

QString LoggedDevices::uid_of(QTreeWidgetItem *device) const {
    return static_cast<QLineEdit *>(itemWidget(device, VALUE))->text();
}

json LoggedDevices::devices() const {
    json devices = json::array();
    for (int i = 0; i < topLevelItemCount(); ++i)
        devices.push_back(device_entry(topLevelItem(i)));
    return devices;
}

json LoggedDevices::device_entry(QTreeWidgetItem *device) const {
    const auto name = [](const QTreeWidgetItem *row) { return row->text(DEVICE).toStdString(); };
    json entry = {{"host", "default"}, {"name", name(device)}, {"uid", uid_of(device).toStdString()}};

    const QTreeWidgetItem *values = device->child(VALUES);
    for (int i = 0; i < values->childCount(); ++i) {
        QTreeWidgetItem *row = values->child(i);
        json &value = entry["values"][name(row)];
        value["interval"] = static_cast<IntervalWidget *>(itemWidget(row, VALUE))->interval();
        for (int j = 0; j < row->childCount(); ++j)
            value["subvalues"][name(row->child(j))] =
                static_cast<QCheckBox *>(itemWidget(row->child(j), VALUE))->isChecked();
    }
    if (const QTreeWidgetItem *options = device->child(OPTIONS)) {
        for (int i = 0; i < options->childCount(); ++i)
            entry["options"][name(options->child(i))]["value"] = option_value(itemWidget(options->child(i), VALUE));
    }
    return entry;
}
