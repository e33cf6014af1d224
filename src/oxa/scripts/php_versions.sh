#!/bin/sh
/usr/bin/php --version
