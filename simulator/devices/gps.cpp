#include "simulator/devices/gps_receiver.h"

static const Behaviour gps("gps", [](SimulatedDevice &device) {
    const GpsReceiver receiver(device);
    device.live("get_coordinates", [receiver] {
        json coordinates = receiver.get_coordinates();
        for (const int value : {180, 100, 150, 420}) // dilution of precision and the error in centimetres
            coordinates.push_back(receiver.has_fix() ? value : 0);
        return coordinates;
    });
    device.live("get_status", [receiver] {
        return json{receiver.has_fix() ? 3 : 1, receiver.find_satellites(5).size(),
                    receiver.has_fix() ? receiver.find_satellites(45).size() : 0};
    });
});
