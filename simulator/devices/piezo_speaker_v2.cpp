#include "simulator/devices/sounds.h"

// Returns the settings of a sound and its remaining duration.
static json get_sound(SimulatedDevice &device, const std::string &sound) {
    json values = device.get("get_" + sound);
    values["duration_remaining"] = values["duration"] == ENDLESS ? ENDLESS : device.remaining(sound);
    return values;
}

// The frequency moves up and down between two limits.
static int get_alarm_frequency(const SimulatedDevice &device, const json &alarm) {
    const int elapsed = int(1000 * device.seconds());
    const int start = alarm["start_frequency"], range = alarm["end_frequency"].get<int>() - start;
    const int way = elapsed / std::max(1, alarm["step_delay"].get<int>()) * alarm["step_size"].get<int>();
    return range <= 0 ? start : start + range - std::abs(way % (2 * range) - range);
}

static const Behaviour piezo_speaker_v2("piezo_speaker_v2", [](SimulatedDevice &device) {
    device.on("set_beep",
              [&](const json &beep) { play_sound(device, "beep", beep["duration"], "CALLBACK_BEEP_FINISHED"); });
    device.on("set_alarm",
              [&](const json &alarm) { play_sound(device, "alarm", alarm["duration"], "CALLBACK_ALARM_FINISHED"); });
    device.answer("get_beep", [&] { return get_sound(device, "beep"); });
    device.answer("get_alarm", [&] {
        json alarm = get_sound(device, "alarm");
        alarm["current_frequency"] = alarm["duration_remaining"] == 0 ? 0 : get_alarm_frequency(device, alarm);
        return alarm;
    });
    device.on("update_frequency", [&](const json &frequency) { device.store("get_beep", {{"frequency", frequency}}); });
    device.on("update_volume", [&](const json &volume) {
        device.store("get_beep", {{"volume", volume}});
        device.store("get_alarm", {{"volume", volume}});
    });
});
