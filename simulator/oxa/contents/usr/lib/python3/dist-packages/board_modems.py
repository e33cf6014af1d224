"""The board's mobile modems, which are listed in /var/lib/modems.json, and ModemManager's answers about them."""
import json

import board_network

MODEMS = "/org/freedesktop/ModemManager1"
DEVICES = "/org/freedesktop/NetworkManager/Modems/"  # NetworkManager's paths
CONNECTED = 11


def read_modems():
    with open("/var/lib/modems.json") as modems_file:
        return json.load(modems_file)


def is_connected(modem):
    connections = board_network.get_connections()
    return any(connections[key][1]["connection"]["interface-name"] == modem["port"]
               for key in board_network.get_active())


def Introspect(path):
    return "<node>" + "".join('<node name="%d"/>' % i for i in range(len(read_modems()))) + "</node>"


def Enable(path, on):
    pass


def Get(path, interface, name):
    modem = read_modems()[int(path.split("/")[-1])]
    state = CONNECTED if is_connected(modem) else modem["state"]
    return {"EquipmentIdentifier": modem["imei"], "State": state, "StateFailedReason": modem.get("failure", 0),
            "Sim": path.replace("/Modem/", "/SIM/"), "SignalQuality": (modem["signal"], True),
            "PrimaryPort": modem["port"], "Manufacturer": modem["maker"], "Model": modem["model"],
            "UnlockRetries": {2: modem.get("pin_tries", 3)}, "OperatorName": modem["operator"]}[name]


def get_device_property(path, name):
    port = path[len(DEVICES):]
    modem = [modem for modem in read_modems() if modem["port"] == port][0]
    return {"DeviceType": 8, "State": 100 if is_connected(modem) else 30, "Interface": port, "IpInterface": "wwan0",
            "Ip4Config": path, "AddressData": [{"address": "10.64.3.17", "prefix": 30}], "Gateway": "10.64.3.18"}[name]
