#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Prints the public classes with a main method below a directory, and where each was found, as compressed JSON.

import os
import struct
import sys
import zipfile

from prelude import *

PUBLIC = 0x0001
PUBLIC_STATIC = 0x0009
MAIN_DESCRIPTOR = b'([Ljava/lang/String;)V'

# Sizes of the constants in a class file by their tags. Texts (tag 1) have a variable size.
CONSTANT_SIZES = {3: 4, 4: 4, 5: 8, 6: 8, 7: 2, 8: 2, 9: 4, 10: 4, 11: 4, 12: 4, 13: 3, 14: 4, 15: 3, 16: 2, 17: 4, 18: 4,
                  19: 2, 20: 2}


class Reader(object):
    def __init__(self, data):
        self.data = data
        self.position = 0

    def read(self, length):
        data = self.data[self.position:self.position + length]
        if len(data) != length:
            raise ValueError('Truncated class file')
        self.position += length
        return data

    def u1(self):
        return struct.unpack('>B', self.read(1))[0]

    def u2(self):
        return struct.unpack('>H', self.read(2))[0]

    def u4(self):
        return struct.unpack('>I', self.read(4))[0]

    def skip_attributes(self):
        for _ in range(self.u2()):
            self.u2()
            self.read(self.u4())


def decode_name(name):
    try:
        text = name.decode('utf-8')
    except UnicodeDecodeError:
        text = name.replace(b'\xc0\x80', b'\0').decode('utf-8')
    return to_text(text.replace('/', '.'), 'strict')


def get_main_class(data):
    reader = Reader(data)
    if reader.u4() != 0xCAFEBABE:
        return None
    reader.u4()

    texts = {}
    classes = {}
    main_index = None
    count = reader.u2()
    index = 1
    while index < count:
        tag = reader.u1()
        if tag == 1:
            texts[index] = reader.read(reader.u2())
            if texts[index] == b'main' and main_index is None:
                main_index = index
        elif tag == 7:
            classes[index] = reader.u2()
        else:
            reader.read(CONSTANT_SIZES[tag])
        index += 2 if tag in (5, 6) else 1
    if main_index is None:
        return None

    access_flags = reader.u2()
    this_class = reader.u2()
    reader.u2()
    if not access_flags & PUBLIC:
        return None

    reader.read(reader.u2() * 2)
    for _ in range(reader.u2()):
        reader.read(6)
        reader.skip_attributes()

    for _ in range(reader.u2()):
        access_flags = reader.u2()
        name = reader.u2()
        descriptor = reader.u2()
        if name == main_index and access_flags & PUBLIC_STATIC == PUBLIC_STATIC and \
           texts.get(descriptor) == MAIN_DESCRIPTOR:
            return decode_name(texts[classes[this_class]])
        reader.skip_attributes()
    return None


main_classes = {}


def add_main_class(data, place):
    try:
        name = get_main_class(data)
        to_text(place, 'strict')  # raises if no class path can contain it
    except Exception:  # not a class file, or a damaged one
        return
    if name is not None:
        main_classes.setdefault(name, []).append(place)


def search_jar(path, place):
    try:
        jar = zipfile.ZipFile(path)
        for name in jar.namelist():
            if name.endswith('.class'):
                add_main_class(jar.read(name), place)
    except Exception:
        pass


if len(sys.argv) < 2 or not os.path.isdir(sys.argv[1]):
    fail(2, u'Missing or invalid parameters')


def raise_error(error):
    raise error


try:
    for directory, _, names in os.walk(sys.argv[1], onerror=raise_error):
        relative = os.path.relpath(directory, sys.argv[1])
        for name in names:
            path = os.path.join(directory, name)
            if not os.path.isfile(path):
                continue
            if name.endswith('.jar'):
                search_jar(path, os.path.join(relative, name))
            elif name.endswith('.class'):
                with open(path, 'rb') as class_file:
                    add_main_class(class_file.read(), relative)
    print_packed(main_classes)
except Exception as e:
    fail(3, e)
