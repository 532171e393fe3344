#pragma once

#include <compare>
#include <cstdint>
#include <string>
#include <string_view>

#include "kits/host/Sockets.h"

namespace Net
{

/// Where datagrams go to and come from.
struct Address
{
    uint32_t ip = 0;   // network order
    uint16_t port = 0; // host order

    Address() = default;
    Address(const sock::Address& address) : ip(address.ip), port(address.port) {}

    /// Reads what ToString writes; anything else gives an invalid address and a trace.
    static Address Parse(std::string_view text);

    /// The form in which peers tell each other addresses: "WINaddr:192.168.0.7:6112;".
    std::string ToString() const;

    /// The form in which the online layer knows them: "udp:/address=192.168.0.7;port=6112".
    std::string ToStationURL() const;

    bool IsValid() const { return ip != 0 && port != 0; }
    explicit operator sock::Address() const { return {ip, port}; }

    friend auto operator<=>(const Address&, const Address&) = default;
};

}
