# Functions for scripts that use ModemManager, or the modems of NetworkManager. They need prelude_network.py, too.

import os
import xml.etree.ElementTree as ElementTree

MARKER = '/etc/qn_mobile_internet_enabled'  # holds the configuration; exists while the service is on
MARKER_KEYS = ['modem-imei', 'dial-number', 'apn', 'user', 'password', 'sim-pin']

NM_DEVICE_MODEM, NM_ACTIVATED = 8, 100
MM = 'org.freedesktop.ModemManager1'
MM_MODEMS = '/org/freedesktop/ModemManager1/Modem'


def get_mm(path, interface):
    import dbus
    return dbus.Interface(dbus.SystemBus().get_object(MM, path), interface)


def get_mm_property(path, name, interface='.Modem'):
    return get_mm(path, 'org.freedesktop.DBus.Properties').Get(MM + interface, name)


def get_modems():
    tree = ElementTree.fromstring(get_mm(MM_MODEMS, 'org.freedesktop.DBus.Introspectable').Introspect())
    names = [node.get('name', '') for node in tree.findall('node')]
    return [MM_MODEMS + '/' + name for name in names if name.isdigit()]


def find_modem(imei):
    for modem in get_modems():
        if get_mm_property(modem, 'EquipmentIdentifier') == imei:
            return modem
    return None


def read_marker():
    values = read_section(MARKER, 'configuration') if os.path.exists(MARKER) else {}
    return [values.get(key, '') for key in MARKER_KEYS]


# Returns NetworkManager's device for the modem if it is connected, or None.
def find_uplink(modem):
    port = get_mm_property(modem, 'PrimaryPort')
    for device in get_nm_devices(NM_DEVICE_MODEM):
        if get_nm_property(device, '.Device', 'State') == NM_ACTIVATED and \
           get_nm_property(device, '.Device', 'Interface') == port:
            return device
    return None


# Returns the D-Bus paths of the active connections, each with its settings.
def get_active_connections():
    connections = []
    for active in get_nm_property(NM_PATH, '', 'ActiveConnections'):
        connection = get_nm_property(active, '.Connection.Active', 'Connection')
        connections.append((active, get_nm(connection, '.Settings.Connection').GetSettings()['connection']))
    return connections
