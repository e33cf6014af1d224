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

// How to handle an Error of a device call. All other exceptions always go to the crash reporter.
enum class OnFailure { report, count, ignore };

// An entry of the info bar: a selector (configs) or menu (actions) if it has a label, otherwise a check box or button
// for the first action. Row 0 is always visible, "More" shows the others.
struct InfoBarEntry {
    int row;
    QString label;
    QList<QAction *> actions;
};

// A device tab. It belongs to a device record, runs while it is shown, and counts failed device calls. Tabs and their
// parts connect to the signals started, stopped and destroying.
class PluginBase : public QWidget {
    Q_OBJECT

public:
    enum State { PLUGIN_STATE_STOPPED, PLUGIN_STATE_RUNNING, PLUGIN_STATE_PAUSED };

    // Name of the tab, and of the firmware in the lists of published versions.
    struct Naming {
        QString base_name;
        QString url_part;
        bool with_hardware_version = false;
    };

    ~PluginBase() override;

    // For the main window and the tab's window.
    void start_plugin();
    void stop_plugin();
    void pause_plugin(); // when the connection is lost or the device restarts
    void resume_plugin();
    void destroy_plugin(); // once, before the tab is deleted
    State plugin_state() const { return plugin_state_; }
    // True between started and stopped. A running tab isn't started while its module is in the bootloader.
    bool is_started() const { return is_started_; }
    bool is_paused() const { return is_paused_; } // between paused and resumed
    // Whether a number field applies its value when it loses the focus. False if a lost connection or the module's
    // bootloader takes the focus away. True in a tab that was just opened, even before its module has answered.
    bool takes_edits() const { return is_started_ || (plugin_state_ == PLUGIN_STATE_RUNNING && isVisible()); }

    // Whether the device has a co-processor with its own bootloader.
    virtual bool has_comcu() const { return false; }
    // Returns true if the tab fills the version labels of its info bar itself. The labels are null in later calls.
    virtual bool has_custom_version(QLabel *label_version_name, QLabel *label_version);
    // Brings the page of an extension to the front, for tabs that have any.
    virtual void show_extension(int /*index*/) {}
    // Opens the window that updates the programs on a Linux board.
    virtual void show_software_update() {}
    const std::vector<InfoBarEntry> &get_configs() const { return configs_; }
    const std::vector<InfoBarEntry> &get_actions() const { return actions_; }
    // Returns a function that reads the device's link errors on a background thread.
    virtual HealthReader health_reader() const { return {}; }

    const std::shared_ptr<DeviceInfo> &device_info() const { return device_info_; }
    // The device object of the tab. Use it everywhere: a second object for the same UID would replace it.
    const std::optional<Device> &api_device() const { return api_device_; } // nullopt in the "Error" tab
    virtual std::optional<CoprocessorDevice> module() const { return {}; }
    virtual std::optional<MainBoardDevice> main_board() const { return {}; }
    IPConnection &connection() const { return ipcon_; }
    QString name() const { return device_info_->name; }
    Version firmware_version() const { return device_info_->firmware_version_installed; }
    int error_count() const { return error_count_; }
    void increase_error_count();

    // Widgets of the info bar. create_tab_window() sets them, and the tab keeps them up to date.
    struct InfoBar {
        QPointer<QLabel> label_timeouts_title, label_timeouts, label_version, label_position;
        QPointer<QAbstractButton> button_parent, button_update;
    } info_bar;

    // For tabs and their parts.

    // Runs a device call in the background. These calls of a tab run in order, independently of other devices.
    // on_result runs in the GUI thread. Failures are counted in "Timeouts:" unless policy says otherwise.
    template <class F, class R = Ignore> void queue(F call, R on_result = {}, OnFailure policy = OnFailure::count) {
        queue_for(this, std::move(call), std::move(on_result), policy);
    }
    // Like queue(), but for parts that may be destroyed before the tab. on_error may omit its argument, the Failure.
    template <class F, class R = Ignore, class E = Ignore>
    void queue_for(QObject *part, F call, R on_result = {}, OnFailure policy = OnFailure::count, E on_error = {});
    int queued_calls() const { return queued_calls_; } // total so far, without reads and frames
    // Like queue_for(), but for reads. They run after all other queued calls, and are dropped once part is destroyed.
    // A later command may overtake the answer, which is then stale: drop or repeat the read, e.g. with a Question.
    template <class F, class R, class E = Ignore>
    void read_for(QObject *part, F call, R on_result, OnFailure policy = OnFailure::count, E on_error = {});
    // Writes the next frame of an animation. Frames take many requests, so they have their own queue and don't delay
    // other calls. on_end runs after success and after failure.
    template <class F, class R> void queue_frame(QObject *part, F write, R on_end);
    // Like read_for(), but in the queue of the frames, for reads that take as many requests.
    template <class F, class R, class E> void read_frame(QObject *part, F call, R on_result, E on_error);
    // Returns a slot that queues call with the values of the signal:
    //     connect(button, &QPushButton::clicked, &tab, tab.queued([device] { device.calibrate(); }));
    template <class F> auto queued(F call, OnFailure policy = OnFailure::report);

