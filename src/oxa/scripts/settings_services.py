#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Prints which of the board's optional services are on ("CHECK"), or switches them ("APPLY" with a JSON object).

import json
import os
import subprocess
import sys

from prelude import *

SYSTEMCTL = '/bin/systemctl'
UNITS = '/etc/systemd/system/'

MARKER_GPU = '/etc/qn_gpu_2d_only'
MARKER_DESKTOP = '/etc/qn_x11_enabled'
MARKER_AP = '/etc/qn_ap_enabled'
MARKER_MONITORING = '/etc/qn_server_monitoring_enabled'
MARKER_MOBILE = '/etc/qn_mobile_internet_enabled'  # from image 1.10 on it also holds the configuration

MALI_BLACKLIST = '/etc/modprobe.d/mali-blacklist.conf'
MODULES = '/etc/modules'
INTERFACES = '/etc/network/interfaces'
AP_INTERFACES = INTERFACES + '.ap'  # version for the access point
WICD_TRAY = '/etc/xdg/autostart/wicd-tray.desktop'
X_CONFIGS = ['/etc/X11/xorg.conf', '/usr/share/X11/xorg.conf.d/99-sunxifb.conf']

LOOPBACK = '''# Interfaces are configured by the network service.
auto lo
iface lo inet loopback
'''

X_CONFIG = '''# This is the content of /etc/X11/xorg.conf
# and of /usr/share/X11/xorg.conf.d/99-sunxifb.conf
# See /var/log/Xorg.0.log for what the X server makes of it, and "man {driver}" for the driver's options.

Section "ServerLayout"
        Identifier "Default Layout"
        Screen "Screen 0" 0 0
EndSection

Section "Device"
        Identifier "Allwinner A10/A13 FBDEV"
        Driver "{driver}"
        Option "fbdev" "/dev/fb0"
        Option "ShadowFB" "false"
{options}EndSection

Section "Monitor"
        Identifier "Default Monitor"
        Option "DPMS" "false"
EndSection

Section "Screen"
        Identifier "Screen 0"
        Device "Allwinner A10/A13 FBDEV"
        Monitor "Default Monitor"
        DefaultDepth 24
        Option "AllowEmptyInitialConfiguration"
        SubSection "Display"
                Depth 24
        EndSubSection
EndSection
'''

X_OPTIONS = {'fbdev': '',
             'fbturbo': '''        Option "DRI2" "false"
        Option "SwapbuffersWait" "true"
        Option "AccelMethod" "CPU"
'''}

image_version = get_image_version()
is_new = image_version >= (1, 10)


# Returns True, False, or None if the state is unknown. Such a unit is never switched.
def is_enabled(unit):
    return {'enabled': True, 'disabled': False}.get(get_output(SYSTEMCTL, 'is-enabled', unit).strip())


def has_units(*units):
    return all(os.path.isfile(UNITS + unit) for unit in units)


def switch(unit, state, on, exit_code):
    if state is not None and state != on and run(SYSTEMCTL, 'enable' if on else 'disable', unit) != 0:
        sys.exit(exit_code)


def mark(path, on):
    if on and not os.path.exists(path):
        open(path, 'w').close()
    elif not on and os.path.exists(path):
        os.remove(path)


def move(source, target):
    if os.path.exists(source):
        os.rename(source, target)


def get_boot_services():
    services = {}
    for line in get_output('/sbin/chkconfig').split('\n'):
        columns = line.split()
        if len(columns) >= 2:
            services[columns[0]] = columns[1] == 'on'
    return services


def check():
    if is_new:
        state = {'webserver': is_enabled('apache2.service') is True,
                 'splashscreen': is_enabled('splashscreen.service') is True,
                 'openhab': is_enabled('openhab2.service') is True,
                 'gpu': os.path.exists(MARKER_GPU)}
    else:
        services = get_boot_services()
        state = {'webserver': services.get('apache2'),
                 'splashscreen': services.get('asplashscreen'),
                 'openhab': services.get('openhab', False),
                 'gpu': not os.path.exists(MALI_BLACKLIST)}
    state['desktopenv'] = os.path.exists(MARKER_DESKTOP)
    state['ap'] = os.path.exists(MARKER_AP)
    state['servermonitoring'] = os.path.exists(MARKER_MONITORING)
    state['mobileinternet'] = os.path.exists(MARKER_MOBILE)
    return state


# Only adds or removes the "#" before the module's name. Latin-1 keeps all other bytes as they are.
def switch_mali_module(on):
    with open(MODULES, 'rb') as modules_file:
        lines = modules_file.read().decode('latin-1').split('\n')
    for i, line in enumerate(lines):
        if on and line.strip() == '#mali':
            lines[i] = line.replace('#', '', 1)
        elif not on and line.strip() == 'mali':
            lines[i] = '#' + line
    write_file(MODULES, '\n'.join(lines).encode('latin-1'))


