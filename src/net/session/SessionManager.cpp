#include "net/session/SessionManager.h"

#include <algorithm>
#include <chrono>
#include <thread>

#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "net/core/Lock.h"
#include "net/session/Session.h"

namespace Net
{

namespace
{
constexpr std::chrono::milliseconds TickTime(10);

/// Tells sessions apart in the log.
uint32_t GetLogId(const Session& session)
{
    return uint32_t(reinterpret_cast<uintptr_t>(&session));
}
}

SessionManager::SessionManager(std::unique_ptr<Wire> wire, Ticks ticks) : mTransport(std::move(wire))
{
    dbTimeStampedTracefAux("SessionManager - Peer Header Size = %u bytes", PeerHeader::Size);
    dbTimeStampedTracefAux("SessionManager - Game Data overhead = %u bytes",
                           SessionMessage::GetSize(SessionMessage::GameDataMessage()));
    dbTimeStampedTracefAux("SessionManager - Proxy overhead = %u bytes",
                           SessionMessage::GetSize(SessionMessage::ProxyMessage{0, {0}, {}}));
    if (ticks == Ticks::OnOwnThread)
    {
        mThread.Start([this] { Run(); }, "network");
    }
}

SessionManager::~SessionManager()
{
    Assert(!GetNetworkLock().IsHeldHere()); // its thread would never end
    dbTimeStampedTracefAux("SessionManager::~SessionManager - uninitializing");
    mMustStop = true;
    mThread.Join();
    ScopedLock lock;
    mTransport.Flush();
}

void SessionManager::Run()
{
    dbTimeStampedTracefAux("Net::ThreadFunction - Entering network thread function...");
    while (!mMustStop)
    {
        PollOnce();
        std::this_thread::sleep_for(TickTime);
    }
    dbTimeStampedTracefAux("Net::ThreadFunction - Returning from the network thread function...");
}

void SessionManager::PollOnce()
{
    ScopedLock lock;
    if (mTickCount++ % 2 == 0)
    {
        mTransport.PollReceive();
        return;
    }
    ProcessSessions();
}

void SessionManager::ProcessSessions()
{
    ScopedLock lock;
    for (Session* session : mSessions)
    {
        session->Process();
    }
}

bool SessionManager::RegisterSession(Session& session)
{
    Assert(GetNetworkLock().IsHeldHere());
    dbTimeStampedTracefAux("SessionManager::RegisterSession - Registering new session %08x",
                           GetLogId(session));
    if (std::find(mSessions.begin(), mSessions.end(), &session) != mSessions.end())
    {
        dbTimeStampedTracefAux("Session is already registered");
        return false;
    }
    mSessions.push_back(&session);
    return true;
}

void SessionManager::UnregisterSession(Session& session)
{
    Assert(GetNetworkLock().IsHeldHere());
    dbTimeStampedTracefAux("SessionManager::UnregisterSession - Unregistering session %08x",
                           GetLogId(session));
    if (std::erase(mSessions, &session) == 0)
    {
        dbTimeStampedTracefAux("Session was not registered");
    }
}

}
