#include "kits/online/Line.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include "kits/fault/Format.h"

namespace
{
constexpr int SocketWouldBlock = 10035;

std::vector<OnlineKit::Line*> allLines;

/// Calls are small and urgent; a service that has vanished is noticed within 25 seconds.
void TuneSocket(sock::Socket socket)
{
    constexpr int options[][3] = {{IPPROTO_TCP, TCP_NODELAY, 1},   {SOL_SOCKET, SO_KEEPALIVE, 1},
                                  {IPPROTO_TCP, TCP_KEEPIDLE, 10}, {IPPROTO_TCP, TCP_KEEPINTVL, 5},
                                  {IPPROTO_TCP, TCP_KEEPCNT, 3},   {IPPROTO_TCP, TCP_USER_TIMEOUT, 25'000}};
    for (const auto& [level, name, value] : options)
    {
        setsockopt(socket, level, name, &value, sizeof value);
    }
}
}

namespace OnlineKit
{

Line::Line()
{
    station.line = this;
    allLines.push_back(this);
}

Line::~Line()
{
    Close();
    std::erase(allLines, this);
}

void Line::RunAll()
{
    for (Line* line : allLines)
    {
        line->Run();
    }
}

bool Line::Open(const std::string& host, uint16_t port)
{
    if (mIsUp && host == mHost && port == mAddress.port)
    {
        return true;
    }
    Close();
    mHost = host;
    mAddress = {0, port};
    mLookup.emplace(host);
    sock::Address address;
    const bool isName = !sock::ParseAddress(host, address);
    return isName || Connect(); // the answer to a name is left to Run, however soon it comes
}

/// The lookup is done.
bool Line::Connect()
{
    const std::optional<uint32_t> ip = mLookup->GetIp();
    mLookup.reset();
    if (!ip)
    {
        Drop("its name is unknown");
        return false;
    }
    mAddress.ip = *ip;
    mSocket = sock::Create(true);
    if (mSocket == sock::kNone)
    {
        return false;
    }
    TuneSocket(mSocket);
    if (sock::SetNonBlocking(mSocket) &&
        (sock::Connect(mSocket, mAddress) == 0 || sock::LastError() == SocketWouldBlock))
    {
        return true;
    }
    Drop("it can't be reached");
    return false;
}

void Line::Close()
{
    if (mSocket != sock::kNone)
    {
        sock::Close(mSocket);
    }
    mLookup.reset();
    mIsUp = false;
    mUnsent.clear();
    mReceived = {};
    station.principalId = 0;
    Calls::FailAllOn(this);
}

void Line::Drop(const char* reason)
{
    Log(Fault::Format("No connection to the service at %s:%u: %s", mHost, mAddress.port, reason));
    Close();
}

bool Line::Send(Quazal::ProtocolCallContext& context, Message& request, const void* caller,
                ResultReader reader, uint32_t timeoutMs)
{
    const std::span<const uint8_t> bytes = request.Seal();
    const bool isTooLong = bytes.size() > MaxFrameSize; // the service would hang up
    if (isTooLong || (mSocket == sock::kNone && !mLookup))
    {
        Calls::End(context, isTooLong ? Result::InvalidArgument : Result::ConnectionFailure);
        return false;
    }
    Calls::Start(context, caller, this, timeoutMs, std::move(reader));
    mUnsent.insert(mUnsent.end(), bytes.begin(), bytes.end());
    if (mIsUp && !Flush())
    {
        Drop("it takes nothing more");
    }
    return true;
}

ResultReader Line::ExpectMethod(uint32_t id, ResultReader reader)
{
    return [id, reader = std::move(reader)](Message& results) {
        uint32_t answered = 0;
        Read(results, answered);
        if (answered != (id | AnswerBit))
        {
            throw CallError(Result::NotImplemented);
        }
        if (reader)
        {
            reader(results);
        }
    };
}

void Line::Run()
{
    if (mLookup && (!mLookup->IsDone() || !Connect()))
    {
        return;
    }
    if (mSocket == sock::kNone)
    {
        return;
    }
    if (!mIsUp)
    {
        bool readable = false, writable = false, failed = false;
        if (sock::Poll(mSocket, readable, writable, failed) < 0 || failed)
        {
            return Drop("it can't be reached");
        }
        mIsUp = writable;
    }
    if (mIsUp && !Receive())
    {
        Drop(mReceived.IsBroken() ? "it sent something too long" : "it has hung up");
    }
    if (mIsUp && !Flush())
    {
        Drop("it takes nothing more");
    }
}

bool Line::Flush()
{
    if (mUnsent.empty())
    {
        return true;
    }
    const int sent = sock::Send(mSocket, mUnsent.data(), int(mUnsent.size()));
    if (sent < 0 && sock::LastError() != SocketWouldBlock)
    {
        return false;
    }
    mUnsent.erase(mUnsent.begin(), mUnsent.begin() + std::max(sent, 0));
    return mUnsent.size() <= 4 * MaxFrameSize;
}

bool Line::Receive()
{
    constexpr int mostReads = 64; // a service that never stops talking must not keep the caller
    uint8_t bytes[16384];
    for (int i = 0; i < mostReads; ++i)
    {
        const int size = sock::Receive(mSocket, bytes, sizeof bytes);
        if (size <= 0)
        {
            return size < 0 && sock::LastError() == SocketWouldBlock;
        }
        mReceived.Add({bytes, size_t(size)});
        for (Message frame; mReceived.Take(frame);)
        {
            TakeFrame(frame);
        }
        if (mReceived.IsBroken())
        {
            return false;
        }
    }
    return true;
}

void Line::TakeFrame(Message& frame)
{
    uint8_t protocol = RequestBit;
    Read(frame, protocol);
    if (protocol == Push)
    {
        return TakePush(frame);
    }

    uint32_t callId = 0;
    ResultCode code = 0;
    ReadAll(frame, callId, code);
    if (!frame.HasError() && !(protocol & RequestBit))
    {
        Calls::Answer(this, callId, code, std::move(frame));
    }
}

void Line::TakePush(Message& frame)
{
    uint8_t kind = 0;
    Read(frame, kind);
    if (kind == PushNotification)
    {
        Quazal::NotificationEvent event;
        Read(frame, event);
        if (notificationHandler && !frame.HasError())
        {
            notificationHandler->Deliver(event);
        }
    }
    else if (kind == PushProbeRequest)
    {
        Quazal::StationURL url;
        Read(frame, url);
        for (ServiceClient* client : clients)
        {
            if (!frame.HasError())
            {
                client->OnProbeRequest(url);
            }
        }
    }
    else if (kind == PushMessage)
    {
        Quazal::String className;
        uint32_t length = 0;
        ReadAll(frame, className, length);
        Message fields = frame.TakePart(length);
        Quazal::TextMessage message;
        Read(fields, message);
        for (ServiceClient* client : clients)
        {
            if (!fields.HasError() && className == Quazal::TextMessage::ClassName)
            {
                client->OnMessage(message);
            }
        }
    }
}

}
