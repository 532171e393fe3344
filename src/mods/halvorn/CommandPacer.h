#pragma once

#include <deque>
#include <utility>
#include <vector>

#include "kits/pack/HostInterfaces.h"
#include "kits/world/WorldCommand.h"

namespace Halvorn
{
/// Passes a player's commands on, in their order. What doesn't fit into one frame is dropped on its way, so
/// it waits here for a later one: orders to more than a hundred squads take so much.
class CommandPacer final : public CommandInterface
{
public:
    /// Null: nobody takes commands. What waits is forgotten.
    void SetTarget(CommandInterface* target);

    void QueueCommand(WorldCommand* command) override;

    /// Once for each frame that is drawn.
    void Update(World&);

private:
    /// Receivers may die meanwhile, so they are kept by kind and id.
    struct Waiting
    {
        WorldCommand command;
        std::vector<std::pair<uint32_t, uint32_t>> receivers;
    };

    size_t GetUnsentBytes(const World&) const;
    bool Fits(const World&, const WorldCommand&) const;
    void PassOn(const World&, std::unique_ptr<WorldCommand>);

    CommandInterface* mTarget = nullptr;
    std::deque<Waiting> mWaiting;
    uint32_t mLastFrame = 0; // in which something was passed on
    size_t mUnsentBytes = 0; // as they were then
};
}
