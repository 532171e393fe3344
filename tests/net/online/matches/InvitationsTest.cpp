// Invitations between programs, through a real service.

#include "ListedGames.h"

#include "net/features/AutomatchInterface.h"
#include "net/online/Requests.h"

namespace Net
{
namespace
{

using Kind = InvitationInfo::Kind;

// Anna is the one who invites in the helpers, and Bert receives. Both are signed up before each
// test.
struct Invited : ListedGames
{
    void SetUp() override
    {
        SignUp(2);
        // The service gives out the ids, so they are known only after the sign-up.
        anna = User(Anna);
        bert = User(Bert);
    }

    /// Whether Anna's invitation went out.
    bool Invite(Kind kind, uint64_t context, UserId user, const std::u16string& text = {})
    {
        const auto request = [&] { Invitations(Anna).ExtendInvitation(kind, context, user, text, 0); };
        return Await<ExtendInvitationEvent>(Anna, request).success;
    }

    InvitationInfo InviteBert(Kind kind, uint64_t context, const std::u16string& text = {})
    {
        // Bert's listener is set up around Anna's whole request, so the invitation is caught even
        // if it arrives before she hears that it went out.
        return Await<ExtendInvitationReceivedEvent>(Bert,
                                                    [&] { EXPECT_TRUE(Invite(kind, context, bert, text)); })
            .invitation;
    }

    /// Sent by Anna, and received by Bert.
    std::pair<size_t, size_t> CountOpen()
    {
        std::vector<InvitationInfo> sent, received;
        // NoKind counts invitations of every kind.
        Invitations(Anna).GetSentInvitations(Kind::NoKind, LocalController, sent);
        Invitations(Bert).GetReceivedInvitations(Kind::NoKind, LocalController, received);
        return {sent.size(), received.size()};
    }

