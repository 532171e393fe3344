#!/usr/bin/env bash
# Formats all sources. With --check it changes nothing and fails if a file is not formatted.
set -eu
cd "$(dirname "$0")/.."
mode=(-i)
[ "${1:-}" != --check ] || mode=(--dry-run --Werror)
find src tests bench cmake tools \( -name '*.cpp' -o -name '*.h' \) -print0 |
    xargs -0 -n 40 -P "$(nproc)" clang-format-16 "${mode[@]}"
