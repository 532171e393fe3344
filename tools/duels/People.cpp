#include "tools/duels/People.h"

#include "kits/world/Extensions.h"
#include "mods/halvorn/MatchPlayer.h"

using namespace Halvorn;

namespace
{
constexpr uint8_t Rifles = 0; // as the headquarters counts what it makes

size_t CountOrdered(const Entity& home)
{
    return home.GetController()->Get<ProducerExt>()->GetQueue().size();
}

/// Buys four squads of riflemen at once and sends them together to the enemy's headquarters. The squad that
/// he begins with takes supply points on his half of the map meanwhile.
class Rush final : public Person
{
public:
    explicit Rush(bool goesOn) : mGoesOn(goesOn) {}

private:
    static constexpr size_t ArmySquads = 4;

    void Play(const Outlook& outlook, Entity& home) override
    {
        if (outlook.squads.empty())
        {
            return;
        }
        const size_t coming = CountOrdered(home);
        if (mHasBegun ? mGoesOn && coming < 2 : outlook.squads.size() + coming <= ArmySquads)
        {
            GetOrders().Produce(home, Rifles);
        }
        mCollector = mCollector ? mCollector : outlook.squads.front()->GetID();
        std::vector<Squad*> army;
        for (Squad* squad : outlook.squads)
        {
            if (!squad->GetController()->GetOrders().IsIdle())
            {
                continue;
            }
            if (squad->GetID() != mCollector)
            {
                army.push_back(squad);
            }
            else if (const Entity* point = FindPoint(outlook, PlaceOf(&home)))
            {
                GetOrders().AttackMove({squad}, PlaceOf(point));
            }
        }
        mHasBegun = mHasBegun || army.size() >= ArmySquads;
        if (mHasBegun)
        {
            GetOrders().AttackMove(army, GetCamp());
        }
    }

    /// The nearest that isn't his, on his half of the way.
    const Entity* FindPoint(const Outlook& outlook, Flat::Vec home) const
    {
        const Entity* nearest = nullptr;
        for (const Entity* point : outlook.targets)
        {
            const float distance = Flat::Distance(PlaceOf(point), home);
            if (distance < Flat::Distance(PlaceOf(point), GetCamp()) &&
                (!nearest || distance < Flat::Distance(PlaceOf(nearest), home)))
            {
                nearest = point;
            }
        }
        return nearest;
    }

    const bool mGoesOn;
    uint32_t mCollector = 0;
    bool mHasBegun = false;
};
}

std::unique_ptr<Person> Person::Create(const std::string& name, int32_t)
{
    if (name == "rush" || name == "flood")
    {
        return std::make_unique<Rush>(name == "flood");
    }
    return nullptr;
}

void Person::Begin(CommandInterface& commands, Player& me, Flat::Vec camp)
{
    mOrders = std::make_unique<PlayerOrders>(commands, me);
    mMe = &me;
    mCamp = camp;
}

void Person::Think(World& world)
{
    const Outlook outlook(world, *mMe);
    if (!outlook.headquarters.empty())
    {
        Play(outlook, *outlook.headquarters.front());
    }
}
