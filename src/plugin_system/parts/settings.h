#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <tuple>
#include <type_traits>
#include <utility>
#include <vector>

#include <QPushButton>

#include "core/numbers.h"
#include "plugin_system/parts/access.h"
#include "plugin_system/parts/question.h"
#include "widgets/value_control.h"

// Whether filling the controls from the device writes: nothing; all values as they stand, for each control that
// changes; what was read, if a control has changed; or what was read in any case.
enum class WriteBack { never, each_change, changed, always };
// each_step: also at every digit; gathered: the same, but what changes within 50 ms goes out as one; saved: see
// save_button.
enum class WriteWhen { edited, each_step, gathered, saved };

struct SettingsOptions {
    WriteBack write_back = WriteBack::never;
    OnFailure on_failure = OnFailure::report;
    WriteWhen when = WriteWhen::edited;
    std::vector<size_t> fill_order = {}; // where each_change makes it visible
    bool keep_in_limits = false; // a value beyond those of its control moves to the nearest one, in the device, too
};

// Puts a control with its texts into a window: before it a label, behind it a unit. Both may be empty. None for
// controls that have their place.
using Place = std::function<void(const QString &label, QWidget *control, const QString &unit)>;

// All of a SettingsGroup that needs no Record.
//
// A field belongs to the user from the first key until the editing ends. Meanwhile answers don't fill it, and nothing
// that is written reads it. What has been finished replaces every answer to an earlier question.
class SettingsBase : public QObject {
public:
    void read();           // as each start of the tab does; an answer that is still to come is then too old
    void read_regularly(); // waits for that answer, or a slow one would always be too old
    void write();          // all values as they stand, as save_button does
    void show_again();     // after the limits of a control have changed
    // Changes the limits of controls. A value that moves with them is no edit.
    void set_limits(const std::function<void()> &change);
    // In the device each of the two changes the other.
    void link(SettingsBase *other);
    std::vector<QWidget *> widgets() const;
    // For WriteWhen::saved: writes all values, and is enabled while there is something to save. The caller places it.
    QPushButton *save_button(const QString &text);

protected:
    SettingsBase(PluginBase &tab, Place place, const SettingsOptions &options);

    void add_control(const QString &label, const ValueControl &control, const QString &unit);
    // Shows the record, which has come from the device.
    void take(WriteBack write_back);
    void keep_shown(); // for values that nobody tells
    void forget();

    virtual void ask() = 0;
    virtual qint64 get_field(size_t index) const = 0;
    virtual void set_field(size_t index, qint64 value) = 0;
    // The user's newest values replace those that still wait. What the tab writes back by itself goes out each time,
    // and only counts when it fails.
    enum class Writer { user, tab };
    virtual void queue_write(Writer writer) = 0; // ends in write_ended
    virtual void tell_listeners() = 0;
    virtual bool may_write() const = 0;

    void write_ended(bool failed);
    void take_edit(); // of the record

    PluginBase &tab_;
    const SettingsOptions options_;
    Question present_;    // what the device has
    bool known_ = false;  // it has told that
    bool unsent_ = false; // the record has edits that wait: to be saved, to be gathered, or for one that mends them

private:
    struct Field {
        ValueControl control;
        std::optional<qint64> shown; // as filled from the device, or as edited last

        bool is_being_edited() const;
    };

    void set_known(bool known);
    void fill(size_t index); // from the record
    void edited(size_t index, bool repeated = false);
    void write_in_time(); // as options_.when says
    void set_unsent(bool unsent);

    const Place place_;
    std::vector<Field> fields_;
    std::vector<SettingsBase *> changing_{this}; // in the device, with each write
    QPointer<QPushButton> save_button_;
    QTimer gathering_{this};
    bool unsure_ = false;  // whether the device has what is shown: nobody tells, or the last write has failed
    bool filling_ = false; // changes come from the device, not from the user
};

