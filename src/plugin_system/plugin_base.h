#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <utility>

#include <QAction>
#include <QLabel>
#include <QPointer>
#include <QTimer>
#include <QToolButton>
#include <QWidget>

#include "bindings/coprocessor_device.h"
#include "bindings/main_board_device.h"
#include "core/async_call.h"
#include "core/callback_emulator.h"
#include "core/deliver.h"
#include "core/device_info.h"
#include "core/failure.h"
#include "plugin_system/health_metrics.h"

class IPConnection;

// What happens when a device didn't do what it was asked for. Any other failure always goes to the crash reporter.
enum class OnFailure { report, count, ignore };

// A line of the info bar: a selector of its actions behind the label, or without one a check box (in the
// configuration) or button (among the actions) for its first action. Row 0 is always visible, the others on "More".
struct InfoBarEntry {
    int row;
    QString label;
    QList<QAction *> actions;
};

// A device tab. It belongs to a device record, is started while it is shown and stopped when it is left, and counts the
// device calls that failed. Tabs and the parts they are made of follow started, stopped and destroying.
class PluginBase : public QWidget {
    Q_OBJECT

public:
    enum State { PLUGIN_STATE_STOPPED, PLUGIN_STATE_RUNNING, PLUGIN_STATE_PAUSED };

    // How the tab is called, and where the lists of published versions know its firmware.
    struct Naming {
        QString base_name;
        QString url_part;
        bool with_hardware_version = false;
    };

    ~PluginBase() override;

    // For the main window and the tab's window.
    void start_plugin();
    void stop_plugin();
    void pause_plugin(); // the connection is lost; resume_plugin starts the tab again
    void resume_plugin();
    void destroy_plugin(); // once, before the tab is deleted
    State plugin_state() const { return plugin_state_; }
    // Between started and stopped. A running tab isn't while its module is in the bootloader.
    bool is_started() const { return is_started_; }
    bool is_paused() const { return is_paused_; } // between paused and resumed
    // Whether the end of editing finishes a number. A lost connection, or the module's bootloader, also takes the focus
    // from one, but finishes nothing. In a tab that was opened again and waits for its module edits count already.
    bool takes_edits() const { return is_started_ || (plugin_state_ == PLUGIN_STATE_RUNNING && isVisible()); }

    // The device has a co-processor with a bootloader of its own.
    virtual bool has_comcu() const { return false; }
    // True for a tab that fills the version labels of its info bar itself.
    virtual bool has_custom_version(QLabel *label_version_name, QLabel *label_version);
    // Brings the page of an extension to the front, for tabs that have any.
    virtual void show_extension(int /*index*/) {}
    // Opens what updates the programs on a Linux board.
    virtual void show_software_update() {}
    virtual std::vector<InfoBarEntry> get_configs() const { return configs_; }
    virtual std::vector<InfoBarEntry> get_actions() const { return actions_; }
    // Reads the device's link errors; called on the background worker.
    virtual HealthReader health_reader() const { return {}; }

    const std::shared_ptr<DeviceInfo> &device_info() const { return device_info_; }
    // The tab's own device. Everybody else uses it, too: a second device object for the same UID would replace it.
    const std::optional<Device> &api_device() const { return api_device_; } // nothing in the "Error" tab
    virtual std::optional<CoprocessorDevice> module() const { return {}; }
    virtual std::optional<MainBoardDevice> main_board() const { return {}; }
    IPConnection &connection() const { return ipcon_; }
    QString name() const { return device_info_->name; }
    Version firmware_version() const { return device_info_->firmware_version_installed; }
    int error_count() const { return error_count_; }
    void increase_error_count();

    // The info bar's widgets, which the tab keeps up to date. The tab's window sets them.
    struct InfoBar {
        QPointer<QLabel> label_timeouts_title, label_timeouts, label_version, label_position;
        QPointer<QAbstractButton> button_parent, button_update;
    } info_bar;

    // For tabs and for the parts that they are composed of.

