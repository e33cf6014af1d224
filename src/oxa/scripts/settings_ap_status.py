#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Prints as JSON whether the access point works, and if not, why.

import json
import os
import sys

from prelude import *

CONFIGS = ['/etc/hostapd/hostapd.conf', '/etc/dnsmasq.conf']


def get_process_names():
    import psutil

    names = set()
    for process in psutil.process_iter():
        try:
            names.add(process.name() if callable(process.name) else process.name)
        except psutil.NoSuchProcess:
            pass
    return names


# Looks for the marker that settings_ap_apply has written. The rest of the file is the same either way.
def is_dnsmasq_wanted():
    wanted = True
    with open(CONFIGS[1]) as config:
        for line in config:
            wanted = {'#Enabled': True, '#Disabled': False}.get(line.strip(), wanted)
    return wanted


def get_status():
    names = get_process_names()
    interface = get_ap_interface() if all(os.path.exists(path) for path in CONFIGS) else None
    is_running = 'hostapd' in names and ('dnsmasq' in names or not is_dnsmasq_wanted()) if interface else False
    return {'ap_first_time': interface == '' and 'hostapd' not in names,
            'ap_incomplete_config': not interface,
            'ap_hardware_or_config_problem': not is_running}


try:
    sys.stdout.write(json.dumps(get_status()))
except Exception:
    sys.exit(1)
