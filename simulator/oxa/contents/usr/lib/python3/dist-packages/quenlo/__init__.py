"""Stand-in for the board's bindings. /etc/quorblets describes each host: the secret of its daemon, and for each UID the
device identifier and the answers of its functions. Other functions fail, as they do for a different kind of device.
"""
import collections
import json
import socket
import sys
import threading
import types

Identity = collections.namedtuple("Identity", "device_identifier")


class IPConnection:
    CALLBACK_ENUMERATE, CALLBACK_CONNECTED = 253, 0

    def __init__(self):
        self.callbacks = {}
        self.host = None

    def register_callback(self, number, function):
        self.callbacks[number] = function

    def connect(self, host, port):
        with open("/etc/quorblets") as file:
            hosts = json.load(file)
        self.host = hosts["localhost" if host == socket.gethostname() else host]
        threading.Thread(target=self.callbacks[self.CALLBACK_CONNECTED], args=(0,), daemon=True).start()

    def disconnect(self):
        self.host = None

    def authenticate(self, secret):
        if self.host["secret"] != secret:
            raise ValueError("wrong secret")
        self.authenticated = True

    def enumerate(self):
        for uid, answers in self.host["quorblets"].items():
            self.callbacks[self.CALLBACK_ENUMERATE](uid, "0", "a", (1, 0, 0), (2, 0, 0), answers["identifier"], 0)


def make_class(name):
    class Device:
        def __init__(self, uid, ipcon):
            self.answers = ipcon.host["quorblets"][uid]

        def get_identity(self):
            return Identity(self.answers["identifier"])

        def __getattr__(self, function):
            def call(*arguments):
                with open("/var/log/calls", "a") as calls:
                    calls.write("%s.%s%s\n" % (name, function, arguments))
                return self.answers.get(function) if function.startswith("set_") else self.answers[function]

            return call

    Device.__name__ = name
    return Device


def add_module(name, **content):
    module = sys.modules["quenlo." + name] = types.ModuleType("quenlo." + name)
    module.__dict__.update(content)


__path__ = []
add_module("ip_connection", IPConnection=IPConnection)
for kind, name in {"ptc": "PTC", "temperature": "Temperature", "humidity": "Humidity",
                   "ambient_light": "AmbientLight", "io4": "IO4",
                   "industrial_digital_in_4": "IndustrialDigitalIn4"}.items():
    for generation in ["", "_v2"] + ["_v3"] * (kind == "ambient_light"):
        name_of_class = "Quorblet" + name + generation.replace("_", "").upper()
        add_module("quorblet_" + kind + generation, **{name_of_class: make_class(name_of_class)})
