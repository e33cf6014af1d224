#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Replaces the wireless or wired connection that this script has created before, and connects. Argument: the new
# connection as JSON. If connecting fails, the old one is restored.

import json
import os
import re
import socket
import struct
import sys
import time

import dbus

from prelude import *
from prelude_network import *

NMCLI = '/usr/bin/nmcli'
SETTINGS_PATH = NM_PATH + '/Settings'

CONNECTED = 2  # state of an active connection: lower while it connects, higher when it ends

new_connections = []  # deleted if connecting fails


def get_settings(connection):
    return get_nm(connection, '.Settings.Connection').GetSettings()['connection']


def get_id(connection):
    return get_settings(connection)['id']


def get_connections():
    return list(get_nm_property(SETTINGS_PATH, '.Settings', 'Connections'))


def reload_connections():
    if not get_nm(SETTINGS_PATH, '.Settings').ReloadConnections():
        raise RuntimeError('NetworkManager did not reload its connections')


def find_device(name):
    for device in get_nm_devices():
        if get_nm_property(device, '.Device', 'Interface') == name:
            return device
    raise RuntimeError('NetworkManager does not know the interface')


def look_for_access_point(interface, name):
    for device in get_nm_devices(NM_DEVICE_WIRELESS):
        if get_nm_property(device, '.Device', 'Interface') != interface:
            continue
        for access_point in get_nm_property(device, '.Device.Wireless', 'AccessPoints'):
            if get_name(get_nm_property(access_point, '.AccessPoint', 'Ssid')) == name:
                return access_point
    return None


def find_access_point(interface, name):
    access_point = look_for_access_point(interface, name)
    if access_point is None:
        for device in get_nm_devices(NM_DEVICE_WIRELESS):
            try:
                get_nm(device, '.Device.Wireless').RequestScan({})
            except dbus.DBusException:
                pass
        access_point = look_for_access_point(interface, name)
    if access_point is None:
        raise RuntimeError('The wireless network was not found')
    return access_point


# Returns the active connections that this script has created: their ids by their D-Bus paths.
def get_active_connections():
    connections = {}
    for active in get_nm_property(NM_PATH, '', 'ActiveConnections'):
        connection_id = get_id(get_nm_property(active, '.Connection.Active', 'Connection'))
        if connection_id in [NM_WIFI, NM_ETHERNET]:
            connections[active] = connection_id
    return connections


def delete_connections(connection_id):
    for connection in get_connections():
        if get_id(connection) == connection_id:
            get_nm(connection, '.Settings.Connection').Delete()


# Converts wish to the types of NetworkManager. The SSID comes from the access point, since it may not be UTF-8.
def convert(wish, access_point):
    ipv4 = dict(wish['ipv4'])
    if ipv4['method'] == 'auto':
        # The others are empty, and NetworkManager refuses a gateway without an address.
        ipv4 = {key: ipv4[key] for key in ['method', 'dhcp-send-hostname']}
    else:
        address = dict(ipv4['address-data'], prefix=dbus.UInt32(ipv4['address-data']['prefix']))
        dns = struct.unpack('=I', socket.inet_aton(ipv4['dns']))[0]  # in network byte order
        ipv4['dns'] = dbus.Array([dbus.UInt32(dns)], signature='u')
        ipv4['address-data'] = dbus.Array([dbus.Dictionary(address, signature='sv')], signature='a{sv}')
    description = dict(wish, ipv4=ipv4)
    if '802-11-wireless' in wish:
        ssid = dbus.ByteArray(bytes(bytearray(get_nm_property(access_point, '.AccessPoint', 'Ssid'))))
        description['802-11-wireless'] = dict(wish['802-11-wireless'], ssid=ssid)
    if '802-11-wireless-security' in wish:
        security = wish['802-11-wireless-security']
        description['802-11-wireless-security'] = dict(security, **{'psk-flags': dbus.UInt32(security['psk-flags'])})
    return description


# Escapes a text for NetworkManager's files, which are key files of GLib.
def escape(text):
    return re.sub('^ +| +$', lambda blanks: '\\s' * len(blanks.group()), text.replace('\\', '\\\\'))


def stop_connecting_by_itself(connection_id):
    if os.path.exists(NM_CONNECTIONS + connection_id):
        edit_section(NM_CONNECTIONS + connection_id, 'connection', {'autoconnect': 'false'})


# Gives the connection's file a fixed name. Finds it by UUID: NetworkManager derives the name from the untrusted SSID.
def rename_file(connection):
    uuid = get_settings(connection)['uuid']
    for name in os.listdir(NM_CONNECTIONS):
        if read_section(NM_CONNECTIONS + name, 'connection').get('uuid') == uuid:
            return os.rename(NM_CONNECTIONS + name, NM_CONNECTIONS + NM_WIFI)
    raise RuntimeError('NetworkManager did not store the connection')


def add_connection(wish, device, access_point):
    connection, active = get_nm().AddAndActivateConnection(convert(wish, access_point), device, access_point)
    if not connection or not active:
        raise RuntimeError('NetworkManager did not connect')
    new_connections.append(connection)
    reload_connections()
    return connection, active


# Raises e.g. for a wrong key, or without a DHCP server. apply() has disconnected the board, and NetworkManager connects
# it to no other network by itself.
def wait_until_connected(active):
    state = None
    for _ in range(90):
        try:
            state = get_nm_property(active, '.Connection.Active', 'State')
        except dbus.DBusException:  # it has failed, and was removed
            break
        if state >= CONNECTED:
            break
        time.sleep(1)
    if state != CONNECTED:
        raise RuntimeError('The board could not connect to the network')


