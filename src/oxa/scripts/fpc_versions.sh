#!/bin/sh
/usr/bin/fpc -i V
