#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Connects the board to the internet through a mobile modem. Commands: "GET_STATUS", "REFRESH", which prints the modems
# and the stored configuration, and "CONNECT" with modem, dial number, APN, user name, password and PIN. Images before
# 1.10 dial with sakis3g and identify a modem by its USB ids. Later ones use ModemManager, and the IMEI. There,
# "CONNECT" installs a copy of this script, which a timer runs to keep the connection up.

import os
import re
import signal
import socket
import struct
import subprocess
import sys
import time

from prelude import *
from prelude_network import *
from prelude_modems import *

SYSTEMCTL = '/bin/systemctl'
UNITS = '/etc/systemd/system/'
STATUS_KEYS = ['status', 'signal_quality', 'interface', 'ip', 'subnet_mask', 'gateway', 'dns']
CONFIG_KEYS = ['modem_configured', 'dial', 'apn', 'username', 'password', 'sim_card_pin']

UNIT = '''[Unit]
Description={description}
{more}
[{section}]
{lines}
[Install]
WantedBy={wanted_by}
'''


# Discards the output of the command, which may contain a password. Doesn't wait for processes in the background.
def call(*command):
    with open(os.devnull, 'r+') as nowhere:
        return subprocess.call(encode(command), stdin=nowhere, stdout=nowhere, stderr=nowhere)


# Returns the output of the command, or an empty text if it fails.
def ask(*command):
    process = subprocess.Popen(encode(command), stdout=subprocess.PIPE, stderr=subprocess.PIPE)
    output = process.communicate()[0].decode('utf-8', 'replace')
    return output if process.returncode == 0 else ''


def remove(path):
    if os.path.lexists(path):
        os.remove(path)


def check_parameters(values, forbidden):
    if re.search(u'[' + forbidden + u'\x00-\x1f\x7f-\x9f]', u''.join(values)):
        fail(1, 'Invalid parameters')


# Images from 1.10 on.

CONNECTION = '_qn_quorbv_gsm'
KEEPER = '/usr/local/scripts/_qn_mobile_internet_nm.py'
KEEPER_SERVICE, KEEPER_TIMER = 'qn_mobile_internet_nm.service', 'qn_mobile_internet_nm.timer'

MM_LOCKED, MM_DISABLED = 2, 3
MM_LOCK_SIM_PIN = 2
MM_FAILURES = {2: 'Modem is not usable, SIM missing', 3: 'Modem is not usable, SIM error'}
MM_STATES = {1: 'Modem is initializing', 2: 'Modem is disabled/locked', 3: 'Modem is disabled/locked',
             4: 'Modem is disabling', 5: 'Modem is enabling', 6: 'Modem is enabled',
             7: 'Modem is searching for network', 8: 'Modem is searching for network', 9: 'Modem is disconnecting',
             10: 'Modem is connecting', 11: 'Modem is connecting'}
MM_STATES_WITH_OPERATOR = {7: 'Modem registered to network ', 8: 'Modem registered to network ',
                           10: 'Modem registered and connected to ', 11: 'Modem registered and connected to '}


def describe_state(modem):
    state = get_mm_property(modem, 'State')
    if state == -1:
        return MM_FAILURES.get(get_mm_property(modem, 'StateFailedReason'), 'Modem is not usable, unknown error')
    if state in [MM_LOCKED, MM_DISABLED]:
        get_mm(modem, MM + '.Modem').Enable(True)
    if state in MM_STATES_WITH_OPERATOR:
        sim = get_mm_property(modem, 'Sim')
        operator = get_mm_property(sim, 'OperatorName', '.Sim') if sim != '/' else ''
        if operator:
            return MM_STATES_WITH_OPERATOR[state] + operator
    return MM_STATES.get(state, 'Modem is in unknown state')


def get_status():
    status = dict.fromkeys(STATUS_KEYS, '-')
    imei = read_marker()[0]
    modem = find_modem(imei) if imei else None
    if modem is None:
        return status
    status['status'] = describe_state(modem)
    status['signal_quality'] = '{0}%'.format(int(get_mm_property(modem, 'SignalQuality')[0]))

    device = find_uplink(modem)
    if device is not None:
        status['interface'] = u'{0} (IMEI: {1})'.format(get_nm_property(device, '.Device', 'IpInterface'), imei)
        status['dns'] = get_name_servers()
        config = get_nm_property(device, '.Device', 'Ip4Config')
        addresses = get_nm_property(config, '.IP4Config', 'AddressData') if config != '/' else []
        if addresses:
            mask = 0xffffffff << (32 - int(addresses[0]['prefix'])) & 0xffffffff
            status['ip'] = addresses[0]['address']
            status['subnet_mask'] = socket.inet_ntoa(struct.pack('>I', mask))
            status['gateway'] = get_nm_property(config, '.IP4Config', 'Gateway')
    return status


