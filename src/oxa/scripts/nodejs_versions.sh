#!/bin/sh
/usr/local/bin/node --version
