#pragma once

#include <QBoxLayout>
#include <QFrame>
#include <QPushButton>

#include "plugin_system/device_tab.h"
#include "plugin_system/parts/settings.h"
#include "widgets/controls.h"

// A widget and the text before it.
struct Control {
    QString label; // may be empty
    QWidget *widget;
};

template <class F> QPushButton *button(const QString &text, F on_click) {
    auto *button = named(new QPushButton(text));
    QObject::connect(button, &QPushButton::clicked, button, std::move(on_click));
    return button;
}

// Rows of controls that use the full width: the contents of a tab without plots, or the lower part of one with plots
// (MeasuringPanel). Each device kind adds them in a function, as for a MeasuringPanel.
class ControlRows : public QWidget {
public:
    explicit ControlRows(PluginBase &tab) : ControlRows(tab, nullptr) {}

    PluginBase &tab; // for polling, queued calls and callbacks

    void add_control(const Control &control, const QString &unit = {});
    void add_control(QWidget *control) { add_control({{}, control}); }
    void center_controls(); // current row: adds space at both ends, too
    void pack_controls();   // current row: moves all but the last to the left, for controls that are hidden at times
    void next_control_row();
    void add_row(QWidget *widget); // uses the full width; the next control starts a new row
    void hide_line() { line_->hide(); }

    // Controls that configure the device; see SettingsGroup.
    template <class Record>
    SettingsGroup<Record> *add_settings(Access<Record> access, const SettingsOptions &options = {}) {
        return new SettingsGroup<Record>(tab, std::move(access), place(), options);
    }
    Place place() {
        return [this](const QString &label, QWidget *control, const QString &unit) {
            add_control({label, control}, unit);
        };
    }

protected:
    ControlRows(PluginBase &tab, QLayout *above); // above gets the remaining space and is separated by a line

private:
    const bool has_line_;
    QFrame *const line_;
    QVBoxLayout *const rows_;
    QHBoxLayout *control_row_ = nullptr;
};

// A tab whose contents are added by build().
template <class Panel, class Dev, void (*build)(Panel &, const Dev &)> class PanelTab final : public DeviceTab<Dev> {
public:
    PanelTab(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info) : DeviceTab<Dev>(ipcon, std::move(info)) {
        build(*new Panel(*this), this->device);
    }
};

template <class Dev, void (*build)(ControlRows &, const Dev &)> using ControlTab = PanelTab<ControlRows, Dev, build>;