// Controls for values that a device takes in one call, each bound to its field of what the getter returns:
//
//     auto *configuration = panel.add_settings(access(device, &Dev::get_configuration, &Dev::set_configuration));
//     configuration->add("Full Scale:", &Configuration::full_scale, choice({"2 g", "4 g", "8 g"}))
//         ->add("Debounce:", &Configuration::debounce, number(0, 255, 100, " ms"));
//
// The group keeps the record that the device has told; until then its controls are disabled, and a lost answer is asked
// for again. An edit changes its own field and writes the whole record, so what no control can show, or only rounded,
// goes back as it came. No change, no write. While a device is silent, only the newest waiting values are sent.
// Filling is silent for the device only: listeners, and everybody who listens to a control, hear it.
template <class Record> class SettingsGroup final : public SettingsBase {
public:
    using Listener = std::function<void(const Record &)>;
    using Condition = std::function<bool(const Record &)>;

    SettingsGroup(PluginBase &tab, Access<Record> access, Place place, const SettingsOptions &options = {})
        : SettingsBase(tab, std::move(place), options), access_(std::move(access)) {}

    // The field is a pointer to a member, or a function that returns a reference into the record.
    template <class F>
    SettingsGroup *add(const QString &label, F field, const ValueControl &control, const QString &unit = {}) {
        using Value = std::decay_t<std::invoke_result_t<F, Record &>>;
        static_assert(std::is_integral_v<Value>, "Controls stand for whole numbers");
        fields_.push_back(
            {[field](const Record &record) { return qint64(std::invoke(field, const_cast<Record &>(record))); },
             [field](Record &record, qint64 value) { std::invoke(field, record) = checked<Value>(value); }});
        add_control(label, control, unit);
        return this;
    }
    // For a lone number.
    SettingsGroup *add(const QString &label, const ValueControl &control, const QString &unit = {}) {
        return add(label, [](Record &value) -> Record & { return value; }, control, unit);
    }

    // From now on the controls are for something else, such as another output of the device. If that can't be read,
    // they keep what they show, and each is written when its editing ends, changed or not.
    void turn_to(Access<Record> access) {
        forget();
        access_ = std::move(access);
        waiting_.reset();
        read();
    }

    const Record &values() const { return record_; }
    // For what the user has changed without a control of the group, which then shows it. Does nothing until the values
    // are known.
    template <class F> void edit(F change) {
        if (!known_)
            return;
        change(record_);
        take_edit();
    }
    // The device has changed them by itself. Writes nothing. What the user has set since then is still on its way.
    void show_values(const Record &values) {
        if (!waiting_.expired())
            return;
        record_ = values;
        take(WriteBack::never);
    }
    // Gets the values as soon as they are known and whenever they change, whoever has changed them.
    void follow(Listener f) {
        if (known_)
            f(record_);
        listeners_.push_back(std::move(f));
    }
    void enable_if(const std::vector<QWidget *> &widgets, Condition condition) {
        follow([widgets, condition = std::move(condition), by = std::make_shared<char>()](const Record &record) {
            for (QWidget *widget : widgets)
                forbid(widget, by.get(), !condition(record));
        });
    }
    void on_written(Listener f) { on_written_.push_back(std::move(f)); } // gets what was sent without an error
    void write_back_if(Condition f) { write_back_if_ = std::move(f); }   // restricts options.write_back to some values
    void write_if(Condition f) { write_if_ = std::move(f); } // an edit that makes others waits for one that mends them

private:
    struct Accessor {
        std::function<qint64(const Record &)> get;
        std::function<void(Record &, qint64)> set;
    };
    // What a queued write will send. Newer values replace it until it is taken.
    struct Waiting {
        std::mutex mutex;
        std::optional<Record> record;

        Record take() {
            const std::lock_guard lock(mutex);
            return *std::exchange(record, std::nullopt);
        }
        bool replace(const Record &newer) {
            const std::lock_guard lock(mutex);
            if (record)
                record = newer;
            return record.has_value();
        }
    };

    void ask() override {
        if (!access_.read)
            return keep_shown();
        present_.ask(access_.read, [this](const Record &record) {
            if (unsent_)
                return;
            record_ = record;
            take(write_back_if_ && !write_back_if_(record) ? WriteBack::never : options_.write_back);
        });
    }

    void queue_write(Writer writer) override {
        // Only while nothing else was done since: a velocity that is set after a brake comes after it.
        const bool is_last = waiting_place_ == tab_.queued_calls();
        if (const auto waiting = waiting_.lock();
            waiting && is_last && writer == Writer::user && waiting->replace(record_))
            return;
        const auto waiting = std::make_shared<Waiting>();
        waiting->record = record_;
        waiting_.reset();
        if (writer == Writer::user)
            waiting_ = waiting;
        const bool only_counts = writer == Writer::tab && options_.on_failure == OnFailure::report;
        tab_.queue_for(
            this,
            [write = access_.write, waiting] {
                const Record record = waiting->take();
                write(record);
                return record;
            },
            [this](const Record &record) {
                write_ended(false);
                for (const Listener &f : on_written_)
                    f(record);
            },
            only_counts ? OnFailure::count : options_.on_failure, [this] { write_ended(true); });
        waiting_place_ = tab_.queued_calls();
    }

    qint64 get_field(size_t index) const override { return fields_[index].get(record_); }
    void set_field(size_t index, qint64 value) override { fields_[index].set(record_, value); }
    void tell_listeners() override {
        for (const Listener &f : listeners_)
            f(record_);
    }
    bool may_write() const override { return !write_if_ || write_if_(record_); }

    Access<Record> access_;
    Record record_{};
    std::vector<Accessor> fields_;
    std::vector<Listener> listeners_, on_written_;
    Condition write_back_if_, write_if_;
    std::weak_ptr<Waiting> waiting_; // of the user's last write; gone once it has ended
    int waiting_place_ = 0;          // its number among the tab's calls
};
