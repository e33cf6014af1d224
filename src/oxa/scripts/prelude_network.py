# Functions shared by the network scripts, which include this file like prelude.py.

import json
import os
import re
import stat
import sys


def print_json(value):
    sys.stdout.write(json.dumps(value, separators=(',', ':')) + '\n')


def get_arguments():
    return [text.decode('utf-8') if isinstance(text, bytes) else text for text in sys.argv[1:]]


def read_text(path):
    with open(path, 'rb') as text_file:
        return text_file.read().decode('utf-8', 'replace')


# Rejects control characters: a line break would add lines to the configuration files.
def check_texts(texts):
    for text in texts:
        if re.search(u'[\x00-\x1f\x7f-\x9f]', text):
            raise ValueError('Settings must not contain control characters')


def check_interface(name):
    if name not in os.listdir('/sys/class/net'):
        raise ValueError('There is no such network interface')


# Reads a section of a configuration file: "[section]", followed by lines "key = value". Values are taken literally.
def read_section(path, section):
    values, inside = {}, False
    for line in read_text(path).split('\n'):
        line = line.strip()
        if line.startswith('['):
            inside = line == '[' + section + ']'
        elif inside and '=' in line and line[0] not in '#;':
            key, _, value = line.partition('=')
            values[key.strip().lower()] = value.strip()
    return values


# Sets values in a section, and leaves the rest of the file as it is.
def edit_section(path, section, values):
    check_texts(values.values())
    with open(path, 'rb') as config_file:
        lines = config_file.read().decode('utf-8').rstrip('\n').split('\n')
    header = '[' + section + ']'
    begin = [line.strip() for line in lines + [header]].index(header) + 1
    lines[begin - 1:begin] = [header]
    end = begin
    while end < len(lines) and not lines[end].lstrip().startswith('['):
        end += 1
    others = [line for line in lines[begin:end] if line.partition('=')[0].strip().lower() not in values]
    lines[begin:end] = [u'{0} = {1}'.format(key, values[key]) for key in sorted(values)] + others
    write_file(path, '\n'.join(lines) + '\n', stat.S_IMODE(os.stat(path).st_mode))


# Continues the script in a child process, which survives if this one is killed: the viewer may lose its connection
# before the network works again.
def continue_in_background():
    child = os.fork()
    if child == 0:
        os.setsid()
        return
    status = os.waitpid(child, 0)[1]
    os._exit(os.WEXITSTATUS(status) if os.WIFEXITED(status) else 1)


def get_name_servers():
    try:
        lines = [line.split(' ') for line in read_text('/etc/resolv.conf').split('\n')]
    except IOError:
        return None
    return ', '.join(line[1].strip() for line in lines if line[0] == 'nameserver' and line[1:] and line[1]) or '-'


# Returns the address of the default gateway, and the interface to it.
def get_gateway():
    import netifaces
    return netifaces.gateways().get('default', {}).get(netifaces.AF_INET, (None, None))[:2]


def describe_interface(name, kind):
    import netifaces
    try:
        address = netifaces.ifaddresses(name)[netifaces.AF_INET][0]
        return {'name': name, 'type': kind, 'ip': address['addr'], 'mask': address['netmask']}
    except Exception:
        return {'name': None, 'type': '-', 'ip': '-', 'mask': '-'}


WIRELESS, WIRED = 1, 2  # kinds of interfaces

# Images before 1.10 use wicd.
WICD_MANAGER_SETTINGS = '/etc/wicd/manager-settings.conf'


def get_wicd(part=''):
    import dbus
    daemon = dbus.SystemBus().get_object('org.wicd.daemon', '/org/wicd/daemon' + part.replace('.', '/'))
    return dbus.Interface(daemon, 'org.wicd.daemon' + part)


def get_wicd_networks(wireless):
    networks, addresses = {}, set()
    for number in range(wireless.GetNumberOfNetworks()):
        try:
            network = {name: wireless.GetWirelessProperty(number, name)
                       for name in ['essid', 'bssid', 'channel', 'quality']}
            is_encrypted = wireless.GetWirelessProperty(number, 'encryption')
            network['encryption'] = 'On' if is_encrypted else 'Off'
            network['encryption_method'] = \
                wireless.GetWirelessProperty(number, 'encryption_method') if is_encrypted else None
        except Exception:
            continue
        if network['essid'] != '<hidden>' and network['bssid'] not in addresses:
            addresses.add(network['bssid'])
            networks[str(number)] = network
    return networks


# Later images use NetworkManager. The functions take the names of its D-Bus interfaces without the common prefix, e.g.
# ".Device.Wireless".
NM = 'org.freedesktop.NetworkManager'
NM_PATH = '/org/freedesktop/NetworkManager'
NM_CONNECTIONS = '/etc/NetworkManager/system-connections/'
NM_WIFI, NM_ETHERNET = '_qn_quorbv_wifi', '_qn_quorbv_ethernet'  # connections created by these scripts
NM_HIDDEN_NETWORKS = '/etc/qn_connected_hidden_wifi_networks'
NM_DEVICE_WIRED, NM_DEVICE_WIRELESS = 1, 2


def get_nm(path=NM_PATH, interface=''):
    import dbus
    return dbus.Interface(dbus.SystemBus().get_object(NM, path), NM + interface)


def get_nm_property(path, interface, name):
    import dbus
    properties = dbus.Interface(dbus.SystemBus().get_object(NM, path), 'org.freedesktop.DBus.Properties')
    return properties.Get(NM + interface, name)


def get_nm_devices(kind=None):
    return [device for device in get_nm().GetDevices()
            if kind is None or get_nm_property(device, '.Device', 'DeviceType') == kind]


def check_nm():
    import dbus
    if NM not in dbus.SystemBus().list_names():
        raise RuntimeError('NetworkManager is not running')


def get_name(ssid):
    return to_text(bytes(bytearray(ssid)))
