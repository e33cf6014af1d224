"""The addresses of the board's network interfaces."""
import os

import board_network

AF_INET = 2


def interfaces():
    return sorted(os.listdir("/sys/class/net"))


def ifaddresses(name):
    if name == "lo":
        return {AF_INET: [{"addr": "127.0.0.1", "netmask": "255.0.0.0"}]}
    if name == board_network.get_connected_interface():
        return {AF_INET: [{"addr": "192.168.1.42", "netmask": "255.255.255.0", "broadcast": "192.168.1.255"}]}
    return {}


def gateways():
    route = ("192.168.1.1", board_network.get_connected_interface())
    return {"default": {AF_INET: route}, AF_INET: [route + (True,)]}
