#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Prints the wireless interfaces as JSON, with their addresses: {"wlan0": {"ip": "192.168.42.1", "mask": ...}}

import json
import os
import sys


def get_address(name):
    import netifaces

    first = netifaces.ifaddresses(name).get(netifaces.AF_INET, [{}])[0]
    if 'addr' in first and 'netmask' in first:
        return {'ip': first['addr'], 'mask': first['netmask']}
    return {'ip': None, 'mask': None}


try:
    names = [name for name in sorted(os.listdir('/sys/class/net'))
             if os.path.isdir('/sys/class/net/' + name + '/wireless')]
    sys.stdout.write(json.dumps({name: get_address(name) for name in names}))
except Exception:
    sys.exit(1)
