#!/usr/bin/env bash
# Finds includes that reach into a layer which the folder's CMakeLists.txt does not name. Layers that it names
# without need are told, too, but are no failure.
# usage: check_layers.sh <build>/layers.txt
set -eu
table=$(realpath "$1")
cd "$(dirname "$0")/../src"

awk '
    FNR == NR {                                  # target, folder, allowed targets
        if (NF < 2) next
        folderOf[$1] = $2; targetOf[$2] = $1
        for (i = 3; i <= NF; i++) allowed[$1, $i] = 1
        next
    }
    function layer(path) {                       # the innermost folder that is a layer
        while (path != "") {
            if (path in targetOf) return targetOf[path]
            if (!sub(/\/[^\/]*$/, "", path)) break
        }
        return ""
    }
    {
        file = $0; sub(/:.*/, "", file)
        included = $0; sub(/^[^"]*"/, "", included); sub(/".*/, "", included)
        from = layer(file); to = layer(included)
        needed[from, to] = 1
        if (from != "" && to != "" && from != to && !((from, to) in allowed)) {
            print "src/" file ": " from " may not include \"" included "\" (" to ")"
            bad = 1
        }
    }
    END {
        for (pair in allowed) {
            split(pair, names, SUBSEP)
            if (!(pair in needed)) print "src/" folderOf[names[1]] " includes nothing of " names[2]
        }
        exit bad
    }
' "$table" <(grep -rE --include='*.h' --include='*.cpp' '^ *#include "' . | sed 's|^\./||')