def apply_gpu(on):
    if is_new:
        mark(MARKER_GPU, on)
    else:
        switch_mali_module(on)
        if on:
            mark(MALI_BLACKLIST, False)
        else:
            write_file(MALI_BLACKLIST, 'blacklist mali')
    driver = 'fbturbo' if on else 'fbdev'
    for path in X_CONFIGS:
        write_file(path, X_CONFIG.format(driver=driver, options=X_OPTIONS[driver]))


# Call this only if the access point is switched: while it stays off, INTERFACES belongs to the user.
def switch_interfaces(on):
    if on and os.path.exists(AP_INTERFACES):
        with open(AP_INTERFACES, 'rb') as interfaces:
            write_file(INTERFACES, interfaces.read())
    elif not on:
        if not os.path.exists(AP_INTERFACES):  # earlier versions moved it instead of copying it
            move(INTERFACES, AP_INTERFACES)
        write_file(INTERFACES, LOOPBACK)


def apply_access_point(on, states):
    switch('hostapd', states['hostapd'], on, 10 if on else 13)
    switch('dnsmasq', states['dnsmasq'], on, 11 if on else 14)
    if not is_new:
        switch('wicd', states['wicd'], not on, 12 if on else 15)

    if os.path.exists(MARKER_AP) != on:
        switch_interfaces(on)
    mark(MARKER_AP, on)
    if not is_new:
        if on:
            move(WICD_TRAY, WICD_TRAY + '.block')
        else:
            move(WICD_TRAY + '.block', WICD_TRAY)

    nat_units = ['qn_setup_ap_nat.service', 'qn_setup_ap_nat.timer']
    if has_units(*nat_units):
        for unit in nat_units:
            if states[unit] is not None and states[unit] != on:
                get_output(SYSTEMCTL, 'enable' if on else 'disable', UNITS + unit)


# The viewer may be connected through this radio, and then can't request the reboot. So the board reboots by itself.
def switch_radio(on):
    if run('/usr/bin/nmcli', 'radio', 'wifi', 'on' if on else 'off') != 0:
        sys.exit(15 if on else 12)
    if not on:
        with open(os.devnull, 'r+') as nowhere:
            subprocess.Popen(['/bin/sh', '-c', 'sleep 60; exec ' + SYSTEMCTL + ' reboot'], preexec_fn=os.setsid,
                             stdin=nowhere, stdout=nowhere, stderr=nowhere)


def apply_mobile_internet(on, states):
    code = 21 if on else 22
    if is_new:
        units = ['qn_mobile_internet_nm.service', 'qn_mobile_internet_nm.timer']
        marker, other_marker = MARKER_MOBILE, MARKER_MOBILE + '.disabled'
        if not on:
            marker, other_marker = other_marker, marker
        move(other_marker, marker)
        mark(marker, True)
        if has_units(*units) or not on:
            for unit in units:
                switch(unit, states[unit], on, code)
    else:
        mark(MARKER_MOBILE, on)
        switch('qn_mobile_internet', states['qn_mobile_internet.service'], on, code)


def apply(wish):
    states = {}
    for unit in ['qn_mobile_internet.service', 'qn_mobile_internet_nm.service', 'qn_mobile_internet_nm.timer',
                 'qn_setup_ap_nat.service', 'qn_setup_ap_nat.timer']:
        states[unit] = is_enabled(unit) if has_units(unit) else None
    monitoring, openhab, splashscreen = \
        ('nagios', 'openhab2', 'splashscreen') if is_new else ('nagios3', 'openhab', 'asplashscreen')
    for unit in [monitoring, 'hostapd', 'dnsmasq', openhab, 'apache2', splashscreen]:
        states[unit] = is_enabled(unit + '.service')
    if not is_new:
        states['wicd'] = is_enabled('wicd.service')

    apply_gpu(wish['gpu'])
    mark(MARKER_DESKTOP, wish['desktopenv'])
    switch('apache2', states['apache2'], wish['webserver'], 6 if wish['webserver'] else 7)
    switch(splashscreen, states[splashscreen], wish['splashscreen'], 8 if wish['splashscreen'] or is_new else 9)
    apply_access_point(wish['ap'], states)

    # The web pages of the server monitoring need the web server.
    if wish['servermonitoring'] and not wish['webserver'] and run(SYSTEMCTL, 'enable', 'apache2') != 0:
        sys.exit(16)
    mark(MARKER_MONITORING, wish['servermonitoring'])
    switch(monitoring, states[monitoring], wish['servermonitoring'], 17 if wish['servermonitoring'] else 18)
    switch(openhab, states[openhab], wish['openhab'], 19 if wish['openhab'] else 20)
    apply_mobile_internet(wish['mobileinternet'], states)
    if is_new:
        switch_radio(not wish['ap'])


if len(sys.argv) < 2:
    fail(2, 'Missing parameters')

if sys.argv[1] == 'CHECK':
    try:
        sys.stdout.write(json.dumps(check(), separators=(',', ':')))
    except Exception as e:
        fail(4, e)
elif sys.argv[1] == 'APPLY':
    if len(sys.argv) < 3:
        fail(5, 'Missing parameters')
    try:
        apply(json.loads(sys.argv[2]))
    except Exception as e:
        fail(23, e)
else:
    fail(22, 'Invalid parameters')
