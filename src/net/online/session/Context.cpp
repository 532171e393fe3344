#include "kits/fault/Fault.h"
#include "net/core/Clock.h"
#include "net/online/ServiceLayer.h"
#include "net/online/session/RendezvousManager.h"

namespace Net
{

RendezvousManager::Context::Context(std::string_view label) : Call(ServiceLayer::Get().calls)
{
    name = label;
    if (const RendezvousManager* manager = Instance(); manager && manager->IsRendezvousStillConnected())
    {
        mContext = std::make_unique<Quazal::ProtocolCallContext>();
    }
}

Quazal::ProtocolCallContext* RendezvousManager::Context::Begin(std::string_view label)
{
    if (!label.empty())
    {
        name = std::string(label); // it may be a view of the name
    }
    startTime = GetElapsedMilliseconds();
    if (!mContext)
    {
        const RendezvousManager* manager = Instance();
        if (!manager || manager->GetState() == STATE_LOGGING_OUT || manager->GetState() == STATE_FAILED)
        {
            return nullptr;
        }
        mContext = std::make_unique<Quazal::ProtocolCallContext>();
    }
    mContext->MakeAvailable();
    return mContext.get();
}

bool RendezvousManager::Context::IsInProgress() const
{
    return mContext && mContext->GetState() == Quazal::ProtocolCallContext::CallInProgress;
}

bool RendezvousManager::Context::HasSucceeded() const
{
    return mContext && mContext->GetState() == Quazal::ProtocolCallContext::CallSuccess;
}

void RendezvousManager::Context::LogResult(std::string_view label) const
{
    dbTimeStampedTracefAux("%s [%s]", label,
                           mContext ? GetResultName(mContext->GetResultCode()) : "The context is not valid");
}

}
