#include "data_logger/device_impl.h"

#include "bindings/device.h"
#include "data_logger/data_logger.h"
#include "data_logger/event_logger.h"
#include "data_logger/logger_timer.h"
#include "data_logger/option_keeper.h"

using nlohmann::json;

DeviceImpl::DeviceImpl(const json &entry, OptionKeeper &keeper, DataLogger &engine)
    : entry_(entry),
      keeper_(keeper),
      kind_(keeper.kind()),
      device_(*keeper.device()),
      engine_(engine),
      uid_(entry.at("uid").get<std::string>()) {}

std::vector<std::unique_ptr<LoggerTimer>> DeviceImpl::create_timers() {
    EventLogger::debug("[devices:" + kind_.name + "]");
    const json &values = entry_.at("values");
    std::vector<std::unique_ptr<LoggerTimer>> timers;
    for (const ValueSpec &value : kind_.values) {
        if (!values.contains(value.name))
            continue;
        auto interval = values[value.name].at("interval").get<double>();
        if (interval > 0 && value.listen)
            value.listen(device_);
        timers.push_back(std::make_unique<LoggerTimer>(interval, [this, &value] { sample(value); }));
    }
    return timers;
}

void DeviceImpl::sample(const ValueSpec &value) const {
    std::string time = engine_.format_current_time(); // for an error of ensure()
    try {
        Reading reading;
        int restarts;
        do {
            restarts = keeper_.ensure(); // the value has to be measured with the configured options
            time = engine_.format_current_time();
            reading = value.read(device_);
            // Read again if the device has restarted meanwhile. Collected input (listen) can't be read twice.
        } while (!value.listen && keeper_.ensure() != restarts);
        send_reading(value, time, reading);
    } catch (const std::exception &exception) {
        send_error(time, value.name, value.name, exception.what());
    }
}

void DeviceImpl::send_reading(const ValueSpec &value, const std::string &time, const Reading &reading) const {
    for (const ReadingPart &part : reading) {
        std::string name = part.key.empty() ? value.name : value.name + ":" + part.key;
        if (value.subvalues.empty())
            send(time, name, part.texts.at(0), value.unit);
        for (size_t i = 0; i < value.subvalues.size(); ++i) {
            const Subvalue &subvalue = value.subvalues[i];
            std::string variable = name + "-" + subvalue.name;
            try {
                if (entry_.at("values").at(value.name).at("subvalues").at(subvalue.name).get<bool>())
                    send(time, variable, part.texts.at(i), subvalue.unit);
            } catch (const std::exception &exception) {
                return send_error(time, variable, name, exception.what());
            }
        }
    }
}

void DeviceImpl::send(const std::string &time, const std::string &variable, const std::string &raw,
                      const std::string &unit) const {
    engine_.add_to_queue({time, kind_.name, uid_, variable, raw, unit});
}

void DeviceImpl::send_error(const std::string &time, const std::string &variable, const std::string &where,
                            const std::string &text) const {
    send(time, variable, "ERROR[" + kind_.name + "-" + where + "]: " + text, "");
}
