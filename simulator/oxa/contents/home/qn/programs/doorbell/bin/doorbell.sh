#!/bin/bash
while read -r name; do
    echo "${name:-$VISITOR} is at the door"
done
