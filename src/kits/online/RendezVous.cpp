#include "kits/online/RendezVous.h"

#include <charconv>

#include "kits/fault/Utf.h"
#include "kits/host/Options.h"
#include "kits/online/Line.h"
#include "kits/online/Method.h"

using namespace OnlineKit;

namespace
{
std::u16string accessKey;

/// Puts the option "service" in their place when it is given. False when that has no sound port.
bool ReadServiceOption(std::string& host, uint16_t& port)
{
    Plat::Options::Get("service", host);
    const size_t colon = host.find(':');
    if (colon == host.npos)
    {
        return true;
    }
    const char* end = host.data() + host.size();
    const auto read = std::from_chars(&host[colon + 1], end, port);
    const bool isSound = read.ptr == end && read.ec == std::errc();
    host.resize(colon);
    return isSound;
}

void RequireWhole(const Message& results)
{
    if (results.HasError())
    {
        throw CallError(Result::InvalidArgument);
    }
}
}

void OnlineKit::SetAccessKey(const std::u16string& key)
{
    const KitLock lock;
    accessKey = key.substr(0, 127);
}

template<class Method, class... Parameters>
bool ServiceClient::Call(Quazal::ProtocolCallContext* context, ResultReader reader,
                         const Parameters&... parameters)
{
    const KitLock lock;
    if (!Calls::Begin(context))
    {
        return false;
    }
    if (Line* line = GetLine())
    {
        return line->Call<Method>(*context, nullptr, Calls::TimeoutMs, std::move(reader), parameters...);
    }
    Calls::End(*context, Result::ConnectionFailure);
    return false;
}

