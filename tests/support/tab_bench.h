#pragma once

#include <atomic>
#include <memory>

#include <QMessageBox>
#include <QtTest>

#include "bindings/ip_connection.h"
#include "bindings/quorblet_unknown.h"
#include "core/async_call.h"
#include "core/inventory.h"
#include "plugin_system/main_window_services.h"
#include "plugin_system/plugin_base.h"
#include "plugin_system/plugin_manager.h"
#include "plugin_system/tab_window.h"
#include "simulator/simulator.h"
#include "tests/support/soon.h"

// Runs device tabs with simulated devices and a stand-in for the main window:
//
//     TabBench bench;
//     auto &buttons = bench.simulator.plug<QuorbletDualButton>("abc");
//     PluginBase *tab = bench.open("abc");
//     QTest::mouseClick(tab->findChild<QPushButton *>("button_led_on"), Qt::LeftButton);
//     EXPECT_EQ(bench.next_request(buttons, "set_led_state"), json({{"led_l", 2}, {"led_r", 3}}));
class TabBench : private MainWindowServices {
public:
    TabBench() {
        async_start_thread();
        set_main_window(this);
        ipcon.connect("127.0.0.1", simulator.port());
        tabs.addTab(new QWidget, "&Setup");
        tabs.resize(950, 600);
        tabs.show();
    }

    ~TabBench() override {
        for (const auto &info : inventory().get_device_infos())
            remove_device_tab(info->uid);
        set_main_window(nullptr);
        async_stop_thread();
    }

    // Creates the tab of a plugged-in device, docks it and waits until it has started. A module with a co-processor
    // first has to report that its firmware is running.
    PluginBase *open(const std::string &uid) {
        PluginBase *tab = add(uid);
        tabs.setCurrentWidget(tab->device_info()->tab_window);
        bool started = false;
        const auto connection = QObject::connect(tab, &PluginBase::started, &tabs, [&] { started = true; });
        tab->start_plugin();
        wait_for([&] { return started; });
        QObject::disconnect(connection);
        return tab;
    }

    // Like open(), but doesn't start the tab.
    PluginBase *add(const std::string &uid) {
        const Identity identity = QuorbletUnknown(uid, ipcon).get_identity();
        auto info = make_device_info(identity.device_identifier, QString(QChar(identity.position)));
        info->uid = QString::fromStdString(identity.uid);
        info->connected_uid = QString::fromStdString(identity.connected_uid);
        info->position = QString(QChar(identity.position));
        info->device_identifier = identity.device_identifier;
        info->hardware_version = to_version(identity.hardware_version);
        info->firmware_version_installed = to_version(identity.firmware_version);
        PluginBase *tab = manager.create_plugin_instance(identity.device_identifier, ipcon, info);
        auto *window = new TabWindow(&tabs, info);
        (new QVBoxLayout(window))->addWidget(tab);
        window->tab();
        inventory().add_info(info);
        return tab;
    }

    // Removes the tab, as when the device is unplugged.
    void close(const std::string &uid) { remove_device_tab(QString::fromStdString(uid)); }

    static bool wait_for(const std::function<bool()> &condition) { return soon(condition); }

    // Waits until all queued calls and their callbacks have run, and the devices have received what those sent.
    void finish_calls() {
        QStringList queues = {""};
        for (const auto &info : inventory().get_device_infos())
            queues << info->uid << info->uid + "/frames";
        for (int round = 0; round < 2; ++round) {
            int unfinished = queues.size();
            for (const QString &queue : queues)
                async_call(&tabs, [] {}, [&] { --unfinished; }, Ignore{}, {.queue = queue, .can_wait = true});
            wait_for([&] { return unfinished == 0; });
        }
        // The requests of a connection arrive in order, so all earlier ones have arrived before this one.
        const size_t seen = simulator.requests().size();
        ipcon.enumerate();
        simulator.wait_for([&] { return simulator.requests().size() > seen; });
    }

    // Waits until the tabs have handled all callbacks sent so far, by requesting one more: callbacks arrive in order,
    // but an answer may overtake them.
    void hear_callbacks() {
        const auto heard = std::make_shared<std::atomic<bool>>(false);
        ipcon.register_callback(IPConnection::CALLBACK_ENUMERATE, [heard](const Identity &, int) { *heard = true; });
        ipcon.enumerate();
        wait_for([&] { return heard->load(); });
        QCoreApplication::processEvents();
    }

    // Runs the event loop until the next request to the function. Returns its arguments, or nothing on time-out.
    std::optional<json> next_request(SimulatedDevice &device, const std::string &function) {
        size_t &seen = seen_[{&device, function}];
        std::vector<Request> requests;
        wait_for([&] { return (requests = device.requests(function)).size() > seen; });
        if (requests.size() <= seen)
            return {};
        return requests[seen++].values;
    }

    // Waits for the next message box, closes it and returns its text.
    QString take_message() {
        QMessageBox *box = nullptr;
        wait_for([&] { return (box = tabs.findChild<QMessageBox *>()) != nullptr; });
        const QString text = box ? box->text() : "nothing";
        delete box;
        return text;
    }

    // take_written() returns the setter calls since the last time. Omits the status LED, which module tabs write back.
    using Call = std::pair<std::string, json>; // function and values
    std::vector<Call> take_written(SimulatedDevice &device) {
        std::vector<Call> calls;
        size_t &seen = seen_[{&device, ""}];
        const std::vector<Request> requests = device.requests();
        for (; seen < requests.size(); ++seen) {
            const FunctionInfo *function = device.device_class().find_function(requests[seen].function);
            if (function->response.empty() && function->name != "set_status_led_config")
                calls.emplace_back(requests[seen].function, requests[seen].values);
        }
        return calls;
    }

    Simulator simulator;
    IPConnection ipcon;
    PluginManager manager;
    LongTabWidget tabs;
    QStringList log; // requests of the tabs to the main window

private:
    static Version to_version(const std::array<uint8_t, 3> &version) { return {version[0], version[1], version[2]}; }

    std::map<std::pair<SimulatedDevice *, std::string>, size_t> seen_;

    QWidget *widget() override { return &tabs; }
    void show_status(const QString &message, const QString &, const QString &) override { log += message; }
    void hide_status(const QString &) override {}
    PluginBase *show_plugin(const QString &uid) override {
        log += "showed " + uid;
        return nullptr;
    }
    void show_quorb_update(const QString &url_part) override { log += "update " + url_part; }
    void show_quorblet_update(const QString &parent_uid, const QString &port) override {
        log += "update " + parent_uid + " " + port;
    }
    void show_extension_update(const QString &master_uid) override { log += "update extension of " + master_uid; }
    void show_oxa_quorb_update() override {}
    void remove_device_tab(const QString &uid) override {
        const auto info = inventory().get_device_info(uid);
        if (!info)
            return;
        info->plugin->stop_plugin();
        info->plugin->destroy_plugin();
        tabs.removeTab(tabs.indexOf(info->tab_window));
        info->tab_window->deleteLater();
        inventory().remove_info(uid);
        log += "removed " + uid;
    }
    void hack_to_remove_oxa_quorb_tab(const QString &uid) override { remove_device_tab(uid); }
    void update_tree_view() override { log += "updated the tree"; }
};