    // The calls of a tab run in the background, in the order in which they were made; no device holds up another's.
    // on_result runs in the GUI thread. A failure counts in "Timeouts:" unless the policy says otherwise.
    template <class F, class R = Ignore> void queue(F call, R on_result = {}, OnFailure policy = OnFailure::count) {
        queue_for(this, std::move(call), std::move(on_result), policy);
    }
    // For a part that may end before the tab. on_error may take the Failure.
    template <class F, class R = Ignore, class E = Ignore>
    void queue_for(QObject *part, F call, R on_result = {}, OnFailure policy = OnFailure::count, E on_error = {});
    int queued_calls() const { return queued_calls_; } // so far, without questions and frames
    // The same for a question. It lets the calls above pass, and doesn't run once its part is gone.
    template <class F, class R, class E = Ignore>
    void read_for(QObject *part, F call, R on_result, OnFailure policy = OnFailure::count, E on_error = {});
    // For the next frame of an animation. Frames take many requests, so they have a thread of their own and hold up
    // nothing else. on_end runs whether the device has taken it or not.
    template <class F, class R> void queue_frame(QObject *part, F write, R on_end);
    // Makes a slot that queues the call with the signal's values:
    //     connect(button, &QPushButton::clicked, &tab, tab.queued([device] { device.calibrate(); }));
    template <class F> auto queued(F call, OnFailure policy = OnFailure::report);

    // Reads a value again and again on a thread of its own, while the tab runs.
    template <class G, class R> CallbackEmulator *poll(G getter, R on_result, int period_ms);
    // The same among the tab's other calls, for slow values. A read that is still outstanding is not repeated.
    template <class G, class R, class E = Ignore>
    void read_every(int period_ms, G getter, R on_result, E on_error = {});
    // Counts or reports a failed call.
    void handle_failure(const Failure &failure, OnFailure policy = OnFailure::count);
    // Brings a callback of the device into the GUI thread.
    template <class... Values>
    void on_callback(Callback<Values...> callback, std::type_identity_t<std::function<void(Values...)>> handler);

    // A selector in the info bar. It is filled from the device when the tab starts, and that writes the value back.
    using Choices = std::vector<std::pair<QString, int>>;
    void add_choice(int row, const QString &label, const Choices &items, std::function<int()> read,
                    std::function<void(int)> write);
    void add_config(InfoBarEntry entry) { configs_.push_back(std::move(entry)); }
    void add_action(InfoBarEntry entry) { actions_.push_back(std::move(entry)); }

signals:
    void started();
    void stopped();
    // The connection is lost or the device restarts; resumed follows when it is there. A tab that was left hears of it,
    // too, for what goes on without it.
    void paused();
    void resumed();
    void destroying();

protected:
    PluginBase(const std::optional<Device> &device, IPConnection &ipcon, std::shared_ptr<DeviceInfo> info,
               const Naming &naming);

    // For what only this tab does. They run before the tab's parts hear of it.
    virtual void start() {}
    virtual void stop() {}
    virtual void destroy() {}
    // Shows whether there is newer firmware. Called whenever the record has changed and the tab has its window.
    virtual void show_updates();

    // Called when the main window wants the tab to run or not to run.
    virtual void activate() { run_start(); }
    virtual void deactivate() { run_stop(); }
    void run_start();
    void run_stop();

    struct Choice {
        InfoBarEntry entry;
        std::function<void()> read;
    };
    Choice make_choice(int row, const QString &label, const Choices &items, std::function<int()> read,
                       std::function<void(int)> write);

private:
    void device_info_changed(const QString &uid);
    template <class F, class R, class E>
    void call_for(QObject *part, F call, R on_result, OnFailure policy, E on_error, const AsyncOptions &options);

    const std::optional<Device> api_device_;
    IPConnection &ipcon_;
    const std::shared_ptr<DeviceInfo> device_info_;
    State plugin_state_ = PLUGIN_STATE_STOPPED;
    bool is_started_ = false, is_paused_ = false; // a tab that was left is paused, too
    int error_count_ = 0, queued_calls_ = 0;
    std::vector<InfoBarEntry> configs_, actions_;
};

