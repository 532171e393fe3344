#pragma once

#include "frontend/core/FormRoles.h"
#include "frontend/core/FrontEndForm.h"
#include "frontend/core/SmallPanels.h"
#include "frontend/online/OnlineRoles.h"
#include "frontend/online/chat/CommandCompletion.h"
#include "frontend/panels/ChatHistoryPanel.h"
#include "frontend/panels/ChatPlayerListPanel.h"
#include "net/core/Listener.h"
#include "net/features/ChatInterface.h"

namespace Net
{
struct AdvertisementInfo;
}

/// The chat tab. It keeps the player in one channel, also while another tab is shown, and it is the voice of
/// the menus for all that friends and invitations bring.
class OstraOnlineChatScreen final : public FrontEndForm,
                                    public ChatEntryRole,
                                    public ChatScreenRole,
                                    private Net::ChatListener,
                                    private Net::RelationshipListener,
                                    private Net::InvitationListener,
                                    private Net::AdvertisementListener
{
public:
    static constexpr const char* Name = "OstraOnlineChat";

    OstraOnlineChatScreen() : FrontEndForm(Name) {}
    ~OstraOnlineChatScreen() override; // leaves its channel

    LocString GetTitle() const override;
    bool GetScreenTipId(int& title, int& text) const override;
    bool ShowsChat() const override { return true; }

    void BindWidgets() override;
    void OnActivate(UI::Screen* screen, bool isActive) override;
    void OnUpdate(UI::Screen* screen, float seconds, bool isFirst, bool isTopMost) override;
    void OnTopMost(UI::Screen* screen, bool isTopMost) override;
    bool OnInput(UI::Screen* screen, const Plat::InputEvent& event) override;

    UI::EditText& GetChatEntry() override { return mEntry; }
    void AddSystemMessage(const LocString& text) override { mHistory.AddMessage(text); }
    uint32_t GetChannel() const override { return mChannel; }

    // An empty text is not posted.

    /// Into every chat of the menus.
    void PostSystemMessage(const LocString& text);
    void PostNotification(const LocString& text) override { PostNotification(text, nullptr, UserId::None); }

private:
    /// cause: who sent what it tells of.
    void PostNotification(const LocString& text, std::function<void()> onClicked, UserId cause);
    bool IsChatOffered() const;

    void BindEntry();
    void SendLine();
    void OnChatEntryTabbed();

    void BindContacts();
    void BeginCommand(int wordId);
    static void DeclineAllPending();

    void RefreshChannelList();
    void SelectChannelItem(uint64_t channel);
    void OnChannelSelected(int item);
    void AutoJoinChannel();
    void RefreshPlayerList(uint32_t channel);

    void OnChatEvent(const Net::ChatEvent& event) override;
    void OnWhisperSent(const Net::WhisperSentEvent& whisper);
    void OnWhisperReceived(const Net::ChatLine& whisper);
    void OnChannelsListed();
    void OnChannelJoined(const Net::JoinChannelEvent& join);
    void OnChannelLeft(uint32_t channel);
    void OnMemberCameOrWent(int textId, const std::u16string& name, uint32_t channel);

    void OnRelationshipEvent(const Net::RelationshipEvent& event) override;
    void OnInvitationEvent(const Net::InvitationEvent& event) override;
    void OnAdvertisementEvent(const Net::AdvertisementEvent& event) override;
    void JoinHostedGame(const Net::AdvertisementInfo& game);

    UI::Button mSend, mIgnorePlayer, mAddFriend, mDeclineAll;
    UI::EditText mEntry;
    UI::TextComboBox mChannels; // an item's data is its channel
    UI::CheckButton mFiltersProfanity, mShowsJoinsAndQuits;
    ChatHistoryPanel mHistory;
    ChatPlayerListPanel mPlayers;
    FEHelpers::ContentRadioGroup mSidePages, mContactPages;
    CommandCompletion mCompletion;

    uint32_t mChannel = Net::NoChatChannel;
    bool mIsAutoJoinPending = true;  // until the first list of channels has come
    bool mIsRefreshDeferred = false; // the list has changed while the player was choosing from it
};
