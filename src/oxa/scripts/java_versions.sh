#!/bin/sh
/usr/bin/java -version