    // Polls a value on a dedicated thread while the tab is started.
    template <class G, class R> CallbackEmulator *poll(G getter, R on_result, int period_ms);
    // Like poll(), but in the tab's queue, for values that change slowly. The pause begins after the answer.
    template <class G, class R, class E = Ignore> void read_every(int pause_ms, G getter, R on_result, E on_error = {});
    void handle_failure(const Failure &failure, OnFailure policy = OnFailure::count);
    // Registers a handler for a callback of the device. The handler runs in the GUI thread.
    template <class... Values>
    void on_callback(Callback<Values...> callback, std::type_identity_t<std::function<void(Values...)>> handler);

    // Adds a selector to the info bar. The tab reads its value when it starts, which also writes the value back.
    using Choices = std::vector<std::pair<QString, int>>;
    void add_choice(int row, const QString &label, const Choices &items, std::function<int()> read,
                    std::function<void(int)> write);
    void add_config(InfoBarEntry entry) { configs_.push_back(std::move(entry)); }
    void add_action(InfoBarEntry entry) { actions_.push_back(std::move(entry)); }

signals:
    void started();
    void stopped();
    // The connection is lost or the device restarts; resumed follows when it is back. Stopped tabs emit these signals,
    // too, for work that continues while they are stopped.
    void paused();
    void resumed();
    void destroying();
    void reported(); // a callback has arrived; emitted before its handler runs

protected:
    PluginBase(const std::optional<Device> &device, IPConnection &ipcon, std::shared_ptr<DeviceInfo> info,
               const Naming &naming);

    // Hooks for the tab itself. They run before the signals for its parts are emitted.
    virtual void start() {}
    virtual void stop() {}
    virtual void destroy() {}
    // Shows whether there is newer firmware. Called when the record changes, unless the tab has no window yet.
    virtual void show_updates();

    // Called when the tab has to run or to stop. By default, it does so at once.
    virtual void activate() { run_start(); }
    virtual void deactivate() { run_stop(); }
    void run_start();
    void run_stop();

private:
    void device_info_changed(const QString &uid);
    template <class F, class R, class E>
    void call_for(QObject *part, F call, R on_result, OnFailure policy, E on_error, const AsyncOptions &options);

    const std::optional<Device> api_device_;
    IPConnection &ipcon_;
    const std::shared_ptr<DeviceInfo> device_info_;
    State plugin_state_ = PLUGIN_STATE_STOPPED;
    bool is_started_ = false, is_paused_ = false; // stopped tabs are paused, too
    int error_count_ = 0, queued_calls_ = 0;
    std::vector<InfoBarEntry> configs_, actions_;
};

// Opens the updates window at this device, or for a board image, a message that links to the instructions.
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

template <class F, class R, class E> void PluginBase::read_frame(QObject *part, F call, R on_result, E on_error) {
    call_for(part, std::move(call), std::move(on_result), OnFailure::count, std::move(on_error),
             AsyncOptions{.queue = device_info_->uid + "/frames", .can_wait = true});
}

template <class F> auto PluginBase::queued(F call, OnFailure policy) {
    // Accepts only the values that call accepts, so that Qt omits surplus values of the signal.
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

template <class G, class R, class E> void PluginBase::read_every(int pause_ms, G getter, R on_result, E on_error) {
    connect(this, &PluginBase::started, this, [=, this] {
        auto *pause = new QTimer(this);
        pause->setSingleShot(true);
        pause->setInterval(pause_ms);
        const auto read = [=, this] {
            read_for(
                pause, getter,
                [=](const auto &result) {
                    pause->start();
                    on_result(result);
                },
                OnFailure::count,
                [=](const Failure &failure) mutable {
                    pause->start();
                    call_with(on_error, failure);
                });
        };
        connect(pause, &QTimer::timeout, this, read);
        // Drops the pending read, or each quick restart of the tab would add one that is repeated.
        connect(this, &PluginBase::stopped, pause, [pause] { delete pause; });
        read();
    });
}

template <class... Values>
void PluginBase::on_callback(Callback<Values...> callback,
                             std::type_identity_t<std::function<void(Values...)>> handler) {
    api_device_->register_callback(
        callback, [this, context = QPointer<QObject>(this), handler = std::move(handler)](const Values &...values) {
            deliver(context, [this, handler, values...] {
                emit reported();
                handler(values...);
            });
        });
}
