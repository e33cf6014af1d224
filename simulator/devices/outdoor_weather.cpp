#include "simulator/devices/surroundings.h"

namespace {

// A battery-powered device outdoors, which sends its readings at regular intervals.
struct Transmitter {
    int identifier;
    double next, interval; // in seconds; next counts from the start
    json data = {};        // null until the first transmission
    double heard = 0;
};

double get_outdoor_temperature(const SimulatedDevice &device) { // °C
    return 6 + 9 * get_sunshine(device) + 0.5 * wave(device, 70s);
}

// Receives all transmitters of a sort, "station" or "sensor". Each is listed after its first transmission.
void receive(SimulatedDevice &device, const std::string &sort, const std::vector<Transmitter> &all,
             json (*measure)(SimulatedDevice &, int identifier)) {
    const auto transmitters = std::make_shared<std::vector<Transmitter>>(all);
    device.every(sort, 200ms, [&device, sort, transmitters, measure, start = device.seconds()] {
        const double now = device.seconds();
        for (Transmitter &transmitter : *transmitters) {
            if (now - start < transmitter.next)
                continue;
            transmitter.next += transmitter.interval;
            transmitter.heard = now;
            transmitter.data = measure(device, transmitter.identifier);
            if (device.get("get_" + sort + "_callback_configuration") == true) {
                json values = transmitter.data;
                values.insert(values.begin(), transmitter.identifier);
                device.callback(sort == "station" ? "CALLBACK_STATION_DATA" : "CALLBACK_SENSOR_DATA", values);
            }
        }
    });
    device.live("get_" + sort + "_identifiers", [transmitters] {
        json identifiers = json::array();
        for (const Transmitter &transmitter : *transmitters) {
            if (!transmitter.data.is_null())
                identifiers.push_back(transmitter.identifier);
        }
        return identifiers;
    });
    const json nothing = sort == "station" ? json{0, 0, 0, 0, 0, 0, false, 0} : json{0, 0, 0};
    device.live("get_" + sort + "_data", [&device, transmitters, nothing](const json &identifier) {
        for (const Transmitter &transmitter : *transmitters) {
            if (transmitter.identifier != identifier || transmitter.data.is_null())
                continue;
            json values = transmitter.data;
            values.push_back(int(device.seconds() - transmitter.heard));
            return values;
        }
        return nothing;
    });
}

} // namespace

static const Behaviour outdoor_weather("outdoor_weather", [](SimulatedDevice &device) {
    receive(device, "station", {{97, 1, 12}, {203, 25, 17}}, [](SimulatedDevice &device, int identifier) {
        const double wind = 30 + 25 * wave(device, 40s, identifier);
        const double direction = 4 + 3 * wave(device, 100s);
        return json{10 * get_outdoor_temperature(device),
                    72 - 20 * get_sunshine(device),
                    wind,
                    1.5 * wind,
                    1'234 + device.seconds() / 20,
                    direction,
                    identifier == 203};
    });
    receive(device, "sensor", {{12, 1, 10}, {130, 35, 15}}, [](SimulatedDevice &device, int identifier) {
        const double difference = identifier == 130 ? -3 : 0; // in the shade
        return json{10 * (get_outdoor_temperature(device) + difference), 68 - 15 * get_sunshine(device)};
    });
});
