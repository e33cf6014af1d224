#pragma once

#include <gtest/gtest.h>

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>
#include <QSpinBox>

#include "bindings/quorb_master.h"
#include "tests/support/print_qt.h"
#include "tests/support/tab_bench.h"

using Call = TabBench::Call;

inline const QString SAVED =
    "Successfully saved configuration.\nNew configuration will be used after reset of the Master Quorb.";

// The tab of a Master with extensions.
class MasterTab : public testing::Test {
protected:
    void plug(const std::array<uint8_t, 3> &firmware = {2, 4, 10}, const std::string &uid = "abc") {
        master = &bench.simulator.plug<QuorbMaster>(uid, {.firmware = firmware, .hardware = {2, 1, 0}});
    }

    void plug_with(int extension_type, const std::array<uint8_t, 3> &firmware = {2, 4, 10},
                   const std::string &uid = "abc") {
        plug(firmware, uid);
        master->set("get_extension_type", extension_type, 0);
    }

    // Lets the tab find its extensions first and then shows it, as when a user opens it.
    void open() {
        const auto info = inventory().get_device_info(QString::fromStdString(master->uid()));
        tab = info ? info->plugin.data() : bench.add(master->uid());
        bench.finish_calls();
        tab->device_info()->enumeration_type = enumeration_type;
        bench.tabs.setCurrentWidget(tab->device_info()->tab_window);
        tab->start_plugin();
        bench.finish_calls();
        take_written();
    }

    template <class W> W &find(const QString &name) const { return find_in<W>(*tab, name); }

    template <class W> static W &find_in(const QWidget &part, const QString &name) {
        W *widget = part.findChild<W *>(name);
        if (!widget)
            throw std::runtime_error("The tab has no " + name.toStdString());
        return *widget;
    }

    QString text_of(const QString &label) const { return find<QLabel>(label).text(); }
    void select(const QString &combo, const QString &item) const { find<QComboBox>(combo).setCurrentText(item); }
    bool can_save() const { return save_button().isEnabled(); }

    QPushButton &save_button() const {
        for (auto *button : tab->findChildren<QPushButton *>()) {
            if (button->text().startsWith("Save "))
                return *button;
        }
        throw std::runtime_error("The tab has no page that saves");
    }

    // Clicks the save button and returns the message that the user gets.
    QString save() {
        QTest::mouseClick(&save_button(), Qt::LeftButton);
        return take_message();
    }

    QString take_message() { return bench.take_message(); }

    // Opens the status dialog of an extension and waits until it has values.
    QDialog &open_status() const {
        find<QPushButton>("button_show_status").click();
        auto *dialog = tab->findChild<QDialog *>();
        if (!dialog || !bench.wait_for([&] { return dialog->findChild<QLabel *>("label_rx_count")->text() != "-"; }))
            throw std::runtime_error("No status is shown");
        return *dialog;
    }

    std::vector<Call> take_written() { return bench.take_written(*master); }

    TabBench bench;
    SimulatedDevice *master = nullptr;
    PluginBase *tab = nullptr;
    int enumeration_type = IPConnection::ENUMERATION_TYPE_AVAILABLE;
};
