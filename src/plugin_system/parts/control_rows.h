#pragma once

#include <QBoxLayout>
#include <QFrame>
#include <QPushButton>

#include "plugin_system/device_tab.h"
#include "plugin_system/parts/settings.h"
#include "widgets/controls.h"

// A widget and the text before it.
struct Control {
    QString label; // empty if the widget says itself what it is
    QWidget *widget;
};

template <class F> Control button(const QString &text, F on_click) {
    auto *button = named(new QPushButton(text), text);
    QObject::connect(button, &QPushButton::clicked, button, std::move(on_click));
    return {{}, button};
}

// Rows of controls, each spread over its width. All that a tab without plots needs, and the lower part of one with
// plots (MeasuringPanel). A device kind fills them with a function, as it does a MeasuringPanel.
class ControlRows : public QWidget {
public:
    explicit ControlRows(PluginBase &tab) : ControlRows(tab, nullptr) {}

    PluginBase &tab; // to poll, to queue calls and to follow callbacks

    void add_control(const Control &control, const QString &unit = {});
    void center_controls(); // of the present row, instead
    void pack_controls();   // to the left, but for the last one. For rows some of whose controls hide at times
    void next_control_row();
    void add_row(QWidget *widget); // of something else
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

    // Reads a value each time the tab starts.
    template <class G, class R> void read_at_start(G getter, R on_result) {
        connect(&tab, &PluginBase::started, this,
                [=, question = std::make_shared<Question>(tab)] { question->ask(getter, on_result); });
    }

protected:
    ControlRows(PluginBase &tab, QLayout *above); // which gets the space, and is set off by a line

private:
    const bool has_line_;
    QFrame *const line_;
    QVBoxLayout *const rows_;
    QHBoxLayout *control_row_ = nullptr;
};

// The tab of a device kind that build fills.
template <class Panel, class Dev, void (*build)(Panel &, const Dev &)> class PanelTab final : public DeviceTab<Dev> {
public:
    PanelTab(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info) : DeviceTab<Dev>(ipcon, std::move(info)) {
        build(*new Panel(*this), this->device);
    }
};

template <class Dev, void (*build)(ControlRows &, const Dev &)> using ControlTab = PanelTab<ControlRows, Dev, build>;
