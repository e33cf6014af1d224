#include "bindings/quorblet_outdoor_weather.h"
#include "core/numbers.h"
#include "plugin_system/device_tab.h"
#include "widgets/controls.h"
#include "widgets/readable_color.h"
#include "widgets/value_row.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QSignalBlocker>

namespace outdoor_weather {

// A selector for the stations, or for the sensors, that the module receives. Shows the latest data of the selected one.
template <class Data> class Transmitters : public QWidget {
public:
    struct Value {
        QString label, unit;
        std::function<QString(const Data &)> text;
    };

    // sort is "Station" or "Sensor".
    Transmitters(PluginBase &tab, const QString &sort, std::function<std::vector<uint8_t>()> get_identifiers,
                 std::function<Data(int)> get_data, std::vector<Value> values)
        : tab_(tab), nothing_found_("No " + sort + "s found"), get_data_(std::move(get_data)) {
        setObjectName(sort.toLower());
        selector_ = add_row(this, sort + " Identifier:", new QComboBox);
        selector_->setSizeAdjustPolicy(QComboBox::AdjustToContents);
        for (Value &value : values)
            values_.emplace_back(add_value_row(form_layout(this), value.label, NOT_KNOWN, value.unit),
                                 std::move(value.text));
        show_identifiers({});

        connect(selector_, qOverload<int>(&QComboBox::currentIndexChanged), this, [this] {
            clear();
            refresh();
        });
        tab.read_every(10'000, std::move(get_identifiers),
                       [this](const std::vector<uint8_t> &identifiers) { show_identifiers(identifiers); });
        auto *timer = new QTimer(this);
        timer->setInterval(250);
        connect(timer, &QTimer::timeout, this, &Transmitters::refresh);
        connect(&tab, &PluginBase::started, timer, qOverload<>(&QTimer::start));
        connect(&tab, &PluginBase::stopped, timer, &QTimer::stop);
    }

private:
    static constexpr const char *NOT_KNOWN = "---";

    void show_identifiers(const std::vector<uint8_t> &identifiers) {
        if (selector_->count() > 0 && identifiers == identifiers_)
            return; // rebuilding would disturb an open list
        identifiers_ = identifiers;
        const QVariant selected = selector_->currentData();
        {
            const QSignalBlocker silence(selector_);
            selector_->clear();
            for (const uint8_t identifier : identifiers)
                selector_->addItem(QString::number(identifier), identifier);
            if (identifiers.empty())
                selector_->addItem(nothing_found_);
            selector_->setCurrentIndex(std::max(0, selector_->findData(selected)));
            selector_->setEnabled(!identifiers.empty());
        }
        if (selector_->currentData() != selected)
            clear();
        refresh();
    }

    void refresh() {
        const QVariant selected = selector_->currentData();
        if (!selected.isValid() || selected == awaited_)
            return;
        awaited_ = selected;
        const auto answered = [this, selected] {
            if (awaited_ == selected)
                awaited_.clear();
        };
        tab_.read_for(
            this, [get_data = get_data_, identifier = selected.toInt()] { return get_data(identifier); },
            [this, selected, answered](const Data &data) {
                answered();
                if (selector_->currentData() != selected)
                    return;
                for (const auto &[label, text] : values_)
                    label->setText(text(data));
            },
            OnFailure::count, answered);
    }

    void clear() {
        for (const auto &[label, text] : values_)
            label->setText(NOT_KNOWN);
    }

    PluginBase &tab_;
    const QString nothing_found_;
    const std::function<Data(int)> get_data_;
    QComboBox *selector_;
    std::vector<std::pair<QLabel *, std::function<QString(const Data &)>>> values_;
    std::vector<uint8_t> identifiers_;
    QVariant awaited_; // identifier of the pending request
};

static QString tenths(qint64 value) {
    return fixed(double(value) / 10, 1);
}

static QString warning(const QString &text) {
    return QString("<font color='%1'>%2</font>").arg(readable_name("red"), text);
}

static QString wind_direction(uint8_t direction) {
    static const char *const NAMES[] = {"N", "NNE", "NE", "ENE", "E", "ESE", "SE", "SSE",
                                        "S", "SSW", "SW", "WSW", "W", "WNW", "NW", "NNW"};
    return direction < int(std::size(NAMES)) ? NAMES[direction] : warning("Unknown (Station Error)");
}

static QString battery_level(bool is_low) {
    return is_low ? warning("Low") : "OK";
}

class OutdoorWeather final : public DeviceTab<QuorbletOutdoorWeather> {
public:
    OutdoorWeather(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info) : DeviceTab(ipcon, std::move(info)) {
        const auto temperature = [](const auto &data) { return tenths(data.temperature); };
        const auto humidity = [](const auto &data) { return QString::number(data.humidity); };
        const auto last_change = [](const auto &data) { return QString::number(data.last_change); };

        using Station = QuorbletOutdoorWeather::StationData;
        auto *stations = new Transmitters<Station>(
            *this, "Station", [device = device] { return device.get_station_identifiers(); },
            [device = device](int identifier) { return device.get_station_data(identifier); },
            {{"Temperature:", "°C", temperature},
             {"Humidity:", "%RH", humidity},
             {"Wind Speed:", "m/s", [](const Station &data) { return tenths(data.wind_speed); }},
             {"Gust Speed:", "m/s", [](const Station &data) { return tenths(data.gust_speed); }},
             {"Rain:", "mm", [](const Station &data) { return tenths(data.rain); }},
             {"Wind Direction:", "", [](const Station &data) { return wind_direction(data.wind_direction); }},
             {"Battery Level:", "", [](const Station &data) { return battery_level(data.battery_low); }},
             {"Last Change:", "seconds ago", last_change}});
        auto *sensors = new Transmitters<QuorbletOutdoorWeather::SensorData>(
            *this, "Sensor", [device = device] { return device.get_sensor_identifiers(); },
            [device = device](int identifier) { return device.get_sensor_data(identifier); },
            {{"Temperature:", "°C", temperature},
             {"Humidity:", "%RH", humidity},
             {"Last Change:", "seconds ago", last_change}});

        auto *columns = new QHBoxLayout(this);
        columns->addStretch();
        columns->addWidget(stations);
        columns->addStretch();
        columns->addWidget(sensors);
        columns->addStretch();
    }
};

static const RegisterTab<OutdoorWeather> registered{"outdoor_weather"};

} // namespace outdoor_weather
