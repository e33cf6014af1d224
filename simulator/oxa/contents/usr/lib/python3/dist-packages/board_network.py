"""The networks around the board, and the connections that NetworkManager has stored."""
import collections
import configparser
import os
import re
import uuid

AccessPoint = collections.namedtuple("AccessPoint", "name address channel frequency method quality")

AIR = [
    AccessPoint("Workshop", "4C:5E:0C:7A:10:01", 6, 2437, "WPA2", 82),
    AccessPoint("Caf\u00e9 \"Zur Post\"", "4C:5E:0C:7A:10:02", 11, 2462, None, 47),
    AccessPoint("Greenhouse", "4C:5E:0C:7A:10:03", 1, 2412, "WPA1", 64),
    AccessPoint("Old Radio", "4C:5E:0C:7A:10:04", 3, 2422, "WEP", 21),
]

CONNECTIONS = "/etc/NetworkManager/system-connections/"
ACTIVE = "/run/active-connections"  # their UUIDs, one per line


def read_config(path):
    config = configparser.RawConfigParser(delimiters=("=",), strict=False)
    config.read(path, encoding="utf-8")
    return config


def write_config(config, path):
    with open(os.open(path, os.O_WRONLY | os.O_CREAT | os.O_TRUNC, 0o600), "w", encoding="utf-8") as config_file:
        config.write(config_file, space_around_delimiters=False)


def escape(text):
    """Escapes text for GLib's key files."""
    return re.sub("^ +", lambda blanks: "\\s" * len(blanks.group()), text.replace("\\", "\\\\"))


def describe_name(name):
    """Formats an SSID: as text if it is printable ASCII, else as a list of byte values."""
    if all(" " <= character <= "~" for character in name):
        return escape(name.replace(";", "\\;"))
    return "".join("%d;" % byte for byte in name.encode("utf-8", "surrogateescape"))


def get_connections():
    if not os.path.isdir(CONNECTIONS):
        return {}
    configs = {name: read_config(CONNECTIONS + name) for name in sorted(os.listdir(CONNECTIONS))}
    return {config["connection"]["uuid"]: (name, config) for name, config in configs.items()}


def find_connection(name):
    return [key for key, (_, config) in get_connections().items() if config["connection"]["id"] == name][0]


def add_connection(name, kind, interface, sections):
    key = str(uuid.uuid4())
    config = configparser.RawConfigParser()
    config.read_dict({"connection": {"id": name, "uuid": key, "type": kind, "interface-name": interface}, **sections,
                      "ipv6": {"method": "auto"}})
    os.makedirs(CONNECTIONS, exist_ok=True)
    write_config(config, CONNECTIONS + name.replace("/", "*"))
    return key


def change_connection(name, section, key, value):
    file_name, config = get_connections()[find_connection(name)]
    if not config.has_section(section):
        config.add_section(section)
    config[section][key] = value
    write_config(config, CONNECTIONS + file_name)


def get_active():
    if not os.path.exists(ACTIVE):
        return []
    with open(ACTIVE) as active_file:
        known = get_connections()
        return [key for key in active_file.read().split() if key in known]


def set_active(keys):
    with open(ACTIVE, "w") as active_file:
        active_file.write("\n".join(keys))


def activate(key):
    set_active([other for other in get_active() if other != key] + [key])


def deactivate(key):
    set_active([other for other in get_active() if other != key])


def get_wicd_network():
    """Returns the name of the wireless network to which wicd connects, or None if it uses the cable."""
    with open("/etc/qn_image_version") as version:
        if [int(number) for number in version.read().split()[0].split(".")] >= [1, 10]:
            return None
    config = read_config("/etc/wicd/wireless-settings.conf")
    wired = read_config("/etc/wicd/wired-settings.conf")
    if wired.get("wired-default", "default", fallback="") == "True":
        return None
    return next((config[key]["essid"] for key in config.sections() if config[key].get("automatic") == "True"), None)


def get_connected_interface():
    """Without an active connection, this is the cable, which needs no settings."""
    if get_wicd_network() is not None:
        return "wlan0"
    connections = get_connections()
    for key in get_active():
        return connections[key][1]["connection"]["interface-name"]
    return "eth0"
