/*
 * Joins several PeerLink ends inside one process, with no network between them. Sending only
 * appends to one queue that the links share, and nothing arrives until the test calls Deliver,
 * which works through the messages in the order they were sent. The list of present stations is
 * shared too, so a removal shows in every link at once. Notice of a removal goes out directly and
 * so overtakes messages that are still queued.
 */
#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <vector>

#include "match/lockstep/PeerLink.h"

/// Stations that hear each other at once, or as the test wants it.
class Hub
{
public:
    using Payload = PeerLink::Payload;

    class Link : public PeerLink
    {
    public:
        Link(Hub& hub, StationId station) : mHub(hub), mStation(station) {}

        bool IsConnected() const override { return mHub.IsThere(mStation); }
        StationId GetLocalStation() const override { return mStation; }
        // The host is whoever comes first among those present, so the role passes on as soon as he
        // is removed. At least one station must be present.
        StationId GetHost() const override { return GetStations().front(); }
        std::vector<StationId> GetStations() const override { return mHub.mThere; }
        bool SendToAll(uint32_t channel, Payload payload) override
        {
            for (const StationId station : mHub.mThere)
            {
                if (station != mStation)
                {
                    SendTo(station, channel, payload);
                }
            }
            return true;
        }
        bool SendTo(StationId station, uint32_t channel, Payload payload) override
        {
            // The bytes are copied here, so the sender's buffer may end before Deliver runs.
            mHub.mMessages.push_back({mStation, station, channel, {payload.begin(), payload.end()}});
            return true;
        }
        void Kick(StationId station, const std::string&) override
        {
            // A kick by anyone but the present host is ignored.
            if (GetHost() == mStation)
            {
                mHub.Remove(station, Cause::Kicked);
            }
        }
        void Disconnect() override { mHub.Remove(mStation, Cause::Left); }
        bool WasLeftBehind() const override { return wasLeftBehind; }

        bool wasLeftBehind = false;

        using PeerLink::TellMessage;
        using PeerLink::TellStationLeft;

    private:
        Hub& mHub;
        const StationId mStation;
    };

    explicit Hub(int count)
    {
        for (int i = 1; i <= count; ++i)
        {
            mThere.push_back(StationId(i));
            mLinks.push_back(std::make_unique<Link>(*this, StationId(i)));
        }
    }

    /// Counted from 1, as the ids are.
    Link& operator[](int station) { return *mLinks[size_t(station - 1)]; }
    bool IsThere(StationId station) const
    {
        return std::find(mThere.begin(), mThere.end(), station) != mThere.end();
    }

    /// Everybody hears of it, the station itself included.
    void Remove(StationId station, PeerLink::Cause cause = PeerLink::Cause::ConnectionLost)
    {
        if (!IsThere(station))
        {
            return;
        }
        // Erased before the notices go out, so a listener that asks for the stations or the host
        // from its callback gets the new answer.
        std::erase(mThere, station);
        for (const auto& link : mLinks)
        {
            // mLinks keeps the links of stations long gone, and those hear nothing more. The one
            // just removed is no longer in mThere either, hence the first test: of 1, 2 and 3,
            // with 2 gone before, removing 3 tells 1 and 3.
            if (link->GetLocalStation() == station || IsThere(link->GetLocalStation()))
            {
                link->TellStationLeft(station, link->GetLocalStation() == station, cause);
            }
        }
    }

    /// Hands over all that was sent, and what is sent meanwhile. Lost is what `loses` names; what `holds`
    /// names waits for the next time.
    void Deliver()
    {
        // Kept apart from mMessages, or the loop would meet the same held message again and never
        // end.
        std::deque<Message> held;
        while (!mMessages.empty())
        {
            // Taken out before it is handed over, because a receiver may answer at once and that
            // appends to the queue.
            const Message message = std::move(mMessages.front());
            mMessages.pop_front();
            // Hears lost and held messages as well, and a held one again at each later Deliver.
            if (overhears)
            {
                overhears(message.channel, message.payload);
            }
            if (holds && holds(int(message.from), int(message.to)))
            {
                held.push_back(message);
            }
            else if (IsThere(message.to) && !(loses && loses(int(message.from), int(message.to))))
            {
                (*this)[int(message.to)].TellMessage(message.channel, message.from, message.payload);
            }
        }
        mMessages = std::move(held);
    }

    std::function<bool(int from, int to)> loses, holds;
    std::function<void(uint32_t channel, const std::vector<uint8_t>& payload)> overhears;

private:
    struct Message
    {
        StationId from, to;
        uint32_t channel;
        std::vector<uint8_t> payload;
    };

    std::vector<StationId> mThere;
    std::vector<std::unique_ptr<Link>> mLinks;
    std::deque<Message> mMessages;
};
