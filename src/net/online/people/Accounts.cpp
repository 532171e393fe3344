#include "net/online/people/Accounts.h"

#include "net/core/NetworkManager.h"
#include "net/features/account/AccountInternal.h"

namespace Net
{

AccountInternal& GetAccountFeature()
{
    return static_cast<AccountInternal&>(*NetworkManager::Get()->GetAccountInterface());
}

const std::u16string& GetLocale()
{
    return NetworkManager::Get()->GetSettings().language;
}

}
