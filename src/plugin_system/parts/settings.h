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

// What is written back when the controls are filled from the device.
enum class WriteBack {
    never,
    each_change, // for each control that changes, all values as they are then
    changed,     // the values that were read, if a control has changed
    always       // the values that were read
};
enum class WriteWhen {
    edited,    // when editing ends
    each_step, // also at every digit
    gathered,  // like each_step, but one write for all changes within 50 ms
    saved      // see save_button()
};

struct SettingsOptions {
    WriteBack write_back = WriteBack::never;
    OnFailure on_failure = OnFailure::report;
    WriteWhen when = WriteWhen::edited;
    bool keep_in_limits = false; // clamps values to the limits of their controls, in the device, too
};

// Adds a control to a window, with a label before and a unit after it. Both may be empty. An empty Place is for
// controls that are already in a layout.
using Place = std::function<void(const QString &label, QWidget *control, const QString &unit)>;

// The part of SettingsGroup that doesn't depend on Record.
//
// From the first key until editing ends, a field belongs to the user: answers don't fill it, and writes don't include
// its unfinished value. A finished edit makes all earlier reads stale.
class SettingsBase : public QObject {
public:
    void read();           // as each start of the tab does; drops an answer that is still pending
    void read_regularly(); // does nothing while an answer is pending, or a slow one would always be dropped
    void write();          // all current values, as save_button() does
    void show_again();     // after the limits of a control have changed
    // Runs change, which sets new limits for controls. Values that move with them don't count as edits.
    void set_limits(const std::function<void()> &change);
    // Links two groups: in the device, a write of one also changes the other.
    void link(SettingsBase *other);
    bool is_reading() const { return device_values_.is_pending(); }
    std::vector<QWidget *> widgets() const;
    // For WriteWhen::saved. The button writes all values, and is enabled while there are unsaved edits. Tabs place it.
    QPushButton *save_button(const QString &text);

protected:
    SettingsBase(PluginBase &tab, Place place, const SettingsOptions &options);

    void add_control(const QString &label, const ValueControl &control, const QString &unit);
    // Fills the controls from the record, then writes back what write_back says.
    void fill_all(WriteBack write_back);
    void keep_shown(); // for values that can't be read
    void forget();

    virtual void ask() = 0;
    virtual qint64 get_field(size_t index) const = 0;
    virtual void set_field(size_t index, qint64 value) = 0;
    // A write by the user replaces an earlier one that is still the last call in the tab's queue. A write-back by the
    // tab is always sent, and its failures are at most counted.
    enum class Writer { user, tab };
    virtual void queue_write(Writer writer) = 0; // calls write_ended()
    virtual void tell_listeners() = 0;
    virtual bool may_write() const = 0;

    void write_ended(bool failed);
    void record_edited();

    PluginBase &tab_;
    const SettingsOptions options_;
    Question device_values_;
    bool known_ = false;  // the record is valid
    bool unsent_ = false; // edits are held back by options_.when or write_if()

private:
    struct Field {
        ValueControl control;
        std::optional<qint64> shown; // as filled from the device, or as edited last

        bool is_being_edited() const;
    };

    void set_known(bool known);
    void fill(size_t index); // from the record
    // If the typed text is no valid number, e.g. empty, fills the value that the field falls back to when it is left.
    void fill_behind_text(size_t index);
    void edited(size_t index, bool repeated = false);
    void write_in_time(); // according to options_.when
    void set_unsent(bool unsent);

    const Place place_;
    std::vector<Field> fields_;
    std::vector<SettingsBase *> changing_{this}; // groups whose values in the device may change with a write
    QPointer<QPushButton> save_button_;
    QTimer gathering_{this};
    bool may_differ_ = false; // from the device's values: they can't be read, or the last write failed
    bool filling_ = false;    // changes come from the device, not from the user
};

// Controls for values that a device takes in one call. Each is bound to a field of the record that the getter returns:
//
//     auto *configuration = panel.add_settings(access(device, &Dev::get_configuration, &Dev::set_configuration));
//     configuration->add("Full Scale:", &Configuration::full_scale, choice({"2 g", "4 g", "8 g"}))
//         ->add("Debounce:", &Configuration::debounce, number(0, 255, 100, " ms"));
//
// The controls are disabled until the record has been read, which is retried after a failure. An edit changes its own
// field and writes the whole record, so values that no control shows, or only rounded, are preserved. Without a change,
// nothing is written. While a device doesn't answer, newer values replace queued ones, but don't overtake other calls.
// Filling the controls emits their signals and calls the listeners, but writes only what options.write_back says.
template <class Record> class SettingsGroup final : public SettingsBase {
public:
    using Listener = std::function<void(const Record &)>;
    using Condition = std::function<bool(const Record &)>;

    SettingsGroup(PluginBase &tab, Access<Record> access, Place place, const SettingsOptions &options = {})
        : SettingsBase(tab, std::move(place), options), access_(std::move(access)) {}

    // field is a pointer to a member, or a function that returns a reference into the record.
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
    // For a record that is a single number.
    SettingsGroup *add(const QString &label, const ValueControl &control, const QString &unit = {}) {
        return add(label, [](Record &value) -> Record & { return value; }, control, unit);
    }

    // Switches the controls to other values, e.g. of another output. Without a read function, they keep what they show,
    // and each is written when its editing ends, changed or not.
    void turn_to(Access<Record> access) {
        forget();
        access_ = std::move(access);
        waiting_.reset();
        read();
    }

    const Record &values() const { return record_; }
    // Shows and writes a change that the user has made elsewhere. Does nothing until the values are known.
    template <class F> void edit(F change) {
        if (!known_)
            return;
        change(record_);
        record_edited();
    }
    // For values that the device has changed by itself. Writes nothing. Ignored while a newer edit isn't written yet.
    void show_values(const Record &values) {
        if (unsent_ || !waiting_.expired())
            return;
        if (device_values_.is_pending()) // the pending answer is stale
            ask();
        amend(values);
    }
    // Replaces the values without writing them: they are sent with the user's next edit.
    void amend(const Record &values) {
        record_ = values;
        fill_all(WriteBack::never);
    }
    // Calls f with the values as soon as they are known, and whenever the user or the device changes them.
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
    void on_written(Listener f) { on_written_.push_back(std::move(f)); } // f gets the values of each successful write
    void write_back_if(Condition f) { write_back_if_ = std::move(f); }   // restricts options.write_back to some values
    void write_if(Condition f) { write_if_ = std::move(f); } // holds edits back until the values meet the condition

private:
    struct Accessor {
        std::function<qint64(const Record &)> get;
        std::function<void(Record &, qint64)> set;
    };
    // The values of a queued write. Newer ones replace them until it starts.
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
        device_values_.ask(access_.read, [this](const Record &record) {
            if (unsent_)
                return;
            record_ = record;
            fill_all(write_back_if_ && !write_back_if_(record) ? WriteBack::never : options_.write_back);
        });
    }

    void queue_write(Writer writer) override {
        // Otherwise, a velocity that is set after a brake would overtake it.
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
    std::weak_ptr<Waiting> waiting_; // of the user's last write; expires when that has ended
    int waiting_place_ = 0;          // number of calls that the tab had queued up to that write
};
