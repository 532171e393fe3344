#pragma once

#include <string>
#include <vector>

#include "net/features/AccountInterface.h"

namespace Net
{

class Datastore;

/// The accounts that this machine knows, with their profiles and without their passwords. Damaged ones are
/// passed over with a line in the log.
class AccountStore
{
public:
    explicit AccountStore(Datastore& datastore) : mDatastore(datastore) {}

    /// Replaces the one of that name, in whatever case; at once, so that it outlasts a run that ends badly.
    /// False, and the old one stays, when it is too large.
    bool SaveAccount(const AccountUsers& account);

    /// Sets the code and the account. The name must be spelled as it is stored.
    void LoadAccount(LoginResult& result, const std::u16string& name) const;
    /// Appends. False: there is none.
    bool LoadAllAccounts(std::vector<AccountUsers>& accounts) const;

    bool IsOfflineAccount(const std::u16string& name) const;

private:
    Datastore& mDatastore;
};

}
