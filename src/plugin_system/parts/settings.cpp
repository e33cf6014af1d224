#include "plugin_system/parts/settings.h"

#include <QLineEdit>
#include <QScopedValueRollback>

#include "widgets/controls.h"
#include "widgets/typing.h"

constexpr int GATHER_MS = 50;

static QSlider *slider_of(const ValueControl &control) {
    const auto *slider = std::get_if<SliderSpin *>(&control);
    return slider ? (*slider)->slider() : nullptr;
}

static QAbstractSpinBox *spin_of(const ValueControl &control) {
    const auto *slider = std::get_if<SliderSpin *>(&control);
    return slider ? (*slider)->spin() : qobject_cast<QAbstractSpinBox *>(widget_of(control));
}

bool SettingsBase::Field::is_being_edited() const {
    const QAbstractSpinBox *spin = spin_of(control);
    const QSlider *slider = slider_of(control);
    return spin && (is_typed(spin) || (slider && slider->isSliderDown()) ||
                    get_value(control) != shown); // changed in steps, but editing hasn't finished
}

SettingsBase::SettingsBase(PluginBase &tab, Place place, const SettingsOptions &options)
    : QObject(&tab), tab_(tab), options_(options), device_values_(tab), place_(std::move(place)) {
    connect(&tab, &PluginBase::started, this, [this] {
        // Edits waiting to be saved are kept. Those held back by write_if() are dropped, since nothing shows them.
        if (options_.when == WriteWhen::edited)
            set_unsent(false);
        read();
    });
    gathering_.setSingleShot(true);
    gathering_.setInterval(GATHER_MS);
    connect(&gathering_, &QTimer::timeout, this, &SettingsBase::write);
}

void SettingsBase::add_control(const QString &label, const ValueControl &control, const QString &unit) {
    const size_t index = fields_.size();
    fields_.push_back({control, {}});
    QWidget *widget = widget_of(control);
    if (place_)
        place_(label, widget, unit);
    forbid(widget, this, !known_);

    QSlider *slider = slider_of(control);
    // A slider reports an unchanged number only when the user presses Enter to repeat a command. Leaving its field
    // unchanged must not move a motor.
    on_change(control, options_.when == WriteWhen::edited ? Report::when_finished : Report::each_step, this,
              [this, index, is_slider = slider != nullptr] { edited(index, is_slider || may_differ_); });
    if (QAbstractSpinBox *spin = spin_of(control)) {
        follow_typing(spin);
        connect(spin, &QAbstractSpinBox::editingFinished, this, [this, index] { edited(index); });
        // Otherwise, a digit that was typed and deleted again would be written.
        connect(spin->findChild<QLineEdit *>(), &QLineEdit::textChanged, this, [this, index] {
            if (known_ && !filling_ && get_value(fields_[index].control) != fields_[index].shown)
                fill_behind_text(index);
        });
    }
    if (slider) { // if it was held but not moved, it has missed values from the device
        const auto catch_up = [this, index] {
            if (known_ && !is_typed(spin_of(fields_[index].control)))
                fill(index);
        };
        connect(slider, &QSlider::sliderReleased, this, catch_up, Qt::QueuedConnection);
    }
}

std::vector<QWidget *> SettingsBase::widgets() const {
    std::vector<QWidget *> widgets;
    for (const Field &field : fields_)
        widgets.push_back(widget_of(field.control));
    return widgets;
}

void SettingsBase::read() {
    if (gathering_.isActive())
        write();
    ask();
}

void SettingsBase::read_regularly() {
    if (!device_values_.is_pending())
        read();
}

void SettingsBase::set_known(bool known) {
    known_ = known;
    for (QWidget *widget : widgets())
        forbid(widget, this, !known);
}

void SettingsBase::forget() {
    if (gathering_.isActive())
        write();
    device_values_.drop();
    set_unsent(false);
    set_known(false);
}

void SettingsBase::keep_shown() {
    set_known(true);
    may_differ_ = true;
    for (size_t i = 0; i < fields_.size(); ++i) {
        fields_[i].shown = get_value(fields_[i].control);
        if (fields_[i].shown)
            set_field(i, *fields_[i].shown);
    }
}

void SettingsBase::show_again() {
    if (known_)
        fill_all(WriteBack::never);
}

