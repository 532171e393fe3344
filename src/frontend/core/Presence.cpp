#include "frontend/core/Presence.h"

#include "kits/host/Time.h"

LocString Presence::GetText(int32_t status)
{
    static constexpr int textIds[] = {559064, 559063, 559013, 559014, 559012, 559015, 559016, 559017, 559065,
                                      562040, 562041, 562042, 562043, 562044, 562046, 562048, 562045, 562047};
    return status >= 0 && status < std::ssize(textIds) ? Localizer::GetString(textIds[status]) : LocString();
}

void Presence::Send()
{
    mSentAt = Plat::Time::GetSeconds();
    mSent = mStatus;
    mSend(mStatus);
}

void Presence::SendIfDue()
{
    if (mStatus != mSent && Plat::Time::GetSeconds() - mSentAt > Pause)
    {
        Send();
    }
}
