#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Unpacks programs from an archive. Arguments: the directory of the archive, and the programs' identifiers. They are
# moved to their places at the next boot, before the API daemon looks for programs.

import os
import re
import shutil
import subprocess
import sys
import tarfile

from prelude import *

PROGRAMS = '/home/qn/programs'
USER = 1000
JOB = 'oxaapid-program-import'
JOB_PATH = '/etc/init.d/' + JOB

JOB_SCRIPT = '''#!/bin/sh
### BEGIN INIT INFO
# Provides:          oxaapid-program-import
# Required-Start:    $remote_fs $syslog
# Required-Stop:     $remote_fs $syslog
# Default-Start:     2 3 4 5
# Default-Stop:      0 1 6
# X-Start-Before:    oxaapid
# Short-Description: oxaapid-program-import
# Description:       Finishes OXA Quorb program import before OXA Quorb API Daemon starts
### END INIT INFO

. /lib/lsb/init-functions

case "$1" in
start)
    log_daemon_msg "Finishing OXA Quorb program import" "oxaapid-program-import"
<commands>
    if [ -x /bin/systemctl ]; then
        systemctl disable oxaapid-program-import
    else
        update-rc.d -f oxaapid-program-import remove
    fi
    rm -f /etc/init.d/oxaapid-program-import
    if [ -x /bin/systemctl ]; then
        systemctl daemon-reload
    fi
    log_end_msg 0
    ;;
stop | restart | force-reload | status) ;;
*)
    echo "Usage: /etc/init.d/oxaapid-program-import {start|stop|restart|force-reload|status}" >&2
    exit 1
    ;;
esac

exit 0
'''

# After a power failure, the job may run again. It must not delete programs that it has already moved.
JOB_COMMANDS = '''    if [ -d {staged} ]; then
        rm -rf {program}
        mv {staged} {program}
    fi
'''


def quote(text):
    return "'" + text.replace("'", "'\\''") + "'"


def check_version(archive):
    try:
        version = archive.extractfile('qnrqa-version').read(100)
    except Exception as e:
        raise ValueError('Could not extract qnrqa-version: {0}'.format(e))
    if version != b'1':
        raise ValueError('Unknown qnrqa-version {0}'.format(version.decode('ascii', 'ignore')))


def unpack(archive, identifiers):
    """Unpacks into the current directory. The archive is untrusted, and this runs as root."""
    prefixes = tuple('programs/{0}/'.format(identifier) for identifier in identifiers)
    members = []
    for member in archive:
        path = os.path.normpath(member.name)
        is_known = member.isreg() or member.isdir() or member.issym() or member.islnk()  # no devices
        if is_known and member.name.startswith(prefixes) and path.startswith(prefixes):
            members.append((path, member))

    # All directories are created before the first symlink, and nothing is overwritten. Therefore, no path leads through
    # a symlink.
    for path, member in members:
        directory = path if member.isdir() else os.path.dirname(path)
        if not os.path.isdir(directory):
            os.makedirs(directory, 0o700)

    files = set()
    for path, member in members:
        target = os.path.normpath(member.linkname)
        if member.islnk() and target in files:
            os.link(target, path)
        elif member.isreg() or member.islnk():  # a hard link to a file that isn't unpacked becomes a copy
            with os.fdopen(os.open(path, os.O_WRONLY | os.O_CREAT | os.O_EXCL, 0o600), 'wb') as f:
                shutil.copyfileobj(archive.extractfile(member), f)
            files.add(path)

    for path, member in members:
        if member.issym():
            os.symlink(member.linkname, path)

    for path, member in reversed(members):
        os.lchown(path, member.uid, member.gid)
        if not member.issym():
            os.chmod(path, member.mode & 0o1777)  # without setuid and setgid
            os.utime(path, (member.mtime, member.mtime))


def give_to_user(path):
    directory = open_directory(path)
    os.fchown(directory, USER, USER)
    os.fchmod(directory, 0o755)
    os.close(directory)


def enter_new_directory(path):
    os.mkdir(path, 0o700)
    directory = open_directory(path)
    if os.fstat(directory).st_uid != os.getuid():
        raise ValueError('{0} was replaced'.format(path))
    os.fchdir(directory)
    os.close(directory)


def run_or_fail(exit_code, *command):
    process = subprocess.Popen(command, stdout=subprocess.PIPE, stderr=subprocess.STDOUT)
    output = process.communicate()[0]
    if process.returncode != 0:
        fail(exit_code, output.decode('utf-8', 'replace'))


# Returns the commands of earlier imports that are still waiting for the next boot.
def get_waiting_commands():
    start, end = JOB_SCRIPT.split('<commands>')
    if not os.path.isfile(JOB_PATH):
        return ''
    with open(JOB_PATH) as f:
        job = f.read()
    if not job.startswith(start) or not job.endswith(end):
        return ''
    return job[len(start):-len(end)] + '\n'


def import_programs(directory, identifiers):
    archive = tarfile.open(os.path.join(directory, 'archive.qnrqa'), 'r:gz')
    check_version(archive)

    # Derived from directory, so that the viewer knows the path for import_cancel if this script fails or is stopped.
    extracted = '/home/qn/extracted-' + os.path.basename(directory)
    enter_new_directory(extracted)
    unpack(archive, identifiers)
    for identifier in identifiers:
        if not os.path.isdir('programs/' + identifier):
            raise ValueError('Program {0} is not in the archive'.format(identifier))
        give_to_user('programs/' + identifier)
    give_to_user('programs')
    give_to_user('.')
    if not os.path.isdir(PROGRAMS):
        os.mkdir(PROGRAMS)
        give_to_user(PROGRAMS)

    commands = get_waiting_commands()
    for identifier in identifiers:
        commands += JOB_COMMANDS.format(staged=quote('{0}/programs/{1}'.format(extracted, identifier)),
                                        program=quote('{0}/{1}'.format(PROGRAMS, identifier)))
    commands += '    rm -rf ' + quote(extracted)
    write_file(JOB_PATH, JOB_SCRIPT.replace('<commands>', commands), 0o755)

    if os.path.isfile('/bin/systemctl'):
        run_or_fail(3, '/bin/systemctl', 'daemon-reload')
        run_or_fail(4, '/bin/systemctl', 'enable', JOB)
    else:
        run_or_fail(5, '/usr/sbin/update-rc.d', JOB, 'defaults')


identifiers = [identifier for identifier in sys.argv[2:] if identifier]
if not identifiers:
    fail(2, u'Missing parameters')

try:
    for identifier in identifiers:
        if not re.match(r'[a-zA-Z0-9_][a-zA-Z0-9._-]{2,}\Z', identifier):
            raise ValueError('Invalid program identifier {0}'.format(identifier))
    import_programs(sys.argv[1], identifiers)
except Exception as e:
    fail(6, e)
