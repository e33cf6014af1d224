#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Turns a wireless interface of the board into an access point. Argument: the settings as a JSON object.

import json
import os
import re
import subprocess
import sys

from prelude import *
from prelude_network import *

UPSTREAM_DNS = '8.8.8.8'

HOSTAPD_CONFIG = '/etc/hostapd/hostapd.conf'
SCRIPT = '/usr/local/scripts/_qn_setup_ap_nat'
UNIT = '/etc/systemd/system/qn_setup_ap_nat.service'
TIMER = '/etc/systemd/system/qn_setup_ap_nat.timer'
FORWARDING = '/etc/sysctl.d/enable_ipv4_forward.conf'

DNSMASQ_DEFAULTS = '''# Settings of the service. Those of dnsmasq itself are in /etc/dnsmasq.conf.

# The domain that is added to names without one:
#DOMAIN_SUFFIX=`dnsdomainname`

# More options for the command line:
#DNSMASQ_OPTS="--conf-file=/etc/dnsmasq.alt"

# Whether to run the daemon:
ENABLED=1

# Also read the files of this directory, but not those with these endings:
CONFIG_DIR=/etc/dnsmasq.d,.dpkg-dist,.dpkg-old,.dpkg-new

# Whether to leave out the name servers that resolvconf knows:
#IGNORE_RESOLVCONF=yes
'''

HOSTAPD = '''# See hostapd's own example of this file for what these keys mean.
interface={interface}
{hostapd_driver}
ssid={ssid}
channel={channel}
macaddr_acl=0
auth_algs=1
ignore_broadcast_ssid={hidden}
wpa=2
wpa_passphrase={wpa_key}
wpa_key_mgmt=WPA-PSK
wpa_pairwise=TKIP
rsn_pairwise=CCMP
ieee80211n=1
hw_mode=g
'''

DNSMASQ = '''{marker}
no-poll
no-hosts
no-resolv
bogus-priv
expand-hosts
domain-needed
dhcp-authoritative
listen-address=127.0.0.1
listen-address={interface_ip}
server={upstream_dns}
local=/{domain}/127.0.0.1
domain={domain}
host-record={domain},{interface_ip}
ptr-record={reverse_ip}.in-addr.arpa,"{domain}"
dhcp-range={dhcp_start},{dhcp_end},72h
dhcp-option=option:netmask,{dhcp_mask}
dhcp-option=option:router,{interface_ip}
dhcp-option=option:dns-server,{interface_ip}
dhcp-option=option:ip-forward-enable,0
dhcp-option=option:netbios-nodetype,8
'''

INTERFACES = '''# Written by the settings of the access point.
auto lo
iface lo inet loopback
auto {interface}
allow-hotplug {interface}
iface {interface} inet static
    address {interface_ip}
    netmask {interface_mask}
'''

SERVICE = '''[Unit]
Description=Service to setup/update NAT configuration
Wants=network.target network-online.target
After=network.target network-online.target

[Service]
Type=oneshot
ExecStart={command}

[Install]
WantedBy=default.target
'''

EVERY_5_SECONDS = '''[Unit]
Description=Execute qn_setup_ap_nat.service every 5 seconds

[Timer]
OnUnitActiveSec=5s
Unit=qn_setup_ap_nat.service

[Install]
WantedBy=timers.target
'''

# SHELL_NAT and PYTHON_NAT run every 5 seconds, so they delete each rule before they add it.
SHELL_NAT = r'''#!/bin/bash
# Lets the access point's clients reach the internet through the board's uplink.
access_point=@INTERFACE@

uplink=$(route | awk '$1 == "default" { print $8; exit }')
if [ -n "$uplink" ] && [ "$uplink" != "$access_point" ]; then
    /sbin/iptables -t nat -D POSTROUTING -o "$uplink" -j MASQUERADE
    /sbin/iptables -t nat -A POSTROUTING -o "$uplink" -j MASQUERADE
    /sbin/iptables -D FORWARD -i "$access_point" -j ACCEPT
    /sbin/iptables -A FORWARD -i "$access_point" -j ACCEPT
fi >/dev/null 2>&1
exit 0
'''

PYTHON_NAT = packed_text('setup_ap_nat.py')


def call(*command):
    with open(os.devnull, 'w') as nowhere:
        try:
            return subprocess.call(encode(command), stdout=nowhere, stderr=nowhere) == 0
        except OSError:  # not every image has every command
            return False


