#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Manages the rules of the server monitoring, which are Nagios definitions: prints them ("GET"), replaces them ("APPLY"
# with a JSON object) or removes them ("APPLY_EMPTY"). Also lists the UIDs of a host's Quorblets ("ENUMERATE" with host,
# port and secret), prints the board's hostname ("GET_LOCALHOST"), and sends a test mail ("TEST_EMAIL" with JSON).

from __future__ import unicode_literals

import grp
import re
import shlex
import socket
import time

from prelude import *
from quorblets import *

CHECK_COMMAND = '/usr/local/bin/check_quenlo.py'
CHECK_COMMAND_TEXT = packed_text('check_quenlo.py')
SEND_MAIL = '/usr/bin/sendemail'

RULE_COMMAND = 'quenlo-command-'
NOTIFY_SERVICE = 'quenlo-notify-service-by-email'
NOTIFY_HOST = 'quenlo-notify-host-by-email'

SERVICE_MAIL = ('** $NOTIFICATIONTYPE$ Service Alert: $HOSTALIAS$/$SERVICEDESC$ is $SERVICESTATE$ **',
                ['***** Nagios *****', '', ' Notification Type: $NOTIFICATIONTYPE$', '', ' Service: $SERVICEDESC$',
                 ' Host: $HOSTALIAS$', ' Address: $HOSTADDRESS$', ' State: $SERVICESTATE$', '',
                 ' Date/Time: $LONGDATETIME$', '', ' Additional Info:', '', '$SERVICEOUTPUT$', ''])
HOST_MAIL = ('** $NOTIFICATIONTYPE$ Host Alert: $HOSTNAME$ is $HOSTSTATE$ **',
             ['***** Nagios *****', '', ' Notification Type: $NOTIFICATIONTYPE$', ' Host: $HOSTNAME$',
              ' State: $HOSTSTATE$', ' Address: $HOSTADDRESS$', ' Info: $HOSTOUTPUT$', '',
              ' Date/Time: $LONGDATETIME$', ''])
TEST_SUBJECT = '** OXA-Quorb Server Monitoring Test Email **'
TEST_MESSAGE = 'If you received this email message on the target email address then it means that the server ' \
               'monitoring email alert is working on the OXA-Quorb.'

UID_LISTS = ['ptc', 'temperature', 'humidity', 'humidity_temp', 'ambient_light', 'io4', 'idi4']
ENUMERATION_TIME = 2  # seconds

if get_image_version() >= (1, 10):
    OBJECT_FILE, NAGIOS = '/usr/local/nagios/etc/objects/quenlo.cfg', 'nagios'
else:
    OBJECT_FILE, NAGIOS = '/etc/nagios3/conf.d/quenlo.cfg', 'nagios3'


def quote(text):
    if text and not re.search('[^A-Za-z0-9@_%+=:,./-]', text):
        return text
    return "'" + text.replace("'", "'\"'\"'") + "'"


def split(line):
    if sys.version_info[0] < 3:
        return [word.decode('utf-8') for word in shlex.split(line.encode('utf-8'))]
    return shlex.split(line)


# In a command line, Nagios replaces macros such as "$HOSTNAME$", and "$$" by "$". A ";" begins a comment, and can't be
# escaped before Nagios 4.4.4. It only occurs in single quotes, so end them and let the shell print it.
SEMICOLON = """'"$(printf '\\073')"'"""


def escape(command):
    return command.replace(';', SEMICOLON).replace('$', '$$')


# Older viewers have written ";" as it is, or as "\;".
def unescape(command):
    return command.replace('\\;', ';').replace('$$', '$').replace(SEMICOLON, ';')


# In other texts, Nagios replaces "\;" by ";". A "\" at the end of a line would join it with the next one.
def define(kind, *entries):
    lines = ['define {0} {{'.format(kind)]
    for key, value in entries:
        if re.search('[\x00-\x1f\x7f\x85\u2028\u2029]', value):
            raise ValueError(key + ' must not contain control characters')
        lines.append('    {0:30} {1}{2}'.format(key, value.replace(';', '\\;'), ' ' if value.endswith('\\') else ''))
    return '\n'.join(lines + ['}', '', ''])


