#include "net/core/MatchTypeName.h"

#include "kits/link/MatchType.h"

const char16_t* MatchTypeName(int type)
{
    if (type == -1 || type == MatchType::Invalid)
    {
        return u"INVALID_MATCH";
    }
    const MatchType::Info* info = MatchType::Find(type);
    return info ? info->name : u"";
}