namespace Quazal
{

RendezVous::RendezVous()
{
    const KitLock lock;
    mLine = std::make_shared<Line>();
}

RendezVous::~RendezVous()
{
    const KitLock lock;
    Calls::CancelAllOf(this);
    mLine.reset();
}

bool RendezVous::Login(ProtocolCallContext* context, const String& account, const std::string& password,
                       const String& host, uint16_t port, Credentials** credentials, String* message)
{
    std::string service = Fault::ToNarrow(host.GetText());
    const bool isSound = ReadServiceOption(service, port);
    const KitLock lock;
    if (!Calls::Begin(context))
    {
        return false;
    }
    if (!isSound || !mLine->Open(service, port))
    {
        Calls::End(*context, Result::ConnectionFailure);
        return false;
    }
    mLine->station.principalId = 0; // the service logs the last one out, whatever becomes of this one

    const auto readResults = [=, this](Message& results) {
        uint32_t id = 0;
        String greeting = u"";
        ReadAll(results, id, greeting);
        RequireWhole(results);
        if (!mLine->IsUp())
        {
            throw CallError(Result::ConnectionFailure);
        }
        mLine->station.principalId = id;
        mCredentials = {id, account};
        if (credentials)
        {
            *credentials = &mCredentials;
        }
        if (message)
        {
            *message = greeting;
        }
    };
    return mLine->Call<Methods::SessionLogin>(*context, this, mLoginTimeoutMs, readResults, String(accessKey),
                                              account, String(Fault::ToWide(password)), WireVersion);
}

bool RendezVous::Logout(ProtocolCallContext* context, Credentials*)
{
    const KitLock lock;
    if (!Calls::Begin(context))
    {
        return false;
    }
    Calls::CancelAllOf(this); // a login that is on its way
    if (mLine->IsUp())
    {
        mLine->Call<Methods::SessionLogout>(*context, this, Calls::TimeoutMs, nullptr);
    }
    else
    {
        mLine->Close();
    }
    mLine->station.principalId = 0;
    Calls::End(*context, Result::Success);
    return true;
}

bool RendezVous::Disconnect(ProtocolCallContext* context)
{
    const KitLock lock;
    if (!Calls::Begin(context))
    {
        return false;
    }
    mLine->Close();
    Calls::End(*context, Result::Success);
    return true;
}

const Station* RendezVous::GetStation() const
{
    const KitLock lock;
    return mLine->IsUp() ? &mLine->station : nullptr;
}

void RendezVous::SetNotificationHandler(NotificationEventHandler* handler)
{
    const KitLock lock;
    mLine->notificationHandler = handler;
}

// Matches ---------------------------------------------------------------------------------------------------

bool MatchMakingClient::RegisterLocalURLs(ProtocolCallContext* context, uint32_t gid,
                                          const std::vector<StationURL>& urls)
{
    return Call<Methods::RegisterLocalURLs>(context, nullptr, gid, urls);
}

bool MatchMakingClient::LaunchSession(ProtocolCallContext* context, uint32_t gid, const StationURL& url)
{
    return Call<Methods::LaunchSession>(context, nullptr, gid, url);
}

bool MatchMakingClient::UpdateSessionURL(ProtocolCallContext* context, uint32_t gid)
{
    return Call<Methods::UpdateSessionURL>(context, nullptr, gid);
}

bool MatchMakingClient::SetGatheringState(ProtocolCallContext* context, uint32_t gid, uint32_t state)
{
    return Call<Methods::SetGatheringState>(context, nullptr, gid, state);
}

bool MatchMakingClient::UpdateGathering(ProtocolCallContext* context, const GatheringHolder& gathering)
{
    return Call<Methods::UpdateGathering>(context, nullptr, gathering);
}

bool MatchMakingClient::Participate(ProtocolCallContext* context, uint32_t gid, const String& text)
{
    return Call<Methods::Participate>(context, nullptr, gid, text);
}

bool MatchMakingClient::CancelParticipation(ProtocolCallContext* context, uint32_t gid, const String& text)
{
    return Call<Methods::CancelParticipation>(context, nullptr, gid, text);
}

// Messages --------------------------------------------------------------------------------------------------

void MessagingClient::SetHandler(MessagingNotificationHandler* handler)
{
    const KitLock lock;
    mHandler = handler;
}

bool MessagingClient::Deliver(ProtocolCallContext* context, const MessageRecipient& recipient,
                              const CustomDataHolder<UserMessage>& message)
{
    const KitLock lock;
    if (const auto* text = dynamic_cast<const TextMessage*>(message.Get()))
    {
        return Call<Methods::DeliverMessage>(context, nullptr, recipient.kind, recipient.id,
                                             String(TextMessage::ClassName), text->subject, text->body);
    }
    if (Calls::Begin(context))
    {
        Calls::End(*context, Result::InvalidArgument);
    }
    return false;
}

void MessagingClient::OnMessage(const TextMessage& message)
{
    if (mHandler)
    {
        mHandler->Deliver(new TextMessage(message));
    }
}

// People ----------------------------------------------------------------------------------------------------

bool FriendsClient::RequestFriendship(ProtocolCallContext* context, const String& name)
{
    return Call<Methods::RequestFriendship>(context, nullptr, name);
}

bool FriendsClient::AcceptFriendship(ProtocolCallContext* context, uint32_t id)
{
    return Call<Methods::AcceptFriendship>(context, nullptr, id);
}

bool FriendsClient::DeclineFriendship(ProtocolCallContext* context, uint32_t id)
{
    return Call<Methods::DeclineFriendship>(context, nullptr, id);
}

bool FriendsClient::Ignore(ProtocolCallContext* context, const String& name)
{
    return Call<Methods::Ignore>(context, nullptr, name);
}

bool FriendsClient::ClearRelationship(ProtocolCallContext* context, uint32_t id)
{
    return Call<Methods::ClearRelationship>(context, nullptr, id);
}

bool FriendsClient::ListRelationships(ProtocolCallContext* context, uint8_t kind, std::vector<Friend>* out)
{
    const auto readResults = [out](Message& results) {
        Methods::Ids ids;
        Methods::Strings names;
        ReadAll(results, ids, names);
        if (ids.size() != names.size())
        {
            results.SetError();
        }
        RequireWhole(results);
        if (!out)
        {
            return;
        }
        out->clear();
        for (size_t i = 0; i < ids.size(); ++i)
        {
            out->push_back({ids[i], names[i]});
        }
    };
    return Call<Methods::ListRelationships>(context, readResults, kind);
}

bool AccountManagementClient::SetStatusText(ProtocolCallContext* context, const String& text)
{
    return Call<Methods::SetStatusText>(context, nullptr, text);
}

bool AccountManagementClient::GetStatusText(ProtocolCallContext* context, uint32_t id, String* out)
{
    const auto readResults = [out](Message& results) {
        String text = u"";
        Read(results, text);
        RequireWhole(results);
        if (out)
        {
            *out = text;
        }
    };
    return Call<Methods::GetStatusText>(context, readResults, id);
}

}
