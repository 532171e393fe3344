#include "net/cache/AccountStore.h"

#include "kits/fault/Fault.h"
#include "net/cache/UserCaches.h"
#include "net/core/Datastore.h"

namespace Net
{

namespace
{
constexpr uint32_t AccountKind = dbChannel("Acct"), AccountVersion = 6;

bool ReadAccount(const Datastore::Block& block, AccountUsers& account)
{
    ByteReader reader(block.bytes);
    return account.Read(reader);
}
}

bool AccountStore::SaveAccount(const AccountUsers& account)
{
    Datastore::Block block{GetNameKey(account.name), AccountKind, AccountVersion, {}};
    ByteWriter writer(block.bytes);
    if (!account.Write(writer))
    {
        dbTimeStampedTracefAux("AccountStore -- account %s is too large to be stored", account.name);
        return false;
    }
    mDatastore.PutBlock(Datastore::Store::Logins, std::move(block));
    mDatastore.Save();
    return true;
}

void AccountStore::LoadAccount(LoginResult& result, const std::u16string& name) const
{
    result.account = {};
    result.code = LoginResult::Code::WrongNameOrPassword;
    const Datastore::Block* block =
        mDatastore.GetBlock(Datastore::Store::Logins, GetNameKey(name), AccountKind);
    if (!block)
    {
        return;
    }
    AccountUsers account;
    if (block->version != AccountVersion)
    {
        dbTimeStampedTracefAux("AccountStore -- skipping incompatible block version %u", block->version);
    }
    else if (!ReadAccount(*block, account))
    {
        dbTimeStampedTracefAux("AccountStore -- skipping corrupt block");
    }
    else if (account.name == name)
    {
        dbTimeStampedTracefAux("AccountStore -- Found matching account %s, ignoring for now", name);
        result.account = std::move(account);
        result.code = LoginResult::Code::Offline;
    }
}

bool AccountStore::LoadAllAccounts(std::vector<AccountUsers>& accounts) const
{
    const size_t before = accounts.size();
    for (const Datastore::Block& block : mDatastore.GetBlocks(Datastore::Store::Logins))
    {
        if (block.kind != AccountKind || block.version != AccountVersion)
        {
            continue;
        }
        // One that lies under another name's key would be listed and could never log in.
        if (AccountUsers account; ReadAccount(block, account) && GetNameKey(account.name) == block.key)
        {
            accounts.push_back(std::move(account));
        }
        else
        {
            dbTimeStampedTracefAux("AccountStore -- skipping corrupt block");
        }
    }
    return accounts.size() > before;
}

bool AccountStore::IsOfflineAccount(const std::u16string& name) const
{
    const Datastore::Block* block =
        mDatastore.GetBlock(Datastore::Store::Logins, GetNameKey(name), AccountKind);
    if (!block || block->version != AccountVersion)
    {
        return false;
    }
    AccountUsers account;
    if (!ReadAccount(*block, account))
    {
        dbTimeStampedTracefAux("AccountStore - skipping corrupt block");
        return false;
    }
    return account.isOffline;
}

}
