#!/bin/sh
# Fails when the service needs libraries that a machine without a screen lacks.
needed=$(ldd "$1") || exit 1
! echo "$needed" | grep -E 'SDL|X11|wayland|openal|pulse|asound|fontconfig|freetype|GL|not found'
