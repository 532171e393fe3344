#pragma once

#include <functional>
#include <map>
#include <set>

#include "kits/online/OstraMethods.h"
#include "kits/online/RendezVous.h"
#include "tools/service/base/Log.h"
#include "tools/service/base/Secrets.h"

namespace Ostra
{

namespace Methods = OnlineKit::Methods;
namespace Result = OnlineKit::Result;
using Methods::Id, Methods::Ids, Methods::Numbers, Methods::Strings, Quazal::String;

/// Thrown by a handler: the call fails with this code, and its changes to the database are undone.
struct Refusal
{
    OnlineKit::ResultCode code;
};

inline void Require(bool condition, OnlineKit::ResultCode otherwise)
{
    if (!condition)
    {
        throw Refusal{otherwise};
    }
}

/// Who is logged in on a connection.
struct User
{
    Id id = 0;      // 0: nobody
    Id account = 0; // 0: a guest
    std::u16string name = {}, status = {};
    std::vector<Quazal::StationURL> urls = {}; // where his game is reached; the public one first
    int64_t leavesBy = INT64_MAX;              // he was asked to, and loses his connection then
};

/// A connection, as the handlers see it.
struct Session : User
{
    const std::shared_ptr<Secrets::Memo> memo = std::make_shared<Secrets::Memo>();
    std::vector<uint8_t> unsent;
    uint32_t ip = 0;         // where it comes from; network order
    uint32_t serviceIp = 0;  // under which it has reached the service
    std::string madeAccount; // a hash of the name and digest of its last new account
};

/// The kinds of notification, times 1000; a subtype is added.
enum Notice : uint32_t
{
    MatchNotice = 1'000'000,
    AccountNotice = 1'001'000,
    ChatNotice = 1'003'000,
    AutomatchNotice = 1'004'000,
    JoinRequestNotice = 1'005'000
};

/// The profiles that are logged in, and the way to tell them something. What is for an absent one is dropped.
class Sessions
{
public:
    explicit Sessions(Log& log) : mLog(log) {}

    /// Ends the session's last login first.
    void LogIn(Session& session, User user);
    /// Every listener hears of it, also when one throws a DatabaseError, which is passed on.
    void LogOut(Session& session);
    /// Called for a profile that logs out or has lost its line, when it can no longer be found.
    void OnLogOut(std::function<void(const User&)> listener) { mListeners.push_back(std::move(listener)); }

    Session* Find(Id id) const;
    /// Whatever the case of its letters.
    Session* Find(const std::u16string& name) const;
    const std::map<Id, Session*>& GetAll() const { return mById; }

    void Notify(Id to, const Quazal::NotificationEvent& event);
    /// For what any stranger can cause: it is dropped like a message.
    bool NotifyUnlessFlooded(Id to, const Quazal::NotificationEvent& event);
    /// False when he is absent, or has not taken what he was sent before.
    bool Send(Id to, const Quazal::TextMessage& message);
    /// Asks his game to send probes there. Dropped like a message.
    void RequestProbes(Id to, const Quazal::StationURL& url);
    void Send(Session& to, OnlineKit::Message& frame);
    int64_t CountSentBytes() const { return mSentBytes; }

    /// The sessions that were sent something since the last time.
    std::set<Session*> TakeWritten() { return std::exchange(mWritten, {}); }
    void Forget(Session& session) { mWritten.erase(&session); }

private:
    /// Null too for one who has not taken what he was sent before.
    Session* FindListening(Id id) const;

    Log& mLog;
    std::map<Id, Session*> mById;
    std::map<std::u16string, Session*> mByName;
    std::set<Session*> mWritten;
    int64_t mSentBytes = 0;
    std::vector<std::function<void(const User&)>> mListeners;
};

/// ASCII letters only.
std::u16string ToLower(std::u16string text);

/// Finds the handler of a request.
class CallTable
{
public:
    using Handler =
        std::function<void(Session&, OnlineKit::Message& parameters, OnlineKit::Message& results)>;

    /// `handler` takes the session, the method's parameters, and references to its results.
    template<class Method> void Serve(auto handler)
    {
        mHandlers[{Method::ProtocolId, Method::Id}] = [handler](Session& session, OnlineKit::Message& request,
                                                                OnlineKit::Message& answer) {
            typename Method::Parameters parameters;
            typename Method::Results results;
            std::apply([&](auto&... each) { ReadAll(request, each...); }, parameters);
            Require(!request.HasError(), Result::InvalidArgument);
            std::apply(
                [&](auto&... in) {
                    std::apply([&](auto&... out) { handler(session, in..., out...); }, results);
                },
                parameters);
            std::apply([&](auto&... each) { WriteAll(answer, each...); }, results);
        };
    }

    template<class Method, class Owner, class Function> void Serve(Owner* owner, Function Owner::*handler)
    {
        Serve<Method>(std::bind_front(handler, owner));
    }

    /// Throws a Refusal for an unknown method, and for one that this session may not call.
    void Run(Session& session, uint8_t protocol, uint32_t method, OnlineKit::Message& parameters,
             OnlineKit::Message& results) const;

private:
    std::map<std::pair<uint8_t, uint32_t>, Handler> mHandlers;
};

}
