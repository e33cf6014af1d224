#!/bin/sh
/usr/bin/perl --version
