#pragma once

#include "tools/service/base/Database.h"
#include "tools/service/base/Session.h"

namespace Ostra
{

/// Takes connections and answers their calls, each in a transaction of its own and in the order in which they
/// came. On the same port, by UDP, it tells a game how its address looks from outside.
class CallServer
{
public:
    static constexpr std::size_t MaxConnections = 4096;

    CallServer(Poller& poller, Database& database, Sessions& sessions, const CallTable& calls,
               const std::string& address, std::uint16_t port);

    std::uint16_t GetPort() const { return mPort; }
    std::size_t CountConnections() const { return mConnections.size(); }

    /// Sends what the handlers have written.
    void Flush();
    /// Closes the connections that never logged in, and those that hold most memory when all hold too much.
    void Sweep();

private:
    struct Connection : Session
    {
        Descriptor socket;
        OnlineKit::FrameReader received;
        std::optional<OnlineKit::Message> postponed; // the call that waits for a hash; nothing overtakes it
        std::int64_t lastLoggedIn = Now();

        bool TakesCalls() const;
        std::size_t CountHeldBytes() const { return unsent.size() + received.GetWaiting(); }
    };

    void Accept();
    void AnswerProbes();
    void OnReady(Connection& connection);
    void Serve(Connection& connection);
    void RunCall(Connection& connection, const OnlineKit::Message& frame);
    bool SendUnsent(Connection& connection);
    void Close(Connection& connection);

    Poller& mPoller;
    Database& mDatabase;
    Sessions& mSessions;
    const CallTable& mCalls;
    std::uint16_t mPort;
    Descriptor mListener, mProbes;
    std::unordered_map<int, Connection> mConnections; // by socket
};

}
