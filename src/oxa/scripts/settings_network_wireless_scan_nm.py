#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Prints the wireless networks that NetworkManager knows, and starts a scan for more.

import os
import re

from prelude import *
from prelude_network import *

KEY_MANAGEMENT_PSK = 0x100


# Decodes a network's name in NetworkManager's files. It consists of byte values if it isn't printable ASCII.
def read_ssid(value):
    if re.match('([0-9]{1,3};)+$', value):
        return get_name([int(byte) & 0xff for byte in value.split(';')[:-1]])
    return re.sub(r'\\(.)', lambda pair: {'s': ' '}.get(pair.group(1), pair.group(1)), value).replace('\\;', ';')


# Returns the names of hidden networks. They aren't offered, since connecting to them works differently. Spaces at the
# ends are stripped, because the files may have lost them.
def get_hidden_names():
    names = []
    if os.path.exists(NM_HIDDEN_NETWORKS):
        names = [line.strip() for line in read_text(NM_HIDDEN_NETWORKS).split('\n')]
    if os.path.exists(NM_CONNECTIONS + NM_WIFI):
        wifi = read_section(NM_CONNECTIONS + NM_WIFI, 'wifi')
        if wifi.get('hidden'):
            names.append(read_ssid(wifi.get('ssid', '')).strip())
    return names


def describe(access_point):
    wpa_flags, rsn_flags = (get_nm_property(access_point, '.AccessPoint', name) for name in ['WpaFlags', 'RsnFlags'])
    flags = rsn_flags or wpa_flags
    method = 'Unsupported'
    if flags & KEY_MANAGEMENT_PSK:
        method = 'WPA2' if rsn_flags else 'WPA1'
    return {'essid': get_name(get_nm_property(access_point, '.AccessPoint', 'Ssid')),
            'bssid': get_nm_property(access_point, '.AccessPoint', 'HwAddress'),
            'channel': get_nm_property(access_point, '.AccessPoint', 'Frequency'),
            'encryption': 'On' if flags else 'Off',
            'encryption_method': method,
            'quality': int(get_nm_property(access_point, '.AccessPoint', 'Strength'))}


hidden_names = get_hidden_names()
check_nm()
devices = get_nm_devices(NM_DEVICE_WIRELESS)
try:
    for device in devices:
        get_nm(device, '.Device.Wireless').RequestScan({})
except Exception:  # e.g. if the last scan has just ended
    pass

networks = {}
for device in devices:
    for access_point in get_nm(device, '.Device.Wireless').GetAccessPoints():
        network = describe(access_point)
        if network['essid'].strip() not in hidden_names:
            networks[access_point.split('/')[-1]] = network
    if networks:
        break
print_json(networks)
