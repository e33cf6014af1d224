"""The serial port of a mobile modem."""


class Serial(object):
    def __init__(self, path, baudrate, timeout, writeTimeout):
        pass

    def write(self, request):
        assert request == b"AT+CSQ\r"

    def read(self, size):
        return b"\r\n+CSQ: 17,99\r\n\r\nOK\r\n"

    def close(self):
        pass
