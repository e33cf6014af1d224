#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Prints the state of the board's network connection, on images with NetworkManager.

import socket

from prelude import *
from prelude_network import *

CONNECTED_LOCAL, CONNECTED = 60, 70
STATES = {0: 'Unknown', 10: 'Sleeping', 20: 'Disconnected', 30: 'Disconnecting', 40: 'Connecting', 50: 'Disconnected',
          CONNECTED_LOCAL: 'Connected Local', CONNECTED: 'Connected'}


def find_device(name):
    for device in get_nm_devices():
        if get_nm_property(device, '.Device', 'Interface') == name:
            kind = get_nm_property(device, '.Device', 'DeviceType')
            return device, {NM_DEVICE_WIRED: WIRED, NM_DEVICE_WIRELESS: WIRELESS}.get(kind)
    return None, None


def get_status(device, kind):
    if kind is None:
        return 'Disconnected'
    try:
        state = get_nm_property(NM_PATH, '', 'State')
        status = STATES.get(state, 'Unknown')
        if state in [CONNECTED_LOCAL, CONNECTED] and kind == WIRELESS:
            access_point = get_nm_property(device, '.Device.Wireless', 'ActiveAccessPoint')
            status += ' to ' + get_name(get_nm_property(access_point, '.AccessPoint', 'Ssid'))
        return status
    except Exception:
        return '-'


check_nm()
gateway, name = get_gateway()
device, kind = find_device(name) if name else (None, None)
interface = describe_interface(name, kind) if name else {'name': None, 'type': None, 'ip': None, 'mask': None}
print_json({'cstat_hostname': socket.gethostname() or None, 'cstat_status': get_status(device, kind),
            'cstat_intf_active': interface, 'cstat_gateway': gateway, 'cstat_dns': get_name_servers()})
