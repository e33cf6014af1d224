#!/bin/sh
/usr/bin/lazbuild --version
