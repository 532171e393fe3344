/*
 * Checks texts of the chat without a service: how the Tab key completes commands, and which notice
 * an event about an invitation gives. Completion remembers what it has offered, so it must be
 * restarted for a new line. The notices are computed from the event alone, and an empty text means
 * that the player is told nothing.
 */
#include "tests/frontend/core/MenusRun.h"

#include "frontend/online/chat/ChatNotices.h"
#include "frontend/online/chat/CommandCompletion.h"
#include "net/features/InvitationInterface.h"

using ChatTexts = MenusTest;

TEST_F(ChatTexts, TabCyclesThroughTheCommandsThatFit)
{
    CommandCompletion completion;
    const auto type = [&](std::u16string line, int tabs) {
        completion.Restart();
        for (int i = 0; i < tabs; ++i)
        {
            // Each result is the input of the next Tab, so the completion has to remember what was
            // typed at first: "/i" goes through three commands and the fourth Tab gives the first
            // again.
            line = completion.Complete(line).value_or(u"nothing");
        }
        return line;
    };
    EXPECT_EQ(type(u"/I", 1), u"/ignore");
    EXPECT_EQ(type(u"/i", 1), u"/ignore") << "what was offered before is forgotten";
    EXPECT_EQ(type(u"/i", 2), u"/ignored");
    EXPECT_EQ(type(u"/i", 3), u"/invite");
    EXPECT_EQ(type(u"/i", 4), u"/ignore");
    EXPECT_EQ(type(u"try /he", 2), u"try /help");
    // Nothing is offered without a started command, for an unknown one, or once its argument has
    // begun.
    for (const char16_t* line : {u"", u"/w ", u"/x", u"/w An", u"he"})
    {
        EXPECT_EQ(type(line, 1), u"nothing");
    }
}

TEST_F(ChatTexts, InvitationsNameTheOtherPlayer)
{
    using Info = Net::InvitationInfo;
    // The positions of the kinds of event in the event's variant or list, as the first value
    // handed to the notice.
    constexpr int extended = 0, cancelled = 1, replied = 2, received = 3, withdrawn = 4, answered = 5;
    const struct
    {
        int event;
        Info::Kind kind;
        uint32_t reply, detail;
        std::u16string notice;
    } cases[] = {
        {extended, Info::Game, 0, 1, u""},
        {received, Info::Game, 0, 1, u""},
        {cancelled, Info::Party, 0, 1, u"Your invitation to To is no longer open."},
        {cancelled, Info::JoinRequest, 0, 1, u"Your request to join To was called off."},
        {replied, Info::Game, 4, 0, u"From has invited you to a game while you were busy."},
        {replied, Info::Party, 4, 0, u"From has invited you into a team while you were busy."},
        {replied, Info::JoinRequest, 4, 0, u""},
        {replied, Info::Game, 2, 0, u""},
        {withdrawn, Info::Game, 0, 0, u"The invitation from From is no longer open."},
        {withdrawn, Info::JoinRequest, 0, 0, u"From does not want to join your game any more."},
        {answered, Info::Game, 1, 1, u"To has accepted your invitation."},
        {answered, Info::Game, 1, 2, u""}, // he had asked for it
        {answered, Info::JoinRequest, 1, 1, u""},
        {answered, Info::JoinRequest, 2, 1, u"To does not want another player."},
        {answered, Info::Party, 5, 1, u"To has not answered your invitation."},
        {answered, Info::Game, 9, 1, u""},
    };
    // Taken by reference, because the address gives the index of a failed case; a copy would make
    // that subtraction meaningless.
    for (const auto& each : cases)
    {
        Info invitation;
        invitation.sender.name = u"From";
        invitation.recipient.name = u"To";
        invitation.kind = each.kind;
        invitation.detail = each.detail;
        // The two names differ, so a notice that names the wrong side fails.
        EXPECT_EQ(GetInvitationNotice({each.event, true, invitation, each.reply}).str(), each.notice)
            << &each - cases;
    }
}
