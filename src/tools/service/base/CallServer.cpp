#include "tools/service/base/CallServer.h"

#include <netinet/in.h>
#include <sys/socket.h>

#include <algorithm>

#include "kits/online/Probe.h"
#include "tools/service/base/Addresses.h"

namespace Ostra
{

using OnlineKit::Message;

namespace
{
constexpr size_t MaxGuestFrame = 64 << 10;
constexpr size_t MaxBacklogOfCaller = 1 << 20; // a caller that doesn't read its answers gets no more
constexpr size_t MaxHeldInAll = 256 << 20;
constexpr int64_t LoginPatienceMs = 30'000, TurnMs = 2;

bool IsBusyError()
{
    return errno == EAGAIN || errno == EINTR;
}
}

bool CallServer::Connection::TakesCalls() const
{
    return !postponed && unsent.size() <= MaxBacklogOfCaller && credit > 0;
}

size_t CallServer::Connection::CountHeldBytes() const
{
    return unsent.size() + received.GetWaiting() + (postponed ? postponed->GetBytes().size() : 0);
}

CallServer::CallServer(Poller& poller, Database& database, Sessions& sessions, const CallTable& calls,
                       Log& log, const std::string& address, uint16_t port)
    : mPoller(poller), mDatabase(database), mSessions(sessions), mCalls(calls), mLog(log), mPort(port)
{
    // The port that the system picks for TCP may be taken for UDP.
    for (int triesLeft = port == 0 ? 20 : 1; !mProbes;)
    {
        mPort = port;
        mListener = OpenPort(address, mPort, true);
        try
        {
            mProbes = OpenPort(address, mPort, false);
        }
        catch (const std::system_error&)
        {
            if (--triesLeft == 0)
            {
                throw;
            }
        }
    }
    mPoller.Add(mListener.Get(), [this] { Accept(); });
    mPoller.Add(mProbes.Get(), [this] { AnswerProbes(); });
}

void CallServer::Accept()
{
    for (int i = 0; i < MaxAcceptsPerTurn; ++i)
    {
        Descriptor socket = AcceptFrom(mListener);
        if (!socket)
        {
            // With no descriptor left, the waiting connection would be reported again and again.
            if (errno == EMFILE || errno == ENFILE)
            {
                mPoller.Want(mListener.Get(), false, false);
            }
            return;
        }
        Admit(std::move(socket));
    }
}

void CallServer::Admit(Descriptor socket)
{
    const uint32_t ip = GetPeerIp(socket);
    if (mConnections.size() >= MaxConnections)
    {
        Connection* surplus = FindOneTooMany(mConnections, ip);
        if (!surplus)
        {
            return;
        }
        Close(*surplus);
    }
    Connection& connection = mConnections[socket.Get()];
    connection.socket = std::move(socket);
    connection.ip = connection.memo->origin = ip;
    connection.serviceIp = GetOwnIp(connection.socket);
    connection.memo->onReady = [this, &connection] {
        RunCall(connection, *std::exchange(connection.postponed, {}));
        Serve(connection);
    };
    mPoller.Add(connection.socket.Get(), [this, &connection] { OnReady(connection); });
}

void CallServer::AnswerProbes()
{
    constexpr uint8_t header[] = {'Q', 'N', 'A', 0};
    uint8_t bytes[512];
    sockaddr_in sender{};
    socklen_t senderSize = sizeof sender;
    auto* generic = reinterpret_cast<sockaddr*>(&sender);
    const ssize_t size = recvfrom(mProbes.Get(), bytes, sizeof bytes, 0, generic, &senderSize);
    if (size < ssize_t(sizeof header) || !std::equal(header, header + 3, bytes) ||
        size < ssize_t(sizeof header + bytes[3]))
    {
        return;
    }
    const auto probe = OnlineKit::Probe::Parse({bytes + sizeof header + bytes[3], bytes + size});
    if (!probe || probe->kind != OnlineKit::Probe::WhatIsMyAddress)
    {
        return;
    }
    Message answer = Message::FromBytes(header, sizeof header);
    OnlineKit::Probe{OnlineKit::Probe::YourAddress, probe->serial, sender.sin_addr.s_addr,
                     ntohs(sender.sin_port)}
        .AppendTo(answer);
    sendto(mProbes.Get(), answer.GetBytes().data(), answer.GetBytes().size(), 0, generic, senderSize);
}

void CallServer::OnReady(Connection& connection)
{
    // While it takes no bytes this only looks whether the peer is still there.
    uint8_t bytes[16384];
    const bool takesBytes = connection.TakesBytes();
    const ssize_t size = recv(connection.socket.Get(), bytes, sizeof bytes, takesBytes ? 0 : MSG_PEEK);
    int error = 0;
    socklen_t errorSize = sizeof error;
    if (!takesBytes)
    {
        getsockopt(connection.socket.Get(), SOL_SOCKET, SO_ERROR, &error, &errorSize);
    }
    if (size == 0 || (size < 0 && !IsBusyError()) || error != 0)
    {
        return Close(connection);
    }
    if (takesBytes && size > 0)
    {
        connection.received.Add({bytes, size_t(size)});
        connection.mayHaveCalls = true;
    }
    Serve(connection);
}

void CallServer::Serve(Connection& connection)
{
    for (const int64_t end = Now() + TurnMs; connection.TakesCalls() && connection.mayHaveCalls;)
    {
        Message frame;
        connection.received.limit = connection.account != 0 ? OnlineKit::MaxFrameSize : MaxGuestFrame;
        connection.mayHaveCalls = connection.received.Take(frame);
        if (connection.mayHaveCalls)
        {
            RunCall(connection, frame);
        }
        if (Now() >= end)
        {
            break;
        }
    }
    if (connection.received.IsBroken() || !SendUnsent(connection))
    {
        Close(connection);
    }
}

void CallServer::ServeCallsLeft()
{
    for (const int socket : std::set(mUnfinished))
    {
        Serve(mConnections.at(socket));
    }
}

void CallServer::RunCall(Connection& connection, const Message& frame)
{
    Message request = frame, results;
    uint8_t protocol = 0;
    uint32_t callId = 0, method = 0;
    ReadAll(request, protocol, callId, method);
    if (request.HasError() || !(protocol & OnlineKit::RequestBit))
    {
        return;
    }
    protocol &= ~OnlineKit::RequestBit;

    OnlineKit::ResultCode code = Result::Success;
    const int64_t sentBefore = mSessions.CountSentBytes();
    try
    {
        mCalls.Run(connection, protocol, method, request, results);
        mDatabase.Commit();
    }
    catch (const Postponed&)
    {
        connection.postponed = frame;
    }
    catch (const Refusal& refusal)
    {
        code = refusal.code;
    }
    catch (const std::runtime_error& error)
    {
        mLog.Write(connection.ip, "call %d.%u failed: %s", protocol, method, error.what());
        code = Result::InternalError;
    }
    mDatabase.RollBack();
    connection.credit -= mSessions.CountSentBytes() - sentBefore;
    if (connection.postponed)
    {
        return;
    }
    Secrets::EndCall(*connection.memo);

    if (results.GetBytes().size() > OnlineKit::MaxFrameSize - 16) // the caller would hang up
    {
        code = Result::InvalidArgument;
    }
    Message answer = Message::Request();
    WriteAll(answer, protocol, callId, code);
    if (code == Result::Success)
    {
        Write(answer, method | OnlineKit::AnswerBit);
        answer.Append(results.GetBytes().data(), results.GetBytes().size());
    }
    mSessions.Send(connection, answer);
}

bool CallServer::SendUnsent(Connection& connection)
{
    std::vector<uint8_t>& unsent = connection.unsent;
    if (!unsent.empty())
    {
        const ssize_t sent = send(connection.socket.Get(), unsent.data(), unsent.size(), MSG_NOSIGNAL);
        if (sent < 0 && !IsBusyError())
        {
            return false;
        }
        unsent = std::vector(unsent.begin() + std::max<ssize_t>(sent, 0), unsent.end());
    }
    mPoller.Want(connection.socket.Get(), connection.TakesBytes(), !unsent.empty());
    if (connection.TakesCalls() && connection.mayHaveCalls)
    {
        mUnfinished.insert(connection.socket.Get());
    }
    else
    {
        mUnfinished.erase(connection.socket.Get());
    }
    return true;
}

void CallServer::Flush()
{
    // Closing one tells its friends.
    for (std::set<Session*> written; !(written = mSessions.TakeWritten()).empty();)
    {
        for (Session* session : written)
        {
            if (auto& connection = static_cast<Connection&>(*session);
                !connection.unsent.empty() && !SendUnsent(connection))
            {
                Close(connection);
            }
        }
    }
}

void CallServer::Close(Connection& connection)
{
    try
    {
        mSessions.LogOut(connection);
        mDatabase.Commit();
    }
    catch (const DatabaseError& error)
    {
        mLog.Write(connection.ip, "a logout failed: %s", error.what());
        mDatabase.RollBack();
    }
    mSessions.Forget(connection);
    mUnfinished.erase(connection.socket.Get());
    mPoller.Remove(connection.socket.Get());
    mConnections.erase(connection.socket.Get());
}

void CallServer::Sweep()
{
    mPoller.Want(mListener.Get(), true, false);
    std::vector<Connection*> all;
    for (auto& [socket, connection] : mConnections)
    {
        all.push_back(&connection);
    }
    std::ranges::sort(all, {}, &Connection::CountHeldBytes);

    const int64_t now = Now();
    size_t held = 0;
    for (Connection* connection : all)
    {
        if (connection->id != 0 || connection->postponed)
        {
            connection->lastLoggedIn = now;
        }
        held += connection->CountHeldBytes();
        const bool wasResting = connection->credit <= 0;
        connection->credit = std::min(connection->credit + CreditPerSecond, MaxCredit);
        if (held > MaxHeldInAll || now - connection->lastLoggedIn > LoginPatienceMs ||
            now >= connection->leavesBy || (wasResting && !SendUnsent(*connection)))
        {
            Close(*connection);
        }
    }
}

}
