"""Describes a small board at work: the load varies, and the network counters increase."""
import collections
import math
import os
import time

version_info = (5, 0, 1)
__version__ = "5.0.1"

Memory = collections.namedtuple("Memory", "total available percent used free active inactive buffers cached shared")
Disk = collections.namedtuple("Disk", "total used free percent")
Traffic = collections.namedtuple("Traffic", "bytes_sent bytes_recv packets_sent packets_recv errin errout dropin dropout")

MIB = 1 << 20


class Error(Exception):
    pass


class NoSuchProcess(Error):
    pass


class AccessDenied(Error):
    pass


class ZombieProcess(NoSuchProcess):
    pass


def wave(period):
    return (1 + math.sin(2 * math.pi * time.time() / period)) / 2


PROCESSES = [
    (1, "systemd", ["/sbin/init"], "root", 0, 0.7),
    (2, "kthreadd", [], "root", 0, 0),
    (341, "quorbd", ["/usr/bin/quorbd", "--daemon"], "root", 4, 0.3),
    (352, "oxaapid", ["/usr/bin/oxaapid", "--daemon"], "root", 2, 0.5),
    (512, "Xorg", ["/usr/bin/X", ":0", "-auth", "/var/run/lightdm/root/:0"], "root", 3, 5.2),
    (780, "python", ["/usr/bin/python", "-u", "greenhouse.py"], "qn", 12, 1.9),
]

# The processes of the access point exist while their units are running.
PROCESSES += [(pid, name, ["/usr/sbin/" + name], "root", 1, 0.2) for pid, name in [(821, "hostapd"), (822, "dnsmasq")]
              if os.path.exists("/run/units/" + name)]


class Process(object):
    def __init__(self, pid=None):
        self.pid = pid or 780
        found = [process for process in PROCESSES if process[0] == self.pid]
        if not found:
            raise NoSuchProcess(self.pid)
        self.data = found[0]

    def name(self):
        return self.data[1]

    def cmdline(self):
        return self.data[2]

    def username(self):
        return self.data[3]

    def cpu_percent(self, interval=None):
        return self.data[4] * wave(10 + self.pid % 7)

    def memory_percent(self, memtype="rss"):
        return self.data[5]

    def as_dict(self, attrs=None, ad_value=None):
        names = attrs or ["pid", "name", "cmdline", "username", "cpu_percent", "memory_percent"]
        return {name: self.pid if name == "pid" else getattr(self, name)() for name in names}


def pids():
    return [process[0] for process in PROCESSES]


def process_iter(attrs=None, ad_value=None):
    for pid in pids():
        process = Process(pid)
        process.info = process.as_dict(attrs)
        yield process


def cpu_percent(interval=None, percpu=False):
    time.sleep(interval or 0)
    return round(10 + 30 * wave(20), 1)


def virtual_memory():
    used = int((180 + 40 * wave(60)) * MIB)
    total = 1000 * MIB
    return Memory(total, total - used, round(100.0 * used / total, 1), used, total - used, 0, 0, 0, 0, 0)


def disk_usage(path):
    return Disk(7400 * MIB, 2900 * MIB, 4500 * MIB, 39.2)


def boot_time():
    return time.time() - 93784


def net_io_counters(pernic=False):
    count = int(time.time() % 1000000)
    interfaces = {
        "lo": Traffic(200 * count, 200 * count, count, count, 0, 0, 0, 0),
        "qn0": Traffic(3000 * count, 52000 * count, 3 * count, 40 * count, 0, 0, 0, 0),
    }
    return interfaces if pernic else interfaces["qn0"]
