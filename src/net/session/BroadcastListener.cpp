#include "net/session/BroadcastListener.h"

#include <utility>

#include "kits/fault/Rand.h"
#include "kits/host/Time.h"
#include "net/core/Clock.h"

namespace Net
{

namespace
{
constexpr size_t MaxFoundAtOnce = 64;
}

bool SeekTimer::IsDue() const
{
    return GetSteadySeconds() >= mNext;
}

void SeekTimer::Restart()
{
    // Keeps machines that started together from broadcasting at the same moments.
    mNext = GetSteadySeconds() + 3 + Crt::Rand() % 4;
}

void BroadcastListener::UpdateHost(uint64_t sessionId, const ByteVector& sessionData)
{
    if (!std::exchange(mMustAnswer, false))
    {
        return;
    }
    mTimer.Restart();
    ByteVector packet;
    if (!sessionData.empty() &&
        SessionMessage::Write(SessionMessage::SeekResponseMessage{sessionId, sessionData}, packet))
    {
        mTransport.SendToAddress(mTransport.GetBroadcastAddress(), packet);
    }
}

void BroadcastListener::UpdateSeeker()
{
    if (mTimer.IsDue())
    {
        mTimer.Restart();
        ByteVector packet;
        SessionMessage::Write(SessionMessage::SeekMessage(), packet);
        mTransport.SendToAddress(mTransport.GetBroadcastAddress(), packet);
    }
}

std::vector<SessionFoundEvent> BroadcastListener::TakeFound()
{
    return std::exchange(mFound, {});
}

void BroadcastListener::OnUnroutedPacket(const Address& from, std::span<const uint8_t> message)
{
    if (from == mTransport.GetLocalAddress())
    {
        return;
    }
    const SessionMessage::Type type = SessionMessage::PeekType(message);
    SessionMessage::SeekMessage seek;
    SessionMessage::SeekResponseMessage response;
    if (type == SessionMessage::Type::Seek && SessionMessage::Read(seek, message))
    {
        mMustAnswer = true;
    }
    else if (type == SessionMessage::Type::SeekResponse && mFound.size() < MaxFoundAtOnce &&
             SessionMessage::Read(response, message))
    {
        mFound.push_back(
            {response.sessionId, from.ToString(), std::move(response.sessionData), Plat::Time::GetSeconds()});
    }
}

}
