#!/usr/bin/env bash
# Four players meet at a fresh online service, with real clicks and keys: they make accounts, become friends in pairs,
# form two teams, are matched, and play until one team is wiped out. Then the leaderboard must show the result.
#
#   tools/online_match.sh [--routers] [build folder]
#
# With --routers every player sits behind a router of his own, which needs network namespaces and nftables.
# The windows stay black. With HVN_PICTURES=FOLDER those of the first team are drawn, and the folder gets a picture of
# each step; that needs ImageMagick and, without a graphics card, a quarter of an hour and more patience.
# Every step waits for its line in the log, for HVN_PATIENCE seconds at most.
# With HVN_KEEP=1 the folder with logs and user folders stays.
set -u
routers=
[ "${1:-}" != --routers ] || { routers=yes && shift; }
. "$(dirname "$0")/players.sh"
. "$(dirname "$0")/routers.sh"

everybody=(anna ben cleo dan)
is_in_first_team() { [[ $who == anna || $who == ben ]]; }
is_drawn() { [ -n "${HVN_PICTURES:-}" ] && is_in_first_team; }

# Does it as each of them.
all() {
    local each
    for each in "${everybody[@]}"; do
        as "$each"
        "$@"
    done
}

pictures=0
picture() {
    is_drawn || return 0
    mkdir -p "$HVN_PICTURES"
    sleep 2
    pictures=$((pictures + 1))
    DISPLAY=${display[$who]} import -window root "$HVN_PICTURES/$(printf %02d $pictures)_${who}_$1.jpg"
}

# The entry of a drop list, from 0.
choose() {
    click "$1" "$2"
    click_at $((left + 60)) $((bottom + 15 + $3 * 59 / 2))
}

# A single button lies in the middle of the box, the first of two to the left of that.
agree() {
    opens MessageBoxPopup
    picture question
    click MessageBoxPopup btnAccept 20
    closes MessageBoxPopup
}

open_tab() {
    click OstraOnlineTabs "$1"
    dismiss_tip
}

# The steps -----------------------------------------------------------------------------------------------------------

# In a network of its own where that is to be had. Sets `service` to its address.
start_service() {
    local host=127.0.0.1 command each
    if [ -n "$routers" ]; then
        make_internet
        for each in "${everybody[@]}"; do
            add_home
            enter[$each]=$command
        done
        host=$internet_address command=$internet
    else
        hold_namespace unshare -rn 2>/dev/null || command=
        for each in "${everybody[@]}"; do enter[$each]=$command; done
    fi
    as service
    mkdir "$work/service"
    : >"$work/service/log"
    $command "$build/ostraservice" --port 0 --bind $host --data "$work/service" >"$work/service/log" 2>&1 &
    program[service]=$! seen[service]=0
    expect "Serving on"
    service=$(grep -o "$host:[0-9]*" "$work/service/log")
}

# The match will run as fast as it can. The machine plays for the first team, and the second one looks on.
launch() {
    local script=$work/$who.lua device=-nulldevice
    echo 'app_fixedframerate(8)' >"$script"
    if is_in_first_team; then echo 'Misc_AIControlLocalPlayer()' >>"$script"; fi
    if is_drawn; then device=; fi
    start "$who" $device -forceactive -service "$service" -dev -exec "$script" ${routers:+-transportlog on}
}

make_account() {
    greets_with OstraOnlineLogin
    picture login
    insist "screen 'OstraOnlineAccountCreate' opens" OstraOnlineLogin CreateAccountButton
    closes OstraOnlineWait # the secret questions are there
    click OstraOnlineAccountCreate NameField
    x type --delay 5 -- "$(printf '%s\t' "$who" open-sesame open-sesame "$who@example.org")Rex"
    picture account
    x key Return
    opens OstraOnlineAgreement
    click OstraOnlineAgreement chkAccept
    picture terms
    click OstraOnlineAgreement OkButton
}

choose_profile() {
    opens OstraOnlineProfileSelect
    agree
    picture profiles
    insist "screen 'FE_mm_01' opens" OstraOnlineProfileSelect SelectProfileButton
    picture menu
    leave_menu bttn_multiplayer
}

open_chat() {
    opens OnlineSelectGame
    dismiss_tip
    open_tab ChatTab
}

befriend() {
    as "$1"
    say "/friend $2"
    as "$2"
    expect "requests to answer: 1"
    picture asked
    say "/friend $1"
    expect "friends online: 1"
    as "$1"
    expect "friends online: 1"
    picture chat
}

form_team() { # leader, member, row of the leader's army
    local teams_of_two=4 # among the types of match
    as "$1"
    click OstraOnlineTabs TeamMatchButton
    opens AutoMatch
    dismiss_tip
    picture alone
    choose AutoMatch MatchTypeListBox $teams_of_two
    expect "matchType=[5]"
    click AutoMatch RaceListBox 100 $((18 + 37 * $3))
    click AutoMatch TeamListBox 100 69 # the free place
    opens FriendsListPopup
    picture friends
    click FriendsListPopup FriendsListBox 100 54
    opens DynamicPopupMenu
    picture friend_menu
    x mousemove_relative 0 123 click 1 # its fifth item invites
    expect "ExtendInvitationAsync"
    click FriendsListPopup close_popup
    picture invited

    as "$2"
    agree
    opens AutoMatch
    dismiss_tip
    say "here I am"
    picture member
    as "$1"
    expect "got team setting request from $2"
    picture leader
    insist "queued CreateAutomatch" AutoMatch AutomatchButton
    picture searching
}

play() {
    all expect "(4 Humans, 0 Computers)"
    all picture loading
    all expect "Network - frame [800] checksum"
    local sums
    sums=$(for each in "${everybody[@]}"; do sed -n "${seen[$each]}s/.*checksum //p" "$work/$each/log"; done | sort -u)
    [ "$(wc -l <<<"$sums")" = 1 ] || fail "the worlds differ: $sums"
    all picture match
}

hear_result() {
    if is_in_first_team; then expect "Win notification"; else expect "Loss notification"; fi
}

show_leaderboard() {
    local teams_of_two=4 axis=1 # in the two drop lists
    as "$1"
    seen[$who]=$(grep -an "Ending FE" "$work/$who/log" | cut -d: -f1) # the result may have come later than the menus
    opens OnlineSelectGame
    dismiss_tip
    picture back
    open_tab StatsTab
    choose OstraOnlineStatsScreen MatchTypeListBox $teams_of_two
    expect "places shown: 1, first anna, ben with 1 won and 0 lost"
    picture winners
    choose OstraOnlineStatsScreen RaceComboBox $axis
    expect "places shown: 1, first cleo, dan with 0 won and 1 lost"
    picture losers
}

leave() {
    kill "${program[$who]}"
    wait "${program[$who]}" || fail "$who has ended with exit code $?"
    unset "program[$who]"
}

start_service
all launch
all make_account
all choose_profile
all open_chat
echo "four players have made accounts and signed in"

befriend anna ben
befriend cleo dan
form_team anna ben 1
form_team cleo dan 2
echo "they have formed two teams and search"

play
all hear_result
echo "they were matched and have played to the end"

show_leaderboard anna
all leave
as service && leave
echo "the leaderboard shows the result"
