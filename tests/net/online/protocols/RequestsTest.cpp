/*
 * Compares the bytes of each request with a line written by hand. Expect makes the call with a
 * protocol client of its own, translates the expected line into bytes, cuts the length and the
 * call id out of what the service heard, and compares the rest. Nothing is answered, so only the
 * sending side is covered. Neighbouring parameters mostly get different letters or numbers, so
 * that a swapped pair shows.
 */
#include "net/online/protocols/ProtocolClients.h"

#include "../../../kits/online/ScriptedService.h"

using namespace Quazal;

namespace
{
/// Both ends are made from one list of methods, so only bytes written by hand can show a mistake in it.
struct Requests : testing::Test
{
    using Ids = Methods::Ids;

    // No protocol is added here, since Expect adds one of the type that its stub needs.
    Requests()
    {
        service.LogIn(backEnd);
        client.Bind(backEnd.GetStation());
    }

    /// `expected`: protocol, method and parameters in hexadecimal. A letter in quotes is a text.
    template<class Client, class Method, class Parameters, class... Results>
    void Expect(const char* expected, Stub<Client, Method, Parameters, std::tuple<Results...>> stub,
                const auto&... arguments)
    {
        // The type of the client comes from the stub, so a call can't be paired with the wrong
        // protocol.
        Client protocol;
        ProtocolCallContext call;
        client.AddProtocol(&protocol, Client::Id);
        // The results are not wanted, so a null pointer of the right type is passed for each.
        ASSERT_TRUE(stub(&call, &protocol, arguments..., static_cast<Results*>(nullptr)...));

        Bytes wanted;
        for (std::string_view rest = expected; !rest.empty();)
        {
            // Without another quote the whole rest is hexadecimal. In "07000000 'a'" the quote is
            // at 9: the part before it gives four bytes, and the letter gives 02 00 61 00 00 00, a
            // length of two units, the letter and the closing zero.
            const size_t quote = std::min(rest.find('\''), rest.size());
            wanted = wanted + Hex(rest.substr(0, quote));
            if (quote < rest.size())
            {
                wanted = wanted + Bytes{2, 0, uint8_t(rest[quote + 1]), 0, 0, 0};
            }
            // A quoted letter takes three characters. The limit matters for the last piece, as a
            // view must not be cut by more than it holds.
            rest.remove_prefix(std::min(quote + 3, rest.size()));
        }
        Bytes heard = service.Hear();
        // Length, protocol, call id and method take 4 + 1 + 4 + 4 = 13 bytes. With fewer, the
        // erasing below could run past the end.
        ASSERT_GE(heard.size(), 13u);
        // The id goes first, because removing the length would move it from offset 5 to 1.
        heard.erase(heard.begin() + 5, heard.begin() + 9); // the call's id
        heard.erase(heard.begin(), heard.begin() + 4);     // the length, by which it was cut out
        EXPECT_EQ(heard, wanted) << expected;
    }

