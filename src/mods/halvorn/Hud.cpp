#include "mods/halvorn/Hud.h"

#include "kits/phrase/Localizer.h"
#include "mods/halvorn/PlayerOrders.h"
#include "mods/halvorn/Simulation.h"

namespace Halvorn
{
namespace
{
enum Text : int
{
    VictoryText = 5301,
    DefeatText = 5302,
    MatchOverText = 5303,
    PlayerLeftText = 5304,
    ComputerTookOverText = 5305,
    OwnMachineSlowText = 5306,
    MachineSlowText = 5307
};
}

Hud::Hud(Simulation& simulation) : mSimulation(simulation), mConsole(*this) {}

void Hud::Init(Player* local, const HudContext* context)
{
    mContext = context ? *context : HudContext();
    OnLocalPlayerChanged(local);
    mBattlefield.Open(mContext);
}

void Hud::StartHUD()
{
    mIsStarted = true;
    mBattlefield.Show(IsVisible());
    if (const Player* player = GetLocalPlayer())
        mBattlefield.LookAt(*player);
}

void Hud::ShowHud(bool on, int)
{
    mIsVisible = on;
    mBattlefield.Show(IsVisible());
}

void Hud::Shutdown()
{
    mBattlefield.Close();
    mContext = {};
    mLocalPlayerId = 0;
    mIsStarted = false;
    mSecondsToLeave.reset();
    mBanners.Clear();
    mSelection.Clear();
}

void Hud::OnLocalPlayerChanged(Player* player)
{
    mLocalPlayerId = player ? player->GetID() : 0;
}

void Hud::Update(float frameSeconds)
{
    mBanners.Update(frameSeconds);
    if (!mSecondsToLeave)
        return;
    *mSecondsToLeave -= frameSeconds;
    if (*mSecondsToLeave <= 0)
        Leave();
}

Player* Hud::GetLocalPlayer() const
{
    World* world = World::Current();
    return world ? world->GetPlayerManager().GetPlayerFromID(mLocalPlayerId) : nullptr;
}

// Notices -------------------------------------------------------------------------------------------------

void Hud::SetPlayerDropped(uint32_t id, int)
{
    const World* world = World::Current();
    Player* player = world ? World::Current()->GetPlayerManager().GetPlayerFromID(id) : nullptr;
    if (!player)
        return;
    const bool isReplaced = mSimulation.GetPlayerDropBehavior() == int(DropBehavior::ComputerTakesOver);
    const int text = isReplaced ? ComputerTookOverText : PlayerLeftText;
    mBanners.ShowNotice(Localizer::FormatText(text, player->GetName()));
}

void Hud::ShowSlowMachineNotice(uint32_t id, bool local)
{
    World* world = World::Current();
    const Player* player = world ? world->GetPlayerManager().GetPlayerFromID(id) : nullptr;
    if (local)
        mBanners.ShowNotice(Localizer::GetString(OwnMachineSlowText));
    else if (player)
        mBanners.ShowNotice(Localizer::FormatText(MachineSlowText, player->GetName()));
}

void Hud::OnLocalGameOver()
{
    if (!mSecondsToLeave)
        mSecondsToLeave = LeaveSeconds;
}

std::u16string Hud::GetResultText() const
{
    if (!mSecondsToLeave)
        return {};
    const Player* player = GetLocalPlayer();
    const int text = !player                                         ? MatchOverText
                     : player->GetResult() == int(PlayerResult::Won) ? VictoryText
                                                                     : DefeatText;
    return Localizer::GetString(text);
}

void Hud::Leave()
{
    mSecondsToLeave.reset();
    if (mContext.ui)
        mContext.ui->LeaveGame(false);
}

// Orders --------------------------------------------------------------------------------------------------

Player* Hud::GetCommander() const
{
    Player* player = GetLocalPlayer();
    return player && !player->IsPlayerDead() && !mIsInputDisabled && mContext.commands ? player : nullptr;
}

void Hud::Select(const std::vector<Entity*>& entities, bool add)
{
    if (const Player* player = GetCommander())
        mSelection.Select(*player, entities, add);
}

std::vector<Entity*> Hud::GetSelectedEntities() const
{
    const Player* player = GetLocalPlayer();
    std::vector<Entity*> entities;
    if (!player)
        return entities;
    for (const Squad* squad : mSelection.GetSquads(*player))
        entities.insert(entities.end(), squad->GetEntities().begin(), squad->GetEntities().end());
    if (Entity* building = mSelection.GetBuilding(*player))
        entities.push_back(building);
    return entities;
}

void Hud::OrderTo(Math::Vector2f place, Entity* target, bool append)
{
    Player* player = GetCommander();
    if (!player)
        return;
    PlayerOrders orders(*mContext.commands, *player);
    if (Entity* building = mSelection.GetBuilding(*player))
        orders.SetRallyPoint(*building, place);
    const Selection::Squads squads = mSelection.GetSquads(*player);
    const bool isEnemy = target && target->IsAlive() &&
                         World::Current()->AreEnemies(player, target->GetOwner()) &&
                         target->GetMaxHealth() > 0;
    if (isEnemy)
        orders.Attack(squads, *target, append);
    else
        orders.Move(squads, place, append);
}

void Hud::AttackMove(Math::Vector2f place, bool append)
{
    if (Player* player = GetCommander())
        PlayerOrders(*mContext.commands, *player).AttackMove(mSelection.GetSquads(*player), place, append);
}

void Hud::Stop()
{
    if (Player* player = GetCommander())
        PlayerOrders(*mContext.commands, *player).Stop(mSelection.GetSquads(*player));
}

void Hud::Produce(uint8_t index)
{
    Player* player = GetCommander();
    if (Entity* building = player ? mSelection.GetBuilding(*player) : nullptr)
        PlayerOrders(*mContext.commands, *player).Produce(*building, index);
}
}
