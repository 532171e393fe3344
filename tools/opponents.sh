#!/usr/bin/env bash
# How often the computer player of a higher difficulty beats a lower one, how each stands up to a rush, and how long it
# needs for a player who does nothing. They play whole matches with different seeds and from both sides of the map, but
# without the rest of the program. Needs the targets "matches" and "demo_data".
# usage: opponents.sh <build folder> [matches of each pair on each map [matches at once]]
# HVN_MAPS names the maps, HVN_PAIRS the pairs, as in "3:2 0:rush"; tools/duels/matches.cpp tells who can play. With
# HVN_SUPPLIES=high everybody begins with more.
set -eu
export build=$(realpath "$1")
matches=${2:-64}
processes=${3:-3}
maps=${HVN_MAPS:-2p_demo 2p_town 2p_tarn 2p_hamlet}
pairs=${HVN_PAIRS:-1:0 2:1 3:2 0:patient 1:patient 2:patient 3:patient 0:rush 1:rush 2:rush 3:rush 0:- 1:- 2:- 3:-}
supplies=${HVN_SUPPLIES:-standard}

for map in $maps; do
    for pair in $pairs; do
        for ((seed = 1; seed <= matches; seed += 8)); do
            last=$((seed + 7 < matches ? seed + 7 : matches))
            echo "$map ${pair/:/ } $seed $last $supplies"
        done
    done
done | xargs -P "$processes" -L 1 "$build/tools/duels/matches" "$build" | sort | awk '
    { match_ = $1 " " $2; if (!(match_ in played)) order[++count] = match_
      ++played[match_]; won[match_] += $3 == "won"; undecided[match_] += $3 == "undecided"; seconds[match_] += $4
      health[match_] += $5 }
    END { for (i = 1; i <= count; ++i) { m = order[i]
        printf "%-20s won %3d of %3d (%3d %%), undecided %d, %4d s on average, %3d %% of the headquarters left\n", m,
            won[m], played[m], 100 * won[m] / played[m], undecided[m], seconds[m] / played[m],
            health[m] / played[m] } }'
