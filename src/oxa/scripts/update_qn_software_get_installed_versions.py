#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Prints the installed versions of the viewer and of all bindings as JSON.

import json
import re
import subprocess
import sys

BINDINGS = [('c', 'C/C++'), ('csharp', 'C#/Mono'), ('delphi', 'Delphi/Lazarus'), ('java', 'Java'),
            ('javascript', 'JavaScript'), ('matlab', 'Octave'), ('perl', 'Perl'), ('php', 'PHP'),
            ('python', 'Python'), ('ruby', 'Ruby'), ('shell', 'Shell'), ('vbnet', 'VB.NET')]

# Matches "2015-02-03: 2.1.1 (0123abc)" and "2.1.1:" in a changelog.
RELEASE = re.compile(r'(?:\d{4}-\d{2}-\d{2}:\s(\d+\.\d+\.\d+)\s\(|(\d+\.\d+\.\d+):)')


def get_bindings_version(name):
    version = None
    with open('/usr/quenlo/bindings/' + name + '/changelog.txt', 'rb') as changelog:
        for line in changelog.read().decode('utf-8', 'replace').split('\n'):
            release = RELEASE.match(line)
            if release is not None:
                version = release.group(1) or release.group(2)
    return version


def get_viewer_version():
    process = subprocess.Popen('/usr/bin/dpkg -s quorbv 2> /dev/null | /bin/grep Version: 2> /dev/null', shell=True,
                               stdout=subprocess.PIPE)
    parts = process.communicate()[0].decode('utf-8').split(':')
    return parts[1].strip() if len(parts) == 2 else None


errors = []
versions = {'quorbv': get_viewer_version(), 'bindings': {}}

if versions['quorbv'] is None:
    errors.append('Could not read Quorb Viewer installed version')

for name, language in BINDINGS:
    try:
        versions['bindings'][name] = get_bindings_version(name)
    except Exception:
        versions['bindings'][name] = None
    if versions['bindings'][name] is None:
        errors.append('Could not read ' + language + ' Bindings installed version')

if errors:
    sys.stderr.write(''.join(error + '\n' for error in errors))
    sys.exit(1)

sys.stdout.write(json.dumps(versions, separators=(',', ':')))
