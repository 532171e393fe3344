#include "renderanim/PlayerColours.h"

#include <map>

#include "kits/fault/Fault.h"
#include "kits/vault/Path.h"
#include "renderanim/TeamTexture.h"
#include "renderanim/texture/TextureSet.h"

namespace ra
{
namespace
{
struct TeamTextureEntry
{
    Inv::ResourceRef source; // held, so that no other texture gets its address
    Inv::ResourceRef tinted; // the source again when it could not be made
};

struct PlayerRecord
{
    PlayerColour colour;
    std::map<const Inv::Resource*, TeamTextureEntry> textures{};
};

/// By player id.
std::map<uint32_t, PlayerRecord>& GetPlayerRecords()
{
    static auto& records = *new std::map<uint32_t, PlayerRecord>; // holds resources to the very end
    return records;
}

uint32_t playerColoursRevision = 0;

void TraceUnknownPlayer(uint32_t playerId)
{
    dbTimeStampedTracefAux("TEAMCOLOUR -- Could not find player %d (there are %d known players).", playerId,
                           GetPlayerRecords().size());
    for (const auto& [id, record] : GetPlayerRecords())
    {
        dbTimeStampedTracefAux("              %d", id);
    }
}

Inv::ResourceRef FindOrMakeTinted(const TextureSet& source, const char* sourceName,
                                  MathPrim::PackedColour colour)
{
    const std::string name = Fault::Format("%s-playerID[%i,%i,%i,%i]", sourceName, colour >> 16 & 255,
                                           colour >> 8 & 255, colour & 255, colour >> 24);
    if (Inv::ResourceRef known = Inv::Warehouse::FindNamedResource(name.c_str(), TextureSetTypeInfo()))
    {
        return known;
    }
    std::unique_ptr<sp::Texture> texture =
        TintTeamTexture(*source.GetTexture(), sourceName, name.c_str(), colour);
    if (!texture)
    {
        return {};
    }
    TextureSet* set = TextureSet::Create(texture.release());
    set->SetName(name.c_str());
    return Inv::Warehouse::AddResource(set, TextureSetTypeInfo());
}
}

void RegisterPlayerColour(uint32_t playerIndex, uint32_t playerId, MathPrim::PackedColour colour,
                          uint32_t tint)
{
    GetPlayerRecords()[playerId] = {{playerIndex, colour, tint}};
    ++playerColoursRevision;
}

std::optional<PlayerColour> FindPlayerColour(uint32_t playerId)
{
    const auto found = GetPlayerRecords().find(playerId);
    return found == GetPlayerRecords().end() ? std::nullopt : std::optional(found->second.colour);
}

MathPrim::Colour GetPlayerColour(uint32_t playerId)
{
    const std::optional<PlayerColour> player = FindPlayerColour(playerId);
    return player ? MathPrim::Colour::FromPackedARGB(player->colour) : MathPrim::Colour{1, 1, 0, 1};
}

void ForgetPlayerColours()
{
    GetPlayerRecords().clear();
    ++playerColoursRevision;
}

uint32_t GetPlayerColoursRevision()
{
    return playerColoursRevision;
}

Inv::ResourceRef MakeTeamTexture(uint32_t playerId, const Inv::ResourceRef& source)
{
    const TextureSet* set = source.Data<TextureSet>();
    const char* name = set && set->GetName() ? set->GetName() : "";
    if (!set || !set->GetTexture() || fs::MatchesPattern(name, "*-playerid[*"))
    {
        return source;
    }
    const auto player = GetPlayerRecords().find(playerId);
    if (player == GetPlayerRecords().end())
    {
        TraceUnknownPlayer(playerId);
        return source;
    }
    TeamTextureEntry& entry = player->second.textures[source.Get()];
    if (!entry.source)
    {
        const Inv::ResourceRef tinted = FindOrMakeTinted(*set, name, player->second.colour.colour);
        entry = {source, tinted ? tinted : source};
    }
    return entry.tinted;
}
}
