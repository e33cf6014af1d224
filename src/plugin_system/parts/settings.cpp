#include "plugin_system/parts/settings.h"

#include <numeric>

#include <QLineEdit>
#include <QScopedValueRollback>

#include "widgets/controls.h"

constexpr int ASK_AGAIN_AFTER_MS = 1000;
constexpr int GATHER_MS = 50;

// Whether the user is in the middle of a number.
static bool is_typed(const ValueControl &control, const std::optional<qint64> &shown) {
    const auto *slider = std::get_if<SliderSpin *>(&control);
    const auto *spin = slider ? (*slider)->spin() : qobject_cast<QAbstractSpinBox *>(widget_of(control));
    return spin && shown && spin->findChild<QLineEdit *>()->isModified() &&
           (get_value(control) != shown || !spin->hasAcceptableInput());
}

SettingsBase::SettingsBase(PluginBase &tab, Place place, const SettingsOptions &options)
    : QObject(&tab), tab_(tab), options_(options), place_(std::move(place)) {
    connect(&tab, &PluginBase::started, this, &SettingsBase::read);
    gathering_.setSingleShot(true);
    connect(&gathering_, &QTimer::timeout, this, [this] { queue_write(Writer::user); });
}

void SettingsBase::add_control(const QString &label, const ValueControl &control, const QString &unit) {
    const size_t index = fields_.size();
    fields_.push_back({control, {}});
    QWidget *widget = widget_of(control);
    if (place_)
        place_(label, widget, unit);
    forbid(widget, this, !known_);
    on_change(control, options_.when == WriteWhen::edited ? Report::when_finished : Report::each_step, this,
              [this, index] { edited(index); });
}

std::vector<QWidget *> SettingsBase::widgets() const {
    std::vector<QWidget *> widgets;
    for (const Field &field : fields_)
        widgets.push_back(widget_of(field.control));
    return widgets;
}

void SettingsBase::read() {
    if (std::exchange(reading_, true))
        return;
    edited_while_reading_ = false;
    queue_read();
}

bool SettingsBase::read_ended() {
    reading_ = false;
    if (!edited_while_reading_)
        return std::ranges::none_of(fields_, [](const Field &field) {
            const auto *slider = std::get_if<SliderSpin *>(&field.control);
            return slider && (*slider)->slider()->isSliderDown(); // it must not slip out of the user's hand
        });
    if (options_.when != WriteWhen::saved)
        read(); // what was just told is from before the edit
    return false;
}

void SettingsBase::read_failed() {
    reading_ = false;
    QTimer::singleShot(ASK_AGAIN_AFTER_MS, this, [this] {
        if (tab_.is_started())
            read();
    });
}

void SettingsBase::set_known(bool known) {
    known_ = known;
    for (QWidget *widget : widgets())
        forbid(widget, this, !known);
}

void SettingsBase::forget() {
    if (gathering_.isActive()) {
        gathering_.stop();
        queue_write(Writer::user);
    }
    reading_ = failed_ = false;
    set_known(false);
}

void SettingsBase::keep_shown() {
    reading_ = false;
    set_known(true);
    for (size_t i = 0; i < fields_.size(); ++i) {
        if (const auto value = get_value(fields_[i].control))
            set_field(i, *value);
        fields_[i].shown.reset();
    }
}

void SettingsBase::show_again() {
    if (known_)
        take(WriteBack::never);
}

void SettingsBase::take(WriteBack write_back) {
    if (!known_)
        set_known(true);

    std::vector<qint64> told(fields_.size());
    for (size_t i = 0; i < told.size(); ++i)
        told[i] = get_field(i);
    // With each change all values are written as they stand: those that aren't filled yet are the old ones.
    const bool stepwise = write_back == WriteBack::each_change;
    for (size_t i = 0; stepwise && i < told.size(); ++i) {
        if (const auto value = get_value(fields_[i].control))
            set_field(i, *value);
    }

    std::vector<size_t> order = options_.fill_order;
    if (order.empty()) {
        order.resize(fields_.size());
        std::iota(order.begin(), order.end(), 0);
    }
    bool changed = false;
    for (size_t i : order) {
        Field &field = fields_[i];
        if (stepwise)
            set_field(i, told[i]);
        if (is_typed(field.control, field.shown)) {
            field.shown = told[i];
            continue;
        }
        const auto before = get_value(field.control);
        {
            const QScopedValueRollback filling(filling_, true);
            set_value(field.control, told[i]);
        }
        field.shown = get_value(field.control);
        if (field.shown == before || field.shown != told[i])
            continue;
        changed = true;
        if (stepwise)
            queue_write(Writer::tab);
    }
    set_unsaved(false);
    tell_listeners();
    if (write_back == WriteBack::always || (write_back == WriteBack::changed && changed))
        queue_write(Writer::tab);
}

void SettingsBase::edited(size_t index) {
    Field &field = fields_[index];
    const auto value = get_value(field.control);
    // A slider reports the same number again only when the user presses Enter, to have a command repeated.
    const bool repeated = std::holds_alternative<SliderSpin *>(field.control);
    if (filling_ || !known_ || !value || (value == field.shown && !failed_ && !repeated))
        return;
    field.shown = value;
    set_field(index, *value);
    if (may_write())
        record_edited();
}

void SettingsBase::record_edited() {
    edited_while_reading_ = true;
    tell_listeners();
    if (options_.when == WriteWhen::saved)
        set_unsaved(true);
    else if (options_.when != WriteWhen::gathered)
        queue_write(Writer::user);
    else if (!gathering_.isActive())
        gathering_.start(GATHER_MS);
}

QPushButton *SettingsBase::save_button(const QString &text) {
    save_button_ = named(new QPushButton(text), text);
    connect(save_button_, &QPushButton::clicked, this, &SettingsBase::save);
    set_unsaved(unsaved_);
    return save_button_;
}

void SettingsBase::save() {
    set_unsaved(false);
    queue_write(Writer::user);
}

void SettingsBase::write_ended(bool failed) {
    failed_ = failed;
    if (failed && options_.when == WriteWhen::saved)
        set_unsaved(true);
}

void SettingsBase::set_unsaved(bool unsaved) {
    unsaved_ = unsaved;
    if (save_button_)
        save_button_->setEnabled(unsaved);
}
