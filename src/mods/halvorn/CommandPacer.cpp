#include "mods/halvorn/CommandPacer.h"

#include "kits/world/World.h"

namespace Halvorn
{
namespace
{
/// The match sends 600 for one frame. The rest is for what computer players of this machine order in it.
constexpr size_t FrameBytes = 450;

/// While the simulation catches up, one frame may go by without anything being sent.
constexpr uint32_t FramesToSend = 2;

size_t GetSize(const WorldCommand& command)
{
    constexpr size_t head = 16, receiver = 4; // bytes, at most
    return head + receiver * command.GetReceiverCount() + command.GetCustomData().size();
}
}

void CommandPacer::SetTarget(CommandInterface* target)
{
    mTarget = target;
    mWaiting.clear();
    mLastFrame = 0;
    mUnsentBytes = 0;
}

void CommandPacer::QueueCommand(WorldCommand* given)
{
    std::unique_ptr<WorldCommand> command(given);
    const World* world = World::Current();
    if (!mTarget || !world)
    {
        return;
    }
    std::erase_if(mWaiting, [&](const Waiting& waiting) {
        return world->SupersedesCommand(waiting.command, *command);
    });
    if (mWaiting.empty() && Fits(*world, *command))
    {
        return PassOn(*world, std::move(command));
    }
    Waiting waiting{*command, {}};
    for (uint32_t i = 0; i < command->GetReceiverCount(); ++i)
    {
        const WorldCommandReceiver& receiver = *command->GetReceiver(i);
        waiting.receivers.emplace_back(receiver.GetReceiverKind(), receiver.GetReceiverID());
    }
    mWaiting.push_back(std::move(waiting));
}

void CommandPacer::Update(World& world)
{
    while (!mWaiting.empty() && Fits(world, mWaiting.front().command))
    {
        const Waiting& next = mWaiting.front();
        std::vector<WorldCommandReceiver*> receivers;
        for (const auto& [kind, id] : next.receivers)
        {
            if (WorldCommandReceiver* receiver = world.GetCommandManager().GetReceiverFromID(kind, id))
            {
                receivers.push_back(receiver);
            }
        }
        const WorldCommand& old = next.command;
        auto command =
            std::make_unique<WorldCommand>(old.GetType(), old.GetFlag(), old.GetSender(), receivers);
        const std::vector<uint8_t>& data = old.GetCustomData();
        command->SetCustomDataRaw(old.GetCustomDataType(), data.data(), uint32_t(data.size()));
        mWaiting.pop_front();
        PassOn(world, std::move(command));
    }
}

size_t CommandPacer::GetUnsentBytes(const World& world) const
{
    return world.GetCurrentFrame() < mLastFrame + FramesToSend ? mUnsentBytes : 0;
}

bool CommandPacer::Fits(const World& world, const WorldCommand& command) const
{
    const size_t before = GetUnsentBytes(world);
    return before == 0 || before + GetSize(command) <= FrameBytes;
}

void CommandPacer::PassOn(const World& world, std::unique_ptr<WorldCommand> command)
{
    mUnsentBytes = GetUnsentBytes(world) + GetSize(*command);
    mLastFrame = world.GetCurrentFrame();
    mTarget->QueueCommand(command.release());
}
}
