#pragma once
#include <optional>
#include <vector>

#include "kits/world/Orders.h"

/// A squad, or an entity without one, that gets an order together with others.
struct OrderedGroup
{
    static std::optional<OrderedGroup> Of(const Squad&);
    static std::optional<OrderedGroup> Of(Entity&); // or of its squad

    OrderQueue* orders;
    const Entity* leader;
    float speed; // of the slowest member, 0 when none can move
};

/// From the goal back to where the next group may stop, if all ground is open.
float GetDepthOfRows(size_t count);

/// Sends all of them to one goal: they keep the order in which they stand, stop side by side in rows, and
/// those who are faster wait for the others on the way.
void SendTogether(World&, const std::vector<OrderedGroup>&, Order::Kind, Math::Vector2f goal, bool append);
