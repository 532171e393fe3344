#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <variant>
#include <vector>

#include "net/features/MatchInfo.h"
#include "net/features/UserStats.h"

/// What one player of a team wants, and how fast his machine is.
struct AutomatchMemberRequest
{
    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);
    bool operator==(const AutomatchMemberRequest&) const = default;

    UserId user = UserId::None;
    uint16_t frameTime = 0; // milliseconds
    uint8_t army = Net::SlotPreferences::Any;
    ByteVector rewards;
    bool renew = false; // the leader asks for a fresh request
};

/// From the leader to all: what the team searches for.
struct TeamAutomatchUIInfo
{
    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);
    void Trace() const;
    bool operator==(const TeamAutomatchUIInfo&) const = default;

    Net::ModInfo identity;
    uint8_t matchType = 0;
    uint8_t factionID = Net::SlotPreferences::Any; // the side of the leader's army
    std::vector<uint32_t> vetoedMaps;
    std::vector<AutomatchMemberRequest> members; // the leader first
};

/// A member's answer to the leader.
struct AutomatchRequestInfo
{
    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);

    Net::ModInfo identity;
    uint16_t frameTime = 0; // milliseconds
    uint8_t army = Net::SlotPreferences::Any;
    ByteVector rewards;
};

/// Tells all why a search has stopped or a player has gone.
struct AutomatchSystemMessage
{
    enum Type : uint8_t
    {
        NoRoute = 0,
        VersionMismatch = 1,
        PartyChanged = 2
    };

    bool Write(ByteWriter& writer) const;
    bool Read(ByteReader& reader);

    Net::NamedUserID sender;
    Type type = NoRoute;
    std::vector<Net::NamedUserID> targets;
    uint32_t value = ~uint32_t(0);
};

/// What the forms of a team say to each other: the index of the alternative in 32 bits, then its fields.
using AutomatchMessage = std::variant<TeamAutomatchUIInfo, AutomatchRequestInfo, AutomatchSystemMessage>;

/// Nothing when a list or a text is too long to be sent.
std::optional<ByteVector> WriteAutomatchMessage(const AutomatchMessage& message);

/// Nothing for an unknown kind, and when bytes are missing.
std::optional<AutomatchMessage> ReadAutomatchMessage(std::span<const uint8_t> payload);
