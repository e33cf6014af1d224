#include <condition_variable>
#include <mutex>
#include <random>
#include <set>
#include <thread>

#include <gtest/gtest.h>

#include <QLineEdit>
#include <QTest>
#include <QTimer>
#include <QVBoxLayout>

#include "bindings/error.h"
#include "bindings/ip_connection.h"
#include "core/async_call.h"
#include "plugin_system/parts/settings.h"
#include "widgets/controls.h"

// Tests that a field belongs to the user from the first key until editing ends, whatever the device and other programs
// do meanwhile. Each step is a random action of the user, the device or another program. The test triggers all timers
// itself, so nothing depends on real time.

namespace {

struct Pair {
    int first, second;

    int &operator[](size_t field) { return field == 0 ? first : second; }
};

// A device whose calls block until the test lets them go on: before they reach the device, and before they return.
class SlowDevice {
public:
    Access<Pair> access() {
        return {[this] {
                    wait();
                    const Pair answer = values();
                    wait();
                    return answer;
                },
                [this](const Pair &written) {
                    wait();
                    {
                        const std::lock_guard lock(mutex_);
                        values_ = written;
                        for (size_t i = 0; i < 2; ++i)
                            received_[i].insert(Pair(written)[i]);
                    }
                    wait();
                }};
    }

    bool has_call() {
        const std::lock_guard lock(mutex_);
        return waiting_;
    }
    void let_go(bool lost) {
        const std::lock_guard lock(mutex_);
        waiting_ = false;
        lost_ = lost;
        changed_.notify_all();
    }
    Pair values() {
        const std::lock_guard lock(mutex_);
        return values_;
    }
    void set(size_t field, int value) {
        const std::lock_guard lock(mutex_);
        values_[field] = value;
    }
    std::set<int> take_received(size_t field) {
        const std::lock_guard lock(mutex_);
        return std::exchange(received_[field], {});
    }

private:
    void wait() {
        std::unique_lock lock(mutex_);
        waiting_ = true;
        changed_.wait(lock, [this] { return !waiting_; });
        if (lost_)
            throw Error(Error::TIMEOUT, "lost");
    }