def run_or_fail(*command):
    if not call(*command):
        fail(1, ' '.join(command[:3]) + ' failed')


# Checks the settings strictly: they become lines of files that can contain commands to run as root.
def check(settings):
    check_texts([settings['ssid'], settings['wpa_key']])
    check_interface(settings['interface'])
    if not re.match(r'[A-Za-z0-9.-]+\Z', settings['domain']):
        fail(1, 'domain may only contain letters, digits, "-" and "."')
    for key in ['interface_ip', 'interface_mask', 'dhcp_start', 'dhcp_end', 'dhcp_mask']:
        if not re.match(r'[0-9]{1,3}(\.[0-9]{1,3}){3}\Z', settings[key]):
            fail(1, key + ' is not an address')
    if settings.get('hostapd_driver', '') not in ['', 'driver=nl80211', 'driver=rtl871xdrv']:
        fail(1, 'hostapd_driver is unknown')


def write_configs(settings):
    values = dict(settings, channel=int(settings['channel']), hidden=2 if settings['ssid_hidden'] else 0,
                  marker='#Enabled' if settings['enabled_dns_dhcp'] else '#Disabled', upstream_dns=UPSTREAM_DNS,
                  reverse_ip='.'.join(reversed(settings['interface_ip'].split('.'))))
    values.setdefault('hostapd_driver', '')
    write_file('/etc/default/dnsmasq', DNSMASQ_DEFAULTS)
    write_file('/etc/default/hostapd', 'DAEMON_CONF="' + HOSTAPD_CONFIG + '"')
    write_file(HOSTAPD_CONFIG, HOSTAPD.format(**values), 0o600)
    write_file('/etc/dnsmasq.conf', DNSMASQ.format(**values))
    for path in ['/etc/network/interfaces', '/etc/network/interfaces.ap']:
        write_file(path, INTERFACES.format(**values))


def quote(text):
    return "'" + text.replace("'", "'\\''") + "'"


def set_up_nat(interface, is_new):
    write_file(FORWARDING, 'net.ipv4.ip_forward = 1\n')
    if not call('sysctl', '-p', FORWARDING):
        return
    if is_new:
        write_file(SCRIPT + '.py', PYTHON_NAT.replace("'@INTERFACE@'", repr(str(interface))), 0o755)
        command = '/usr/bin/python ' + SCRIPT + '.py'
    else:
        write_file(SCRIPT + '.sh', SHELL_NAT.replace('@INTERFACE@', quote(interface)), 0o755)
        command = '/bin/bash ' + SCRIPT + '.sh'
    for path in [UNIT, TIMER]:
        if os.path.exists(path):
            call('systemctl', 'stop', path)
            call('systemctl', 'disable', path)
    write_file(UNIT, SERVICE.format(command=command))
    write_file(TIMER, EVERY_5_SECONDS)
    for path in [UNIT, TIMER]:
        call('systemctl', 'enable', path)
        call('systemctl', 'start', os.path.basename(path))
    call('systemctl', 'daemon-reload')


image_version = get_image_version()
is_new = image_version >= (1, 10)
if len(sys.argv) < 2:
    sys.exit(1)
settings = json.loads(get_arguments()[0])
if len(settings) != (13 if is_new else 12):
    fail(1, 'Wrong number of settings')
check(settings)

continue_in_background()
if is_new and os.path.exists(HOSTAPD_CONFIG):
    old_interface = get_ap_interface()
    if old_interface:
        call('ifdown', old_interface)

write_configs(settings)
run_or_fail('ifconfig', settings['interface'], 'up')
if is_new:
    run_or_fail('nmcli', 'radio', 'wifi', 'off')
else:
    run_or_fail('systemctl', 'stop', 'wicd')
    run_or_fail('systemctl', 'disable', 'wicd')
for command in ['enable', 'restart'] if settings['enabled_dns_dhcp'] else ['disable', 'stop']:
    run_or_fail('systemctl', command, 'dnsmasq')
run_or_fail('systemctl', 'enable', 'hostapd')
if image_version >= (1, 7):
    set_up_nat(settings['interface'], is_new)
call('systemctl', 'restart', 'networking')
run_or_fail('systemctl', 'restart', 'hostapd')