void SettingsBase::set_limits(const std::function<void()> &change) {
    std::vector<Field *> moving;
    std::vector<std::function<void()>> typed;
    for (size_t i = 0; i < fields_.size(); ++i) {
        if (QAbstractSpinBox *spin = spin_of(fields_[i].control); spin && is_typed(spin)) {
            typed.push_back(keep_typed(spin));
            fill(i); // a typed number that is out of the new limits falls back to this value
        } else if (fields_[i].is_being_edited()) {
            continue;
        }
        moving.push_back(&fields_[i]);
    }
    const QScopedValueRollback filling(filling_, true);
    change();
    for (Field *field : moving)
        field->shown = get_value(field->control);
    for (const auto &show_typed : typed)
        show_typed();
}

void SettingsBase::link(SettingsBase *other) {
    changing_.push_back(other);
    other->changing_.push_back(this);
}

void SettingsBase::fill(size_t index) {
    Field &field = fields_[index];
    const QScopedValueRollback filling(filling_, true);
    set_value(field.control, get_field(index));
    field.shown = get_value(field.control);
}

void SettingsBase::fill_behind_text(size_t index) {
    QAbstractSpinBox *spin = spin_of(fields_[index].control);
    if (!is_typed(spin) || spin->hasAcceptableInput())
        return;
    const auto show_typed = keep_typed(spin);
    fill(index);
    show_typed();
}

void SettingsBase::fill_all(WriteBack write_back) {
    if (!known_) { // the controls were disabled, so they have no edits
        set_known(true);
        for (Field &field : fields_)
            field.shown = get_value(field.control);
    }
    may_differ_ = false;

    std::vector<qint64> told(fields_.size());
    for (size_t i = 0; i < told.size(); ++i)
        told[i] = get_field(i);
    // Each change writes all values as the controls show them. Controls that aren't filled yet still have the old ones.
    const bool stepwise = write_back == WriteBack::each_change;
    for (size_t i = 0; stepwise && i < told.size(); ++i) {
        if (const auto value = get_value(fields_[i].control); value && !fields_[i].is_being_edited())
            set_field(i, *value);
    }

    bool changed = false, moved = false;
    for (size_t i = 0; i < told.size(); ++i) {
        Field &field = fields_[i];
        set_field(i, told[i]);
        if (field.is_being_edited()) {
            field.shown = told[i];
            fill_behind_text(i);
            continue;
        }
        const auto before = get_value(field.control);
        fill(i);
        if (options_.keep_in_limits && field.shown && field.shown != told[i]) {
            set_field(i, *field.shown);
            moved = true;
        }
        if (field.shown == before || field.shown != told[i])
            continue;
        changed = true;
        if (stepwise)
            queue_write(Writer::tab);
    }
    tell_listeners();
    if (moved)
        write();
    else if (write_back == WriteBack::always || (write_back == WriteBack::changed && changed))
        queue_write(Writer::tab);
}

void SettingsBase::edited(size_t index, bool repeated) {
    Field &field = fields_[index];
    const auto value = get_value(field.control);
    if (filling_ || !known_ || !value || (value == field.shown && !repeated))
        return;
    if (!tab_.takes_edits()) {
        if (const QAbstractSpinBox *spin = spin_of(field.control); !spin || !is_typed(spin))
            fill(index);
        return;
    }
    field.shown = value;
    set_field(index, *value);
    set_unsent(true);
    if (!may_write())
        return;
    tell_listeners();
    write_in_time();
}

void SettingsBase::record_edited() {
    fill_all(WriteBack::never);
    set_unsent(true);
    write_in_time();
}

void SettingsBase::write_in_time() {
    if (options_.when == WriteWhen::saved)
        return;
    if (options_.when != WriteWhen::gathered)
        write();
    else if (!gathering_.isActive())
        gathering_.start();
}

void SettingsBase::write() {
    gathering_.stop();
    set_unsent(false);
    may_differ_ = false;
    queue_write(Writer::user);
    for (SettingsBase *settings : changing_) {
        if (settings->device_values_.is_pending()) // the pending answer is stale
            settings->ask();
    }
}

QPushButton *SettingsBase::save_button(const QString &text) {
    save_button_ = named(new QPushButton(text));
    connect(save_button_, &QPushButton::clicked, this, &SettingsBase::write);
    set_unsent(unsent_);
    return save_button_;
}

void SettingsBase::write_ended(bool failed) {
    if (!failed)
        return;
    may_differ_ = true;
    if (options_.when == WriteWhen::saved)
        set_unsent(true);
}

void SettingsBase::set_unsent(bool unsent) {
    unsent_ = unsent;
    if (save_button_)
        save_button_->setEnabled(unsent);
}
