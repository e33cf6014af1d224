#!/bin/sh
/usr/bin/ruby --version
