#include "frontend/online/stats/LeaderboardRequest.h"

#include "frontend/core/FEOnline.h"

LeaderboardRequest::LeaderboardRequest()
{
    if (Net::LeaderboardInterface* boards = FEOnline::Leaderboard())
    {
        mId = boards->CreateRequest();
    }
}

LeaderboardRequest::~LeaderboardRequest()
{
    if (Net::LeaderboardInterface* boards = FEOnline::Leaderboard())
    {
        boards->DestroyRequest(mId);
    }
}

void LeaderboardRequest::Send(const Net::LeaderboardQuery& query) const
{
    if (Net::LeaderboardInterface* boards = FEOnline::Leaderboard())
    {
        boards->RequestLeaderboard(mId, query);
    }
}

void LeaderboardRequest::Send(const Net::LeaderboardNearUserQuery& query) const
{
    if (Net::LeaderboardInterface* boards = FEOnline::Leaderboard())
    {
        boards->RequestLeaderboardNearUser(mId, query);
    }
}

void LeaderboardRequest::Send(const Net::LeaderboardForUsersQuery& query) const
{
    if (Net::LeaderboardInterface* boards = FEOnline::Leaderboard())
    {
        boards->RequestLeaderboardForUsers(mId, query);
    }
}
