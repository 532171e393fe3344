#pragma once

#include "tools/service/Guesses.h"

namespace Ostra
{

class Ratings;

/// Accounts, their profiles, and logging in. A program logs in as a guest, proves an account's digest, and
/// then logs in again as one of the account's profiles. Every call about an account brings the digest along.
class Accounts
{
public:
    Accounts(Shared& shared, Secrets& secrets, Ratings& ratings);

private:
    using Code = uint32_t;

    /// 0 unless the digest is that account's. Refuses to look while there is a pause after wrong ones.
    Id Authenticate(Session& session, Id account, const String& digest);
    Id FindAccount(const String& name) const;
    Id FindAccountOfProfile(const String& name) const;
    std::string HashAnswer(Session& session, const String& answer);
    void StoreDigest(Session& session, Id account, const String& digest);

    void Login(Session&, const String& key, const String& name, const String& digest, uint32_t wireVersion,
               Id& id, String& message);
    void Create(Session&, const String& name, const String& digest, const String& email, const Strings&,
                Id question, const String& answer, const String&, const String&, const String&, const String&,
                bool, Code& result);
    void Validate(Session&, const String& name, const String& digest, uint32_t major, uint32_t minor,
                  const String&, const String&, Code& result, Quazal::ServerProvidedGameSettings& settings);
    void ChangePassword(Session&, const String& name, const String& digest, const String& newDigest,
                        bool& isDone);
    void ResetPassword(Session&, const String& name, const String& answer, const String&,
                       const String& newDigest, Code& result);
    void GetDetails(Session&, const String& name, const String& digest, String& email, Id& question,
                    String& answer);
    void SetDetails(Session&, const String& name, const String& digest, const String& email, Id question,
                    const String& answer, bool& isDone);
    void GetSecretQuestion(Session&, const String& name, String& text, Id& question);

    void GetProfiles(Session&, const String& name, const String& digest,
                     std::vector<Quazal::ProfileListElement>& profiles);
    void CreateProfile(Session&, const String& profile, const String& digest, const String&,
                       const String& name, Code& result);
    void DeleteProfile(Session&, const String& profile, const String& digest, bool& isDone);
    void QueryProfile(Session&, const Strings& names, const Ids& ids, Ids& idsOfNames, Strings& namesOfIds);
    void QueryStatus(Session&, const Ids& ids, Numbers& states);

    Shared& mShared;
    Database& mDatabase;
    Secrets& mSecrets;
    Ratings& mRatings;
    Guesses mGuesses;
    Id mGuests = 0;
};

}
