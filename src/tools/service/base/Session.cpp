#include "tools/service/base/Session.h"

#include "tools/service/base/Database.h"

namespace Ostra
{

using OnlineKit::Message;

constexpr size_t MaxPushBacklog = 256 << 10; // so that nobody can be flooded off the service

std::u16string ToLower(std::u16string text)
{
    for (char16_t& unit : text)
    {
        unit += unit >= u'A' && unit <= u'Z' ? u'a' - u'A' : 0;
    }
    return text;
}

void Sessions::LogIn(Session& session, User user)
{
    LogOut(session);
    static_cast<User&>(session) = std::move(user);
    if (session.account == 0)
    {
        return;
    }
    mById[session.id] = mByName[ToLower(session.name)] = &session;
    mLog.Write(session.ip, "%S signed in", session.name);
}

void Sessions::LogOut(Session& session)
{
    const User user = std::exchange<User>(session, {});
    if (user.account == 0)
    {
        return;
    }
    mById.erase(user.id);
    mByName.erase(ToLower(user.name));
    mLog.Write(session.ip, "%S signed out", user.name);
    std::exception_ptr failure;
    for (const auto& listener : mListeners)
    {
        try
        {
            listener(user);
        }
        catch (const DatabaseError&)
        {
            failure = std::current_exception();
        }
    }
    if (failure)
    {
        std::rethrow_exception(failure);
    }
}

Session* Sessions::Find(Id id) const
{
    const auto found = mById.find(id);
    return found == mById.end() ? nullptr : found->second;
}

Session* Sessions::Find(const std::u16string& name) const
{
    const auto found = mByName.find(ToLower(name));
    return found == mByName.end() ? nullptr : found->second;
}

Session* Sessions::FindListening(Id id) const
{
    Session* session = Find(id);
    return session && session->unsent.size() <= MaxPushBacklog ? session : nullptr;
}

void Sessions::Send(Session& to, Message& frame)
{
    const std::span<const uint8_t> bytes = frame.Seal();
    to.unsent.insert(to.unsent.end(), bytes.begin(), bytes.end());
    mWritten.insert(&to);
    mSentBytes += std::ssize(bytes);
}

void Sessions::Notify(Id to, const Quazal::NotificationEvent& event)
{
    Message frame = Message::Request();
    WriteAll(frame, OnlineKit::Push, OnlineKit::PushNotification, event);
    if (Session* session = Find(to))
    {
        Send(*session, frame);
    }
}

bool Sessions::NotifyUnlessFlooded(Id to, const Quazal::NotificationEvent& event)
{
    if (!FindListening(to))
    {
        return false;
    }
    Notify(to, event);
    return true;
}

bool Sessions::Send(Id to, const Quazal::TextMessage& message)
{
    Session* session = FindListening(to);
    if (!session)
    {
        return false;
    }
    Message fields, frame = Message::Request();
    Write(fields, message);
    WriteAll(frame, OnlineKit::Push, OnlineKit::PushMessage, String(message.ClassName),
             uint32_t(fields.GetBytes().size()));
    frame.Append(fields.GetBytes().data(), fields.GetBytes().size());
    Send(*session, frame);
    return true;
}

void Sessions::RequestProbes(Id to, const Quazal::StationURL& url)
{
    Session* session = FindListening(to);
    if (!session)
    {
        return;
    }
    Message frame = Message::Request();
    WriteAll(frame, OnlineKit::Push, OnlineKit::PushProbeRequest, url);
    Send(*session, frame);
}

namespace
{
bool IsOpenToGuests(uint8_t protocol, uint32_t method)
{
    using namespace Methods::ProtocolId;
    return protocol == Terms || protocol == SecretQuestions || protocol == Account || protocol == Version ||
           (protocol == Profiles && method <= Methods::DeleteProfile::Id) ||
           (protocol == Stats && method == Methods::GetLeaderboardForUsers::Id);
}
}

void CallTable::Run(Session& session, uint8_t protocol, uint32_t method, Message& parameters,
                    Message& results) const
{
    if (protocol != Methods::SessionLogin::ProtocolId)
    {
        Require(session.id != 0, Result::NotAuthenticated);
        Require(session.account != 0 || IsOpenToGuests(protocol, method), Result::AccessDenied);
    }
    const auto handler = mHandlers.find({protocol, method});
    Require(handler != mHandlers.end(), Result::NotImplemented);
    handler->second(session, parameters, results);

    // These two end with a list that no program reads.
    if (protocol == Methods::ProtocolId::Account &&
        (method == Methods::CreateAccount::Id || method == Methods::ValidateAccount::Id))
    {
        Write(results, Strings());
    }
}

}
