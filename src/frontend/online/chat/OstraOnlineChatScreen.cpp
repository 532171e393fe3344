#include "frontend/online/chat/OstraOnlineChatScreen.h"

#include "frontend/core/FEOnline.h"
#include "frontend/core/ProfileTable.h"
#include "frontend/core/UIFrontEnd.h"
#include "frontend/online/OnlineWidget.h"
#include "frontend/online/chat/ChatNotices.h"
#include "frontend/online/chat/FriendRequestPopup.h"
#include "frontend/panels/OnlineChatHandler.h"
#include "kits/calc/Text.h"
#include "kits/fault/Rand.h"
#include "kits/host/Crt.h"
#include "net/features/AdvertisementInterface.h"
#include "net/features/InvitationInterface.h"
#include "net/features/Queries.h"
#include "ui/players/Whispers.h"

namespace
{
// In the player's profile.
constexpr const char *chatTable = "ostra_online_info", *lastChannelKey = "LastChannelJoined",
                     *filterKey = "FilterProfanity", *joinsAndQuitsKey = "ShowChatJoinQuits";

void LoadChatOption(UI::CheckButton& box, const char* key)
{
    LuaConfig* profile = GetProfileConfig();
    box.SetChecked(!profile || LuaConfigGetBoolInTable(*profile, chatTable, key, true));
}

void StoreChatOptionOnClick(UI::CheckButton& box, const char* key)
{
    box.BindCheckButtonClickedByUser([key](UI::CheckButton*, bool isChecked) {
        if (LuaConfig* profile = GetProfileConfig())
        {
            LuaConfigSetBoolInTable(*profile, chatTable, key, isChecked);
        }
    });
}

std::vector<Net::ChatChannelInfo> ListChannels()
{
    std::vector<Net::ChatChannelInfo> channels;
    if (Net::ChatInterface* chat = FEOnline::Chat())
    {
        chat->GetChannels(channels);
    }
    return channels;
}
}

OstraOnlineChatScreen::~OstraOnlineChatScreen()
{
    std::vector<Net::ChatChannelInfo> joined;
    Net::GetJoinedChatChannels(joined);
    for (const Net::ChatChannelInfo& channel : joined)
    {
        FEOnline::Chat()->LeaveChannel(channel.id);
    }
}

LocString OstraOnlineChatScreen::GetTitle() const
{
    constexpr int chat = 555151;
    return Localizer::GetString(chat);
}

bool OstraOnlineChatScreen::GetScreenTipId(int& title, int& text) const
{
    title = 551002;
    text = 551003;
    return true;
}

void OstraOnlineChatScreen::BindWidgets()
{
    BindProxy(mChannels, "cboChannelList");
    BindProxy(mFiltersProfanity, "chkToggleProfanity");
    BindProxy(mShowsJoinsAndQuits, "chkShowJoinQuits");
    mChannels->BindListBoxSelChgdByUser([this](UI::ListBox*, int item) { OnChannelSelected(item); });
    StoreChatOptionOnClick(mFiltersProfanity, filterKey);
    StoreChatOptionOnClick(mShowsJoinsAndQuits, joinsAndQuitsKey);
    AddPanel(mHistory);
    AddPanel(mPlayers);
    BindEntry();
    BindContacts();
}

/// Its screen is active with all tabs, also for a player without the service.
bool OstraOnlineChatScreen::IsChatOffered() const
{
    return IsActive() && GetFrontEnd()->CanSelectTab(TabBarForm::Chat);
}

void OstraOnlineChatScreen::OnActivate(UI::Screen*, bool)
{
    if (!IsChatOffered())
    {
        return;
    }
    LoadChatOption(mShowsJoinsAndQuits, joinsAndQuitsKey);
    LoadChatOption(mFiltersProfanity, filterKey);

    std::vector<Net::ChatChannelInfo> joined;
    Net::GetJoinedChatChannels(joined);
    mChannel = joined.empty() ? Net::NoChatChannel : joined.front().id;
    RefreshChannelList();
    if (joined.empty())
    {
        mHistory.Clear();
        AutoJoinChannel();
    }
}

void OstraOnlineChatScreen::OnUpdate(UI::Screen*, float, bool, bool)
{
    if (mIsRefreshDeferred && !mChannels.IsExpanded())
    {
        RefreshChannelList();
    }
    FEHelpers::UpdateEditCapture(TabBarForm::Chat, mEntry);
    if (Net::ChatInterface* chat = FEOnline::Chat())
    {
        chat->SetProfanityFilter(mFiltersProfanity.IsChecked());
    }
}

