#include "kits/online/Protocol.h"

#include <algorithm>

#include "kits/fault/Assert.h"
#include "kits/online/Line.h"

namespace Quazal
{

ClientProtocol::~ClientProtocol()
{
    const OnlineKit::KitLock lock;
    if (mClient)
    {
        mClient->RemoveProtocol(this);
    }
}

bool ClientProtocol::BeginCall(ProtocolCallContext* context)
{
    const OnlineKit::KitLock lock;
    return OnlineKit::Calls::Begin(context);
}

bool ClientProtocol::Send(ProtocolCallContext* context, OnlineKit::Message& request)
{
    const OnlineKit::KitLock lock;
    if (!context)
    {
        return false;
    }
    if (OnlineKit::Line* line = mClient ? mClient->GetLine() : nullptr)
    {
        return line->Send(*context, request, this, [this, context](OnlineKit::Message& results) {
            ReadCallResults(results, context);
        });
    }
    OnlineKit::Calls::End(*context, OnlineKit::Result::ConnectionFailure);
    return false;
}

}

namespace OnlineKit
{

ServiceClient::~ServiceClient()
{
    const KitLock lock;
    while (!mProtocols.empty())
    {
        RemoveProtocol(mProtocols.back());
    }
    ServiceClient::Unbind();
}

bool ServiceClient::Bind(const Station* station)
{
    const KitLock lock;
    if (!station)
    {
        return false;
    }
    Unbind();
    mLine = station->line->weak_from_this();
    station->line->clients.push_back(this);
    return true;
}

bool ServiceClient::Unbind()
{
    const KitLock lock;
    if (const std::shared_ptr<Line> line = std::exchange(mLine, {}).lock())
    {
        std::erase(line->clients, this);
    }
    return true;
}

Line* ServiceClient::GetLine() const
{
    Assert(KitLock::IsHeldHere());
    const std::shared_ptr<Line> line = mLine.lock();
    return line && line->IsUp() ? line.get() : nullptr;
}

bool ServiceClient::AddProtocol(Quazal::ClientProtocol* protocol, uint8_t id)
{
    const KitLock lock;
    if (!protocol || protocol->mClient || id == 0 || id >= Push ||
        std::ranges::count(mProtocols, id, &Quazal::Protocol::GetProtocolId) > 0)
    {
        return false;
    }
    protocol->mClient = this;
    protocol->mProtocolId = id;
    mProtocols.push_back(protocol);
    return true;
}

bool ServiceClient::RemoveProtocol(Quazal::ClientProtocol* protocol)
{
    const KitLock lock;
    if (std::erase(mProtocols, protocol) == 0)
    {
        return false;
    }
    Calls::CancelAllOf(protocol);
    protocol->mClient = nullptr;
    protocol->mProtocolId = 0;
    return true;
}

}
