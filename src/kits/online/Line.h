#pragma once

#include "kits/host/HostLookup.h"
#include "kits/host/Sockets.h"
#include "kits/online/RendezVous.h"

namespace OnlineKit
{

/// The TCP connection of one RendezVous. For this layer only, which holds its lock meanwhile.
class Line : public std::enable_shared_from_this<Line>
{
public:
    Line();
    ~Line();

    static void RunAll();

    /// Begins to connect, unless it is connected to that host already. Calls can be made from now on.
    bool Open(const std::string& host, uint16_t port);
    /// Fails the calls that wait for an answer.
    void Close();
    bool IsUp() const { return mIsUp; }
    const sock::Address& GetAddress() const { return mAddress; }

    /// For a context that `Calls::Begin` has taken. False, and the call has failed, when the line is closed.
    bool Send(Quazal::ProtocolCallContext& context, Message& request, const void* caller, ResultReader reader,
              uint32_t timeoutMs = Calls::TimeoutMs);

    /// A call of one of this layer's own protocols. `reader` starts at the first result.
    template<class Method, class... Values>
    bool Call(Quazal::ProtocolCallContext& context, const void* caller, uint32_t timeoutMs,
              ResultReader reader, const Values&... parameters)
    {
        static_assert(std::is_same_v<std::tuple<Values...>, typename Method::Parameters>);
        Message request = Message::Request();
        WriteAll(request, uint8_t(Method::ProtocolId | RequestBit), context.GetCallId(), Method::Id,
                 parameters...);
        return Send(context, request, caller, ExpectMethod(Method::Id, std::move(reader)), timeoutMs);
    }

    Station station;
    Quazal::NotificationEventHandler* notificationHandler = nullptr;
    std::vector<ServiceClient*> clients;

private:
    static ResultReader ExpectMethod(uint32_t id, ResultReader reader);

    void Run();
    bool Connect();
    void Drop(const char* reason);
    bool Flush();
    bool Receive();
    void TakeFrame(Message& frame);
    void TakePush(Message& frame);

    std::string mHost;
    std::optional<sock::HostLookup> mLookup; // until the host's address is known
    sock::Socket mSocket = sock::kNone;
    sock::Address mAddress;
    bool mIsUp = false; // else closed, looking for the host or connecting
    std::vector<uint8_t> mUnsent;
    FrameReader mReceived;
};

}