void OstraOnlineChatScreen::OnTopMost(UI::Screen*, bool isTopMost)
{
    if (!isTopMost)
    {
        mEntry.StopCapturing(true);
    }
}

bool OstraOnlineChatScreen::OnInput(UI::Screen*, const Plat::InputEvent& event)
{
    if (event.type == Plat::InputEvent::Press && event.key == Plat::Key_Enter)
    {
        mEntry.StartCapturing();
    }
    return false;
}

// Writing ---------------------------------------------------------------------------------------------------

void OstraOnlineChatScreen::BindEntry()
{
    BindProxy(mEntry, "txtChatEntry");
    BindProxy(mSend, "btnSend");
    mSend.BindButtonClicked([this](UI::Button*) { SendLine(); });
    mEntry.BindEditTextComplete([this](UI::EditText*, bool isCancelled, const std::u16string&) {
        if (!isCancelled)
        {
            SendLine();
        }
    });
    mEntry.BindEditTextChanged([this](UI::EditText*, const std::u16string&, bool isByUser) {
        if (isByUser)
        {
            mCompletion.Restart();
        }
    });
    mEntry.BindEditTextTabbed([this](UI::EditText*, bool) { OnChatEntryTabbed(); });
}

/// A line that can't go now stays in the field. What is said comes back from the service.
void OstraOnlineChatScreen::SendLine()
{
    const std::u16string line = mEntry.GetText();
    if (mChannel == Net::NoChatChannel || line.empty() || !OnlineChatHandler::AdmitLine(line, mHistory))
    {
        return;
    }
    if (OnlineChatHandler::IsChatCommand(line))
    {
        OnlineChatHandler::RunCommand(line, mHistory);
    }
    else
    {
        FEOnline::Chat()->SendText(mChannel, line);
    }
    mEntry.SetText({});
    mEntry.StartCapturing();
}

void OstraOnlineChatScreen::OnChatEntryTabbed()
{
    if (const std::optional<std::u16string> line = mCompletion.Complete(mEntry.GetText()))
    {
        mEntry.SetText(*line);
        mEntry.MoveCaretToEnd();
    }
}

// Contacts --------------------------------------------------------------------------------------------------

void OstraOnlineChatScreen::BindContacts()
{
    constexpr int ignoreCommand = 556103, friendCommand = 556107;
    constexpr FEHelpers::ContentRadioGroup::Entry sidePages[] = {
        {"InChannelButton", "PlayerListGroup", 0}, {"ContactsButton", "ContactManagementGroup", 1}};
    constexpr FEHelpers::ContentRadioGroup::Entry contactPages[] = {
        {"IgnoreListButton", "IgnoreGroup", 2},
        {"FriendListButton", "FriendsGroup", 0},
        {"PendingFriendsListButton", "PendingGroup", 1}};
    mSidePages.Build(sidePages);
    mContactPages.Build(contactPages);
    BindProxy(mIgnorePlayer, "IgnorePlayer");
    BindProxy(mAddFriend, "AddFriend");
    BindProxy(mDeclineAll, "DeclineAllPending");
    mIgnorePlayer.BindButtonClicked([this](UI::Button*) { BeginCommand(ignoreCommand); });
    mAddFriend.BindButtonClicked([this](UI::Button*) { BeginCommand(friendCommand); });
    mDeclineAll.BindButtonClicked([](UI::Button*) { DeclineAllPending(); });
}

/// The player adds the name.
void OstraOnlineChatScreen::BeginCommand(int wordId)
{
    mEntry.SetText(u'/' + Localizer::GetString(wordId).str() + u' ');
    mEntry.StartCapturing();
    mEntry.MoveCaretToEnd();
}

void OstraOnlineChatScreen::DeclineAllPending()
{
    Net::RelationshipInterface& relationships = *FEOnline::Relationships();
    std::vector<Net::Relationship> requests;
    relationships.GetRelationshipsOfType(Net::LocalController, Net::Relationship::Type::RequestReceived,
                                         requests);
    for (const Net::Relationship& request : requests)
    {
        if (!request.isChanging)
        {
            relationships.DeclineFriend(Net::LocalController, request.other);
        }
    }
}

// Channels --------------------------------------------------------------------------------------------------

