#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Nagios runs this for each rule of the server monitoring. It reads one value of a Quorblet, prints a line about it, and
# exits with 0 (OK), 1 (WARNING), 2 (CRITICAL) or 3 (UNKNOWN).

import sys
import threading

from quenlo.ip_connection import IPConnection

from quorblets import *

TIMEOUT = 4  # seconds, from the connection to the result

# Key in MODELS, getter, unit, and the divisors of the value: for the oldest model, and for newer ones.
VALUES = {'ptc_2_wire': ('ptc', 'get_temperature', u'°C', 100.0, 100.0),
          'ptc_3_wire': ('ptc', 'get_temperature', u'°C', 100.0, 100.0),
          'ptc_4_wire': ('ptc', 'get_temperature', u'°C', 100.0, 100.0),
          'temperature': ('temperature', 'get_temperature', u'°C', 100.0, 100.0),
          'humidity': ('humidity', 'get_humidity', u'%RH', 10.0, 100.0),
          'humidity_temp': ('humidity', 'get_temperature', u'°C', 100.0, 100.0),
          'ambient_light': ('ambient_light', 'get_illuminance', u'Lux', 10.0, 100.0)}
CHANNELS = ('io4', 'idi4')

ILLUMINANCE_RANGE_UNLIMITED = 6
INTEGRATION_TIME_200MS = 3

USAGE = '''usage: check_quenlo.py -H HOST -P PORT [-S SECRET] -b QUORBLET -u UID -w WARNING -c CRITICAL
                       -w2 WARNING2 -c2 CRITICAL2

-H, --host       of the Quorb Daemon
-P, --port       of the Quorb Daemon
-S, --secret     of the Quorb Daemon, if it asks for authentication
-b, --quorblet   {0}
-u, --uid        of the Quorblet
-w, --warning    upper bound, or the channels' states (two bits each: 0 low, 1 high, 3 ignored)
-c, --critical   the same for the critical state
-w2, --warning2  lower bound
-c2, --critical2 lower bound
'''.format(', '.join(sorted(list(VALUES) + list(CHANNELS))))


class Problem(Exception):
    pass


def attempt(problem, function, *arguments):
    try:
        return function(*arguments)
    except Exception:
        raise Problem(u'CRITICAL - ' + problem)


# Takes the word after an option as its value, even if it begins with "-", since secrets may do so.
def read_options(words):
    names = {'-H': 'host', '-P': 'port', '-S': 'secret', '-b': 'quorblet', '-u': 'uid', '-w': 'warning',
             '-c': 'critical', '-w2': 'warning2', '-c2': 'critical2'}
    names.update(('--' + name, name) for name in list(names.values()))
    if len(words) % 2 != 0:
        raise ValueError('an option without a value')
    options = {'secret': ''}
    for option, value in zip(words[::2], words[1::2]):
        options[names[option]] = value
    options['port'] = int(options['port'])
    for name in ['warning', 'critical', 'warning2', 'critical2']:
        options[name] = float(options[name])
    if options['quorblet'] in CHANNELS:
        options['warning'], options['critical'] = int(options['warning']), int(options['critical'])
    elif options['quorblet'] not in VALUES:
        raise ValueError('unknown kind of Quorblet')
    options['uid']  # raises KeyError if it is missing, as does the next line
    options['host']
    return options


# Returns the device, and whether it is a newer model.
def open_device(name, uid, ipcon):
    models = get_models(name)
    device = models[0][1](uid, ipcon)
    if len(models) > 1 or name == 'ambient_light':
        found = device.get_identity().device_identifier
        for identifier, model in models[1:]:
            if found == identifier:
                return model(uid, ipcon), True
    return device, False


def prepare(kind, device, is_new):
    if kind.startswith('ptc'):
        if not attempt(u'Error getting PTC sensor connection state', device.is_sensor_connected):
            raise Problem(u'CRITICAL - No PTC sensor connected')
        attempt(u'Error setting PTC wire mode', device.set_wire_mode, int(kind[4]))
    elif kind == 'ambient_light' and is_new:
        attempt(u'Error setting Ambient Light Quorblet configuration', device.set_configuration,
                ILLUMINANCE_RANGE_UNLIMITED, INTEGRATION_TIME_200MS)
    elif kind == 'io4':
        for selection in range(4) if is_new else [15]:  # new models take one channel, the old one a mask
            attempt(u'Error setting IO4 Quorblet configuration', device.set_configuration, selection, 'i', True)


def format_value(value):
    text = u'%.12g' % value
    return text if '.' in text or 'e' in text else text + u'.0'


def judge_value(value, unit, options):
    if value >= options['critical']:
        text = u'CRITICAL - Reading too high - %s %s'
    elif value >= options['warning']:
        text = u'WARNING - Reading is high - %s %s'
    elif value <= options['critical2']:
        text = u'CRITICAL - Reading too low - %s %s'
    elif value <= options['warning2']:
        text = u'WARNING - Reading is low - %s %s'
    elif options['warning2'] < value < options['warning']:
        text = u'OK - %s %s'
    else:
        return u'UNKNOWN - Unknown state'
    return text % (format_value(value), unit)


def judge_channels(states, options):
    def get_expected(mask):
        return [(mask >> 2 * channel) & 3 for channel in range(4)]

    def holds(mask):
        pairs = [pair for pair in zip(get_expected(mask), states) if pair[0] < 2]
        return len(pairs) > 0 and all(expected == state for expected, state in pairs)

    warning, critical = options['warning'], options['critical']
    word = u'CRITICAL' if holds(critical) else u'WARNING' if holds(warning) else u'OK'
    shown = [u'IGN' if max(expected) > 1 else state
             for state, expected in zip(states, zip(get_expected(warning), get_expected(critical)))]
    return word + u' - CH0 = %s, CH1 = %s, CH2 = %s, CH3 = %s' % tuple(shown)


def check(ipcon, options):
    if options['secret']:
        attempt(u'Connection authentication failed', ipcon.authenticate, options['secret'])
    kind = options['quorblet']
    model, function, unit, divisor, new_divisor = VALUES.get(kind, (kind, 'get_value', None, None, None))
    device, is_new = attempt(u'Error getting device identity', open_device, model, options['uid'], ipcon)
    prepare(kind, device, is_new)
    value = attempt(u'Error reading value', lambda: getattr(device, function)())
    if kind in VALUES:
        return judge_value(value / (new_divisor if is_new else divisor), unit, options)
    return judge_channels([int(state) for state in value] if is_new else [value >> n & 1 for n in range(4)], options)


def main():
    try:
        options = read_options(sys.argv[1:])
    except Exception:
        sys.stderr.write(USAGE)
        sys.exit(2)

    ipcon = IPConnection()
    results = []
    done = threading.Event()

    def on_connected(reason):
        try:
            result = check(ipcon, options)
        except Problem as problem:
            result = problem.args[0]
        try:
            ipcon.disconnect()
        except Exception:
            pass
        results.append(result)
        done.set()

    ipcon.register_callback(IPConnection.CALLBACK_CONNECTED, on_connected)
    try:
        ipcon.connect(options['host'], options['port'])
        done.wait(TIMEOUT)
    except Exception:
        results.append(u'CRITICAL - Error occured while connecting')
    result = results[-1] if results else u'UNKNOWN - Unknown state'
    getattr(sys.stdout, 'buffer', sys.stdout).write((result + u'\n').encode('utf-8'))
    sys.exit(['OK', 'WARNING', 'CRITICAL', 'UNKNOWN'].index(result.split()[0]))


main()
