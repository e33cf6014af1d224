"""Stand-ins for wicd, NetworkManager and ModemManager, as far as the board's scripts use them."""
import os
import socket
import struct

import board_modems
import board_network
import netifaces

NM = "org.freedesktop.NetworkManager"
NM_PATH = "/org/freedesktop/NetworkManager"
KEY_MANAGEMENT_PSK = 0x100

String, ByteArray, UInt32 = str, bytes, int


class DBusException(Exception):
    pass


def Array(items, signature=None):
    return list(items)


def Dictionary(items, signature=None):
    return dict(items)


class SystemBus(object):
    def get_object(self, service, path):
        return path

    def list_names(self):
        return ["org.freedesktop.DBus", NM]


class Interface(object):
    def __init__(self, path, name):
        self.path, self.name = path, name

    def __getattr__(self, method):
        if self.name.startswith("org.wicd.daemon"):
            return getattr(Wicd, method)
        if self.path.startswith(board_modems.MODEMS):
            return lambda *arguments: getattr(board_modems, method)(self.path, *arguments)
        if method == "Get":
            return lambda interface, name: get_property(self.path, interface[len(NM):], name)
        return lambda *arguments: getattr(NetworkManager, method)(self.path, *arguments)


class Wicd(object):
    def GetConnectionStatus():
        return [3 if board_network.get_wicd_network() is None else 2, ["192.168.1.42"]]

    def GetIwconfig():
        return ""

    def GetCurrentNetwork(iwconfig):
        return board_network.get_wicd_network()

    def GetWiredInterface():
        return "eth0"

    def GetWirelessInterface():
        return "wlan0"

    def Scan(synchronous):
        pass

    def GetNumberOfNetworks():
        return len(board_network.AIR)

    def GetWirelessProperty(number, name):
        found = board_network.AIR[number]
        return {"essid": found.name, "bssid": found.address, "channel": found.channel, "quality": found.quality,
                "encryption": found.method is not None, "encryption_method": found.method}[name]


def number_of(path):
    return int(path.split("/")[-1])


def key_of(path):
    return path.split("/")[-1].replace("_", "-")


def path_of(kind, key):
    return NM_PATH + "/" + kind + "/" + key.replace("-", "_")


def get_property(path, interface, name):
    if path.startswith(board_modems.DEVICES):
        return board_modems.get_device_property(path, name)
    if interface == "":
        return 70 if name == "State" else [path_of("ActiveConnection", key) for key in board_network.get_active()]
    if interface == ".Settings":
        return [path_of("Settings", key) for key in board_network.get_connections()]
    if interface == ".Connection.Active":
        return 2 if name == "State" else path_of("Settings", key_of(path))
    if interface == ".AccessPoint":
        found = board_network.AIR[number_of(path)]
        flags = KEY_MANAGEMENT_PSK if found.method in ["WPA1", "WPA2"] else 1 if found.method else 0
        return {"Ssid": list(found.name.encode("utf-8", "surrogateescape")), "HwAddress": found.address, "Frequency": found.frequency,
                "Strength": found.quality, "WpaFlags": flags if found.method != "WPA2" else 0,
                "RsnFlags": flags if found.method == "WPA2" else 0}[name]
    device = netifaces.interfaces()[number_of(path)]
    if name == "ActiveAccessPoint":
        ssid = board_network.get_connections()[board_network.get_active()[0]][1]["wifi"]["ssid"]
        return [access_point for access_point in NetworkManager.GetAccessPoints(path)
                if board_network.describe_name(board_network.AIR[number_of(access_point)].name) == ssid][0]
    if name == "AccessPoints":
        return NetworkManager.GetAccessPoints(path)
    return {"Interface": device, "DeviceType": {"lo": 14, "eth0": 1, "wlan0": 2}[device]}[name]


class NetworkManager(object):
    def GetDevices(path):
        devices = [NM_PATH + "/Devices/" + str(i) for i in range(len(netifaces.interfaces()))]
        return devices + [board_modems.DEVICES + modem["port"] for modem in board_modems.read_modems()]

    def GetAccessPoints(path):
        return [NM_PATH + "/AccessPoint/" + str(i) for i in range(len(board_network.AIR))]

    def RequestScan(path, options):
        pass

    def GetSettings(path):
        config = board_network.get_connections()[key_of(path)][1]
        return {section: dict(config[section]) for section in config.sections()}

    def Delete(path):
        os.remove(board_network.CONNECTIONS + board_network.get_connections()[key_of(path)][0])

    def ReloadConnections(path):
        return True

    def AddConnection(path, wish):
        connection, gsm = wish["connection"], {key: str(value) for key, value in wish["gsm"].items()}
        return path_of("Settings", board_network.add_connection(connection["id"], connection["type"],
                                                                connection["interface-name"], {"gsm": gsm}))

    def AddAndActivateConnection(path, wish, device, access_point):
        """Names a wireless connection after its network, and drops some of the requested settings."""
        if wish["ipv4"]["method"] == "auto" and "gateway" in wish["ipv4"]:
            raise DBusException("ipv4.gateway: gateway cannot be set if there are no addresses configured")
        interface = netifaces.interfaces()[number_of(device)]
        if "802-11-wireless" in wish:
            ssid = wish["802-11-wireless"]["ssid"]
            name = ssid.decode("utf-8", "replace")
            sections = {"wifi": {"ssid": board_network.describe_name(ssid.decode("utf-8", "surrogateescape"))},
                        "ipv4": {"method": "auto"}}
            if "802-11-wireless-security" in wish:
                sections["wifi-security"] = {"key-mgmt": "wpa-psk"}
            key = board_network.add_connection(name, "wifi", interface, sections)
        else:
            ipv4 = {"method": wish["ipv4"]["method"]}
            if ipv4["method"] == "manual":
                address = wish["ipv4"]["address-data"][0]
                ipv4["address1"] = "%s/%d,%s" % (address["address"], address["prefix"], wish["ipv4"]["gateway"])
                ipv4["dns"] = socket.inet_ntoa(struct.pack("=I", wish["ipv4"]["dns"][0])) + ";"
            key = board_network.add_connection(wish["connection"]["id"], "ethernet", interface, {"ipv4": ipv4})
        board_network.activate(key)
        return path_of("Settings", key), path_of("ActiveConnection", key)

    def ActivateConnection(path, connection, device, access_point):
        board_network.activate(key_of(connection))
        return path_of("ActiveConnection", key_of(connection))

    def DeactivateConnection(path, active):
        board_network.deactivate(key_of(active))