void OstraOnlineChatScreen::RefreshChannelList()
{
    std::vector<Net::ChatChannelInfo> channels = ListChannels();
    mIsRefreshDeferred = !channels.empty() && mChannels.IsExpanded();
    if (mIsRefreshDeferred)
    {
        return;
    }
    const uint64_t selected = mChannels->GetItemData(mChannels->GetSelectedIndex());
    mChannels->DeleteAllItems();
    std::ranges::sort(channels,
                      [](const auto& a, const auto& b) { return Crt::WcsICmp(a.name, b.name) < 0; });
    for (const Net::ChatChannelInfo& channel : channels)
    {
        mChannels->AddItem(ToUtf8(channel.name).c_str(),
                           channel.name + u" (" + Localizer::Number(channel.memberCount) + u')', channel.id);
    }
    SelectChannelItem(selected);
}

/// None when it isn't listed.
void OstraOnlineChatScreen::SelectChannelItem(uint64_t channel)
{
    mChannels->SelectItem(mChannels->FindItemData(channel));
}

void OstraOnlineChatScreen::OnChannelSelected(int item)
{
    const uint64_t picked = mChannels->GetItemData(item);
    if (picked == UI::ListBox::NULLITEMDATA || Net::IsJoiningAnyChatChannel())
    {
        return;
    }
    if (picked != mChannel)
    {
        FEOnline::Chat()->LeaveChannel(mChannel);
        FEOnline::Chat()->JoinChannel(uint32_t(picked));
    }
    mEntry.StartCapturing();
}

/// Where the player was last, or anywhere, so that newcomers spread over the channels.
void OstraOnlineChatScreen::AutoJoinChannel()
{
    const std::vector<Net::ChatChannelInfo> channels = ListChannels();
    if (mChannel != Net::NoChatChannel || channels.empty() || Net::IsJoiningAnyChatChannel())
    {
        return;
    }
    uint32_t channel = Net::NoChatChannel;
    if (const ProfileTable table(chatTable); table)
    {
        LCGetULongBigNumberSafe(*table, lastChannelKey, channel);
    }
    if (!std::ranges::count(channels, channel, &Net::ChatChannelInfo::id))
    {
        channel = channels[Crt::RandStrong() % channels.size()].id;
    }
    FEOnline::Chat()->JoinChannel(channel);
}

void OstraOnlineChatScreen::RefreshPlayerList(uint32_t channel)
{
    if (channel != Net::NoChatChannel)
    {
        std::vector<Net::UserInfo> members;
        FEOnline::Chat()->GetChannelUsers(channel, members);
        mPlayers.SetPlayers(std::move(members));
    }
}

// What the chat brings --------------------------------------------------------------------------------------

void OstraOnlineChatScreen::OnChatEvent(const Net::ChatEvent& event)
{
    constexpr int hasJoined = 556003, hasLeft = 556004;
    if (const auto* said = event.As<Net::ChatReceivedEvent>())
    {
        mHistory.AddChatEntry(said->line.text, said->line.name, ChatHistoryPanel::ToEveryone);
    }
    else if (const auto* sent = event.As<Net::WhisperSentEvent>())
    {
        OnWhisperSent(*sent);
    }
    else if (const auto* received = event.As<Net::WhisperReceivedEvent>())
    {
        OnWhisperReceived(received->line);
    }
    else if (event.As<Net::GetChatChannelsEvent>())
    {
        OnChannelsListed();
    }
    else if (const auto* join = event.As<Net::JoinChannelEvent>())
    {
        OnChannelJoined(*join);
    }
    else if (const auto* leave = event.As<Net::LeaveChannelEvent>())
    {
        OnChannelLeft(leave->channel);
    }
    else if (const auto* came = event.As<Net::UserJoinedChannelEvent>())
    {
        OnMemberCameOrWent(hasJoined, came->user.name, came->channel);
    }
    else if (const auto* went = event.As<Net::UserLeftChannelEvent>())
    {
        OnMemberCameOrWent(hasLeft, went->user.name, went->channel);
    }
}

void OstraOnlineChatScreen::OnWhisperSent(const Net::WhisperSentEvent& whisper)
{
    if (!whisper.success)
    {
        PostSystemMessage(GetWhisperFailureText(whisper));
        return;
    }
    LastWhisperPartner() = whisper.line.name;
    mHistory.AddChatEntry(whisper.line.text, whisper.line.name, ChatHistoryPanel::WhisperSent);
}

void OstraOnlineChatScreen::OnWhisperReceived(const Net::ChatLine& whisper)
{
    constexpr int whispers = 559111;
    mHistory.AddChatEntry(whisper.text, whisper.name, ChatHistoryPanel::WhisperReceived);
    LastWhisperPartner() = whisper.name;
    auto* widget = GetFrontEnd()->FindForm<NotificationRole>("OnlineWidget");
    if (widget && !GetFrontEnd()->AnyTabFormShowsChat())
    {
        widget->AddNotification(Localizer::FormatText(whispers, whisper.name, whisper.text));
    }
}

