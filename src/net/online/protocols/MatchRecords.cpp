#include "net/online/protocols/MatchRecords.h"

#include "kits/fault/Utf.h"
#include "net/core/MatchTypeName.h"
#include "net/features/MatchInfo.h"

namespace Net
{

std::unique_ptr<Quazal::OstraMatchGame> BuildMatchGame(const MatchInfo& match, bool withSlotsText)
{
    constexpr uint32_t matchGameFlag = 0x10;
    constexpr uint16_t none = 0xFFFF;

    auto game = std::make_unique<Quazal::OstraMatchGame>();
    game->ID = match.matchId == MatchInfo::NoMatch ? 0 : uint32_t(match.matchId);
    game->Description = match.name;
    game->MinParticipants = 1;
    game->MaxParticipants = game->SlotCount = uint16_t(match.slots.size());
    game->Flags |= matchGameFlag;

    game->MapName = match.mapName;
    game->MatchText = Fault::ToWide(match.settings);
    game->MatchFlag = match.hasPassword;
    game->Password = match.password;
    game->SlotValue2 = 1;
    if (withSlotsText)
    {
        game->SlotsText = Fault::ToWide(WriteSlotText(match.slots));
    }

    const ModInfo& mod = match.modInfo;
    game->modName = Fault::ToWide(mod.modName);
    game->modVersion = Fault::ToWide(mod.modVersion);
    game->modDllFile = Fault::ToWide(mod.modDllFile);
    game->dataCRC = mod.dataCRC;
    game->appBinaryCRC = mod.appBinaryCRC;
    game->modDllCRC = mod.modDllCRC;
    game->isDevMode = mod.isDevMode != 0;

    game->MatchTypeID = uint16_t(match.matchType);
    game->AutomatchValue1 = game->AutomatchValue2 = none;
    return game;
}

Quazal::GatheringHolder& BuildRankingHolder(Quazal::GatheringHolder& holder, uint16_t matchTypeID)
{
    auto* ranking = new Quazal::Ranking;
    holder.Set(ranking);
    ranking->Description = std::u16string(u"Competition_") + MatchTypeName(matchTypeID);
    ranking->Flags |= 0x1;
    ranking->CompetitionType = u"RankingRandomTeam";
    ranking->ParticipationPolicy = 2;
    ranking->PolicyArgument = 32;
    return holder;
}

}