def refresh():
    modems = []
    paths = get_modems()
    call('/usr/bin/mmcli', '-S')
    for modem in paths:
        maker, model, imei = (get_mm_property(modem, name)
                              for name in ['Manufacturer', 'Model', 'EquipmentIdentifier'])
        modems.append({'name': u'{0} {1} (IMEI: {2})'.format(maker, model, imei), 'imei': imei})
    return dict(zip(CONFIG_KEYS, read_marker()), modem_list=modems)


def bring_up():
    call('/usr/bin/nmcli', 'connection', 'reload')
    call('/usr/bin/nmcli', 'connection', 'up', CONNECTION)


def replace_connection(port, dial, apn, user, password, pin):
    import dbus
    for active, connection in get_active_connections():
        if connection['id'] == CONNECTION:
            get_nm().DeactivateConnection(active)
    settings = get_nm(NM_PATH + '/Settings', '.Settings')
    for path in get_nm_property(NM_PATH + '/Settings', '.Settings', 'Connections'):
        connection = get_nm(path, '.Settings.Connection')
        if connection.GetSettings()['connection']['id'] == CONNECTION:
            connection.Delete()
    if not settings.ReloadConnections():
        sys.exit(1)
    stored = dbus.UInt32(0)  # secrets are kept with the connection
    settings.AddConnection({
        'connection': {'id': CONNECTION, 'interface-name': port, 'type': 'gsm', 'autoconnect': False},
        'gsm': {'number': dial, 'username': user, 'password': password, 'password-flags': stored, 'apn': apn,
                'pin': pin, 'pin-flags': stored}})
    bring_up()


def install_keeper():
    for unit in [KEEPER_TIMER, KEEPER_SERVICE]:
        if os.path.exists(UNITS + unit):
            call(SYSTEMCTL, 'stop', unit)
            call(SYSTEMCTL, 'disable', unit)
    with open(os.path.abspath(__file__), 'rb') as script:
        write_file(KEEPER, script.read(), 0o755)
    write_file(UNITS + KEEPER_SERVICE, UNIT.format(
        description='Check state of configured mobile internet modem and try to keep it connected',
        more='Wants=network.target network-online.target\nAfter=network.target network-online.target\n',
        section='Service', lines='Type=oneshot\nExecStart=/usr/bin/python ' + KEEPER + '\n',
        wanted_by='multi-user.target'))
    write_file(UNITS + KEEPER_TIMER, UNIT.format(
        description='Execute ' + KEEPER_SERVICE + ' every 5 seconds', more='', section='Timer',
        lines='OnUnitActiveSec=5s\nUnit=' + KEEPER_SERVICE + '\n', wanted_by='timers.target'))
    for command in ['enable', 'start']:
        for unit in [KEEPER_SERVICE, KEEPER_TIMER]:
            call(SYSTEMCTL, command, unit)


def connect(values):
    check_parameters(values, u'')
    modem = find_modem(values[0])
    if modem is None:  # NetworkManager would refuse the connection, after the old one was deleted
        sys.exit(7)  # the viewer has a message for it
    # It may already exist, and be readable by all.
    if os.path.exists(MARKER):
        os.chmod(MARKER, 0o600)
    else:
        write_file(MARKER, '', 0o600)
    edit_section(MARKER, 'configuration', dict(zip(MARKER_KEYS, values)))
    replace_connection(get_mm_property(modem, 'PrimaryPort'), *values[1:])
    install_keeper()


# Returns whether the PIN was refused before. Trying it again and again would lock the SIM card for good.
def is_pin_in_doubt(modem):
    if get_mm_property(modem, 'State') != MM_LOCKED:
        return False
    try:
        return get_mm_property(modem, 'UnlockRetries').get(MM_LOCK_SIM_PIN, 3) < 3
    except Exception:
        return False


def keep_connected():
    keyfile = NM_CONNECTIONS + CONNECTION
    imei = read_marker()[0]
    port = read_section(keyfile, 'connection').get('interface-name') if os.path.exists(keyfile) else None
    if not imei or not port:
        return
    is_connected = False
    for active, connection in get_active_connections():
        if connection['type'] == 'gsm' and connection.get('interface-name') != port:
            get_nm().DeactivateConnection(active)
        elif connection['id'] == CONNECTION:
            is_connected = True
    modem = find_modem(imei)
    if modem is None or is_connected or is_pin_in_doubt(modem):
        return
    new_port = get_mm_property(modem, 'PrimaryPort')
    if new_port != port:
        edit_section(keyfile, 'connection', {'interface-name': new_port})
    bring_up()


