#include <QElapsedTimer>
#include <QHeaderView>
#include <QTreeWidget>

#include "bindings/quorblet_one_wire.h"
#include "core/numbers.h"
#include "plugin_system/parts/control_rows.h"
#include "widgets/spin_boxes.h"
#include "widgets/utilities.h"

namespace one_wire {

constexpr uint64_t ALL_DEVICES = 0;

static QString hex(uint64_t number) {
    return QString::number(number, 16).toUpper();
}

// Returns the identifier without its family code and CRC.
static QString get_id(uint64_t identifier) {
    return hex(identifier >> 8 & 0xffff'ffff'ffff);
}

static SpinBoxHex *make_byte() {
    auto *spin = new SpinBoxHex;
    spin->setRange(0, 0xff);
    return spin;
}

// Runs single operations on the bus and logs their results.
class OneWire final : public DeviceTab<QuorbletOneWire> {
public:
    OneWire(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info) : DeviceTab(ipcon, std::move(info)) {
        log_->setHeaderLabels({"Time", "Command", "Value", "Status"});
        log_->setRootIsDecorated(false);
        log_->header()->setStretchLastSection(false);
        log_->header()->setSectionResizeMode(VALUE, QHeaderView::Stretch);
        log_->setColumnWidth(COMMAND, 150);
        set_identifiers({});

        auto *rows = new QVBoxLayout(this);
        rows->addWidget(log_, 1);
        rows->addWidget(make_line());
        rows->addLayout(make_bus_buttons());
        rows->addLayout(make_write_form());
        since_creation_.start();
    }

private:
    enum LogColumn { TIME, COMMAND, VALUE, STATUS };

    QLayout *make_bus_buttons() {
        auto *row = new QHBoxLayout;
        row->addWidget(button("Reset Bus", [this] {
            queue([device = device] { return device.reset_bus(); },
                  [this](int status) { add_to_log("Reset Bus", "-", status); });
        }));
        row->addWidget(button("Search Bus", [this] {
            queue([device = device] { return device.search_bus(); },
                  [this](const auto &found) { show_found(found.identifier, found.status); });
        }));
        row->addWidget(button("Read Byte", [this] {
            queue([device = device] { return device.read(); },
                  [this](const auto &answer) { add_to_log("Read Byte", hex(answer.data), answer.status); });
        }));
        return row;
    }

    QLayout *make_write_form() {
        SpinBoxHex *byte = make_byte(), *command = make_byte();
        QPushButton *write_byte = button("Write", [this, byte] {
            const int data = byte->value();
            queue([device = device, data] { return device.write(data); },
                  [this, data](int status) { add_to_log("Write Byte", hex(uint64_t(data)), status); });
        });
        QPushButton *write_command = button("Write", [this, command] {
            const uint64_t target = identifiers_.at(size_t(targets_->currentIndex()));
            const int data = command->value();
            queue([=, device = device] { return device.write_command(target, data); },
                  [=, this](int status) {
                      add_to_log("Write Byte", hex(uint64_t(data)) + " to ID " + get_id(target), status);
                  });
        });
        write_byte->setObjectName("button_write_byte");
        write_byte->setAccessibleName("Write Byte");
        write_command->setObjectName("button_write_comand");
        write_command->setAccessibleName("Write Command");
        command->setObjectName("spin_comand");
        command->setAccessibleName("Command");

        auto *form = new QFormLayout;
        form->setFieldGrowthPolicy(QFormLayout::AllNonFixedFieldsGrow);
        add_write_row(form, "Write Byte:", {byte, write_byte});
        add_write_row(form, "Write Comand:", {targets_, command, write_command});
        return form;
    }

    static void add_write_row(QFormLayout *form, const QString &text, const QList<QWidget *> &controls) {
        auto *label = new QLabel(text);
        label->setBuddy(named(controls.front(), text));
        auto *row = new QHBoxLayout;
        for (QWidget *control : controls)
            row->addWidget(control, control == controls.front() ? 1 : 0);
        form->addRow(label, row);
    }

    void show_found(const std::vector<uint64_t> &found, int status) {
        if (found.empty())
            return add_to_log("Search Bus", "-", status);
        for (size_t i = 0; i < found.size(); ++i)
            add_to_log(
                found.size() == 1 ? "Search Bus" : QString("Search Bus (%1)").arg(i),
                QString("Family: %1, ID: %2, CRC: %3").arg(hex(found[i] & 0xff), get_id(found[i]), hex(found[i] >> 56)),
                status);
        set_identifiers(found);
    }

    void set_identifiers(const std::vector<uint64_t> &found) {
        identifiers_ = {ALL_DEVICES};
        identifiers_.insert(identifiers_.end(), found.begin(), found.end());
        targets_->clear();
        targets_->addItem("Skip ID");
        for (const uint64_t identifier : found)
            targets_->addItem("Match ID " + get_id(identifier));
    }

    void add_to_log(const QString &command, const QString &value, int status) {
        static const QStringList STATUS_TEXTS = {"OK", "Busy", "No Presence", "Timeout", "Error"};
        const double seconds = double(round_half_even(double(since_creation_.elapsed()) / 10)) / 100;
        log_->insertTopLevelItem(
            0, new QTreeWidgetItem({shortest(seconds), command, value, STATUS_TEXTS.value(status, "Unknown")}));
    }

    QTreeWidget *const log_ = named(new QTreeWidget, "Log");
    QComboBox *const targets_ = new QComboBox;
    std::vector<uint64_t> identifiers_; // of the items of targets_
    QElapsedTimer since_creation_;
};

static const RegisterTab<OneWire> registered{"one_wire"};

} // namespace one_wire