    // An invitation is open at both ends or at neither, except while news of it is on its way.
    static constexpr std::pair<size_t, size_t> None{0, 0}, One{1, 1};
    UserId anna = UserId::None, bert = UserId::None;
};

TEST_F(Invited, TheInvitationBringsTheGameAndItsPassword)
{
    const uint64_t id = Open(Anna, u"secret");
    const InvitationInfo invitation = InviteBert(Kind::Game, id, u"secret");
    EXPECT_TRUE(invitation.sender.name == u"Anna" && invitation.recipient.name == u"Bert");
    EXPECT_EQ(CountOpen(), One);
    // Starts with one entry, so that an empty list afterwards shows that the refused call has
    // cleared it.
    std::vector<InvitationInfo> others(1);
    EXPECT_FALSE(Invitations(Bert).GetReceivedInvitations(Kind::Game, 1, others) || !others.empty());

    const auto replied = Listen<ReplyToInvitationEvent>(Bert);
    const auto reply = [&] { Invitations(Bert).ReplyToInvitation(Kind::Game, anna, 5); };
    // The number is handed through as it is: Bert answers 5 and Anna reads 5.
    EXPECT_EQ(Await<ReplyToInvitationReceivedEvent>(Anna, reply).reply, 5u);
    AdvertisementInfo game;
    // The context is the id of the game and the text is its password, so Bert can join without
    // having fetched the list.
    ASSERT_TRUE(Games(Bert).FindAdvertisement(invitation.context, game));
    EXPECT_TRUE(Enter(Bert, game, invitation.text).success);
    EXPECT_TRUE(replied->at(0).success);
    EXPECT_EQ(CountOpen(), None);

    EXPECT_FALSE(Invite(Kind::Game, id, bert, u"secret")) << "he is in the game";
    // The invitation was used up by the first reply, so there is nothing left to answer.
    EXPECT_FALSE(Await<ReplyToInvitationEvent>(Bert, reply).success);
}

TEST_F(Invited, AHiddenGameIsShownUntilTheInvitationIsAnswered)
{
    const uint64_t id = Open(Anna);
    // A hidden game drops out of Bert's list after the next update, for which the two seconds are
    // there.
    Lobby(Anna).SetVisible(false);
    Lobby(Anna).SetKey("slow");
    Run(2);
    ASSERT_TRUE(Fetch(Bert).empty());
    InviteBert(Kind::Game, id);
    // The open invitation makes the hidden game visible to Bert, and his answer takes that away
    // again, whatever it says.
    EXPECT_EQ(Fetch(Bert).at(0).matchId, id);
    Await<ReplyToInvitationReceivedEvent>(Anna,
                                          [&] { Invitations(Bert).ReplyToInvitation(Kind::Game, anna, 5); });
    EXPECT_TRUE(Fetch(Bert).empty());
}

TEST_F(Invited, WhatMakesNoSenseIsNotSent)
{
    const uint64_t id = Open(Anna, u"secret");
    // In order: a wrong password, a game that is not hers, no recipient, a party named by a game's
    // id, a request to join that names a game, and a kind that does not exist.
    const std::tuple<Kind, uint64_t, UserId, const char16_t*> cases[] = {
        {Kind::Game, id, bert, u"wrong"},          {Kind::Game, id + 1, bert, u"secret"},
        {Kind::Game, id, UserId::None, u"secret"}, {Kind::Party, id, bert, u""},
        {Kind::JoinRequest, id, bert, u""},        {Kind(4), id, bert, u"secret"}};
    for (const auto& [kind, context, user, text] : cases)
    {
        EXPECT_FALSE(Invite(kind, context, user, text)) << kind << " " << context;
    }
    // All of them are refused in Anna's own program, before a call to the service starts.
    EXPECT_FALSE(log.Contains("ExtendInvitationAsync: Call started."));

    Stop(Bert);
    Run(1);
    // This one is well formed and fails because Bert is gone. It leaves nothing behind, so there
    // is nothing to cancel either.
    EXPECT_FALSE(Invite(Kind::Game, id, bert, u"secret"));
    EXPECT_FALSE(Await<CancelInvitationEvent>(Anna, [&] {
                     Invitations(Anna).CancelInvitation(Kind::Game, bert);
                 }).success);
}

TEST_F(Invited, ASecondOneFailsAndTakesTheFirstAlong)
{
    const uint64_t id = Open(Anna);
    InviteBert(Kind::Game, id);
    EXPECT_FALSE(Invite(Kind::Game, id, bert));
    // Only Anna's side is looked at, because Bert still has the first invitation.
    EXPECT_EQ(CountOpen().first, 0u);

    const auto again = Listen<ExtendInvitationReceivedEvent>(Bert);
    EXPECT_TRUE(Invite(Kind::Game, id, bert));
    Run(10);
    // Bert is not told again: for him the renewed invitation is the one he already has, and both
    // ends count one.
    EXPECT_TRUE(again->empty());
    EXPECT_EQ(CountOpen(), One);
}

TEST_F(Invited, ItIsWithdrawnAfterThirtySecondsAndWhenItsSenderGoes)
{
    const auto withdrawn = Listen<CancelInvitationReceivedEvent>(Bert);
    const uint64_t id = Open(Anna);
    Invite(Kind::Game, id, bert);
    // 25 seconds are within the limit, and the 6 that follow make 31.
    Run(25);
    EXPECT_EQ(CountOpen(), One);
    Run(6);
    EXPECT_EQ(CountOpen(), None);

    InviteBert(Kind::Game, id);
    Lobby(Anna).Disconnect();
    Run(2);
    EXPECT_EQ(CountOpen(), None);

    // Anna needs a new game, since she has left the first. The three withdrawals are those by
    // time, by leaving the game and by ending the program.
    InviteBert(Kind::Game, Open(Anna));
    Stop(Anna);
    Run(1);
    EXPECT_EQ(withdrawn->size(), 3u);
}

TEST_F(Invited, OneThatIsWithdrawnOnItsWayNeverShows)
{
    const uint64_t id = Open(Anna);
    Fetch(Bert); // his next fetch, which the invitation waits for, is some seconds away
    const auto received = Listen<ExtendInvitationReceivedEvent>(Bert);
    Invite(Kind::Game, id, bert);
    // Invite has waited for its own event, so the service knows the invitation when it is
    // cancelled, but Bert has not fetched it yet.
    Invitations(Anna).CancelInvitation(Kind::Game, bert);
    Run(15);
    EXPECT_TRUE(received->empty());
    EXPECT_EQ(CountOpen(), None);
}

TEST_F(Invited, WithoutTheServiceEveryRequestStillEndsInItsEvent)
{
    const uint64_t id = Open(Anna);
    InviteBert(Kind::Game, id);
    const auto withdrawn = Listen<CancelInvitationReceivedEvent>(Bert);
    const auto cancelled = Listen<CancelInvitationEvent>(Anna);
    isServiceHanging = true;
    Run(45);
    // The thirty seconds are long over, but while the service hangs the withdrawal cannot finish,
    // so both ends still count the invitation.
    EXPECT_EQ(CountOpen(), One);
    service.reset();
    Run(90);
    EXPECT_EQ(CountOpen(), None);
    // Bert is told of the withdrawal once, although Anna's two attempts to cancel both end in
    // failure.
    EXPECT_EQ(withdrawn->size(), 1u);
    ASSERT_EQ(cancelled->size(), 2u);
    EXPECT_FALSE(cancelled->at(0).success || cancelled->at(1).success);
    // Await returns here because even a request without a service raises its event.
    EXPECT_FALSE(Invite(Kind::JoinRequest, InvitationInfo::NoContext, bert));
}

TEST_F(Invited, RequestsToJoinAreAnsweredUnlessThereIsAPassword)
{
    const auto asked = Listen<ExtendInvitationReceivedEvent>(Bert);
    const auto invited = Listen<ExtendInvitationReceivedEvent>(Anna);
    const auto ask = [&] {
        Invitations(Anna).ExtendInvitation(Kind::JoinRequest, InvitationInfo::NoContext, bert, {}, 1);
    };
    // Bert has no game yet, and his program answers 8 for him.
    EXPECT_EQ(Await<ReplyToInvitationReceivedEvent>(Anna, ask).reply, 8u);

    const uint64_t id = Open(Bert);
    // With an open game the answer is 1, and an invitation to that game follows on its own. Bert
    // himself is not asked.
    EXPECT_EQ(Await<ReplyToInvitationReceivedEvent>(Anna, ask).reply, 1u);
    Run(10);
    EXPECT_TRUE(invited->at(0).invitation.kind == Kind::Game && invited->at(0).invitation.context == id);
    EXPECT_TRUE(asked->empty());

    // The open game must be gone before Bert can host one with a password.
    Lobby(Bert).Disconnect();
    Run(2);
    Open(Bert, u"secret");
    // Now the request is shown to Bert instead of being answered, and Anna gets no second
    // invitation, so her password is not given away unasked.
    EXPECT_EQ(Await<ExtendInvitationReceivedEvent>(Bert, ask).invitation.kind, Kind::JoinRequest);
    Run(10);
    EXPECT_EQ(invited->size(), 1u);
}

TEST_F(Invited, NobodyIsPromisedAGameThatHeCannotJoin)
{
    // The roles are turned round here: Bert asks and Anna hosts.
    const auto ask = [&] {
        Invitations(Bert).ExtendInvitation(Kind::JoinRequest, InvitationInfo::NoContext, anna, {}, 1);
    };
    Host(2); // on the local network
    EXPECT_EQ(Await<ReplyToInvitationReceivedEvent>(Bert, ask).reply, 8u);

    Lobby(Anna).Disconnect();
    Run(2);
    Open(Anna);
    Lobby(Anna).SetMatchState(AdvertisementInfo::State::Started);
    // A started match cannot be entered, so her program promises nothing and leaves the answer to
    // Anna.
    EXPECT_EQ(Await<ExtendInvitationReceivedEvent>(Anna, ask).invitation.kind, Kind::JoinRequest);
}

TEST_F(Invited, OneToATeamThatIsGoneIsStillWithdrawn)
{
    ASSERT_TRUE(At(Anna).GetAutomatchInterface()->CreateParty());
    Run(1);
    const uint64_t team = At(Anna).GetAutomatchInterface()->GetTeamID();
    InviteBert(Kind::Party, team);
    // ServiceLayer::Get() answers for the current machine, so Anna's must be selected first.
    At(Anna);
    // Destroys the party through the service layer, past Anna's own automatch feature, so that the
    // invitation is left standing for a team that no longer exists.
    StartRequest(ServiceLayer::Get().automatch->CreateDestroyPartyAsync(team));
    Run(1);
    const auto accept = [&] { Invitations(Bert).ReplyToInvitation(Kind::Party, anna, 1); };
    EXPECT_FALSE(Await<ReplyToInvitationEvent>(Bert, accept).success);
    Run(30);
    // The failed answer does not close the invitation. The time limit does.
    EXPECT_EQ(CountOpen(), None);
}

TEST_F(Invited, ATeamsInvitationEndsWithAFreshPing)
{
    AutomatchInterface& team = *At(Anna).GetAutomatchInterface();
    ASSERT_TRUE(team.CreateParty());
    Run(1);
    const auto pings = Listen<GetPingEvent>(Anna);
    // 2 declines and 1 accepts. Declining comes first, so that Bert is still free to join in the
    // second round.
    for (const uint32_t reply : {2, 1})
    {
        // Without this the ping checked below could be one from the round before.
        pings->clear();
        // The round before ended at Bert's machine, and Anna's has to be the current one again.
        At(Anna);
        EXPECT_TRUE(Invite(Kind::Party, team.GetTeamID(), bert));
        EXPECT_EQ(pings->at(0).user, bert);
        // Bert can only reply once the invitation has reached him.
        ASSERT_TRUE(RunUntil([&] { return CountOpen() == One; }));
        Invitations(Bert).ReplyToInvitation(Kind::Party, anna, reply);
        Run(1);
        EXPECT_EQ(At(Bert).GetAutomatchInterface()->IsInTeam(), reply == 1);
    }

    At(Anna);
    team.RemoveMember(bert);
    Run(1);
    EXPECT_FALSE(At(Bert).GetAutomatchInterface()->IsInTeam());
}

}
}