def connect_wired(wish, device):
    active = add_connection(wish, device, '/')[1]
    stop_connecting_by_itself(NM_WIFI)
    get_nm(SETTINGS_PATH, '.Settings').ReloadConnections()
    wait_until_connected(active)


# NetworkManager adapts a new connection to the network that it finds, so the settings are written again afterwards.
def connect_wireless(wish, device, access_point):
    connection, active = add_connection(wish, device, access_point)
    try:
        get_nm().DeactivateConnection(active)
    except dbus.DBusException:
        pass

    rename_file(connection)
    path = NM_CONNECTIONS + NM_WIFI
    edit_section(path, 'connection', {'id': NM_WIFI, 'interface-name': wish['connection']['interface-name']})
    if '802-11-wireless-security' in wish:
        edit_section(path, 'wifi-security',
                     {'auth-alg': 'open', 'psk-flags': '0', 'psk': escape(wish['802-11-wireless-security']['psk'])})
    ipv4 = wish['ipv4']
    if ipv4['method'] == 'manual':
        address = u'{address}/{prefix},{gateway}'.format(gateway=ipv4['gateway'], **ipv4['address-data'])
        edit_section(path, 'ipv4', {'method': 'manual', 'address1': address, 'dns': ipv4['dns'] + ';'})
    else:
        edit_section(path, 'ipv4', {'method': 'auto'})
    stop_connecting_by_itself(NM_ETHERNET)
    reload_connections()
    wait_until_connected(get_nm().ActivateConnection(connection, device, access_point))


def remember_hidden_network(name):
    text = read_text(NM_HIDDEN_NETWORKS) if os.path.exists(NM_HIDDEN_NETWORKS) else ''
    if name.strip() not in [line.strip() for line in text.split('\n')]:
        with open(NM_HIDDEN_NETWORKS, 'ab') as names_file:
            names_file.write((name + '\n').encode('utf-8'))


def call_nmcli(command, *arguments):
    if run(NMCLI, 'connection', command, *arguments) != 0:
        raise RuntimeError('NetworkManager refused to {0} the connection'.format(command))


def connect_hidden(wish):
    ipv4 = wish['ipv4']
    add = ['type', 'wifi', 'con-name', NM_WIFI, 'ifname', wish['connection']['interface-name'],
           'ssid', wish['802-11-wireless']['ssid']]
    if ipv4['method'] == 'manual':
        add += ['ip4', u'{address}/{prefix}'.format(**ipv4['address-data']), 'gw4', ipv4['gateway']]
    call_nmcli('add', *add)
    if ipv4['method'] == 'manual':
        call_nmcli('modify', NM_WIFI, 'ipv4.dns', ipv4['dns'])
    call_nmcli('modify', NM_WIFI, 'wifi.hidden', 'yes')
    if '802-11-wireless-security' in wish:
        call_nmcli('modify', NM_WIFI, 'wifi-sec.key-mgmt', 'wpa-psk')
        call_nmcli('modify', NM_WIFI, 'wifi-sec.psk', wish['802-11-wireless-security']['psk'])
        edit_section(NM_CONNECTIONS + NM_WIFI, 'wifi-security', {'auth-alg': 'open', 'psk-flags': '0'})
    stop_connecting_by_itself(NM_ETHERNET)
    run(NMCLI, 'connection', 'reload')
    time.sleep(2)
    if run(NMCLI, 'connection', 'up', NM_WIFI) != 0:
        raise RuntimeError('The board could not connect to the network')
    remember_hidden_network(wish['802-11-wireless']['ssid'])
    reload_connections()


# Finds them by id, since newer versions of NetworkManager add a suffix to the names.
def read_own_files():
    files = {}
    for name in os.listdir(NM_CONNECTIONS) if os.path.isdir(NM_CONNECTIONS) else []:
        path = NM_CONNECTIONS + name
        if read_section(path, 'connection').get('id') in [NM_WIFI, NM_ETHERNET]:
            with open(path, 'rb') as connection_file:
                files[path] = connection_file.read()
    return files


def restore(files, active_ids):
    for connection in get_connections():
        try:
            if connection in new_connections or get_id(connection) in [NM_WIFI, NM_ETHERNET]:
                get_nm(connection, '.Settings.Connection').Delete()
        except dbus.DBusException:  # it was already removed
            pass
    for path in files:
        write_file(path, files[path], 0o600)
    reload_connections()
    for connection_id in active_ids:
        run(NMCLI, 'connection', 'up', connection_id)


def get_texts(value):
    if isinstance(value, dict):
        return [text for part in value.values() for text in get_texts(part)]
    return [value] if isinstance(value, type(u'')) else []


def apply(wish):
    connection = wish['connection']
    check_texts(get_texts(wish))
    check_interface(connection['interface-name'])
    is_wireless = connection['type'] == '802-11-wireless'
    if not is_wireless and connection['type'] != '802-3-ethernet':
        raise ValueError('Unknown type of connection')
    is_hidden = is_wireless and wish['802-11-wireless']['hidden']

    # Make sure that there is something to connect to before anything is changed.
    device = find_device(connection['interface-name'])
    if is_wireless and not is_hidden:
        access_point = find_access_point(connection['interface-name'], wish['802-11-wireless']['ssid'])

    files, active_connections = read_own_files(), get_active_connections()
    try:
        for active in active_connections:
            get_nm().DeactivateConnection(active)
        delete_connections(connection['id'])
        reload_connections()
        if is_hidden:
            connect_hidden(wish)
        elif is_wireless:
            connect_wireless(wish, device, access_point)
        else:
            connect_wired(wish, device)
    except Exception:
        restore(files, active_connections.values())
        raise


if len(sys.argv) != 2:
    sys.exit(1)
continue_in_background()
try:
    apply(json.loads(get_arguments()[0]))
except Exception as e:
    fail(1, e)
