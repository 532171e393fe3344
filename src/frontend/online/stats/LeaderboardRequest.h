#pragma once

#include "net/features/LeaderboardInterface.h"

/// The id under which one list asks for rows, for as long as the list lives. Without a network nothing is
/// asked, and nothing is an answer.
class LeaderboardRequest
{
public:
    LeaderboardRequest();
    ~LeaderboardRequest();
    LeaderboardRequest(const LeaderboardRequest&) = delete;
    LeaderboardRequest& operator=(const LeaderboardRequest&) = delete;

    void Send(const Net::LeaderboardQuery& query) const;
    void Send(const Net::LeaderboardNearUserQuery& query) const;
    void Send(const Net::LeaderboardForUsersQuery& query) const;

    /// The page of the event when it is of that class and meant for this list, else null.
    template<class Answer> const Net::LeaderboardPage* FindAnswer(const Net::LeaderboardEvent& event) const
    {
        const auto* answer = event.As<Answer>();
        return answer && answer->page.request == mId ? &answer->page : nullptr;
    }

private:
    uint64_t mId = ~uint64_t(0);
};
