#pragma once

#include <string_view>

#include "net/online/Services.h"

namespace Net
{

/// A presence travels as one character, '0' and its value. "0" reads as online.
std::u16string WritePresence(int32_t presence);
int32_t ReadPresence(std::u16string_view text);

/// The service keeps the lists. Players tell each other by whispers that they have changed.
class QuazalRelationshipService : public RelationshipService
{
public:
    Job CreateGetRelationshipAsync(RelationshipCache& cache, Cache::Batch batch) override;
    Job CreateAddFriendAsync(UserId owner, const NamedUserID& other) override;
    Job CreateAcceptFriendAsync(UserId owner, UserId other, bool accept) override;
    Job CreateIgnoreAsync(UserId owner, const NamedUserID& other) override;
    Job CreateClearRelationshipAsync(UserId owner, UserId other) override;
    Job CreateSetPresenceAsync(UserId owner, int32_t presence) override;

    void PostRelationshipNotification(UserId user, RelationshipCode code,
                                      const std::u16string& text) override;
    bool HandleRelationshipNotification(const std::u16string& subject, UserId sender, UserId receiver,
                                        const std::u16string& text) override;
};

}
