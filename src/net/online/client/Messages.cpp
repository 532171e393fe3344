#include "kits/calc/Text.h"
#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "net/cache/StatsCaches.h"
#include "net/core/NetworkManager.h"
#include "net/features/Queries.h"
#include "net/features/account/AccountInternal.h"
#include "net/features/account/ChatInternal.h"
#include "net/features/lobby/AdvertisementInternal.h"
#include "net/features/matchmaking/AutomatchInternal.h"
#include "net/online/ServiceLayer.h"
#include "net/online/client/RendezvousNotifier.h"

namespace Net
{

namespace
{

UserId GetLocalUserId()
{
    UserInfo user;
    NetworkManager::Get()->GetAccountInterface()->GetLocalUser(LocalController, user);
    return user.id;
}

void MarkOnline(UserId user)
{
    if (user != UserId::None)
    {
        FindCache<UserStatusCache>()->SetUserStatus(user, UserStatusEntry::Online);
    }
}

/// Makes a line fit to be shown. False: its sender is ignored.
bool AcceptLine(ChatLine& line)
{
    Relationship relationship;
    if (NetworkManager::Get()->GetRelationshipInterface()->GetRelationship(GetLocalUserId(), line.user,
                                                                           relationship) &&
        relationship.type == Relationship::Type::Ignored)
    {
        return false;
    }
    line.text = ToOneLine(line.text);
    if (ChatInternal::Get().IsProfanityFilterOn())
    {
        line.text = ChatInternal::Get().FilterText(line.text);
    }
    return true;
}

/// A body is empty, or a running number, a space and the text. False: it is neither.
bool StripSequenceNumber(std::u16string& body)
{
    if (body.empty())
    {
        return true;
    }
    const size_t space = body.find(u' ');
    if (body[0] < u'0' || body[0] > u'9' || space == body.npos)
    {
        return false;
    }
    body.erase(0, space + 1);
    return true;
}

/// The text is the newcomer's statistics, as his program reports them.
void OnJoinNotice(const ChatLine& notice)
{
    const NamedUserID user{notice.user, notice.name};
    RememberUser(user);
    ChatInternal::Get().OnUserJoined(notice.channel, user);
    if (UserStats stats; user.id != GetLocalUserId() && stats.FromString(Fault::ToNarrow(notice.text)))
    {
        stats.user = user.id; // whatever user the text names
        stats.name = user.name;
        FindCache<UserStatsCache>()->StoreStats(stats);
    }
    DispatchEvent(UserJoinedChannelEvent(user, notice.channel));
}

void OnChannelMessage(ChatLine line, const std::u16string& subject)
{
    MarkOnline(line.user);
    if (!StripSequenceNumber(line.text))
    {
        return;
    }
    if (subject == ChatService::JoinNotice)
    {
        OnJoinNotice(line);
    }
    else if (subject == ChatService::LeaveNotice)
    {
        ChatInternal::Get().OnUserLeft(line.channel, {line.user, line.name});
    }
    else if (AcceptLine(line))
    {
        ChatInternal::Get().OnChatLine(line);
        DispatchEvent(ChatReceivedEvent(line));
    }
}

/// A whisper between programs goes to the first feature that knows its subject.
void OnCommand(UserId sender, UserId receiver, const std::u16string& subject, const std::u16string& text)
{
    if (!ServiceLayer::Get().relationship->HandleRelationshipNotification(subject, sender, receiver, text) &&
        !AutomatchInternal::Get().HandlePartyWhisper(sender, subject, text) &&
        IsRelationshipType(sender, Relationship::Type::Friend)) // strangers must not add games to the list
    {
        AdvertisementInternal::Get().OnHostNotificationMessage(sender, subject, text);
    }
}

void OnWhisper(ChatLine line, UserId receiver, std::u16string subject)
{
    if (line.user != UserId::None && !line.name.empty())
    {
        RememberUser({line.user, line.name});
    }
    MarkOnline(line.user);
    if (subject.empty())
    {
        if (AcceptLine(line))
        {
            DispatchEvent(WhisperReceivedEvent(line));
        }
    }
    else if (ChatInternal::StripEncodedPrefix(subject))
    {
        line.extra = subject;
        DispatchEvent(SystemWhisperReceivedEvent(line));
    }
    else
    {
        OnCommand(line.user, receiver, subject, line.text);
    }
}

}

void RendezvousNotifier::ProcessMessage(const RendezvousChatHandler::Message& holder)
{
    if (!holder.Get())
    {
        return dbTimeStampedTracefAux("Received an instant message with a type other than TextMessage, this "
                                      "is not currently supported.");
    }
    if (!holder.Get()->IsKindOf(Quazal::TextMessage::ClassName))
    {
        return dbTimeStampedTracefAux("Received an instant message that is not a kind of TextMessage, this "
                                      "is not currently supported.");
    }
    const auto& message = static_cast<const Quazal::TextMessage&>(*holder.Get());
    ChatLine line{
        UserId(message.senderId), message.senderName.GetText(), message.body.GetText(), NoChatChannel, {}};
    switch (message.recipient.kind)
    {
    case Quazal::MessageRecipient::Channel:
        line.channel = message.recipient.id;
        return OnChannelMessage(line, message.subject.GetText());
    case Quazal::MessageRecipient::Principal:
        return OnWhisper(line, UserId(message.recipient.id), message.subject.GetText());
    default:
        return dbTimeStampedTracefAux("Unknown recipient type received, message will not be processed.");
    }
}

}