    std::mutex mutex_;
    std::condition_variable changed_;
    bool waiting_ = false, lost_ = false;
    Pair values_{10'001, 20'001};
    std::array<std::set<int>, 2> received_;
};

std::shared_ptr<DeviceInfo> make_info() {
    auto info = make_device_info(0, "a");
    info->uid = "typing";
    return info;
}

class Tab : public PluginBase {
public:
    explicit Tab(IPConnection &ipcon) : PluginBase({}, ipcon, make_info(), {"Typing", "typing"}) {}
};

class Play {
public:
    Play(WriteWhen when, WriteBack write_back, unsigned seed)
        : when_(when), tab_(ipcon_), random_(seed), spins_{number(0, 99'999, 0), nullptr} {
        auto *slider = new SliderSpinRow({.maximum = 99'999});
        spins_[1] = slider->spin();
        auto *layout = new QVBoxLayout(&tab_);
        settings_ = new SettingsGroup<Pair>(
            tab_, device_.access(),
            [layout](const QString &, QWidget *control, const QString &) { layout->addWidget(control); },
            {.write_back = write_back, .on_failure = OnFailure::ignore, .when = when});
        settings_->add({}, &Pair::first, spins_[0])->add({}, &Pair::second, slider);
        if (when == WriteWhen::saved)
            layout->addWidget(save_ = settings_->save_button("Save"));
        for (QTimer *timer : tab_.findChildren<QTimer *>())
            timer->setInterval(std::chrono::hours(1)); // let_time_pass() triggers them instead
        for (size_t i = 0; i < 2; ++i)
            allowed_[i] = {0, device_.values()[i]};
        come_back();
    }

    ~Play() {
        tab_.stop_plugin(); // otherwise it might retry a lost read later
        wait_for_device();
        answer_all();
    }

    void run(int steps) {
        for (int i = 0; i < steps && !testing::Test::HasFailure(); ++i) {
            step();
            check();
        }
        end();
    }

    std::string log;

private:
    void step() {
        switch (random_() % 20) {
        case 0:
            return leave();
        case 1:
            return come_back();
        case 2:
            return lose_connection();
        case 3:
            return change_elsewhere();
        case 4:
            return finish(true);
        case 5:
            return finish(false);
        case 6:
            return save();
        case 7:
            return let_time_pass();
        case 8:
            return go_on(random_() % 4 == 0);
        case 9:
        case 10:
        case 11:
            return go_on(false);
        default:
            return type();
        }
    }

    void note(const std::string &what) { log += what + ", "; }

    // Actions of the user.

    // Types a digit of a number, or steps up with the arrow key.
    void type() {
        if (!tab_.is_started() || !spins_[field_]->isEnabled())
            return;
        if (!is_typing_ && random_() % 2)
            field_ = 1 - field_;
        QSpinBox *spin = spins_[field_];
        const int value = spin->value();
        if (!std::exchange(is_typing_, true)) {
            before_ = value;
            steps_ = random_() % 4 == 0;
            spin->selectAll();
        }
        if (!steps_ && entered_.size() == 4)
            return;
        const char digit = char('1' + random_() % 9);
        entered_ = steps_ ? std::to_string(value + 1) : entered_ + digit;
        note("enter " + entered_ + " into " + std::to_string(field_));
        if (writes_steps())
            mean(std::stoi(entered_), value);
        steps_ ? QTest::keyClick(spin, Qt::Key_Up) : QTest::keyClick(spin, digit);
        wait_for_device();
    }

    bool writes_steps() const { return field_ == 0 && (when_ == WriteWhen::each_step || when_ == WriteWhen::gathered); }

    // Expects that the device ends up with number. If number was already shown, nothing has to be written.
    void mean(int number, int shown) {
        allowed_[field_].insert(number);
        expected_[field_] = number != shown ? std::optional(number) : std::nullopt;
    }

    void finish(bool with_enter) {
        if (!is_typing_)
            return;
        note(with_enter ? "Enter" : "leave the field");
        const int number = std::stoi(entered_);
        if (when_ == WriteWhen::saved && number != before_)
            unsaved_[field_] = number;
        else if (when_ != WriteWhen::saved && !writes_steps())
            mean(number, before_);
        end_typing(with_enter);
    }

    void end_typing(bool with_enter) {
        is_typing_ = false;
        entered_.clear();
        if (with_enter) {
            QTest::keyClick(spins_[field_], Qt::Key_Return);
        } else {
            QFocusEvent event(QEvent::FocusOut, Qt::TabFocusReason);
            QCoreApplication::sendEvent(spins_[field_], &event);
        }
        wait_for_device();
    }

    void save() {
        finish(false);
        if (!save_ || !tab_.is_started() || !save_->isEnabled())
            return;
        note("save");
        for (size_t i = 0; i < 2; ++i) {
            expected_[i] = std::exchange(unsaved_[i], {}).value_or(spins_[i]->value());
            allowed_[i].insert(*expected_[i]);
        }
        save_->click();
        wait_for_device();
    }

    void leave() {
        if (!tab_.is_started())
            return;
        finish(false);
        note("leave the tab");
        tab_.stop_plugin();
    }

    void come_back() {
        if (tab_.is_started())
            return;
        note("come back");
        may_differ_ = false;
        tab_.start_plugin();
        wait_for_device();
    }

    // Other events.

    void lose_connection() {
        if (!tab_.is_started())
            return;
        note("lose the connection");
        tab_.pause_plugin();
        if (is_typing_) { // the lost connection takes the focus away
            if (when_ == WriteWhen::saved)
                unsaved_[field_].reset();
            end_typing(false);
        }
        while (device_.has_call())
            go_on(true);
        note("connect again");
        may_differ_ = false;
        tab_.resume_plugin();
        wait_for_device();
    }

    void change_elsewhere() {
        const size_t field = random_() % 2;
        const int value = int(10'000 + random_() % 80'000);
        note("another program sets " + std::to_string(field) + " to " + std::to_string(value));
        device_.set(field, value);
        allowed_[field].insert(value);
        expected_[field].reset();
        may_differ_ = true;
    }

    void let_time_pass() {
        for (QTimer *timer : tab_.findChildren<QTimer *>()) {
            if (!timer->isActive())
                continue;
            note("a timer ends");
            QTimerEvent event(timer->timerId());
            QCoreApplication::sendEvent(timer, &event);
        }
        wait_for_device();
    }

    void go_on(bool lost) {
        if (!device_.has_call())
            return;
        note(lost ? "a call is lost" : "a call goes on");
        if (lost) { // may have been a write, whose failure is reported
            expected_ = {};
            may_differ_ = true;
        }
        device_.let_go(lost);
        wait_for_device();
    }

    // Waits until a call is blocked in the device, or no call is left, including those that follow from the last one.
    void wait_for_device() {
        for (int round = 0; round < 2 && !device_.has_call(); ++round) {
            const auto idle = std::make_shared<bool>(false);
            async_call(&tab_, [] {}, [idle] { *idle = true; }, Ignore{}, {.queue = "typing", .can_wait = true});
            while (!device_.has_call() && !*idle) {
                QCoreApplication::processEvents();
                std::this_thread::yield();
            }
        }
        QCoreApplication::processEvents(); // handles results that have arrived
    }

    void answer_all() {
        while (device_.has_call())
            go_on(false);
    }

    // Expectations.

    void check() {
        for (size_t i = 0; i < 2; ++i) {
            for (const int value : device_.take_received(i))
                EXPECT_TRUE(allowed_[i].contains(value)) << "unfinished " << value << " in field " << i;
        }
        if (is_typing_) {
            EXPECT_EQ(spins_[field_]->text().toStdString(), entered_) << "typed text was replaced";
        }
    }

    void end() {
        finish(false);
        come_back();
        answer_all();
        let_time_pass();
        answer_all();
        save();
        answer_all();
        check();
        for (size_t i = 0; i < 2; ++i) {
            if (expected_[i]) {
                EXPECT_EQ(device_.values()[i], *expected_[i]) << "finished in field " << i;
            }
        }
        if (!may_differ_)
            expect_agreement();
        leave();
        come_back();
        answer_all();
        expect_agreement();
    }

    void expect_agreement() {
        for (size_t i = 0; i < 2; ++i)
            EXPECT_EQ(spins_[i]->value(), device_.values()[i]) << "field " << i;
    }

    const WriteWhen when_;
    IPConnection ipcon_;
    SlowDevice device_;
    Tab tab_;
    std::mt19937 random_;
    std::array<QSpinBox *, 2> spins_;
    SettingsGroup<Pair> *settings_;
    QPushButton *save_ = nullptr;

    size_t field_ = 0; // the one that the user is in
    bool is_typing_ = false;
    std::string entered_; // text typed into it so far
    bool steps_ = false;
    int before_ = 0;                             // its value before editing
    bool may_differ_ = false;                    // the device may have changed since the last read
    std::array<std::set<int>, 2> allowed_;       // values that the device may get
    std::array<std::optional<int>, 2> unsaved_;  // finished, but not saved
    std::array<std::optional<int>, 2> expected_; // values that the device must have in the end
};

class Typing : public testing::TestWithParam<std::tuple<WriteWhen, WriteBack>> {
protected:
    Typing() { async_start_thread(); }
    ~Typing() override { async_stop_thread(); }
};

} // namespace

TEST_P(Typing, FieldsBelongToTheUserUntilEditingEnds) {
    const auto [when, write_back] = GetParam();
    for (unsigned seed = 1; seed <= 30 && !HasFailure(); ++seed) {
        Play play(when, write_back, seed);
        play.run(60);
        EXPECT_FALSE(HasFailure()) << "seed " << seed << ": " << play.log;
    }
}

static std::string typing_name(const testing::TestParamInfo<Typing::ParamType> &info) {
    const char *const when[] = {"edited", "each_step", "gathered", "saved"};
    const char *const write_back[] = {"never", "each_change", "changed", "always"};
    const auto [w, b] = info.param;
    return std::string(when[int(w)]) + "_" + write_back[int(b)];
}

INSTANTIATE_TEST_SUITE_P(
    Settings, Typing,
    testing::Combine(testing::Values(WriteWhen::edited, WriteWhen::each_step, WriteWhen::gathered, WriteWhen::saved),
                     testing::Values(WriteBack::never, WriteBack::each_change, WriteBack::changed, WriteBack::always)),
    typing_name);