void OstraOnlineChatScreen::OnChannelsListed()
{
    RefreshChannelList();
    if (mIsAutoJoinPending && IsChatOffered())
    {
        mIsAutoJoinPending = false;
        AutoJoinChannel();
    }
}

void OstraOnlineChatScreen::OnChannelJoined(const Net::JoinChannelEvent& join)
{
    constexpr int title = 555434, couldNotJoin = 555435;
    using Result = Net::JoinChannelEvent::Result;
    if (join.result == Result::InProgress || join.result == Result::AlreadyJoined) // nothing has changed
    {
        return;
    }
    mChannel = join.joined;
    SelectChannelItem(mChannel);
    RefreshPlayerList(mChannel);
    if (join.joined != join.requested && IsChatOffered())
    {
        std::u16string name;
        FEOnline::Chat()->GetChannelName(join.requested, name);
        FEHelpers::ShowMessage(title, Localizer::FormatText(couldNotJoin, name));
    }
    RefreshChannelList();
    if (const ProfileTable table(chatTable); table)
    {
        LCSetULongBigNumberSafe(*table, lastChannelKey, mChannel);
    }
}

/// The answer may come after the next channel has been joined.
void OstraOnlineChatScreen::OnChannelLeft(uint32_t channel)
{
    if (channel == mChannel)
    {
        mChannel = Net::NoChatChannel;
    }
    mPlayers.ScrollToTop();
    RefreshChannelList();
}

void OstraOnlineChatScreen::OnMemberCameOrWent(int textId, const std::u16string& name, uint32_t channel)
{
    if (mShowsJoinsAndQuits.IsChecked())
    {
        mHistory.AddMessage(Localizer::FormatText(textId, name));
    }
    RefreshPlayerList(channel);
    RefreshChannelList();
}

// What friends do -------------------------------------------------------------------------------------------

/// In all chats of the menus, so none of the others tells of it.
void OstraOnlineChatScreen::PostSystemMessage(const LocString& text)
{
    for (const char* name : {Name, "OnlineGameSetup", "AutoMatch"})
    {
        if (auto* chat = GetFrontEnd()->FindForm<ChatEntryRole>(name); chat && !text.empty())
        {
            chat->AddSystemMessage(text);
        }
    }
}

void OstraOnlineChatScreen::PostNotification(const LocString& text, std::function<void()> onClicked,
                                             UserId cause)
{
    PostSystemMessage(text);
    if (auto* widget = GetFrontEnd()->FindForm<OnlineWidget>("OnlineWidget"); widget && !text.empty())
    {
        widget->AddActionNotification(text, std::move(onClicked), cause);
    }
}

void OstraOnlineChatScreen::OnRelationshipEvent(const Net::RelationshipEvent& event)
{
    const LocString text = GetRelationshipNotice(event);
    if (event.As<Net::AddFriendEvent>())
    {
        PostSystemMessage(text);
    }
    else if (const auto* request = event.As<Net::AddFriendReceivedEvent>())
    {
        const auto answer = [this, from = request->other] {
            GetFrontEnd()->FindForm<FriendRequestPopup>(FriendRequestPopup::Name)->Show(from);
        };
        PostNotification(text, answer, request->other);
    }
    else
    {
        const auto* received = dynamic_cast<const Net::RelationshipNotificationReceivedEvent*>(&event);
        PostNotification(text, nullptr, received ? received->other : UserId::None);
    }
}

void OstraOnlineChatScreen::OnInvitationEvent(const Net::InvitationEvent& event)
{
    const auto& told = static_cast<const Net::InvitationInfoEvent&>(event);
    const bool isOwn = told.invitation.sender.id == FEOnline::GetLocalUserId();
    PostNotification(GetInvitationNotice(told), nullptr,
                     isOwn ? told.invitation.recipient.id : told.invitation.sender.id);
}

void OstraOnlineChatScreen::OnAdvertisementEvent(const Net::AdvertisementEvent& event)
{
    constexpr int hasCreatedGame = 559140;
    if (const auto* hosted = event.As<Net::HostNotificationEvent>())
    {
        const auto join = [this, game = hosted->advertisement] { JoinHostedGame(game); };
        PostNotification(Localizer::FormatText(hasCreatedGame, hosted->host.name), join, hosted->host.id);
    }
}

void OstraOnlineChatScreen::JoinHostedGame(const Net::AdvertisementInfo& game)
{
    if (Net::CanPlayNow())
    {
        FEOnline::Advertisements()->Join(game);
        GetFrontEnd()->SetRequest(UIFrontEnd::ShowGames);
    }
}
