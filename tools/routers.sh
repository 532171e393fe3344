# Sourced behind players.sh: an internet of network namespaces, in which every player sits in a home of his own. Its
# router masquerades, and lets in only those to whom something went out. All homes have the same private address.

internet_address=203.0.113.1
homes=0

# Sets `command` to what runs something on the internet, at $internet_address.
make_internet() {
    hold_namespace unshare -rn || fail "routers need network namespaces"
    internet=$command
    $internet ip link add name world type bridge
    $internet ip addr add $internet_address/24 dev world
    $internet ip link set world up
}

# Sets `command` to what runs something in a new home.
add_home() {
    local number=$((++homes)) router
    hold_namespace $internet unshare -n || fail "no namespace for a router"
    router=$command
    $internet ip link add name line$number type veth peer name outside netns "${helpers[-1]}"
    $internet ip link set line$number master world up
    $router ip addr add ${internet_address%.*}.$((10 + number))/24 dev outside
    $router ip link set outside up
    $router sh -c 'echo 1 >/proc/sys/net/ipv4/ip_forward'
    $router nft -f - <<'RULES' || fail "routers need nftables"
table ip home {
    chain out { type nat hook postrouting priority srcnat; oifname "outside" masquerade; }
    chain in { type filter hook input priority filter; iifname "outside" drop; }
}
RULES

    hold_namespace $internet unshare -n || fail "no namespace for a home"
    $router ip link add name inside type veth peer name eth0 netns "${helpers[-1]}"
    $router ip addr add 192.168.0.1/24 dev inside
    $router ip link set inside up
    $command ip addr add 192.168.0.7/24 dev eth0
    $command ip link set eth0 up
    $command ip route add default via 192.168.0.1
}
