/*
 * Drives a match service through several logged-in programs and checks what it answers, what it
 * tells the others and what ends up on the leaderboards. A hosted match goes through host, join,
 * seat, start and report, in that order, and tests leave out or swap steps to see what the service
 * then refuses or leaves uncounted. Automatches go through search, pairing, the host opening its
 * lobby, and joining. Time moves when a test calls Pass, so the waits are exact seconds. Result
 * codes, polls, notices read with Heard and rows read with Board are the evidence; the last test
 * calls the pairing function directly, with no service.
 */
#include "ServiceTest.h"
#include "kits/link/MatchType.h"
#include "net/features/MatchInfo.h"

namespace
{
// The values that Report puts third in a player's line.
constexpr float Won = 5, Lost = 2;

// The fixture logs in four programs and wraps the calls that the tests repeat. Several helpers ask
// through dora, so a test that restarts the service or replaces her must log her in again before
// it calls Query or Board.
struct Matches : ServiceTest
{
    // Hands back the result code unchecked, so a test can expect a refusal or ignore the outcome.
    // The urls, if asked for, come in the order host first, then the guests.
    OnlineKit::ResultCode Join(Program& program, Id match, const String& password = u"",
                               Strings* urls = nullptr)
    {
        return Call(CallJoinMatch, program.matches, match, password, urls);
    }

    // The list starts at the gathering with the id first and goes round, so the default 0 gives it
    // from the lowest id.
    std::vector<MatchAdvertisement> Query(Id first = 0)
    {
        return Ask<std::vector<MatchAdvertisement>>(CallQueryMatch, dora->matches, first, nullptr, nullptr);
    }

    // Guests call this too, to tell that they themselves have begun. From a guest it leaves the
    // lobby in the list; from the host it takes the lobby out.
    void Start(Program& host, Id match) { Do(&MatchMakingClient::SetGatheringState, host.lobby, match, 2); }

    /// As the host's program tells of it, a moment after a player has come.
    void Seat(Program& host, Id match, const Ids& guests, uint16_t type = 0)
    {
        // Eight slots with the host in slot 0 and slot 1 left empty. Guests fill the slots from 2
        // on, so more than six would write past the end. An empty guest list seats the host alone.
        std::vector<Net::SlotInfo> seats(8);
        seats[0].user = UserId(host.id);
        for (size_t i = 0; i < guests.size(); ++i)
        {
            seats[i + 2].user = UserId(guests[i]);
            seats[i + 2].name = u"somebody";
            seats[i + 2].customData = {1, 2, 3};
        }
        const GatheringHolder game = Game(8, type, match);
        static_cast<OstraMatchGame*>(game.Get())->SlotsText = Fault::ToWide(Net::WriteSlotText(seats));
        Do(&MatchMakingClient::UpdateGathering, host.lobby, game);
    }

    /// Players 1 and 2 are on side 0, the others on side 1.
    OnlineKit::ResultCode Report(Program& reporter, Id match, std::map<Id, float> results)
    {
        // The map orders the lines by player id. For match 4 and {3, Won} the line is {3, 1, {4,
        // 600, 5, 1, 1, 0}}, as id > 2 gives 1 twice; players with ids above 4 land on side 1 as
        // well.
        std::vector<GatheringStats> lines;
        for (const auto& [id, result] : results)
        {
            lines.push_back({id, 1, {float(match), 600, result, float(id > 2), float(id > 2), 0}});
        }
        return Call(CallReportGameStats, reporter.matches, match, lines);
    }

    /// "names wins:losses rating"
    Lines Board(const char16_t* type, const char16_t* race, const char16_t* column = u"rating")
    {
        // Asks for up to ten rows from the top. A team is one row with several users, so its names
        // are joined: "carl dora 1:0 1016".
        Lines lines;
        for (const auto& row :
             Ask<std::vector<LeaderboardEntry>>(CallGetLeaderboard, dora->stats, 0, 10, u"race", race,
                                                u"gametype", type, column, true, nullptr))
        {
            std::string line;
            for (const StatsUser& user : row.Users)
            {
                line += Fault::Format("%S ", user.UserName.GetText());
            }
            lines.push_back(line + Fault::Format("%u:%u %u", row.MatchStats.Value3, row.MatchStats.Value4,
                                                 row.MatchStats.Value7));
        }
        return lines;
    }

    // The member's answer is accepted because the invitation went out first, and it names the
    // leader, not the party alone. The ids come from one row of numbers shared with matches and
    // searches, which is why notices in the tests can be compared with fixed numbers.
    Id Party(Program& leader, Program& member)
    {
        const Id party = Ask<Id>(CallCreateParty, leader.matches, GatheringHolder(new Gathering));
        EXPECT_TRUE(Ask<bool>(CallExtendInvitation, leader.matches, member.name, party, u""));
        EXPECT_TRUE(Ask<bool>(CallReplyToInvitation, member.matches, leader.name, party, 1, u""));
        return party;
    }

    /// 0 when it is refused.
    Id Search(Program& leader, uint16_t type, uint16_t race = 255, const String& veto = u"",
              bool isDeveloper = false)
    {
        GatheringHolder game = Game(0, type, 0, veto);
        static_cast<OstraMatchGame*>(game.Get())->isDevMode = isDeveloper;
        std::vector<AutoMatchRaceSel> races(1);
        races[0].SelectionID = leader.id;
        races[0].SelectionValue2 = race;
        // Stays 0 if the call fails, as the result code is dropped. The one race selection is the
        // leader's, even when a party searches with him.
        Id search = 0;
        Call(CallCreateAutoMatch, leader.matches, races, game, u"", GatheringHolder(), &search, nullptr,
             nullptr, nullptr, nullptr, nullptr);
        return search;
    }

    // True while the search lives. The match id stays 0 until the host has opened the lobby, so
    // being paired is not enough to get it.
    bool Poll(Program& program, Id search, Id* match = nullptr)
    {
        return Ask<bool>(CallPollAutoMatch, program.matches, search, match, nullptr, nullptr, nullptr);
    }

    // Heard hands out the notices that came since it was last called, so reading them here leaves
    // the next Heard with what follows.
    void ForgetNotices()
    {
        for (Program* program : {anna.get(), bert.get(), carl.get(), dora.get()})
        {
            Heard(*program);
        }
    }

