#pragma once

#include <optional>

#include "kits/online/Message.h"

namespace OnlineKit
{

/// The payload of a datagram between two games, or a game and the service. The game's transport puts its own
/// header before it: "QNA", a length, and a URL of that length.
struct Probe
{
    enum Kind : uint8_t
    {
        Ping = 1,
        Pong = 2,
        WhatIsMyAddress = 3,
        YourAddress = 4
    };

    Kind kind;
    uint32_t serial;   // an answer repeats it
    uint32_t ip = 0;   // YourAddress only; network order
    uint16_t port = 0; // likewise; host order
    /// Ping only: whose answer is wanted; 0 for anybody's. A private address means another machine in every
    /// home, perhaps the sender's own.
    uint32_t principalId = 0;

    void AppendTo(Message& datagram) const;
    static std::optional<Probe> Parse(std::span<const uint8_t> payload);
};

}
