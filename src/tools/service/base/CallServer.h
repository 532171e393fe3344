#pragma once

#include "tools/service/base/Database.h"
#include "tools/service/base/Session.h"

namespace Ostra
{

/// Takes connections and answers their calls, each in a transaction of its own and in the order in which they
/// came. On the same port, by UDP, it tells a game how its address looks from outside.
///
/// Callers take turns. One who sends much to the others is served slowly, and one who doesn't read, not at
/// all.
class CallServer
{
public:
    static constexpr size_t MaxConnections = 4096;

    CallServer(Poller& poller, Database& database, Sessions& sessions, const CallTable& calls, Log& log,
               const std::string& address, uint16_t port);

    uint16_t GetPort() const { return mPort; }
    size_t CountConnections() const { return mConnections.size(); }

    /// Calls have arrived that wait for their turn.
    bool HasCallsLeft() const { return !mUnfinished.empty(); }
    void ServeCallsLeft();
    /// Sends what the handlers have written.
    void Flush();
    /// Once a second. Closes the connections that never logged in or were asked to leave, and those that hold
    /// most memory when all hold too much.
    void Sweep();

private:
    // Bytes that a caller may have pushed to the players. A line to a full channel is some 40 KB.
    static constexpr int64_t MaxCredit = 1 << 20, CreditPerSecond = 64 << 10;

    struct Connection : Session
    {
        Descriptor socket;
        OnlineKit::FrameReader received;
        std::optional<OnlineKit::Message> postponed; // the call that waits for a hash; nothing overtakes it
        int64_t lastLoggedIn = Now();
        int64_t credit = MaxCredit;
        bool mayHaveCalls = false; // in `received`; nothing more is read meanwhile

        bool TakesCalls() const;
        bool TakesBytes() const { return TakesCalls() && !mayHaveCalls; }
        size_t CountHeldBytes() const;
    };

    void Accept();
    void Admit(Descriptor socket);
    void AnswerProbes();
    void OnReady(Connection& connection);
    void Serve(Connection& connection);
    void RunCall(Connection& connection, const OnlineKit::Message& frame);
    /// Also settles what the connection waits for next. False when it is broken.
    bool SendUnsent(Connection& connection);
    void Close(Connection& connection);

    Poller& mPoller;
    Database& mDatabase;
    Sessions& mSessions;
    const CallTable& mCalls;
    Log& mLog;
    uint16_t mPort;
    Descriptor mListener, mProbes;
    std::unordered_map<int, Connection> mConnections; // by socket
    std::set<int> mUnfinished;                        // the sockets whose turn has ended before their calls
};

}