// Opens the updates window, or the notice for a board image, where this device is found.
void open_update(const DeviceInfo &info);

template <class F, class R, class E>
void PluginBase::call_for(QObject *part, F call, R on_result, OnFailure policy, E on_error,
                          const AsyncOptions &options) {
    async_call(
        part, std::move(call), std::move(on_result),
        [tab = QPointer<PluginBase>(this), policy, on_error = std::move(on_error)](const Failure &failure) mutable {
            if (tab)
                tab->handle_failure(failure, policy);
            call_with(on_error, failure);
        },
        options);
}

template <class F, class R, class E>
void PluginBase::queue_for(QObject *part, F call, R on_result, OnFailure policy, E on_error) {
    ++queued_calls_;
    call_for(part, std::move(call), std::move(on_result), policy, std::move(on_error),
             AsyncOptions{.queue = device_info_->uid});
}

template <class F, class R, class E>
void PluginBase::read_for(QObject *part, F call, R on_result, OnFailure policy, E on_error) {
    call_for(part, std::move(call), std::move(on_result), policy, std::move(on_error),
             AsyncOptions{.queue = device_info_->uid, .can_wait = true});
}

template <class F, class R> void PluginBase::queue_frame(QObject *part, F write, R on_end) {
    call_for(part, std::move(write), on_end, OnFailure::count, on_end,
             AsyncOptions{.queue = device_info_->uid + "/frames"});
}

template <class F> auto PluginBase::queued(F call, OnFailure policy) {
    // Takes only the values that the call takes, so that Qt's signals may bring more.
    return [this, call = std::move(call), policy]<class... Values>(const Values &...values)
        requires(std::invocable<const F &, const Values &...>)
    { queue([call, values...] { call(values...); }, Ignore{}, policy); };
}

template <class G, class R> CallbackEmulator *PluginBase::poll(G getter, R on_result, int period_ms) {
    auto *emulator = new CallbackEmulator(this, std::move(getter), std::move(on_result),
                                          [this](const Failure &failure) { handle_failure(failure); });
    connect(this, &PluginBase::started, emulator, [emulator, period_ms] { emulator->set_period(period_ms); });
    connect(this, &PluginBase::stopped, emulator, [emulator] { emulator->set_period(0); });
    return emulator;
}

template <class G, class R, class E> void PluginBase::read_every(int period_ms, G getter, R on_result, E on_error) {
    auto *timer = new QTimer(this);
    timer->setInterval(period_ms);
    // The answer to a read of an earlier run must not release a read of this one.
    auto outstanding = std::make_shared<std::shared_ptr<bool>>();
    auto read = [this, getter = std::move(getter), on_result = std::move(on_result), on_error, outstanding] {
        if (**outstanding)
            return;
        std::shared_ptr<bool> mine = *outstanding;
        *mine = true;
        read_for(
            this, getter,
            [this, mine, on_result](const auto &result) {
                *mine = false;
                if (is_started_)
                    on_result(result);
            },
            OnFailure::count,
            [mine, on_error](const Failure &failure) mutable {
                *mine = false;
                call_with(on_error, failure);
            });
    };
    connect(timer, &QTimer::timeout, this, read);
    connect(this, &PluginBase::started, timer, [timer, outstanding, read] {
        *outstanding = std::make_shared<bool>(false);
        timer->start();
        read();
    });
    connect(this, &PluginBase::stopped, timer, &QTimer::stop);
}

template <class... Values>
void PluginBase::on_callback(Callback<Values...> callback,
                             std::type_identity_t<std::function<void(Values...)>> handler) {
    api_device_->register_callback(
        callback, [context = QPointer<QObject>(this), handler = std::move(handler)](const Values &...values) {
            deliver(context, [handler, values...] { handler(values...); });
        });
}
