#include "kits/world/GroupOrders.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "kits/world/Flat.h"
#include "kits/world/PathMap.h"
#include "kits/world/World.h"

namespace
{
constexpr float Room = 8;               // for a squad of four men abreast, or a tank
constexpr float MaxShift = Room * 0.4f; // of a place that is closed, to open ground
constexpr float TurnDistance = 12;      // a goal nearer than that doesn't turn the rows

struct Marcher
{
    OrderedGroup group;
    Flat::Vec from;
    float ahead = 0, aside = 0;
};

float GetSpeed(const Entity* entity)
{
    const MoveBag* bag = entity->GetBlueprint() ? entity->GetBlueprint()->FindBag<MoveBag>() : nullptr;
    return bag ? bag->speed : 0;
}

/// From where the order finds it.
Marcher MakeMarcher(const OrderedGroup& group, bool append)
{
    const std::vector<Order>& orders = group.orders->GetAll();
    const bool isBusy = append && !orders.empty();
    return {group, isBusy ? orders.back().place : Flat::Of(group.leader->GetPosition())};
}

Flat::Vec FindHeading(const std::vector<Marcher>& marchers, Flat::Vec goal)
{
    Flat::Vec middle{0, 0};
    for (const Marcher& marcher : marchers)
    {
        middle = Flat::Add(middle, Flat::Scale(marcher.from, 1 / float(marchers.size())));
    }
    const Flat::Vec way = Flat::Sub(goal, middle);
    const Flat::Vec front = Flat::Of(marchers[0].group.leader->GetTransform().row[2]);
    return Flat::Normalised(Flat::Length(way) > TurnDistance ? way : front, {0, 1});
}

size_t GetColumns(size_t count)
{
    const auto wide = size_t(std::ceil(std::sqrt(2 * float(count))));
    return std::min(count, std::max<size_t>(4, wide));
}

/// Rows from front to back, the first one at the goal, on ground to which a way leads.
class Rows
{
public:
    Rows(World& world, Flat::Vec goal, Flat::Vec heading, size_t count)
        : mPaths(world.GetPathMap()), mGoal(goal), mHeading(heading)
    {
        mColumns = GetColumns(count);
        mLastRow = 4 * (count / mColumns + 1);
    }

    /// At most `count` places from left to right; none when there is no more room.
    std::vector<Flat::Vec> GetNext(size_t count)
    {
        std::vector<Flat::Vec> places;
        while (places.empty() && mRow < mLastRow)
        {
            const size_t columns = std::min(count, mColumns);
            for (size_t i = 0; i < columns; ++i)
            {
                Add(places, (float(i) - float(columns - 1) / 2) * Room, float(mRow) * Room);
            }
            ++mRow;
        }
        return places;
    }

private:
    void Add(std::vector<Flat::Vec>& places, float aside, float back)
    {
        const Flat::Vec right{mHeading.y, -mHeading.x};
        const Flat::Vec wanted =
            Flat::Add(mGoal, Flat::Sub(Flat::Scale(right, aside), Flat::Scale(mHeading, back)));
        const Flat::Vec place = mPaths.FindOpen(wanted, false);
        if (Flat::Distance(place, wanted) <= MaxShift && mPaths.AreJoined(mGoal, place, false))
        {
            places.push_back(place);
        }
    }

    PathMap& mPaths;
    Flat::Vec mGoal, mHeading;
    size_t mColumns, mRow = 0, mLastRow;
};

/// Whoever has less far to go waits on the way, but nobody is slower than the slowest. 0: at his own speed.
float GetPace(const Marcher& marcher, Flat::Vec goal, float slowest, float seconds)
{
    if (marcher.group.speed <= slowest || seconds <= 0)
    {
        return 0;
    }
    return std::max(slowest, Flat::Distance(marcher.from, goal) / seconds);
}
}

std::optional<OrderedGroup> OrderedGroup::Of(const Squad& squad)
{
    if (squad.Empty() || !squad.GetController())
    {
        return {};
    }
    float speed = FLT_MAX;
    for (const Entity* member : squad.GetEntities())
    {
        speed = std::min(speed, ::GetSpeed(member));
    }
    return OrderedGroup{&squad.GetController()->GetOrders(), squad.GetEntities().front(), speed};
}

std::optional<OrderedGroup> OrderedGroup::Of(Entity& entity)
{
    if (entity.GetSquad())
    {
        return Of(*entity.GetSquad());
    }
    if (!entity.IsAlive() || !entity.GetController())
    {
        return {};
    }
    return OrderedGroup{&entity.GetController()->GetOrders(), &entity, ::GetSpeed(&entity)};
}

float GetDepthOfRows(size_t count)
{
    return count > 0 ? Room * std::ceil(float(count) / float(GetColumns(count))) : 0;
}

void SendTogether(World& world, const std::vector<OrderedGroup>& groups, Order::Kind kind,
                  Math::Vector2f goal, bool append)
{
    if (groups.size() == 1)
    {
        return groups[0].orders->Give({kind, goal, 0}, append);
    }
    if (groups.empty())
    {
        return;
    }

    std::vector<Marcher> marchers;
    float slowest = FLT_MAX, seconds = 0;
    for (const OrderedGroup& group : groups)
    {
        marchers.push_back(MakeMarcher(group, append));
        if (group.speed <= 0)
        {
            continue;
        }
        slowest = std::min(slowest, group.speed);
        seconds = std::max(seconds, Flat::Distance(marchers.back().from, goal) / group.speed);
    }

    const Flat::Vec heading = FindHeading(marchers, goal), right{heading.y, -heading.x};
    for (Marcher& marcher : marchers)
    {
        marcher.ahead = Flat::Dot(marcher.from, heading);
        marcher.aside = Flat::Dot(marcher.from, right);
    }
    std::ranges::stable_sort(marchers, std::greater(), &Marcher::ahead);

    const Flat::Vec reachable = world.GetPathMap().FindReachable(goal, marchers[0].from, false);
    Rows rows(world, reachable, heading, marchers.size());
    for (auto next = marchers.begin(); next != marchers.end();)
    {
        std::vector<Flat::Vec> row = rows.GetNext(size_t(marchers.end() - next));
        if (row.empty())
        {
            row.assign(size_t(marchers.end() - next), reachable);
        }
        const auto end = next + long(row.size());
        std::stable_sort(next, end, [](const Marcher& a, const Marcher& b) { return a.aside < b.aside; });
        for (const Flat::Vec place : row)
        {
            const float pace = GetPace(*next, goal, slowest, seconds);
            next->group.orders->Give({kind, place, 0, pace, Flat::Sub(place, reachable), heading}, append);
            ++next;
        }
    }
}
