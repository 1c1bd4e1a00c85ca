#!/bin/sh
# Builds the module for this Mac. Node.js's own headers come with it.
set -eu
cd "$(dirname "$0")"
include="$(node -p 'require("node:path").resolve(process.execPath, "../../include/node")')"
mkdir -p build/Release
cc -O2 -Wall -Wextra -bundle -undefined dynamic_lookup -I"$include" drumel_mac.c -o build/Release/drumel_mac.node
