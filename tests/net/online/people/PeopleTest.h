#pragma once

#include "../../Online.h"
#include "kits/fault/Utf.h"
#include "net/features/ChatInterface.h"
#include "net/features/LeaderboardInterface.h"
#include "net/features/NewsInterface.h"
#include "net/features/RelationshipInterface.h"

namespace Net
{

namespace Methods = OnlineKit::Methods;

/// Machine 0 is anna's, 1 bert's and 2 carl's, and their ids are one more.
struct PeopleTest : testing::Test, Online
{
    static constexpr UserId Anna = UserId(1), Bert = UserId(2), Carl = UserId(3);

    using Online::Run;

    void StartPeople(int count)
    {
        for (int i = 0; i < count; ++i)
        {
            StartPlayer(i, std::array{u"anna", u"bert", u"carl"}[size_t(i)]);
        }
        Run(5); // the channels are listed, and the caches are ready for their next batches
    }

    AccountManagementInterface& Accounts(int index) { return *At(index).GetAccountManagementInterface(); }
    ChatInterface& Chat(int index) { return *At(index).GetChatInterface(); }
    RelationshipInterface& Friends(int index) { return *At(index).GetRelationshipInterface(); }
    LeaderboardInterface& Boards(int index) { return *At(index).GetLeaderboardInterface(); }
    NewsInterface& News(int index) { return *At(index).GetNewsInterface(); }

    /// From now on the service answers that method with these results, whatever it is asked.
    template<class Method> void Lie(typename Method::Results results)
    {
        service->GetCalls().Serve<Method>([results](Ostra::Session&, auto&&... arguments) {
            const auto all = std::tie(arguments...);
            constexpr size_t first = std::tuple_size_v<typename Method::Parameters>;
            [&]<size_t... i>(std::index_sequence<i...>) {
                ((std::get<first + i>(all) = std::get<i>(results)), ...);
            }(std::make_index_sequence<sizeof...(arguments) - first>());
        });
    }

    template<class Method> void Refuse()
    {
        service->GetCalls().Serve<Method>(
            [](auto&&...) { throw Ostra::Refusal{OnlineKit::Result::AccessDenied}; });
    }

    Fault::TestLog log;
};

}
