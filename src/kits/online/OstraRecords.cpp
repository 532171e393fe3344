#include "kits/online/OstraRecords.h"

namespace
{
auto GetMatchGameFields(auto& g)
{
    return std::tie(g.MapName, g.MatchText, g.MatchFlag, g.Password, g.SlotCount, g.SlotValue2, g.SlotValue3,
                    g.SlotValue4, g.SlotsText, g.modName, g.modVersion, g.modDllFile, g.dataCRC,
                    g.appBinaryCRC, g.modDllCRC, g.isDevMode, g.MatchTypeID, g.MatchValue1, g.MatchValue2,
                    g.MatchValue3, g.AutomatchValue1, g.AutomatchValue2, g.AutomatchText1, g.AutomatchText2,
                    g.CreationTime, g.MatchValue4, g.MatchValue5);
}
}

namespace Quazal
{

bool _DDL_OstraMatchGame::IsKindOf(const String& className) const
{
    return className == ClassName || Gathering::IsKindOf(className);
}

void _DDL_OstraMatchGame::Write(OnlineKit::Message& message) const
{
    Gathering::Write(message);
    std::apply([&](auto&... fields) { WriteAll(message, fields...); }, GetMatchGameFields(*this));
}

void _DDL_OstraMatchGame::Read(OnlineKit::Message& message)
{
    Gathering::Read(message);
    std::apply([&](auto&... fields) { ReadAll(message, fields...); }, GetMatchGameFields(*this));
}

}