    const String a = u"a", b = u"b", c = u"c", d = u"d", e = u"e", f = u"f", g = u"g", h = u"h";
    const GatheringHolder none;
    ScriptedService service;
    RendezVous backEnd;
    MatchMakingClient client;
};

TEST_F(Requests, OfAccountsAndProfiles)
{
    Expect("e6 01000000 'a'", CallGetTermsAndConditions, a);
    Expect("e7 01000000 'a'", CallGetSecretQuestionList, a);

    // An empty list is written as its count alone, 00000000.
    Expect("e8 03000000 'a' 'b' 'c' 00000000 07000000 'd' 'e' 'f' 'g' 'h' 01", CallCreateAccount, a, b, c,
           Methods::Strings(), 7, d, e, f, g, h, true);
    Expect("e8 04000000 'a' 'b' 'c'", CallChangePassword, a, b, c);
    Expect("e8 07000000 'a' 'b' 'c' 07000000 'd'", CallSetAccountDetails, a, b, c, 7, d);
    Expect("e8 08000000 'a' 'b'", CallGetAccountDetails, a, b);
    // Numbers go low byte first: 600 is 0x258 and so becomes 58020000.
    Expect("e8 0a000000 'a' 'b' 58020000 01000000 'c' 'd'", CallValidateAccount, a, b, 600, 1, c, d);
    Expect("e8 0b000000 'a'", CallGetSecretQuestion, a);
    Expect("e8 0c000000 'a'", CallLogout, a);
    Expect("e8 0d000000 'a' 'b' 'c' 'd'", CallResetPassword, a, b, c, d);

    Expect("ea 01000000 'a' 'b'", CallGetProfiles, a, b);
    Expect("ea 03000000 'a' 'b' 'c' 'd'", CallCreateProfile, a, b, c, d);
    Expect("ea 04000000 'a' 'b'", CallDeleteProfile, a, b);
    // A list is its count followed by its elements, here one text and then one id.
    Expect("ea 07000000 01000000 'a' 01000000 07000000", CallQueryProfile, Methods::Strings{a}, Ids{7});
    Expect("ea 08000000 02000000 07000000 08000000", CallQueryStatus, Ids{7, 8});

    Expect("ee 01000000 'a' 'b'", CallGetCurrentVersion, a, b);
    Expect("ee 02000000 'a' 'b' 58020000 01000000", CallGetNextPatch, a, b, 600, 1);
}

TEST_F(Requests, OfMatches)
{
    std::vector<AutoMatchRaceSel> races(1);
    // The id takes four bytes and the two values two each, so they appear as 07000000 0800 0900.
    races[0].SelectionID = 7, races[0].SelectionValue1 = 8, races[0].SelectionValue2 = 9;

    Expect("eb 01000000 07000000", CallQueryMatch, 7);
    // An empty holder still takes eight bytes, so the text after it keeps its place.
    Expect("eb 02000000 01000000 00000000 'a' 01000000 00000000 'b'", CallCreateMatch, none, a, none, b);
    Expect("eb 03000000 07000000 'a'", CallJoinMatch, 7, a);
    Expect("eb 05000000 07000000 01000000 01000000 08000000", CallLeaveMatch, 7, 1, Ids{8});
    // The last 7 is a floating-point value: 7.0 is 0x40e00000, which is 0000e040 with the low byte
    // first.
    Expect("eb 06000000 07000000 01000000 08000000 03000000 01000000 0000e040", CallReportGameStats, 7,
           std::vector<GatheringStats>{{8, 3, {7}}});
    Expect("eb 08000000 01000000 07000000", CallQueryPrincipalsURLs, Ids{7});
    Expect("eb 0a000000 01000000 00000000", CallCreateParty, none);
    Expect("eb 0d000000 01000000 07000000 0800 0900 01000000 00000000 'a' 01000000 00000000",
           CallCreateAutoMatch, races, none, a, none);
    Expect("eb 0e000000 07000000", CallPollAutoMatch, 7);
    Expect("eb 0f000000 07000000", CallStopPolling, 7);
    Expect("eb 10000000 07000000 08000000 01000000", CallAutomatchUpdateStatus, 7, 8, 1);
    Expect("eb 11000000 'a' 07000000 'b'", CallExtendInvitation, a, 7, b);
    Expect("eb 12000000 'a' 07000000", CallCancelInvitation, a, 7);
    Expect("eb 13000000 'a' 07000000 01000000 'b'", CallReplyToInvitation, a, 7, 1, b);
    Expect("eb 14000000 07000000", CallGetChannelParticipants, 7);
    Expect("eb 15000000 01000000 07000000 01000000 ffffffff", CallReportPings, Ids{7}, Ids{~0u});
}

TEST_F(Requests, OfPeopleNewsAndStatistics)
{
    std::vector<HVN_StatsRequest> asked(1);
    // Detail takes a single byte, unlike the id before it.
    asked[0].ID = 7, asked[0].Detail = 1;

    Expect("ec 02000000", CallGetChatChannels);
    Expect("ed 01000000 07000000", CallGetRelationships, 7);

    // This request and the next carry the same parameters and differ only in the number of the
    // method.
    Expect("ef 01000000 01000000 07000000 01", CallGetPlayerStats, asked);
    Expect("ef 02000000 01000000 07000000 01", CallGetStats, asked);
    Expect("ef 03000000 07000000", CallGetStatsByUserID, 7);
    Expect("ef 05000000 01000000 07000000 08000000 09000000 'a'", CallGetLeaderboardForUsers, Ids{7}, 8, 9,
           a);

    Expect("f0 01000000 'a' 00000000 ffffffff", CallGetNewsItems, a, 0, ~0u);
    Expect("f0 02000000", CallGetOnlineStats);
    Expect("f0 03000000 'a'", CallGetTips, a);

    Expect("f3 01000000 'a' 07000000 08000000", CallGetSimulationStatsID, a, 7, 8);
    // Raw bytes follow a 32-bit length, here 2. Without data, as in the last request, the length
    // of 0 stands alone.
    Expect("f3 02000000 'a' 07000000 08000000 02000000 090a", CallPostSimulationStats, a, 7, 8, Bytes{9, 10});
    Expect("f3 03000000 07000000 00000000", CallPostSimulationData, 7, Bytes());
}
}