# Returns the definitions in the object file, each as its kind and its entries.
def read_definitions():
    if not os.path.exists(OBJECT_FILE):
        return []
    with open(OBJECT_FILE, 'rb') as object_file:
        text = object_file.read().decode('utf-8')
    definitions = []
    for line in text.split('\n'):
        line = line.strip()
        if not line.startswith('command_line'):
            line = re.sub(r'(^|[^\\]);.*', r'\1', line).replace('\\;', ';').strip()
        beginning = re.match(r'define\s+(\w+)\s*{$', line)
        if beginning:
            definitions.append((beginning.group(1), {}))
        elif definitions and line and line[0] not in '#}':
            key, value = (line.split(None, 1) + [''])[:2]
            definitions[-1][1][key] = value
    return definitions


def get_mail_arguments(mail):
    arguments = ['-s', mail['server'] + ':' + mail['port']]
    for option in ['username=' + mail['username'], 'password=' + mail['password'], 'tls=' + mail['tls'],
                   'message-charset=utf-8']:
        arguments += ['-o', option]
    return arguments


def get_notification_line(mail, subject, lines):
    def join(arguments):
        return escape(' '.join(quote(argument) for argument in arguments))

    return '/usr/bin/printf "%b" "{0}" | {1} {2} -u "{3}" {4}'.format(
        '\\n'.join(lines), SEND_MAIL, join(['-f', mail['from'], '-t', mail['to']]), subject,
        join(get_mail_arguments(mail)))


def read_check(name, line):
    if CHECK_COMMAND + ' ' not in line:
        raise ValueError('{0} does not run {1}'.format(name, CHECK_COMMAND))
    words = split(line.split(CHECK_COMMAND + ' ', 1)[1])
    return dict(zip(words[::2], words[1::2]))


def read_mail(line):
    mail = {'from': '', 'to': '', 'server': '', 'port': '25', 'username': '', 'password': '', 'tls': ''}
    words = split(line.split(SEND_MAIL, 1)[1])
    while len(words) >= 2:
        option, value = words[:2]
        key, equals, setting = value.partition('=')
        if option in ('-f', '-t'):
            mail['from' if option == '-f' else 'to'] = value
        elif option == '-s':
            mail['server'], mail['port'] = (value.split(':') + [''])[:2]
        elif option == '-o' and equals and key in ('username', 'password', 'tls'):
            mail[key] = setting
        else:
            words = words[1:]
            continue
        words = words[2:]
    return mail


def get():
    definitions = read_definitions()
    rules, hosts = [], {}
    mail = {'from': '', 'to': '', 'server': '', 'port': '25', 'username': '', 'password': '', 'tls': ''}
    for kind, command in definitions:
        name = command.get('command_name', '')
        line = unescape(command.get('command_line', ''))
        if kind != 'command':
            continue
        if name == NOTIFY_SERVICE:
            mail = read_mail(line)
        if not name.startswith(RULE_COMMAND):
            continue
        for other_kind, service in definitions:
            if other_kind != 'service' or service.get('check_command') != name:
                continue
            options = read_check(name, line)
            rules.append({'name': service.get('service_description'),
                          'host': options.get('-H'),
                          'quorblet': options.get('-b'),
                          'uid': options.get('-u'),
                          'warning_low': options.get('-w2'),
                          'warning_high': options.get('-w'),
                          'critical_low': options.get('-c2'),
                          'critical_high': options.get('-c'),
                          'email_notification_enabled': service.get('notifications_enabled'),
                          'email_notifications': service.get('notification_options')})
            hosts.setdefault(options.get('-H'), {'port': options.get('-P'), 'secret': options.get('-S', '')})
    print_json({'rules': rules or None, 'email': mail, 'hosts': hosts})


def print_json(value):
    sys.stdout.write(json.dumps(value))


def restart_nagios():
    if run('/bin/systemctl', 'restart', NAGIOS) != 0:
        sys.exit(1)


