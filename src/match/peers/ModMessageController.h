#pragma once

#include <deque>

#include "kits/pack/HostInterfaces.h"
#include "match/MatchPeers.h"
#include "match/lockstep/PeerLink.h"

class ByteReader;
class GameObj;

/// What the stations of a match tell each other outside the lock-step: messages of the mod, and why a station
/// leaves.
class ModMessageController : public MessageInterface, private PeerLink::Listener
{
public:
    static constexpr uint32_t Channel = dbChannel("MODM");

    /// Messages begin with one of these.
    enum Kind : uint32_t
    {
        ModMessage = 0,
        KickVote = 1,
        SlowMachine = 2,
        DepartureNotice = 3,
        TeamAnswer = 4 // how a player goes on after a team mate was kicked out
    };

    ModMessageController(PeerLink& link, GameObj& match);

    bool SendModMessage(uint32_t type, const void* data, uint32_t length, const uint32_t* to,
                        uint32_t count) override;
    bool ReceiveModMessage(uint32_t me, std::vector<uint8_t>& data, uint32_t& type) override;

    void SendDepartureNotice(DropReason reason);

    /// To the local player's team mates only.
    void SendTeamMateAnswer(TeamMateAnswer answer);

private:
    struct Message
    {
        uint32_t type = 0;
        std::vector<uint32_t> recipients;
        std::vector<uint8_t> data;
    };

    void OnPeerMessage(uint32_t channel, StationId sender, PeerLink::Payload payload) override;
    void OnStationLeft(StationId, bool, PeerLink::Cause) override {}
    void OnModMessage(ByteReader& in);
    void OnDepartureNotice(ByteReader& in, StationId sender);
    void OnTeamMateAnswer(ByteReader& in, StationId sender);

    GameObj& mMatch;
    std::deque<Message> mMessages;
};
