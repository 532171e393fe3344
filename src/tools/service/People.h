#pragma once

#include "tools/service/Shared.h"

namespace Ostra
{

class Ratings;

/// Friends, presence, chat channels and whispers.
class People
{
public:
    People(Shared& shared, Ratings& ratings);

private:
    struct Channel
    {
        String name;
        Ids members;
    };

    Channel& GetChannel(Id id);
    /// 0 for none.
    uint8_t GetRelation(Id owner, Id other);
    void SetRelation(Id owner, Id other, uint8_t kind);
    Id FindOther(const Session& session, const String& name) const;
    void OnLogOut(const User& user);

    void RequestFriendship(Session&, const String& name);
    void AcceptFriendship(Session&, Id other);
    void DeclineFriendship(Session&, Id other);
    void Ignore(Session&, const String& name);
    void ClearRelationship(Session&, Id other);
    void ListRelationships(Session&, uint8_t kind, Ids& ids, Strings& names);
    void ListRequestsReceived(Session&, Id own, Strings& names, Ids& ids);

    void SetStatus(Session&, const String& text);
    void GetStatus(Session&, Id other, String& text);

    void ListChannels(Session&, Ids& ids, Strings& names, Numbers& memberCounts);
    void JoinChannel(Session&, Id id, const String&);
    void LeaveChannel(Session&, Id id, const String&);
    void ListMembers(Session&, Id id, std::vector<Quazal::ParticipantEntry>& members);
    bool MayWrite(const Session& session, uint32_t kind, Id to, const std::u16string& subject);
    void Deliver(Session&, uint32_t kind, Id to, const String& className, const String& subject,
                 const String& body);

    Shared& mShared;
    Database& mDatabase;
    Ratings& mRatings;
    std::map<Id, Channel> mChannels;
};

}
