#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Prints the board's load as compressed JSON. Argument: the time in seconds over which the CPU load is measured.

import os
import sys

import psutil

from prelude import *

IS_OLD = tuple(int(part) for part in psutil.__version__.split('.')[:3]) < (5, 0, 1)


def call(process, old_name, new_name):
    attribute = getattr(process, new_name, None) or getattr(process, old_name)
    return attribute() if callable(attribute) else attribute


def get_memory():
    memory = psutil.virtual_memory()
    if IS_OLD:
        return memory.used - memory.buffers - memory.cached, memory.total
    return memory.used, memory.total


def get_processes():
    processes = []
    for process in psutil.process_iter():
        if process.pid == os.getpid():
            continue
        try:
            processes.append({'cmd': to_text(' '.join(call(process, 'cmdline', 'cmdline'))),
                              'name': to_text(call(process, 'name', 'name')),
                              'pid': process.pid,
                              'user': to_text(call(process, 'username', 'username')),
                              'cpu': int(call(process, 'get_cpu_percent', 'cpu_percent') * 10),
                              'mem': int(call(process, 'get_memory_percent', 'memory_percent') * 10)})
        except (psutil.NoSuchProcess, psutil.AccessDenied):  # it has ended meanwhile, or is protected
            pass
    return processes


get_processes()  # the first call starts measuring the CPU load of each process
cpu_used = psutil.cpu_percent(float(sys.argv[1]) if len(sys.argv) > 1 else 1.0)

with open('/proc/uptime') as uptime_file:
    uptime = uptime_file.read().split('.')[0]

memory_used, memory_total = get_memory()
disk = psutil.disk_usage('/')
counters = getattr(psutil, 'net_io_counters', None) or psutil.network_io_counters
interfaces = dict((name, list(values)) for name, values in counters(pernic=True).items() if name != 'tunl0')

overview = {'uptime': uptime,
            'cpu_used': cpu_used,
            'mem_used': memory_used,
            'mem_total': memory_total,
            'disk_used': disk.used,
            'disk_total': disk.total,
            'ifaces': interfaces,
            'processes': get_processes()}

print_packed(overview)
