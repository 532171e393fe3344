#!/usr/bin/env bash
# Plays the menus in real windows, with real clicks and keys, from a first start in an empty user folder.
#
#   tools/play_menus.sh [build folder]
#
# One program sets up a skirmish in the lobby, saves, leaves, loads from the history and quits. Then two programs meet
# through the browser, play, come back and play again; that takes network namespaces and is left out without them.
# Every step waits for its line in the log, for HVN_PATIENCE seconds at most.
# With HVN_KEEP=1 the folder with logs and user folders stays.
set -u
. "$(dirname "$0")/players.sh"
offline=(-service 127.0.0.1:1) # not one that happens to run on this machine

# Two machines with a cable between them.
connect() {
    hold_namespace unshare -rn || return 1
    enter[$1]=$command
    hold_namespace $command unshare -n || return 1
    enter[$2]=$command
    ${enter[$1]} ip link add eth0 type veth peer name eth0 netns "${helpers[-1]}" || return 1
    local number=1 each
    for each in "$@"; do
        ${enter[$each]} ip addr add "10.78.0.$((number++))/24" dev eth0
        ${enter[$each]} ip link set eth0 up
    done
}

open_browser() {
    leave_menu bttn_multiplayer
    opens OnlineSelectGame
    dismiss_tip
}

host() { # name, password
    click OnlineSelectGame HostButton
    dismiss_tip
    click OnlineGameCreate NameField
    x type --delay 5 -- "$1" && x key Tab
    say "$2"
    expect "as its host"
    dismiss_tip
}

select_first_game() {
    # It may have been listed while the tip was shown.
    seen[$who]=$(grep -an "screen 'OnlineSelectGame' opens" "$work/$who/log" | tail -n 1 | cut -d: -f1)
    expect "games listed: 1"
    seen[$who]=$(wc -l <"$work/$who/log")
    click OnlineSelectGame LANGameList 100 15
}

join_with() {
    insist "screen 'GamePasswordPopup' opens" OnlineSelectGame JoinButton
    say "$1"
}

begin_alone() {
    expect "Loading completed"
    insist "Starting mission" GameLoadScreen btnStart
}

# Both have loaded the same match, and after ten seconds their worlds are the same.
play_together() {
    local sums=()
    for each in anna ben; do
        as $each
        expect "(2 Humans, 0 Computers)"
        expect "Network - frame [80] checksum"
        sums+=("$(sed -n "${seen[$who]}s/.*checksum //p" "$work/$who/log")")
    done
    [ "${sums[0]}" = "${sums[1]}" ] || fail "the worlds differ: ${sums[*]}"
    for each in anna ben; do
        as $each
        pause
        give_up
        leave_match
        opens OnlineSelectGame
        dismiss_tip
    done
}

# The two plays -------------------------------------------------------------------------------------------------------

play_alone() {
    start anna "${offline[@]}" -dev # the driver's remarks are in the log
    greets_with FE_mm_01
    leave_menu bttn_skirmish
    expect "as its host"
    dismiss_tip
    insist "Starting game" OnlineGameSetup StartButton
    expect "(1 Humans, 1 Computers)"
    begin_alone

    pause
    click pause_menu bttn_save_game
    opens SaveGamePopup
    say Evening
    closes SaveGamePopup
    [ -n "$(find "$work/anna/user" -name '*.hvnsav')" ] || fail "there is no saved game"
    give_up
    leave_match
    opens FE_mm_01
    ! grep -a "OpenGL remarks" "$work/anna/log" || fail "the graphics driver has something to say"
    echo "a skirmish was set up, played and saved"

    open_browser
    click OstraOnlineTabs GameSavedTab
    dismiss_tip
    click GameHistory GameSortComboBox
    click_at $((left + 40)) $((bottom + 45)) # the second entry: skirmishes
    insist "Ending FE" GameHistory StartButton
    expect "Beginning mission" # not the recording
    begin_alone
    pause
    give_up
    leave_match
    opens OnlineSelectGame
    dismiss_tip
    click OnlineSelectGame BackButton
    opens FE_mm_01
    quit
    echo "it was loaded from the history"
}

play_in_two() {
    start anna "${offline[@]}"
    greets_with FE_mm_01
    open_browser
    host "Anna's game" secret
    click OnlineGameSetup 2v2_RadioButton
    expect "seats have changed"

    start ben "${offline[@]}"
    greets_with FE_mm_01
    open_browser
    select_first_game
    join_with guess
    expect R_PasswordMismatch
    opens MessageBoxPopup
    click MessageBoxPopup btnAccept
    closes MessageBoxPopup
    join_with secret
    expect "as its guest"
    dismiss_tip

    click OnlineGameSetup PlayersList_2 300 52 # the second seat; its menu opens with "Move here" under the pointer
    opens DynamicPopupMenu
    x click 1
    expect "ours is 5, with army 1"
    expect "ours is 5, with army 1" # with what he wears: only now does the window surely show his flag there
    click OnlineGameSetup PlayersList_2 45 52 # its flag
    opens RaceSelectionPopup
    x mousemove_relative 40 88 click 1
    expect "ours is 5, with army 3"
    say "good luck"

    as anna
    expect "has said something"
    click OnlineGameSetup StartButton # ben isn't ready: a countdown
    as ben
    expect SMT_UpdateCountDown_To_Everyone
    play_together
    echo "two programs have met with a password, counted down and played"

    as ben
    host "Return match" ""
    as anna
    select_first_game
    insist "as its guest" OnlineSelectGame JoinButton
    dismiss_tip
    say "again?"
    as ben
    expect "has said something"
    click OnlineGameSetup StartButton
    as anna
    expect SMT_UpdateCountDown_To_Everyone
    play_together
    for each in anna ben; do
        as $each
        click OnlineSelectGame BackButton
        opens FE_mm_01
        quit
    done
    echo "they have come back and played again"
}

if connect anna ben 2>/dev/null; then
    play_alone
    play_in_two
else
    enter=()
    play_alone
    echo "no network namespaces here: two programs can't meet"
fi