# Images before 1.10.

DIALER = '/usr/umtskeeper/sakis3g'
DIALER_STATE = '/tmp/sakis3g.3gnet'
DIALER_CONFIG = '/usr/umtskeeper/umtskeeper.conf'
DIALER_SERVICE = 'qn_mobile_internet.service'
DIALER_ERRORS = [7, 8, 12, 13, 98]  # exit codes for which the viewer has a message
DIALER_KEYS = ['USBMODEM', 'DIAL', 'FORCE_APN', 'APN_USER', 'APN_PASS', 'SIM_PIN']
DNS_PROBE_DOMAIN = 'example.org'
USB_DEVICES = '/sys/bus/usb/devices/'


def read_dialer_config():
    return read_text(DIALER_CONFIG).split('\n') if os.path.exists(DIALER_CONFIG) else []


def unquote(text):
    return re.sub('["\']', '', text).strip()


def read_if_there(path):
    return read_text(path).strip() if os.path.exists(path) else ''


def get_serial_ports(vendor, product):
    ports = []
    for device in os.listdir(USB_DEVICES) if os.path.isdir(USB_DEVICES) else []:
        path = USB_DEVICES + device + '/'
        if (read_if_there(path + 'idVendor'), read_if_there(path + 'idProduct')) != (vendor, product):
            continue
        for interface in os.listdir(path):
            if interface.startswith(device + ':') and os.path.isdir(path + interface):
                ports += ['/dev/' + item for item in os.listdir(path + interface) if item.startswith('ttyUSB')]
    return ports


def stop_waiting(*_):
    raise RuntimeError('The port is in use')


def ask_port(path):
    import serial
    port = serial.Serial(path, 9600, timeout=2, writeTimeout=2)
    try:
        signal.signal(signal.SIGALRM, stop_waiting)
        signal.alarm(4)
        try:
            port.write(b'AT+CSQ\r')
        finally:
            signal.alarm(0)
        time.sleep(0.2)
        return port.read(32).decode('ascii', 'replace')
    finally:
        port.close()


def describe_signal(index):
    for quality, lowest, highest in [('25%', 2, 9), ('50%', 10, 14), ('75%', 15, 19), ('100%', 20, 30)]:
        if lowest <= index <= highest:
            return quality
    return None


def get_signal_quality():
    ports = []
    for line in read_dialer_config():
        ids = re.match('([^:]{4}):([^:]{4})$', unquote(line.partition(' MODEM=')[2]))
        ports = ports or (get_serial_ports(*ids.groups()) if ids else [])
    for port in ports:
        try:
            answer = re.sub('[\r\n ]|OK', '', ask_port(port))
        except Exception:
            continue
        match = re.match('[^,]*\\+CSQ:([0-9]+),[^,]*$', answer)
        if match:
            return describe_signal(int(match.group(1)))
    return None


def get_dialer_status():
    status = dict.fromkeys(STATUS_KEYS)
    status['dns'] = get_name_servers()
    info = 'Not connected'
    if os.path.exists(DIALER_STATE):
        info = ask(DIALER, 'info')
        if info == '':
            sys.exit(1)
    if 'Not connected' in info:
        state = get_output(SYSTEMCTL, 'status', DIALER_SERVICE)
        is_trying = 'Loaded: loaded' in state and 'Active: active' in state
        status['status'] = 'Connecting...' if is_trying else 'Not connected'
        return status

    labels = {'Operator name: ': 'status', 'Interface: ': 'interface', 'IP Address: ': 'ip',
              'Subnet Mask: ': 'subnet_mask', 'Default route(s): ': 'gateway'}
    for line in info.split('\n'):
        for label in labels:
            if line.startswith(label):
                status[labels[label]] = line[len(label):].strip()
    if status['status'] is not None:
        status['status'] = 'Connected to ' + status['status']
    status['signal_quality'] = get_signal_quality()
    return status


def get_last(text, key):
    values = [line.partition('=')[2].strip() for line in text.split('\n') if key + '=' in line]
    return values[-1] if values else ''


