#include "tools/service/Pairing.h"

#include <algorithm>
#include <array>
#include <map>
#include <tuple>

namespace Ostra
{

namespace
{
class PairingSearch
{
public:
    PairingSearch(std::span<const Group> groups, size_t playersPerSide)
        : mGroups(groups), mPlayersPerSide(playersPerSide)
    {
        for (size_t i = 0; i < groups.size(); ++i)
        {
            mAlike[{groups[i].size, groups[i].side, groups[i].maps}].push_back(i);
        }
    }

    std::optional<Pairing> TakeNext()
    {
        // Of groups that are alike only the oldest can matter, so a long queue costs no more than a short
        // one.
        mCandidates.clear();
        for (const auto& [kind, alike] : mAlike)
        {
            mCandidates.insert(mCandidates.end(), alike.begin(),
                               alike.begin() + std::min(alike.size(), 2 * mPlayersPerSide));
        }
        std::ranges::sort(mCandidates);

        for (size_t oldest = 0; oldest < mCandidates.size(); ++oldest)
        {
            // for each oldest group: one without a match must not use up the time of the others
            mStepsLeft = 2000;
            mFree = {mPlayersPerSide, mPlayersPerSide};
            mPairing = {};
            if (!Seat(oldest, ~uint64_t(0)))
            {
                continue;
            }
            for (const Pairing::Seat& seat : mPairing.seats)
            {
                std::erase(
                    mAlike[{mGroups[seat.group].size, mGroups[seat.group].side, mGroups[seat.group].maps}],
                    seat.group);
            }
            return mPairing;
        }
        return {};
    }

private:
    /// Seats this candidate, and later ones until the match is full.
    bool Seat(size_t candidate, uint64_t maps)
    {
        const Group& group = mGroups[mCandidates[candidate]];
        maps &= group.maps;
        for (const int side : {0, 1})
        {
            if (maps == 0 || group.side.value_or(side) != side || group.size > mFree[side])
            {
                continue;
            }
            mFree[side] -= group.size;
            mPairing.seats.push_back({mCandidates[candidate], side});
            mPairing.maps = maps;
            if (mFree[0] + mFree[1] == 0)
            {
                return true;
            }
            for (size_t next = candidate + 1; next < mCandidates.size() && mStepsLeft-- > 0; ++next)
            {
                if (Seat(next, maps))
                {
                    return true;
                }
            }
            mPairing.seats.pop_back();
            mFree[side] += group.size;
        }
        return false;
    }

    const std::span<const Group> mGroups;
    const size_t mPlayersPerSide;
    std::map<std::tuple<size_t, std::optional<int>, uint64_t>, std::vector<size_t>> mAlike;
    std::vector<size_t> mCandidates;
    std::array<size_t, 2> mFree{};
    Pairing mPairing{};
    int mStepsLeft = 0;
};
}

std::vector<Pairing> FindPairings(std::span<const Group> groups, size_t playersPerSide)
{
    std::vector<Pairing> pairings;
    for (PairingSearch search(groups, playersPerSide); const std::optional<Pairing> next = search.TakeNext();)
    {
        pairings.push_back(*next);
    }
    return pairings;
}

}
