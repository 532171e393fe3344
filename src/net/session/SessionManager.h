#pragma once

#include <atomic>
#include <memory>
#include <vector>

#include "kits/host/Thread.h"
#include "net/core/Memory.h"
#include "net/core/Wire.h"
#include "net/session/BroadcastListener.h"
#include "net/session/Transport.h"

namespace Net
{

class Session;

/// Owns the transport of all game sessions and the thread that drives them. It must outlive the sessions.
class SessionManager : public SessionMemoryPool
{
public:
    enum class Ticks
    {
        OnOwnThread, // about every 10 milliseconds
        ByCaller     // the owner calls PollOnce
    };

    explicit SessionManager(std::unique_ptr<Wire> wire, Ticks ticks = Ticks::OnOwnThread);
    /// Ends the thread, then sends what still waits. The caller must not hold the network lock.
    ~SessionManager();

    /// One tick. In turns the transport receives and the sessions work.
    void PollOnce();
    /// The sessions work, out of turn.
    void ProcessSessions();

    // For sessions, under the network lock.

    /// False when the session is registered already.
    bool RegisterSession(Session& session);
    void UnregisterSession(Session& session);
    Transport& GetTransport() { return mTransport; }
    SeekTimer& GetSeekTimer() { return mSeekTimer; }

private:
    void Run();

    Transport mTransport;
    SeekTimer mSeekTimer;
    std::vector<Session*> mSessions;
    unsigned mTickCount = 0;
    std::atomic<bool> mMustStop = false;
    Plat::Thread mThread;
};

}
