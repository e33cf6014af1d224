#!/bin/sh
/bin/bash --version
