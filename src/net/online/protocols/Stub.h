#pragma once

#include "kits/online/Protocol.h"

namespace Quazal
{

/// Sends one method's request. It is called with the call context, the protocol client, the parameters, and
/// the addresses of the result variables (null: not wanted), and answers whether the request is on its way.
template<class Client, class Method, class = typename Method::Parameters, class = typename Method::Results>
struct Stub;

template<class Client, class Method, class... Parameters, class... Results>
struct Stub<Client, Method, std::tuple<Parameters...>, std::tuple<Results...>>
{
    static_assert(Client::Id == Method::ProtocolId);

    bool operator()(ProtocolCallContext* context, Client* client, const Parameters&... parameters,
                    Results*... results) const
    {
        OnlineKit::KitLock lock;
        if (!client || !client->BeginCall(context))
        {
            return false;
        }
        OnlineKit::Message request = OnlineKit::Message::Request();
        WriteAll(request, uint8_t(client->GetProtocolId() | OnlineKit::RequestBit), context->GetCallId(),
                 Method::Id, parameters...);
        context->SetMethodId(Method::Id);
        (context->AddResult(results), ...);
        if (client->unlockBeforeSend)
        {
            lock.Release();
        }
        return client->Send(context, request);
    }
};

}
