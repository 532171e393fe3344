#include "tools/duels/People.h"

#include <algorithm>
#include <cmath>

#include "kits/world/Extensions.h"
#include "mods/halvorn/MatchPlayer.h"

using namespace Halvorn;

namespace
{
constexpr uint8_t Rifles = 0, Tank = 1; // as the headquarters counts what it makes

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

/// Takes the nearer supply points, gathers, attacks with all at once, and gathers again when he has lost half
/// of them. He looks at the whole map every ten seconds.
class Patient final : public Person
{
public:
    /// squads: that he attacks with. share: of the supply points, that he wants.
    Patient(size_t squads, float share) : mArmySquads(squads), mShare(share) {}

private:
    void Play(const Outlook& outlook, Entity& home) override
    {
        if (CountOrdered(home) == 0)
        {
            const uint8_t choice = mBought % 3 == 2 ? Tank : Rifles;
            const PropertyBagGroup* squad = home.GetController()->Get<ProducerExt>()->GetSquadGroup(choice);
            if (outlook.me.GetResource(Supplies) >= float(squad->FindBag<SquadBag>()->cost))
            {
                GetOrders().Produce(home, choice);
                ++mBought;
            }
        }
        if (++mSeconds % 10 != 0)
        {
            return;
        }
        const size_t squads = outlook.squads.size();
        if (squads >= mArmySquads)
        {
            mIsAttacking = true;
        }
        else if (mIsAttacking && squads < (mArmySquads + 1) / 2)
        {
            mIsAttacking = false;
            GetOrders().Move(outlook.squads, mRally);
        }
        if (mIsAttacking)
        {
            GetOrders().AttackMove(outlook.squads, GetCamp());
        }
        else
        {
            TakePoints(outlook, home);
        }
    }

    /// For each that he lacks the nearest squad that is free.
    void TakePoints(const Outlook& outlook, Entity& home)
    {
        std::vector<Entity*> points = outlook.points;
        std::ranges::stable_sort(
            points, {}, [&](const Entity* point) { return Flat::Distance(PlaceOf(point), PlaceOf(&home)); });
        points.resize(size_t(std::ceil(float(points.size()) * mShare)));
        std::vector<Squad*> free = outlook.squads;
        mRally = PlaceOf(points.front());
        for (const Entity* point : points)
        {
            if (std::ranges::find(outlook.targets, point) == outlook.targets.end())
            {
                mRally = PlaceOf(point);
            }
            else if (!free.empty())
            {
                const auto nearest = std::ranges::min_element(free, {}, [=](const Squad* squad) {
                    return Flat::Distance(PlaceOf(squad), PlaceOf(point));
                });
                GetOrders().AttackMove({*nearest}, PlaceOf(point));
                free.erase(nearest);
            }
        }
        GetOrders().SetRallyPoint(home, mRally);
    }

    const size_t mArmySquads;
    const float mShare;
    int mSeconds = 0, mBought = 0;
    bool mIsAttacking = false;
    Flat::Vec mRally{};
};
}

std::unique_ptr<Person> Person::Create(const std::string& name, int32_t seed)
{
    if (name == "rush" || name == "flood")
    {
        return std::make_unique<Rush>(name == "flood");
    }
    if (name == "patient")
    {
        // 5 to 15 squads, a third to two thirds: after 33 seeds, everybody was there once.
        return std::make_unique<Patient>(5 + seed % 11, float(2 + seed % 3) / 6);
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