    // Members are initialized in this order, which gives anna, bert, carl and dora the ids 1 to 4.
    // Tests write these ids as plain numbers, and Report derives the sides from them, so the order
    // must stay.
    ProgramPtr anna = Player(u"anna"), bert = Player(u"bert"), carl = Player(u"carl"), dora = Player(u"dora");
};

TEST_F(Matches, ALobbyIsListedJoinedAndHandedOn)
{
    const Id match = Host(*anna, 3, u"pw");
    ASSERT_EQ(Query().size(), 1u);
    EXPECT_TRUE(Query()[0].MatchFlag && Query()[0].AdvertisedID == anna->id);

    Strings urls;
    // The next id belongs to no gathering, which gives another error than a wrong password. The
    // password on the next line differs in one capital letter, so case counts.
    EXPECT_EQ(Join(*bert, match + 1), Result::InvalidGID);
    EXPECT_EQ(Join(*bert, match, u"pW"), Result::InvalidPassword);
    EXPECT_EQ(Join(*carl, match, u"pw"), Result::Success);
    EXPECT_EQ(Join(*bert, match, u"pw", &urls), Result::Success);
    EXPECT_EQ(urls, (Strings{UrlOf(*anna), UrlOf(*carl), UrlOf(*bert)}));
    EXPECT_EQ(Call(&MatchMakingClient::UpdateGathering, carl->lobby, Game(8, 0, match)),
              Result::AccessDenied);
    EXPECT_EQ(Call(&MatchMakingClient::SetGatheringState, dora->lobby, match, 2), Result::AccessDenied);
    // The call from a guest goes through, but the lobby must remain open for others.
    Start(*carl, match);
    EXPECT_EQ(Query().size(), 1u) << "only the host starts it";

    // 77 is nobody in this match, so the notice below names anna as the one player bert could not
    // reach.
    Do(CallLeaveMatch, bert->matches, match, 1, Ids{anna->id, 77});
    Kill(anna);
    // In the first notice player 2 left gathering 4 and one name follows. The second is anna's
    // loss of connection, with no names. Afterwards carl is alone and has become host, so the
    // update that was denied to him above now works.
    EXPECT_EQ(Heard(*carl), (Lines{"1000/6 2 4 1 bert 1 anna", "1000/6 1 4 0 anna"}));
    Seat(*carl, match, {});
    EXPECT_TRUE(Query()[0].AdvertisedID == carl->id && Query()[0].AdvertisedCount == 8);

    Start(*carl, match);
    EXPECT_TRUE(Query().empty());
    EXPECT_EQ(Join(*dora, match), Result::AccessDenied);
}

TEST_F(Matches, WhoNeverGoesToTheHostTakesNoSeatAndHoldsUpNoResult)
{
    const Id match = Host(*anna, 2);
    std::vector<ProgramPtr> idle;
    for (int i = 0; i < 72; ++i) // more than any lobby holds
    {
        // Nine accounts with eight programs each. The first of every eight logs in as the account
        // itself, the other seven as further profiles made under it; i = 9 gives account "idle1"
        // and profile "idle19".
        const std::u16string account = u"idle" + Fault::ToWide(std::to_string(i / 8));
        const std::u16string profile = account + (i % 8 ? Fault::ToWide(std::to_string(i)) : u"");
        idle.push_back(i % 8 ? Guest() : Player(account));
        if (i % 8)
        {
            Ask<Id>(CallCreateProfile, idle.back()->profiles, profile, Digest, u"", account);
            ASSERT_EQ(LogIn(*idle.back(), profile, Digest), Result::Success);
        }
        ASSERT_EQ(Join(*idle.back(), match), Result::Success);
    }
    Strings urls;
    ASSERT_EQ(Join(*bert, match, u"", &urls), Result::Success);
    EXPECT_EQ(urls.front(), UrlOf(*anna));
    // Bert is the one guest who gets a seat, though 73 have joined. That is what protects his
    // place when the others leave and come back.
    Seat(*anna, match, {bert->id});
    for (const ProgramPtr& program : idle)
    {
        Do(CallLeaveMatch, program->matches, match, 1, Ids());
        // The result is ignored, as the test does not care whether they get in again, just that
        // bert stays second in the urls.
        Join(*program, match);
    }
    ASSERT_EQ(Join(*carl, match, u"", &urls), Result::Success);
    EXPECT_EQ(urls[1], UrlOf(*bert)) << "nobody has pushed him out";

    Start(*anna, match), Start(*bert, match);
    Report(*anna, match, {{1, Won}, {2, Lost}});
    Report(*bert, match, {{1, Won}, {2, Lost}});
    // One second more than the thirty that WhoQuitsEarlyDoesNotEndTheCount measures.
    Pass(31);
    // The ratings in these tests fit an Elo update with a factor of 32: at equal ratings of 1000
    // the expected score is 0.5, so the winner gains 32 * 0.5 = 16 and the loser drops to 984.
    EXPECT_EQ(Board(u"0", u"0").front(), "anna 1:0 1016");
}

TEST_F(Matches, TheListGoesRound)
{
    const Id first = Host(*anna), second = Host(*bert);
    Ask<Id>(CallCreateMatch, carl->matches, Game(2), u"", GatheringHolder(), u""); // not reachable yet
    // Starting at the second lobby gives second, then first. A start beyond the highest id wraps
    // round to the first.
    ASSERT_EQ(Query(second).size(), 2u);
    EXPECT_EQ(Query(second).back().GatheringID, first);
    EXPECT_EQ(Query(second + 5).front().GatheringID, first);
}

TEST_F(Matches, TheMajorityDecidesAndAHostCannotPickHisBoard)
{
    const Id match = Host(*anna, 4, u"", 1);
    Join(*bert, match), Join(*carl, match);
    Seat(*anna, match, {bert->id, carl->id}, 1);
    // Before the host has started the match there is nothing to report on. Dora, after the start,
    // gets a different refusal, as she has not joined.
    EXPECT_EQ(Report(*anna, match, {{1, Won}}), Result::InvalidGID);
    Start(*anna, match);
    EXPECT_EQ(Report(*dora, match, {{3, Won}}), Result::AccessDenied);
    // Three equal reports from carl must weigh as one vote, or he would outvote anna and bert. He
    // also names dora as a winner, who is not in the match and shows up on no board.
    for (int i = 0; i < 3; ++i)
    {
        Report(*carl, match, {{1, Lost}, {2, Lost}, {3, Won}, {4, Won}});
    }
    Report(*anna, match, {{1, Won}, {2, Won}, {3, Lost}});
    // Two of three have voted, and they disagree. Clearing the notices here leaves those that the
    // deciding vote sets off, which come at once without a Pass.
    ForgetNotices();
    Report(*bert, match, {{1, Won}, {2, Won}, {3, Lost}});

    EXPECT_EQ(Heard(*anna), (Lines{"1000/2 0 0 0 0 0 1 1 -1", "1000/8 0 1 4 "}));
    EXPECT_EQ(Heard(*carl), (Lines{"1000/2 0 0 1 0 1 1 1 -1", "1000/8 0 0 4 "}));
    EXPECT_EQ(Board(u"0", u"0"), (Lines{"anna 1:0 1016", "bert 1:0 1016"}));
    EXPECT_EQ(Board(u"0", u"101"), Lines{"carl 0:1 984"});
    // The match was hosted with type 1, yet its results stand under type 0 and the board of type 1
    // remains empty.
    EXPECT_EQ(Board(u"1", u"0"), Lines{});
    // The decided match is closed, so a late report finds nothing.
    EXPECT_EQ(Report(*bert, match, {{2, Won}}), Result::InvalidGID);
}

TEST_F(Matches, WhoQuitsEarlyDoesNotEndTheCount)
{
    const Id match = Host(*anna);
    Join(*bert, match), Join(*carl, match);
    Seat(*anna, match, {bert->id, carl->id});
    Start(*anna, match), Start(*bert, match);
    Do(CallReportGameStats, carl->matches, match,
       std::vector<GatheringStats>{{carl->id, 3, {4}}, {anna->id, 3, {4}}});
    // An hour after carl's early report the match must still take anna's. The wait for the count
    // begins with hers: after 29 seconds the board is empty, one second later it is filled.
    Pass(3600);
    EXPECT_EQ(Report(*anna, match, {{1, Won}, {2, Won}, {3, Lost}}), Result::Success);
    Pass(29);
    EXPECT_EQ(Board(u"0", u"0"), Lines{});
    Pass(1);

    std::vector<HVN_StatsRequest> requests(3);
    // Id 99 belongs to nobody and is left out of the answer, hence two players for three requests.
    requests[0].ID = carl->id, requests[0].Detail = 1, requests[1].ID = anna->id, requests[2].ID = 99;
    const auto players = Ask<std::vector<HVN_PlayerStats>>(CallGetPlayerStats, dora->stats, requests);
    ASSERT_EQ(players.size(), 2u);
    ASSERT_EQ(players[0].MatchStats.size(), 1u) << "without the sum of his side";
    ASSERT_EQ(players[1].MatchStats.size(), 1u);
    EXPECT_EQ(HVN_MatchStats::Fields(players[0].MatchStats[0]),
              std::tuple(0u, 1u, 0u, 1u, 0u, 1u, 984u, 0u, 1u, 1u));
    EXPECT_EQ(HVN_MatchStats::Fields(players[1].MatchStats[0]),
              std::tuple(0u, 0u, 1u, 0u, 1u, 0u, 1016u, 0u, 1u, 1u));
    // The asking program has not logged in, so this also shows that the board can be read without
    // an account.
    EXPECT_EQ(
        Ask<std::vector<LeaderboardEntry>>(CallGetLeaderboardForUsers, Guest()->stats, Ids{2}, 0, 0, u"wins")
            .at(0)
            .EntryValue,
        1u);
}

TEST_F(Matches, NobodyWinsAloneOrAgainstHimselfOrOneWhoNeverBegan)
{
    const ProgramPtr twin = Guest();
    // The twin is a second profile of anna's own account, so a win over it would be one over
    // herself.
    Ask<Id>(CallCreateProfile, twin->profiles, u"annette", Digest, u"", u"anna");
    ASSERT_EQ(LogIn(*twin, u"annette", Digest), Result::Success);

    // The cast gives the list one element type; a bare nullptr beside Program pointers would not
    // compile. The three rounds are nobody, the twin, and carl, who joins and gets a seat but
    // leaves without starting.
    for (Program* other : {static_cast<Program*>(nullptr), twin.get(), carl.get()})
    {
        const Id match = Host(*anna);
        if (other)
        {
            Join(*other, match);
            Seat(*anna, match, {other->id});
        }
        Start(*anna, match);
        const std::map<Id, float> claim{{anna->id, Won}, {other ? other->id : 0, Lost}};
        EXPECT_EQ(Report(*anna, match, claim), Result::Success);
        if (other == twin.get())
        {
            Report(*other, match, claim);
        }
        else if (other)
        {
            Do(CallLeaveMatch, other->matches, match, 1, Ids());
        }
        Pass(31);
        // The match is closed with its usual notice although nothing is counted, so this tells a
        // match that ended from one still waiting.
        EXPECT_EQ(Heard(*anna).back(), Fault::Format("1000/8 0 1 %u ", match));
        EXPECT_EQ(Board(u"0", u"0"), Lines{});
        EXPECT_EQ(Board(u"0", u"1"), Lines{});
    }
}

TEST_F(Matches, AClaimWaitsForThoseWhoStillPlay)
{
    const Id match = Host(*anna);
    Join(*carl, match);
    Seat(*anna, match, {carl->id});
    Start(*carl, match), Start(*anna, match);
    Report(*anna, match, {{1, Won}, {3, Lost}});
    for (int i = 0; i < 20; ++i) // the oldest of a host's many matches are given up
    {
        Start(*anna, Host(*anna));
    }
    // The thirty seconds are long over, but carl has started and not reported, and he is on the
    // side said to have lost. With his line gone, the next second counts anna's claim.
    Pass(3600);
    EXPECT_EQ(Board(u"0", u"0"), Lines{});

    Kill(carl);
    Pass(1);
    EXPECT_EQ(Board(u"0", u"0"), Lines{"anna 1:0 1016"});
}

TEST_F(Matches, OfTwoWhoClaimTheVictoryTheOneWhoseLineHeldIsBelieved)
{
    // Replaces a player's program by a new one under the same name, as after a lost connection.
    // The name is copied first, because the old program is gone when the new one logs in. The url
    // is registered again so that the player can host in the next round.
    const auto reconnect = [&](ProgramPtr& player) {
        const std::u16string name = player->name;
        Kill(player);
        player = Guest();
        ASSERT_EQ(LogIn(*player, name, Digest), Result::Success);
        Do(&MatchMakingClient::RegisterLocalURLs, player->lobby, 0, std::vector{StationURL(u"udp:/port=1")});
    };
    struct Case
    {
        bool isAnnaCutOff, isCarlCutOff;
        Lines board;
    };
    // The rounds share one board, so their order matters. Anna has 1016 and carl 984 when she
    // loses the last one; her expected score is then about 0.546, so she drops by about 17.5 to
    // 998.5, shown as 999.
    for (const auto& [isAnnaCutOff, isCarlCutOff, board] :
         {Case{false, false, {}}, Case{true, true, {}}, Case{false, true, {"anna 1:0 1016"}},
          Case{true, false, {"anna 1:1 999"}}})
    {
        const Id match = Host(*anna);
        Join(*carl, match);
        Seat(*anna, match, {carl->id});
        Start(*carl, match), Start(*anna, match);
        if (isAnnaCutOff)
        {
            reconnect(anna);
        }
        if (isCarlCutOff)
        {
            reconnect(carl);
        }
        Report(*anna, match, {{1, Won}, {3, Lost}});
        // A connection lost after her own report must not count against her, or the third round
        // could not give her the win.
        reconnect(anna); // she is through with the match
        Report(*carl, match, {{1, Lost}, {3, Won}});
        EXPECT_EQ(Board(u"0", u"0"), board);
    }
}

TEST_F(Matches, OnlyWhomTheHostHasSeatedDecideAndNotBeforeHim)
{
    const ProgramPtr strangers[] = {Player(u"xaver"), Player(u"yorick"), Player(u"zeno")};
    // In the first round the host reports, in the second his connection ends. Either must release
    // the result that his guests agree on.
    for (const bool vanishes : {false, true})
    {
        const Lines before = Board(u"0", u"0");
        const Id match = Host(*anna);
        for (const ProgramPtr& stranger : strangers)
        {
            Join(*stranger, match);
        }
        Join(*carl, match), Join(*dora, match);
        // The three strangers have joined and one of them even starts below, but without a seat
        // their reports are refused, so they cannot outvote two seated guests.
        Seat(*anna, match, {dora->id, carl->id});
        for (Program* player : {anna.get(), carl.get(), dora.get(), strangers[0].get()})
        {
            Start(*player, match);
        }
        for (const ProgramPtr& stranger : strangers)
        {
            EXPECT_EQ(Report(*stranger, match, {{anna->id, Lost}, {stranger->id, Won}}),
                      Result::AccessDenied);
        }
        const std::map<Id, float> truth{{anna->id, Won}, {carl->id, Lost}, {dora->id, Lost}};
        Report(*carl, match, truth), Report(*dora, match, truth);
        Pass(3600);
        EXPECT_EQ(Board(u"0", u"0"), before) << "the host still plays";

        // The cast to void gives both branches of the conditional the same type.
        vanishes ? Kill(anna) : void(Report(*anna, match, truth));
        Pass(1);
        EXPECT_NE(Board(u"0", u"0"), before);
    }
    // The first win brings 1000 to 1016. The second, against players at 984, adds about 14.5 and
    // gives 1030.5, shown as 1031.
    EXPECT_EQ(Board(u"0", u"0"), Lines{"anna 2:0 1031"});
    EXPECT_EQ(Board(u"0", u"1").size(), 2u) << "the losers";
}

TEST_F(Matches, AHostWhoIsBackInTheMenusHoldsUpNoResult)
{
    constexpr char16_t playing[] = u"8", browsing[] = u"2";
    for (const size_t guests : {1, 3})
    {
        // Carl comes first, so he is seated in the round with one guest too, and the others back
        // his claim in the round with three.
        Program* const players[] = {carl.get(), bert.get(), dora.get()};
        const Id match = Host(*anna);
        Ids seated;
        for (size_t i = 0; i < guests; ++i)
        {
            Join(*players[i], match);
            seated.push_back(players[i]->id);
        }
        Seat(*anna, match, seated);
        Start(*anna, match);
        Do(&AccountManagementClient::SetStatusText, anna->status, playing);
        for (size_t i = 0; i < guests; ++i)
        {
            Start(*players[i], match);
            Report(*players[i], match, {{anna->id, Lost}, {carl->id, Won}});
        }
        const Lines before = Board(u"0", u"1");
        // Her status says that she is playing, so the guests' reports wait even after an hour. The
        // change to browsing releases them within a second.
        Pass(3600);
        EXPECT_EQ(Board(u"0", u"1"), before) << "she may play on against computers";

        Do(&AccountManagementClient::SetStatusText, anna->status, browsing);
        Pass(1);
        EXPECT_NE(Board(u"0", u"1"), before);
    }
    EXPECT_EQ(Board(u"0", u"1"), Lines{"carl 2:0 1031"});

    const Id match = Host(*anna);
    Join(*carl, match);
    Seat(*anna, match, {carl->id});
    Start(*anna, match), Start(*carl, match);
    // Here she has not shown the playing status since this match began, so browsing is weaker
    // evidence. The result is held after one second and counted by the time another 180 have
    // passed.
    Do(&AccountManagementClient::SetStatusText, anna->status, browsing);
    Report(*carl, match, {{carl->id, Lost}}); // he has given up against the computer that took her place
    Pass(1);
    EXPECT_EQ(Board(u"0", u"1"), Lines{"carl 2:0 1031"})
        << "her program may not have told yet that she plays";
    Pass(180);
    // The rating is left open, as anna is not named in the claim and the test is about the loss
    // being counted.
    EXPECT_TRUE(Board(u"0", u"1").front().starts_with("carl 2:1"));
}

TEST_F(Matches, AHostMayPlayAloneForHours)
{
    const Id match = Host(*anna);
    Seat(*anna, match, {}, MatchType::CoopSkirmish);
    Start(*anna, match);
    Do(&AccountManagementClient::SetStatusText, anna->status, u"@");
    // Nobody else is there to keep the match alive, yet after an hour it is still among the
    // running ones and takes the report.
    Pass(3600);
    const auto running = Ask<OstraOnlineStats>(CallGetOnlineStats, anna->news);
    EXPECT_TRUE(running.Value6 == 1 && running.Value11 == 0) << "a hosted match is no automatch";
    EXPECT_EQ(Report(*anna, match, {{anna->id, Won}}), Result::Success);
}

TEST_F(Matches, WhoFollowsAHostThatLostHisLineSeatsNobody)
{
    // Both rounds end with the host's connection gone and bert telling of new seats. If the host
    // has left the match first, bert has properly taken over and his seats count. If not, the
    // accomplice remains unseated and his report is refused. Fresh names are used per round, as
    // both players are new accounts.
    for (const bool hasLeft : {false, true}) // else his program may still host the lobby
    {
        const ProgramPtr accomplice = Player(hasLeft ? u"yorick" : u"xaver");
        ProgramPtr host = Player(hasLeft ? u"hugo" : u"henry");
        const Id match = Host(*host);
        Join(*bert, match), Join(*accomplice, match);
        Seat(*host, match, {bert->id});
        if (hasLeft)
        {
            Do(CallLeaveMatch, host->matches, match, 1, Ids());
        }
        Kill(host);
        Seat(*bert, match, {accomplice->id});
        Start(*bert, match);
        EXPECT_EQ(Report(*accomplice, match, {{bert->id, Won}, {accomplice->id, Lost}}),
                  hasLeft ? Result::Success : Result::AccessDenied);
    }
}

TEST_F(Matches, AHostAndHisFriendsTakeNothingFromAVisitorWhoNeverPlayed)
{
    const Id match = Host(*anna);
    Join(*bert, match), Join(*carl, match), Join(*dora, match);
    Seat(*anna, match, {bert->id, carl->id, dora->id});
    // Three of the four agree that dora has lost, so a plain majority would take points from her.
    const std::map<Id, float> claim{{1, Won}, {2, Won}, {3, Won}, {4, Lost}};
    for (Program* cheat : {anna.get(), bert.get(), carl.get()})
    {
        Start(*cheat, match);
        Report(*cheat, match, claim);
    }
    Pass(31);
    // Dora has a seat but has not started, so she gets no loss. Carl's win is counted, but with no
    // loser to rate it against his rating stays at 1000.
    EXPECT_EQ(Board(u"0", u"1"), Lines{"carl 1:0 1000"});
}

TEST_F(Matches, OnlyOneFailureToConnectIsTold)
{
    const Id match = Host(*anna);
    Join(*bert, match), Join(*dora, match);
    Seat(*anna, match, {bert->id});
    ForgetNotices();
    // Carl complains about the same three players twice. The first notice lists anna and bert but
    // not dora, who has no seat; the second tells of his leaving with no names.
    for (int i = 0; i < 2; ++i)
    {
        Join(*carl, match);
        Do(CallLeaveMatch, carl->matches, match, 1, Ids{anna->id, bert->id, dora->id});
    }
    EXPECT_EQ(Heard(*anna), (Lines{"1000/6 3 4 2 carl 1 anna 2 bert", "1000/6 3 4 0 carl"}));
    Do(CallLeaveMatch, bert->matches, match, 1, Ids{anna->id});
    EXPECT_EQ(Heard(*anna), Lines{"1000/6 2 4 0 bert"}) << "he has been there";
    // Ids(1001) is a vector of 1001 zeros, not a list holding one id. It is refused for its
    // length.
    EXPECT_EQ(Call(CallLeaveMatch, dora->matches, match, 1, Ids(1001)), Result::InvalidArgument);
}

TEST_F(Matches, AReportOutlivesASecondStartAndTheService)
{
    const Id unsure = Host(*dora), match = Host(*anna);
    Join(*bert, unsure), Join(*carl, match);
    Seat(*dora, unsure, {bert->id}), Seat(*anna, match, {carl->id});
    Start(*dora, unsure), Start(*anna, match), Start(*carl, match);
    // One open and one conceded match stand side by side. After the restarts the boards hold the
    // second and nothing of bert's claim.
    Report(*bert, unsure, {{2, Won}, {4, Lost}}); // his host may still play
    Report(*anna, match, {{1, Lost}, {3, Won}});
    // A guest cannot take the match back to an earlier state, while telling of the start a second
    // time is accepted and must not wipe the reports.
    EXPECT_EQ(Call(&MatchMakingClient::SetGatheringState, carl->lobby, match, 0), Result::AccessDenied);
    Start(*carl, match);

    // The second round shows that starting the service again does not count the same result twice.
    for (int i = 0; i < 2; ++i)
    {
        Restart();
        // The restart ends her session, and Board asks through her.
        dora = Guest();
        ASSERT_EQ(LogIn(*dora, u"dora", Digest), Result::Success);
        EXPECT_EQ(Board(u"0", u"1"), Lines{"carl 1:0 1016"});
        EXPECT_EQ(Board(u"0", u"0"), Lines{"anna 0:1 984"});
    }
}

TEST_F(Matches, AnAutomatchThatStartsWithoutTheOpponentsIsNotRanked)
{
    Party(*anna, *bert), Party(*carl, *dora);
    const Id match = Search(*anna, 2, 0);
    Search(*carl, 2, 1);
    Pass(1);
    // Opens the lobby that the pairing gave to anna. Carl and dora do not come, so her side starts
    // alone.
    Do(&MatchMakingClient::LaunchSession, anna->lobby, match, StationURL(u"udp:/port=1"));
    Join(*bert, match);
    Start(*anna, match);
    for (Program* player : {anna.get(), bert.get()})
    {
        // The reports are accepted, as both have played. That the board stays empty is decided
        // later, by who was there.
        EXPECT_EQ(Report(*player, match, {{1, Won}, {2, Won}}), Result::Success);
    }
    EXPECT_EQ(Board(u"2", u"0"), Lines{});
}

TEST_F(Matches, APlayerIsNeverInTwoSearches)
{
    const Id match = Search(*anna, 1, 0);
    Search(*bert, 1, 1);
    Pass(1);
    Do(&MatchMakingClient::LaunchSession, anna->lobby, match, StationURL(u"udp:/port=1"));
    Join(*bert, match);

    // Bert's first search lingers, as its lobby is full. Its end must not touch his third.
    const Id party = Party(*carl, *bert);
    // Carl's search takes his party member bert along, which makes it bert's second.
    Search(*carl, 2);
    Do(CallDestroyParty, carl->matches, party);
    const Id third = Search(*bert, 1, 1);
    Do(CallStopPolling, anna->matches, match);
    // Eleven seconds is long enough for a full lobby that has not started to be dropped, as
    // AFullLobbyThatDoesNotStartOutlivesAPartyOnlyBriefly shows.
    Pass(11);
    EXPECT_TRUE(Poll(*bert, third));
}

TEST_F(Matches, NobodyHasThePlayersProbeAStranger)
{
    const std::tuple<const char*, const char*, bool> cases[] = {
        {"198.51.100.7", "198.51.100.7", true}, {"198.51.100.7", "198.51.100.9", true},
        {"198.51.100.7", "192.168.1.5", true},  {"198.51.100.7", "172.31.0.1", true},
        {"198.51.100.7", "172.32.0.1", false},  {"198.51.100.7", "203.0.113.1", false},
        {"198.51.100.7", "224.0.0.1", false},   {"198.51.100.7", "203.0.113.1:53", false},
        {"127.0.0.1", "203.0.113.1", true}};
    for (const auto& [from, address, isKept] : cases)
    {
        sock::Address caller;
        sock::ParseAddress(from, caller);
        // A session made by hand lets the test choose where the caller comes from, and running the
        // call directly lets it read the urls the session kept.
        Ostra::Session session;
        session.id = session.account = 9;
        session.ip = caller.ip;
        OnlineKit::Message request, answer;
        WriteAll(request, 0u, Strings{Fault::ToWide(Fault::Format("udp:/address=%s;port=53", address))});
        service->GetCalls().Run(session, 2, 1, request, answer);
        EXPECT_EQ(session.urls.size(), isKept ? 1u : 0u) << address;
    }
}

TEST_F(Matches, OnlyTheInvitedJoinAPartyAndOnlyItsLeaderRulesIt)
{
    const Id party = Party(*anna, *bert);
    EXPECT_EQ(Heard(*bert), (Lines{"1004/3 1 4 0 ", "1004/8 2 1 4 1 anna 2 bert"}));
    EXPECT_FALSE(Ask<bool>(CallReplyToInvitation, carl->matches, u"anna", party, 1, u""));
    EXPECT_EQ(Call(CallExtendInvitation, bert->matches, u"carl", party, u"", nullptr), Result::AccessDenied);
    EXPECT_EQ(Call(CallDestroyParty, bert->matches, party), Result::AccessDenied);
    EXPECT_EQ(Call(CallRemovePartyMember, carl->matches, party, bert->id, 1, 0), Result::AccessDenied);
    // A member cannot search for the party; 0 is what Search gives on refusal.
    EXPECT_EQ(Search(*bert, 2), 0u);

    Ask<bool>(CallExtendInvitation, anna->matches, u"carl", party, u"");
    EXPECT_TRUE(Ask<bool>(CallCancelInvitation, anna->matches, u"carl", party));
    EXPECT_FALSE(Ask<bool>(CallReplyToInvitation, carl->matches, u"anna", party, 1, u""));

    const Id search = Search(*anna, 2);
    // The search was made for two. Taking one away ends it, so anna's poll fails, and bert hears
    // of the search's end before that of his own removal.
    Do(CallRemovePartyMember, anna->matches, party, bert->id, 1, 0);
    EXPECT_EQ(Heard(*bert), (Lines{"1004/11 1 0 5 2", "1004/13 1 0 5 ", "1004/9 2 0 4 2 1"}));
    EXPECT_FALSE(Poll(*anna, search));
}

TEST_F(Matches, TwoTeamsAreMatchedPlayAndClimbTheBoard)
{
    const ProgramPtr stranger = Player(u"emil");
    Party(*anna, *bert);
    const Id party = Party(*carl, *dora);
    // The searches follow the two parties, so the ids are 6 and 7, and the notices below name 6,
    // the search that becomes the match.
    const Id match = Search(*anna, 5), other = Search(*carl, 5, 1);
    ForgetNotices();
    Pass(1);
    EXPECT_EQ(Heard(*anna), Lines{"1004/0 1 6 0 4p_demo"});
    EXPECT_EQ(Heard(*dora), Lines{"1004/1 0 0 1 "});

    Id told = 0;
    // Dora has not searched herself but may poll her leader's search. She is paired, yet told no
    // match while anna's lobby is closed.
    EXPECT_TRUE(Poll(*dora, other, &told) && told == 0);
    Do(&MatchMakingClient::LaunchSession, anna->lobby, match, StationURL(u"udp:/port=1"));
    // The service has added the host's id to the url before passing it on.
    EXPECT_EQ(Heard(*dora), Lines{"1004/1 1 6 1 udp:/port=1;PID=1"});
    EXPECT_TRUE(Poll(*dora, other, &told) && told == match);
    // An automatch lobby is not in the public list, and knowing its id does not let an outsider
    // in.
    EXPECT_TRUE(Query().empty());
    EXPECT_EQ(Join(*stranger, match), Result::AccessDenied);
    EXPECT_FALSE(Poll(*stranger, other));

    for (Program* guest : {bert.get(), carl.get(), dora.get()})
    {
        EXPECT_EQ(Join(*guest, match), Result::Success);
    }
    Do(CallDestroyParty, carl->matches, party); // he has heard of the start before the service has
    Pass(2);
    Start(*anna, match);
    Pass(600);
    for (Program* player : {anna.get(), bert.get(), carl.get(), dora.get()})
    {
        EXPECT_EQ(Report(*player, match, {{1, Lost}, {2, Lost}, {3, Won}, {4, Won}}), Result::Success);
    }

    // A team that searched together is ranked as one row, so four players make two rows here.
    EXPECT_EQ(Board(u"5", u"101"), Lines{"carl dora 1:0 1016"});
    EXPECT_EQ(Board(u"5", u"100"), Lines{"anna bert 0:1 984"});
    EXPECT_EQ(Ask<std::vector<Stats>>(CallGetStatsByUserID, anna->stats, dora->id).size(), 1u);
    EXPECT_EQ(Ask<OstraOnlineStats>(CallGetOnlineStats, anna->news).Value4, 1u);
}

TEST_F(Matches, AFullLobbyThatDoesNotStartOutlivesAPartyOnlyBriefly)
{
    Party(*anna, *bert);
    const Id party = Party(*carl, *dora), match = Search(*anna, 5), other = Search(*carl, 5, 1);
    Pass(1);
    Do(&MatchMakingClient::LaunchSession, anna->lobby, match, StationURL(u"udp:/port=1"));
    for (Program* guest : {bert.get(), carl.get(), dora.get()})
    {
        Join(*guest, match);
    }
    Do(CallDestroyParty, carl->matches, party);
    Pass(11);
    // Starts with the match id, so that the 0 found afterwards proves that the poll has written
    // it. Anna's side is back in the queue, while the search of the dissolved party is gone.
    Id told = match;
    EXPECT_TRUE(Poll(*anna, match, &told) && told == 0);
    EXPECT_FALSE(Poll(*carl, other));
}

TEST_F(Matches, WhenTheHostFailsTheOtherWaitsAgain)
{
    // Five ways for the host to fail: she stops the search, reports a failed status, leaves, falls
    // silent or loses her connection. In the silent case 61 seconds pass in which bert and carl
    // poll and she does not; id + 1 and id + 2 are their searches, made right after hers. The lost
    // connection comes last, since anna cannot search again after it.
    const std::function<void(Id)> failures[] = {
        [&](Id id) { Do(CallStopPolling, anna->matches, id); },
        [&](Id id) {
            Ask<bool>(CallAutomatchUpdateStatus, anna->matches, id, id, 0, nullptr, nullptr, nullptr,
                      nullptr);
        },
        [&](Id id) { Do(CallLeaveMatch, anna->matches, id, 1, Ids()); },
        [&](Id id) { Pass(40), Poll(*bert, id + 1), Poll(*carl, id + 2), Pass(21); },
        [&](Id) { Kill(anna); }};
    for (const auto& fail : failures)
    {
        // Anna and carl have the same race, so neither can meet the other. Anna came first and
        // gets bert, and carl remains as bert's next opponent.
        const Id first = Search(*anna, 1, 0), second = Search(*bert, 1, 1), third = Search(*carl, 1, 0);
        Pass(1);
        ForgetNotices();
        fail(first);
        Pass(1);
        const Lines heard = Heard(*bert);
        ASSERT_EQ(heard.size(), 2u);
        // Bert is told that the old match is off, and then that he is to host the next one under
        // his own search id. The map is a free choice, so just the beginning of its name is
        // compared.
        EXPECT_EQ(heard[0], Fault::Format("1004/12 0 0 %u ", first));
        EXPECT_TRUE(heard[1].starts_with(Fault::Format("1004/0 2 %u 1 2p_", second))) << heard[1];
        Do(CallStopPolling, bert->matches, second);
        Do(CallStopPolling, carl->matches, third);
    }
}

TEST_F(Matches, WhoSearchesOnButDoesNotComeLosesHisSearch)
{
    // The three poll often enough that none is dropped for silence, as no gap exceeds 46 seconds.
    // What remains is the limit for taking the next step, which runs out within these 96 seconds.
    const auto wait = [&](Id first, Id second, Id third) {
        Pass(1);
        for (const int seconds : {45, 46, 4})
        {
            Pass(seconds);
            Poll(*anna, first), Poll(*bert, second), Poll(*carl, third);
        }
    };
    for (const bool isOpened : {false, true}) // by anna, but then bert doesn't come
    {
        // Carl takes either side, so he can replace whichever of the two drops out.
        const Id first = Search(*anna, 1, 0), second = Search(*bert, 1, 1), third = Search(*carl, 1);
        Pass(1);
        if (isOpened)
        {
            Do(&MatchMakingClient::LaunchSession, anna->lobby, first, StationURL(u"udp:/port=1"));
        }
        ForgetNotices();
        wait(first, second, third);
        EXPECT_EQ(Poll(*anna, first), isOpened);
        EXPECT_EQ(Poll(*bert, second), !isOpened);
        EXPECT_EQ(Heard(*carl).size(), 1u) << "he has an opponent now";
        for (const auto& [player, search] :
             {std::pair(anna.get(), first), {bert.get(), second}, {carl.get(), third}})
        {
            Do(CallStopPolling, player->matches, search);
        }
    }
}

TEST_F(Matches, WhoNeverGoesOnToTheHostIsSoonMatchedLast)
{
    // The list is evaluated from left to right, so bert has the oldest search, then anna, then
    // carl.
    const std::pair<Program*, Id> searches[] = {
        {bert.get(), Search(*bert, 1)}, {anna.get(), Search(*anna, 1)}, {carl.get(), Search(*carl, 1)}};
    const auto findMatches = [&] {
        Ids matches;
        for (const auto& [player, search] : searches)
        {
            // The new element starts as 0, and the pointer to it is used up before the next one
            // could move the vector.
            EXPECT_TRUE(Poll(*player, search, &matches.emplace_back()));
        }
        return matches;
    };
    const Id none = 0, of[] = {searches[0].second, searches[1].second, searches[2].second};
    // In the first round bert hosts and anna is the guest without a seat; in the second carl hosts
    // and bert is that guest. In both cases the guest is the one without an opponent in the round
    // that follows, even with an older search.
    for (const Ids& expected : {Ids{of[0], of[0], none}, {of[2], none, of[2]}, {none, of[1], of[1]}})
    {
        Pass(4);
        for (const auto& [player, search] : searches)
        {
            // Everybody tries to open a lobby, so the test need not know who is host. The calls of
            // the others may fail, and their results are ignored.
            Call(&MatchMakingClient::LaunchSession, player->lobby, search, StationURL(u"udp:/port=1"));
        }
        const Ids matches = findMatches();
        EXPECT_EQ(matches, expected);
        for (size_t i = 0; i < matches.size(); ++i)
        {
            Call(CallJoinMatch, searches[i].first->matches, matches[i], u"", nullptr);
        }
        // No host tells of seats, so joining the lobby does not count as having come. The 92
        // seconds let the pairing expire, and the polls between keep the searches themselves
        // alive.
        Pass(1), Pass(45), findMatches(), Pass(46), findMatches();
    }
}

TEST_F(Matches, OnlyEqualBuildsAreMatchedAndCounted)
{
    const Id search = Search(*anna, 1, 0);
    Search(*bert, 1, 1, u"", true);
    Pass(1);
    EXPECT_EQ(Heard(*anna), Lines());
    std::vector<AutoMatchStats> pools;
    Call(CallPollAutoMatch, anna->matches, search, nullptr, nullptr, nullptr, &pools, nullptr);
    // Anna's pool counts herself alone. Bert, whose build has the developer flag, must be missing
    // from it and not just go unmatched.
    ASSERT_EQ(pools.size(), 1u) << "she would take him for an opponent";
    EXPECT_EQ(pools[0].count, 1);

    Search(*carl, 1, 0, u"", true);
    Pass(1);
    EXPECT_EQ(Heard(*bert).size(), 1u);
}

TEST_F(Matches, TheEstimateIsWhatOthersHaveWaitedInThatType)
{
    // Dora waits in another type throughout, which lets her read the pools without being matched
    // with the players she watches.
    const Id watching = Search(*dora, 2);
    const auto estimate = [&](uint16_t type) {
        std::vector<AutoMatchStats> pools;
        Call(CallPollAutoMatch, dora->matches, watching, nullptr, nullptr, nullptr, &pools, nullptr);
        const auto pool = std::ranges::find(pools, type, &AutoMatchStats::matchType);
        // 0 means that the type has no pool at all, which differs from the -1 of a pool in which
        // nobody has been matched yet.
        return pool == pools.end() ? 0 : int32_t(pool->EstimatedWait);
    };
    ASSERT_NE(watching, 0u);
    Search(*anna, 1, 0);
    Pass(39);
    EXPECT_EQ(estimate(1), -1);

    Search(*bert, 1, 1);
    Pass(1);
    // Anna was matched after 40 seconds and bert after 1, in that order: 40 + (1 - 40) / 4 =
    // 30.25. The next line shows that type 2 learns nothing from it.
    EXPECT_NEAR(estimate(1), 30, 1); // 40 seconds, and a quarter of the way to 1
    EXPECT_EQ(estimate(2), -1);
}

TEST_F(Matches, ASearchThatCanNeverEndIsRefused)
{
    EXPECT_EQ(Search(*anna, 0), 0u);
    // The same type is accepted in the team tests, where the searching player leads a party of
    // two.
    EXPECT_EQ(Search(*anna, 5), 0u);
    // The veto takes away the map that four players need, while the search for two on the next
    // line can do without it.
    EXPECT_EQ(Search(*anna, 2, 0, u"4p_demo"), 0u);
    EXPECT_NE(Search(*anna, 1, 0, u"4p_demo"), 0u);
}

TEST_F(Matches, ASchemaIsStoredOnceAndTheRowsOfEveryReport)
{
    using Bytes = std::vector<uint8_t>;
    // The largest id stands for a schema that is not stored. Name and both numbers must agree: the
    // same name with 8 in place of 7 is not found either.
    EXPECT_EQ(Ask<Id>(CallGetSimulationStatsID, anna->simulations, u"../key", 2, 7), ~0u);
    const Id id = Ask<Id>(CallPostSimulationStats, anna->simulations, u"../key", 2, 7, Bytes(16 << 10));
    Do(CallPostSimulationData, anna->simulations, id, Bytes(2));
    EXPECT_EQ(Ask<Id>(CallGetSimulationStatsID, bert->simulations, u"../key", 2, 8), ~0u);
    EXPECT_EQ(Ask<Id>(CallGetSimulationStatsID, bert->simulations, u"../key", 2, 7), id);
    Do(CallPostSimulationData, bert->simulations, id, Bytes(5));
    // Files are named by number, so the dots and the slash in the key do not reach a path. The
    // rows are numbered per report, not per schema, hence two files for one id.
    EXPECT_EQ(file_size(folder / "simulations/1.schema"), 16u << 10);
    EXPECT_EQ(file_size(folder / "simulations/1.rows"), 2u);
    EXPECT_EQ(file_size(folder / "simulations/2.rows"), 5u);

    // A schema of 16 KiB was accepted above, and one byte more is refused.
    EXPECT_EQ(Call(CallPostSimulationStats, anna->simulations, u"key", 1, 1, Bytes((16 << 10) + 1), nullptr),
              Result::InvalidArgument);
    EXPECT_EQ(Call(CallPostSimulationData, anna->simulations, id, Bytes((64 << 10) + 1)),
              Result::InvalidArgument);
}

TEST_F(Matches, WhoReportsMostMakesRoomForTheOthers)
{
    using Bytes = std::vector<uint8_t>;
    const Id id = Ask<Id>(CallPostSimulationStats, anna->simulations, u"key", 2, 7, Bytes(1));
    Do(CallPostSimulationData, bert->simulations, id, Bytes(1));
    Do(CallPostSimulationData, anna->simulations, id, Bytes(1));
    Ostra::Database database(folder / "service.db", "");
    // Adds 998 rows for anna straight into the database. With the two real reports that makes
    // 1000, of which bert has one.
    for (int i = 2; i < 1000; ++i)
    {
        database.Insert("INSERT INTO reports (schema, sender) VALUES (?, ?)", id, anna->id);
    }
    // The service reads through its own connection and sees the rows once they are committed.
    database.Commit();
    Do(CallPostSimulationData, bert->simulations, id, Bytes(1));
    // The total stays at 1000, so one report made room. It was anna's oldest, number 2, though
    // bert's number 1 is older; its file went with it.
    EXPECT_EQ(database.QueryOne<int>("SELECT count(*) FROM reports"), 1000);
    EXPECT_TRUE(exists(folder / "simulations/1.rows") && !exists(folder / "simulations/2.rows"));

    int sent = 0;
    // The bound ends the loop should the service refuse nothing. With her call above, 19 more make
    // twenty accepted from anna; the rows put in directly do not use up that number.
    while (sent < 100 && Call(CallPostSimulationData, anna->simulations, id, Bytes(1)) == Result::Success)
    {
        ++sent;
    }
    EXPECT_EQ(sent, 19);
}

TEST(Pairing, SidesMapsAndAgeDecide)
{
    constexpr std::optional<int> any;
    // A group is its size, its side if it has one, and a bit mask of maps; an earlier place in the
    // list means a longer wait. In the fourth case 0b01 and 0b10 share no map, so the oldest is
    // passed over. In the fifth nobody can complete side 0 beside the oldest. In the last, two
    // pairs and two singles make three against three, and the third pair finds no room.
    const std::tuple<size_t, std::vector<Ostra::Group>, std::string> cases[] = {
        {1, {{1, 0, 1}, {1, 0, 1}}, ""},
        {1, {{1, any, 1}, {1, 0, 1}}, "0:1 1:0 | "},
        {1, {{1, 0, 1}, {1, 0, 1}, {1, 1, 1}, {1, 1, 1}, {1, 1, 1}}, "0:0 2:1 | 1:0 3:1 | "},
        {1, {{1, 0, 0b01}, {1, 1, 0b10}, {1, 0, 0b11}}, "1:1 2:0 | "},
        {2, {{1, 0, 1}, {2, 0, 1}, {1, any, 1}, {1, 1, 1}}, "1:0 2:1 3:1 | "},
        {3, {{2, any, 1}, {2, any, 1}, {2, any, 1}, {1, 1, 1}, {1, any, 1}}, "0:0 1:1 3:1 4:0 | "}};
    for (const auto& [perSide, groups, expected] : cases)
    {
        std::string found;
        // The text lists group:side per seat and ends a pairing with a bar, so the order of
        // pairings and of groups is checked too.
        for (const Ostra::Pairing& pairing : Ostra::FindPairings(groups, perSide))
        {
            for (const auto& [group, side] : pairing.seats)
            {
                found += Fault::Format("%zu:%d ", group, side);
            }
            found += "| ";
        }
        EXPECT_EQ(found, expected);
    }
}
}
