#include "mods/halvorn/StartingForces.h"

#include <utility>

#include "kits/fault/Format.h"
#include "kits/world/Flat.h"
#include "kits/world/vesk/Vesk.h"

namespace Halvorn
{
namespace
{
constexpr float FirstSquadDistance = 14; // from the middle of the building
constexpr float SquadDistance = 10;

PropertyBagGroup* FindGroup(const std::string& name)
{
    return PropertyBagGroupManager::Instance()->GetGroup(name.c_str());
}

/// The squads behind the items that this race can use.
void AddChosenSquads(const ModSetup::Player& setup, const RaceBag& race, std::vector<std::string>& squads)
{
    for (const Dictionary::Key key : setup.armyItems)
    {
        const PropertyBagGroup* group = PropertyBagGroupManager::Instance()->GetGroup(key);
        const ArmyItemBag* item = group ? group->FindBag<ArmyItemBag>() : nullptr;
        const PropertyBagGroup* army = item ? FindGroup(item->armyBlueprint) : nullptr;
        if (army && army->FindBag<RaceBag>() == &race)
        {
            squads.push_back(item->itemName);
        }
    }
}
}

std::vector<Math::Vector2f> FindStartPlaces(World& world)
{
    std::vector<Math::Vector2f> places;
    MarkerManager& markers = *world.GetSimManager().GetVesk()->GetMarkerManager();
    while (const MarkerObj* marker =
               markers.FindMarker(Fault::Format("start_%u", uint32_t(places.size() + 1)).c_str()))
    {
        places.push_back(Flat::Of(marker->GetPosition()));
    }
    return places;
}

std::vector<Math::Vector2f> DealStartPlaces(World& world, std::span<const ModSetup::Player> players,
                                            bool isRandom)
{
    std::vector<Math::Vector2f> banks[2];
    size_t count = 0;
    for (const Math::Vector2f& place : FindStartPlaces(world))
    {
        banks[count++ % 2].push_back(place);
    }
    SimRandom& random = world.GetSimManager().GetRandom();
    const size_t home = isRandom ? 1 - random.Range(2) : 0; // of the first player's team
    std::vector<Math::Vector2f> dealt;
    for (size_t i = 0; i < players.size() && i < count; ++i)
    {
        const size_t wanted = players[i].team == players[0].team ? home : 1 - home;
        std::vector<Math::Vector2f>& bank = banks[banks[wanted].empty() ? 1 - wanted : wanted];
        const auto place =
            bank.begin() + (isRandom && bank.size() > 1 ? random.Range(uint32_t(bank.size())) : 0);
        dealt.push_back(*place);
        bank.erase(place);
    }
    return dealt;
}

void PlaceStartingForces(World& world, Player& player, const RaceBag& race, const ModSetup::Player& setup,
                         Math::Vector2f place)
{
    const Flat::Vec front = Flat::Normalised(Flat::Scale(place, -1), {0, 1}), side{front.y, -front.x};
    world.SpawnEntity(FindGroup(race.startBuilding), &player, place, front);
    std::vector<std::string> squads = race.startSquads;
    AddChosenSquads(setup, race, squads);
    for (size_t i = 0; i < squads.size(); ++i)
    {
        // Beside the building, in turns to its right and left: before it, it could hide them from the camera.
        const float across = (i % 2 ? -1.0f : 1.0f) * (FirstSquadDistance + float(i / 2) * SquadDistance);
        const Flat::Vec before = Flat::Add(place, Flat::Scale(front, SquadDistance / 2));
        world.SpawnSquad(FindGroup(squads[i]), &player, Flat::Add(before, Flat::Scale(side, across)), front);
    }
}
}