def apply(wish):
    text = ''
    for rule in wish['rules']:
        text += define('command', ('command_name', rule['check_command']),
                       ('command_line', escape(rule['command_line'])))
        text += define('service',
                       ('use', 'generic-service'),
                       ('host_name', 'localhost'),
                       ('service_description', rule['service_description']),
                       ('check_command', rule['check_command']),
                       ('max_check_attempts', '4'),
                       ('check_interval', '1'),
                       ('retry_interval', '1'),
                       ('check_period', '24x7'),
                       ('notification_interval', '5'),
                       ('first_notification_delay', '0'),
                       ('notification_period', '24x7'),
                       ('notification_options', rule['notification_options']),
                       ('notifications_enabled', rule['notifications_enabled']),
                       ('contact_groups', rule['contact_groups']))
    mail = wish['email']
    if mail is not None:
        text += define('command', ('command_name', NOTIFY_SERVICE),
                       ('command_line', get_notification_line(mail, *SERVICE_MAIL)))
        text += define('command', ('command_name', NOTIFY_HOST),
                       ('command_line', get_notification_line(mail, *HOST_MAIL)))
        text += define('contact',
                       ('contact_name', 'quenlo-contact'),
                       ('host_notifications_enabled', '0'),
                       ('service_notifications_enabled', '1'),
                       ('host_notification_period', '24x7'),
                       ('service_notification_period', '24x7'),
                       ('host_notification_options', 'd,u,r'),
                       ('service_notification_options', 'w,u,c,r'),
                       ('host_notification_commands', NOTIFY_HOST),
                       ('service_notification_commands', NOTIFY_SERVICE))
        text += define('contactgroup',
                       ('contactgroup_name', 'quenlo-contact-group'),
                       ('alias', 'Quenlo Contact Group'),
                       ('members', 'quenlo-contact'))

    group = grp.getgrnam('nagios').gr_gid
    write_file(CHECK_COMMAND, CHECK_COMMAND_TEXT, 0o555)
    write_file(OBJECT_FILE, text, 0o640, (0, group))  # it contains secrets
    restart_nagios()


def apply_empty():
    for path in [OBJECT_FILE, CHECK_COMMAND]:
        if os.path.lexists(path):
            os.remove(path)
    restart_nagios()


def get_localhost():
    name = socket.gethostname()
    if not name:
        sys.exit(1)
    sys.stdout.write(name)


def enumerate_host(host, port, secret):
    from quenlo.ip_connection import IPConnection

    lists = {}  # by device identifier
    for name in UID_LISTS:
        models = get_models('humidity')[1:] if name == 'humidity_temp' else get_models(name)
        for identifier, _ in models:
            lists.setdefault(identifier, []).append(name)
    found = dict((name, []) for name in UID_LISTS)
    failures = []
    ipcon = IPConnection()

    def on_connected(reason):
        try:
            if secret:
                ipcon.authenticate(secret)
            ipcon.enumerate()
        except Exception as e:
            failures.append(e)

    def on_enumerate(uid, connected_uid, position, hardware_version, firmware_version, device_identifier, kind):
        for name in lists.get(device_identifier, []):
            if uid not in found[name]:
                found[name].append(uid)

    ipcon.register_callback(IPConnection.CALLBACK_CONNECTED, on_connected)
    ipcon.register_callback(IPConnection.CALLBACK_ENUMERATE, on_enumerate)
    try:
        ipcon.connect(host, int(port))
        time.sleep(ENUMERATION_TIME)
    except Exception as e:
        failures.append(e)
    try:
        ipcon.disconnect()
    except Exception:
        pass  # it wasn't connected
    result = dict((name, [] if failures else found[name]) for name in UID_LISTS)
    result.update(host=host, port=port, secret=secret)
    print_json(result)


def test_mail(wish):
    mail = dict((key.replace('test_email_', ''), value) for key, value in wish.items())
    command = [SEND_MAIL, '-f', mail['from'], '-t', mail['to'], '-u'] + TEST_SUBJECT.split() + \
        ['-m'] + TEST_MESSAGE.split() + get_mail_arguments(mail)
    process = subprocess.Popen([word.encode('utf-8') for word in command], stdout=subprocess.PIPE,
                               stderr=subprocess.PIPE)
    output, errors = process.communicate()
    if process.returncode != 0:
        fail(1, (errors or output).decode('utf-8', 'replace'))


arguments = sys.argv[2:]
if sys.argv[1:2] == ['TEST_EMAIL'] and len(arguments) != 1:
    fail(1, 'Too many or too few arguments provided for sending test email')

actions = {'GET': (0, get),
           'APPLY': (1, lambda text: apply(json.loads(text))),
           'APPLY_EMPTY': (0, apply_empty),
           'GET_LOCALHOST': (0, get_localhost),
           'ENUMERATE': (3, enumerate_host),
           'TEST_EMAIL': (1, lambda text: test_mail(json.loads(text)))}
count, action = actions.get((sys.argv[1:2] or [''])[0], (0, None))
if action is None or len(arguments) < count:
    sys.exit(1)
try:
    action(*arguments[:count])
except Exception as e:
    fail(1, e)
