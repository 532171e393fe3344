#include "mods/halvorn/StartingForces.h"

#include <utility>

#include "kits/fault/Format.h"
#include "kits/world/Flat.h"
#include "kits/world/Vesk.h"

namespace Halvorn
{
namespace
{
constexpr float SquadDistance = 10; // from the middle of the building, and between squads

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
            squads.push_back(item->itemName);
    }
}
}

std::vector<Math::Vector2f> FindStartPlaces(World& world, bool isRandom)
{
    std::vector<Math::Vector2f> places;
    MarkerManager& markers = *world.GetSimManager().GetVesk()->GetMarkerManager();
    while (const MarkerObj* marker =
               markers.FindMarker(Fault::Format("start_%u", uint32_t(places.size() + 1)).c_str()))
        places.push_back(Flat::Of(marker->GetPosition()));
    SimRandom& random = world.GetSimManager().GetRandom();
    for (size_t i = places.size(); isRandom && i > 1; --i)
        std::swap(places[i - 1], places[random.Range(uint32_t(i))]);
    return places;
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
        const float across = (float(i) - float(squads.size() - 1) / 2) * SquadDistance;
        const Flat::Vec before = Flat::Add(place, Flat::Scale(front, SquadDistance));
        world.SpawnSquad(FindGroup(squads[i]), &player, Flat::Add(before, Flat::Scale(side, across)), front);
    }
}
}
