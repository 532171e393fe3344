#include "net/cache/GameCaches.h"

#include <algorithm>

#include "net/cache/UserCaches.h"
#include "net/core/Listener.h"
#include "net/features/AdvertisementInterface.h"

namespace Net
{

void AdvertisementEntry::StoreAdvertisement(AdvertisementInfo game)
{
    game.NumberSlots();
    const auto old = std::ranges::find(games, game.matchId, &AdvertisementInfo::matchId);
    (old == games.end() ? games.emplace_back() : *old) = std::move(game);
}

void AdvertisementEntry::KeepListed(const std::vector<uint64_t>& matchIds)
{
    std::erase_if(games,
                  [&](const AdvertisementInfo& game) { return !std::ranges::count(matchIds, game.matchId); });
}

const AdvertisementInfo* AdvertisementEntry::FindAdvertisement(uint64_t matchId) const
{
    const auto found = std::ranges::find(games, matchId, &AdvertisementInfo::matchId);
    return found == games.end() ? nullptr : &*found;
}

void AdvertisementCache::UpdateAdvertisement(const AdvertisementInfo& game)
{
    Entry* entry = Find();
    (entry ? *entry : Set()).StoreAdvertisement(game);
}

void AdvertisementCache::Clear()
{
    if (Entry* entry = Find())
    {
        entry->games.clear();
        DispatchEvent(GetAdvertisementsEvent(GetAdvertisementsEvent::List::Emptied, {}));
    }
}

std::vector<AdvertisementInfo> AdvertisementCache::GetPublicList(const Entry& entry) const
{
    std::vector<AdvertisementInfo> games = entry.games;
    std::ranges::for_each(games, mCompletion);
    return games;
}

void AdvertisementCache::MarkValid(CacheEntry& entry)
{
    const GetAdvertisementsEvent fetched(GetAdvertisementsEvent::List::Online,
                                         GetPublicList(static_cast<Entry&>(entry)));
    auto* statuses = FindCache<UserStatusCache>();
    for (const AdvertisementInfo& game : fetched.advertisements)
    {
        for (const SlotInfo& slot : game.slots)
        {
            if (slot.user != UserId::None && statuses)
            {
                // names there are the host's words
                statuses->SetUserStatus(slot.user, UserStatusEntry::Online);
            }
        }
    }
    Cache::MarkValid(entry);
    DispatchEvent(fetched);
}

void AutomatchMapCache::MarkValid(CacheEntry& entry)
{
    Cache::MarkValid(entry);
    DispatchEvent(GetAutomatchMapsEvent(static_cast<Entry&>(entry).maps));
}

}
