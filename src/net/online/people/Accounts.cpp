#include "net/online/people/Accounts.h"

#include "net/core/NetworkManager.h"

namespace Net
{

const std::u16string& GetLocale()
{
    return NetworkManager::Get()->GetSettings().language;
}

}