def get_usb_modems():
    modems = []
    for name in os.listdir('/sys/class/tty'):
        info = ask('/sbin/udevadm', 'info', '/dev/' + name)
        vendor, product = get_last(info, 'ID_VENDOR_ID'), get_last(info, 'ID_MODEL_ID')
        ids = vendor + ':' + product
        if 'N: ' in info and vendor and product and ids not in [modem['vid_pid'] for modem in modems]:
            names = [get_last(info, 'ID_VENDOR_FROM_DATABASE'), get_last(info, 'ID_MODEL_FROM_DATABASE')]
            modems.append({'vid_pid': ids, 'name': ' '.join(part for part in names if part)})
    return modems or None


def refresh_dialer():
    answer = dict.fromkeys(CONFIG_KEYS, None)
    answer['modem_list'] = get_usb_modems()
    names = dict(zip(DIALER_KEYS, CONFIG_KEYS))
    for line in read_dialer_config():
        if "conf['sakisOperators']" not in line:
            continue
        settings = re.findall(r'''(\w+)=(?:(['"])(.*?)\2|([^ '"]*))''', line.partition('=')[2])
        for key, _, quoted, bare in settings:
            if key.upper() in names:
                answer[names[key.upper()]] = quoted or bare
    return answer


def kill_dialer():
    call('/usr/bin/killall', '-9', 'umtskeeper', 'sakis3g', 'pppd')


def remove_dialer_service():
    for command in ['stop', 'disable']:
        call(SYSTEMCTL, command, DIALER_SERVICE)
    remove(UNITS + DIALER_SERVICE)
    kill_dialer()


def try_to_dial(operators):
    kill_dialer()
    remove(DIALER_STATE)
    code = call(DIALER, 'connect', '--nostorage', '--pppd', '--nofix', '--console',
                *[key + '=' + value for key, value in operators])
    kill_dialer()
    remove(DIALER_STATE)
    if code != 0:
        print('ERRORCODE = {0}'.format(code))
        sys.exit(code if code in DIALER_ERRORS else 2)


def write_dialer_config(operators):
    quoted = ' '.join(u"{0}='{1}'".format(key, value) for key, value in operators)
    write_file(DIALER_CONFIG, u'''conf['deviceName'] = 'modem_mobile_internet'
conf['sakisSwitches'] = '--nostorage --pppd --console'
conf['sakisOperators'] = "{0}"
conf['sakisMaxFails'] = 8
conf['sakisFailLockDuration'] = 120
conf['wrongPinDelay'] = 60
conf['DNSprobeDomain'] = '{1}'
conf['DNSprobeCycle'] = 600
conf['writeStats'] = False
conf['printMsg'] = False
conf['logMsg'] = False
conf['logFile'] = '/var/log/umtskeeper.log'
conf['statCycle'] = 20
'''.format(quoted, DNS_PROBE_DOMAIN), 0o600)


def connect_dialer(values):
    check_parameters(values, u'\'"\\\\')
    modem, dial, apn, user, password, pin = values
    operators = [('SIM_PIN', pin)] if pin else []
    operators += [('DIAL', dial), ('FORCE_APN', apn), ('APN_USER', user), ('APN_PASS', password),
                  ('OTHER', 'USBMODEM'), ('USBMODEM', modem), ('MODEM', modem)]
    remove_dialer_service()
    try_to_dial(operators)
    write_dialer_config(operators)
    write_file(UNITS + DIALER_SERVICE, UNIT.format(
        description='systemd service for Quenlo mobile internet', more='', section='Service',
        lines='Type=simple\nTimeoutStartSec=5\n'
              'ExecStart=/usr/umtskeeper/umtskeeper --conf ' + DIALER_CONFIG + '\n'
              'TimeoutStopSec=5\nExecStop=/usr/bin/killall -9 umtskeeper sakis3g pppd\n',
        wanted_by='multi-user.target'))
    for code, command, unit in [(3, 'enable', UNITS + DIALER_SERVICE), (4, 'start', DIALER_SERVICE)]:
        if call(SYSTEMCTL, command, unit) != 0:
            remove_dialer_service()
            sys.exit(code)


if os.path.abspath(__file__) == KEEPER:
    keep_connected()
    sys.exit(0)

arguments = get_arguments()
if not arguments:
    sys.exit(1)
has_modem_manager = get_image_version() >= (1, 10)
if arguments[0] == 'GET_STATUS':
    print_json(get_status() if has_modem_manager else get_dialer_status())
elif arguments[0] == 'REFRESH':
    print_json(refresh() if has_modem_manager else refresh_dialer())
elif arguments[0] == 'CONNECT' and len(arguments) >= 7:
    continue_in_background()
    (connect if has_modem_manager else connect_dialer)(arguments[1:7])
else:
    sys.exit(1)
