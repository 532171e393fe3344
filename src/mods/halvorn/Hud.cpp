#include "mods/halvorn/Hud.h"

#include <algorithm>

#include "kits/calc/Vector.h"
#include "kits/core/SystemConfig.h"
#include "kits/host/Window.h"
#include "kits/panel/ScreenManager.h"
#include "kits/phrase/Localizer.h"
#include "kits/tone/Tone.h"
#include "kits/world/Extensions.h"
#include "kits/world/Flat.h"
#include "mods/halvorn/MatchPlayer.h"
#include "mods/halvorn/PlayerOrders.h"
#include "mods/halvorn/Services.h"
#include "mods/halvorn/Simulation.h"
#include "mods/halvorn/VictoryRules.h"

namespace Halvorn
{
namespace
{
enum Text : int
{
    GamePausedText = 1750,
    VictoryText = 5301,
    DefeatText = 5302,
    MatchOverText = 5303,
    PlayerLeftText = 5304,
    ComputerTookOverText = 5305,
    OpponentLeftText = 6147,
    ForcesInheritedText = 6148,
    ForcesPassedOnText = 6149,
    HadWonText = 6150,
    OwnMachineSlowText = 5306,
    MachineSlowText = 5307,
    DrawText = 5308,
    TooDearText = 5314,
    QueueFullText = 5315,
    AlliesFightOnText = 5319,
    HelpIsComingText = 5353,
    PlayerBeatenText = 5347,
    OutOfPointsText = 5348,
    EnemyOutOfPointsText = 5349,
    DestroyedText = 5350,
    EnemyDestroyedText = 5351,
    GivenUpText = 5352,
    CinematicPausedText = 5344,
    WatchingText = 5334,
    MatchBeatenText = 1751 // from the match itself
};

constexpr const char *OrderSound = "ui/order", *RefusalSound = "ui/refused",
                     *PlayerBeatenSound = "signals/horn";

/// The middle of the forces, or the nearest of them when they are so spread out that the middle is empty.
Math::Vector3f FindMiddle(const std::vector<Entity*>& forces)
{
    constexpr float inView = 20;
    Math::Vector3f middle{0, 0, 0};
    for (const Entity* entity : forces)
    {
        middle += entity->GetPosition() / float(forces.size());
    }
    const auto getDistance = [&](const Entity* entity) {
        return Math::Length(entity->GetPosition() - middle);
    };
    const Entity* nearest = std::ranges::min(forces, {}, getDistance);
    return getDistance(nearest) < inView ? middle : nearest->GetPosition();
}

/// Computer players share their names: theirs get a number.
std::u16string TellApart(const PlayerManager& players, const Player& named)
{
    int number = 0, sameNames = 0;
    for (uint32_t i = 0; i < players.GetPlayerCount(); ++i)
    {
        const Player& player = *players.GetPlayerAt(i);
        sameNames += player.GetName() == named.GetName();
        number = &player == &named ? sameNames : number;
    }
    return sameNames > 1 ? named.GetName() + u" " + Localizer::Number(number) : named.GetName();
}
}

Hud::Hud(Simulation& simulation, const Services& services)
    : mSimulation(simulation), mServices(services), mConsole(*this)
{}

// From the start of a match to its end ----------------------------------------------------------------------

void Hud::Init(Player* local, const HudContext* context)
{
    mContext = context ? *context : HudContext();
    mCommands.SetTarget(mContext.commands);
    OnLocalPlayerChanged(local);
    if (World* world = World::Current())
    {
        mSight.Start(*world, !mSimulation.IsCampaign()); // skirmishes are fought on maps that everybody has
        mSight.Update(*world, local);
        world->SetTerrainAnimator(mContext.terrainAnimator);
        mPropDamage.Start(*world, mServices.visuals.damage);
    }
    for (const char* sound : {OrderSound, RefusalSound, PlayerBeatenSound})
    {
        tonekit::precache(sound);
    }
    Alerts::LoadSounds();
    OpenScreen();
}

/// Nothing is shown when the HUD's screen doesn't exist.
void Hud::OpenScreen()
{
    UI::ScreenManager& screens = *UI::ScreenManager::i();
    UI::Screen* screen = screens.GetRenderProxy() ? screens.LoadScreen(ScreenName) : nullptr;
    if (!screen)
    {
        return;
    }
    mBattlefield.Open(mContext);
    mMinimap.Open(mContext, mContext.ui ? mContext.ui->GetMinimap() : nullptr);
    mLargeMap.Open(mContext, mContext.ui ? mContext.ui->GetTacticalMap() : nullptr);
    mPanels.Open();
    mChat.Open(mContext.ui ? mContext.ui->GetChat() : nullptr);
    screen->BindInput([this](UI::Screen*, const Plat::InputEvent& event) {
        if (event.type == Plat::InputEvent::Move)
        {
            mBattlefield.LeavePointer(); // it says so itself when the pointer is there
        }
        return false;
    });
    screens.BindInput(
        ScreenName,
        [this](const Plat::InputEvent& event, bool isHandled) {
            if (isHandled && event.type == Plat::InputEvent::Release)
            {
                mBattlefield.OnKey(event); // a key release taken by a dialog must still stop scrolling
            }
            return !isHandled && mIsStarted && OnKey(event); // the load screen has no menu
        },
        0);
}

void Hud::CloseScreen()
{
    mChat.Close();
    mPanels.Close();
    mLargeMap.Close();
    mMinimap.Close();
    mBattlefield.Close();
    UI::ScreenManager::i()->UnbindInput(ScreenName);
    UI::ScreenManager::i()->UnloadScreen(ScreenName);
}

void Hud::StartHUD()
{
    mIsStarted = true;
    UI::ScreenManager::i()->ActivateScreen(ScreenName);
    mPanels.Show(IsVisible());
    const Player* player = GetLocalPlayer();
    const bool isViewChosen = std::exchange(mViewerId, mLocalPlayerId) == mLocalPlayerId;
    if (!mBattlefield.ReturnToLoadedView() && !isViewChosen && player && !player->GetEntities().empty())
    {
        mBattlefield.LookAt(FindMiddle(player->GetEntities()), true);
    }
    Update(0); // the first frame is drawn before the next one is simulated
}

void Hud::ShowHud(bool on, int)
{
    mIsVisible = on;
    mPanels.Show(IsVisible());
}

void Hud::ShowWorldAlone(bool on)
{
    mIsWorldAlone = on;
    ShowHud(!on, 0);
}

void Hud::Shutdown()
{
    CloseScreen();
    mPropDamage.Stop();
    if (World* world = World::Current())
    {
        mSight.ShowAll(*world);
        world->SetTerrainAnimator(nullptr);
    }
    mSelection.SetEnabled(true); // a cinematic may have been cut short
    static_cast<HudCourse&>(*this) = {};
}

void Hud::SaveState(Chunky& out)
{
    mSelection.Save(out);
    mSight.Save(out);
    mBattlefield.SaveView(out);
    mLosses.Save(out);
}

void Hud::RestoreState(Chunky& in)
{
    mSelection.Load(in);
    mSight.Load(in);
    mBattlefield.LoadView(in);
    mLosses.Load(in);
}

void Hud::OnLocalPlayerChanged(Player* player)
{
    mLocalPlayerId = player ? player->GetID() : 0;
    mArmedPlayers.clear();
    mAlerts.Clear();
}

void Hud::Update(float frameSeconds)
{
    World* world = World::Current();
    const Player* player = GetLocalPlayer();
    WatchCinematics();
    ShowSight();
    ShowTerritory();
    if (world)
    {
        mCommands.Update(*world);
    }
    if (world && player && mIsStarted)
    {
        mAlerts.Update(*world, *player, mBanners, frameSeconds);
        mLosses.Update(*world, *player);
        WatchPlayers(*world, *player);
    }
    mSecondsToDoublePress -= frameSeconds;
    mBanners.Update(frameSeconds);
    mBattlefield.Update(frameSeconds);
    PlaceWidgets();
    mPanels.Update(player);
    mChat.Update(frameSeconds);

    const bool isTypingName = UI::ScreenManager::i()->IsCovered(ScreenName);
    if (!mSecondsToLeave || isTypingName || mIsCinematicShown) // which hides the result
    {
        return;
    }
    *mSecondsToLeave -= frameSeconds;
    if (*mSecondsToLeave <= 0)
    {
        Leave();
    }
}

/// Tells who has lost everything. SetPlayerDropped tells who has left, and the result how it ended.
void Hud::WatchPlayers(World& world, const Player& local)
{
    const PlayerManager& players = world.GetPlayerManager();
    std::vector<uint32_t> armed;
    for (uint32_t i = 0; i < players.GetPlayerCount(); ++i)
    {
        const Player& player = *players.GetPlayerAt(i);
        if (player.HasForces())
        {
            armed.push_back(player.GetID());
        }
        else if (std::ranges::find(mArmedPlayers, player.GetID()) != mArmedPlayers.end() &&
                 !world.GetSimManager().IsGameOver())
        {
            OnForcesLost(player, &player == &local);
        }
    }
    mArmedPlayers = std::move(armed);
}

void Hud::OnForcesLost(const Player& player, bool isLocal)
{
    const bool hasLeft = MatchPlayer::HasLeft(player);
    const bool comesBack = !player.IsPlayerDead() && mSimulation.GetDirection().replacesLosses;
    if (isLocal && !player.IsPlayerDead())
    {
        mBanners.ShowNotice(Localizer::GetString(comesBack ? HelpIsComingText : AlliesFightOnText));
    }
    else if (!isLocal && !hasLeft && !comesBack && !mSimulation.IsCampaign()) // where camps come and go
    {
        mBanners.ShowNotice(
            Localizer::FormatText(PlayerBeatenText, TellApart(World::Current()->GetPlayerManager(), player)));
        tonekit::play(PlayerBeatenSound);
    }
}

/// The HUD is hidden while a cinematic plays.
void Hud::WatchCinematics()
{
    const bool isPlaying = mServices.cinematics && mServices.cinematics->IsPlaying();
    if (isPlaying == mIsCinematicShown)
    {
        return;
    }
    mIsCinematicShown = isPlaying;
    mPanels.Show(IsVisible());
}

/// A player who lost sees how it goes on. Cinematics hide nothing; a menu over the HUD changes nothing.
void Hud::ShowSight()
{
    World* world = World::Current();
    const Player* player = GetLocalPlayer();
    if (!world)
    {
        return;
    }
    const bool isFogShown = mIsStarted && !mIsCinematicShown && !mIsWorldAlone;
    if (isFogShown)
    {
        mSight.Update(*world, player && !player->IsPlayerDead() ? player : nullptr);
    }
    else if (mIsStarted)
    {
        mSight.ShowAll(*world);
    }
    if (GameMapInterface* map = mContext.ui ? mContext.ui->GetMinimap() : nullptr)
    {
        // only when it changes, so that a mission may choose another darkness
        const bool hasUnknownLand =
            isFogShown && mSimulation.IsCampaign() && player && !player->IsPlayerDead();
        if (std::exchange(mIsOutsideUnknown, hasUnknownLand) != hasUnknownLand)
        {
            map->DarkenOutside(hasUnknownLand);
        }
        // The fog comes and goes softly, but at once when it is switched on or off.
        constexpr int wholeWay = 8;
        const bool isSwitched = std::exchange(mWasFogShown, isFogShown) != isFogShown;
        for (int step = isSwitched ? wholeWay : 1; step > 0; --step)
        {
            map->UpdateFogOfWar(mSight.GetCells(), isFogShown ? Sight::Seen : Sight::Anywhere,
                                Sight::Explored);
        }
    }
}

void Hud::ShowTerritory()
{
    const World* world = World::Current();
    if (!world || !mServices.terrainOverlay)
    {
        return;
    }
    std::vector<Territory::Sector> sectors;
    for (const Entity* entity : world->GetEntities())
    {
        const bool isPoint = IsVisible() && CaptureExt::Find(*entity);
        if (const Player* owner = isPoint ? mSight.FindPointOwner(*entity) : nullptr)
        {
            sectors.push_back({Flat::Of(entity->GetPosition()), GetSideColour(owner)});
        }
    }
    const SimTerrain& terrain = *world->GetTerrain();
    mTerritory.Show(*mServices.terrainOverlay, {float(terrain.GetMapSizeX()), float(terrain.GetMapSizeZ())},
                    std::move(sectors));
}

void Hud::PlaceWidgets()
{
    const float aspect = Plat::Window::GetAspectRatio();
    if (aspect == mWindowAspect || !(aspect > 0))
    {
        return;
    }
    mWindowAspect = aspect;
    if (SimVisInterface* view = mContext.ui ? mContext.ui->GetSimVis() : nullptr)
    {
        view->SetViewAspect(aspect);
    }
    mMinimap.Place(aspect);
    mLargeMap.Place(aspect);
    mPanels.Place(aspect, mMinimap.GetRect());
}

Player* Hud::GetLocalPlayer() const
{
    World* world = World::Current();
    return world ? world->GetPlayerManager().GetPlayerFromID(mLocalPlayerId) : nullptr;
}

// Keys ------------------------------------------------------------------------------------------------------

bool Hud::IsShiftHeld(const Plat::InputEvent& event)
{
    return event.modifiers >= 0 ? bool(event.modifiers & Plat::InputEvent::Shift)
                                : Plat::Input::IsKeyPressed(Plat::Key_Shift);
}

bool Hud::OnKey(const Plat::InputEvent& event)
{
    const bool isEscape = event.key == Plat::Key_Escape;
    if (isEscape && event.type == Plat::InputEvent::Press)
    {
        mIsEscapeDown = true;
    }
    if (event.type == Plat::InputEvent::Press)
    {
        ResumeCinematic();
    }
    if (mContext.ui && mContext.ui->OnInputEvent(event))
    {
        return true;
    }
    if (isEscape && event.type == Plat::InputEvent::Release && std::exchange(mIsEscapeDown, false))
    {
        return OnEscape();
    }
    const bool isPress = event.type == Plat::InputEvent::Press && !event.repeat;
    return (isPress && IsVisible() && PressKey(event)) || mBattlefield.OnKey(event);
}

/// The game pauses a cinematic when the window loses the focus, without a menu to resume it from.
bool Hud::IsCinematicWaiting() const
{
    const bool isAlone = mSimulation.GetSetup().GetGameMode() != ModSetup::Multiplayer;
    return mIsCinematicShown && mIsVisible && isAlone && mContext.ui && mContext.ui->IsSimPaused();
}

/// The HUD is hidden, but an error of the mission's script has to be seen.
std::u16string Hud::GetCinematicHint() const
{
    if (!IsCinematicWaiting())
    {
        return {};
    }
    Banners lines = mBanners;
    lines.Update(Banners::NoticeSeconds); // leaves what stays until it is hidden
    lines.Hide(Localizer::GetString(GamePausedText).str());
    lines.Show(Localizer::GetString(CinematicPausedText).str());
    return lines.GetText();
}

void Hud::ResumeCinematic()
{
    if (IsCinematicWaiting())
    {
        mContext.ui->SetSimPause(false, true);
    }
}

/// Cancels the most recently started action first.
bool Hud::OnEscape()
{
    if (CancelAttackMove())
    {
        return true;
    }
    if (mIsLargeMapShown)
    {
        ToggleLargeMap();
    }
    else
    {
        ShowMenu();
    }
    return true;
}

bool Hud::PressKey(const Plat::InputEvent& event)
{
    if (event.key >= '0' && event.key <= '9')
    {
        UseGroup(size_t(event.key - '0'), event);
        return true;
    }
    const auto build = std::find(std::begin(BuildKeys), std::end(BuildKeys), char(event.key));
    if (event.key < Plat::Key_Up && build != std::end(BuildKeys))
    {
        Produce(uint8_t(build - BuildKeys));
        return true;
    }
    switch (int(event.key))
    {
    case 'A':
        PrepareAttackMove();
        return true;
    case 'S':
        Stop();
        return true;
    case 'H':
        SelectHome();
        return true;
    case 'M':
        ToggleLargeMap();
        return true;
    case ' ':
        if (const auto place = mAlerts.GetLatest())
        {
            LookAt(*place);
        }
        return true;
    case Plat::Key_Tab:
        WatchNextPlayer();
        return true;
    case Plat::Key_F10: // which also closes it
        ShowMenu();
        return true;
    case Plat::Key_Enter:
        mChat.StartWriting(IsShiftHeld(event));
        return true;
    default:
        return false;
    }
}

/// With Control a number remembers the selection; pressed alone it brings it back, and pressed twice it shows
/// where they are. Players press it again and again in a fight, so the second press must come at once.
void Hud::UseGroup(size_t number, const Plat::InputEvent& event)
{
    const bool isControl = event.modifiers >= 0 ? bool(event.modifiers & Plat::InputEvent::Control)
                                                : Plat::Input::IsKeyPressed(Plat::Key_Control);
    const Player* player = GetSelector();
    if (!player)
    {
        return;
    }
    if (isControl)
    {
        mSelection.StoreGroup(number);
        return;
    }
    constexpr float doublePress = 0.4f; // seconds
    mSelection.RecallGroup(number);
    const bool isSecondPress = mRecalledGroup == number && mSecondsToDoublePress > 0;
    mRecalledGroup = isSecondPress ? std::nullopt : std::optional(number);
    mSecondsToDoublePress = doublePress;
    if (const std::vector<Entity*> group = GetSelectedEntities(); isSecondPress && !group.empty())
    {
        LookAt(FindMiddle(group));
    }
}

void Hud::SelectHome()
{
    if (Entity* home = GetSelector() ? GetProducer() : nullptr)
    {
        Select({home}, false);
        LookAt(home->GetPosition());
    }
}

/// In a recording whose scenario allows it.
void Hud::WatchNextPlayer()
{
    World* world = World::Current();
    if (!mCanSwitchPlayers || !world || !mContext.ui)
    {
        return;
    }
    const PlayerManager& players = world->GetPlayerManager();
    const uint32_t count = players.GetPlayerCount();
    uint32_t watched = 0;
    while (watched < count && players.GetPlayerAt(watched)->GetID() != mLocalPlayerId)
    {
        ++watched;
    }
    for (uint32_t step = 1; step <= count; ++step)
    {
        const Player& next = *players.GetPlayerAt((watched + step) % count);
        if (mContext.ui->FindPlayerSlot(int(next.GetID())) >= 0) // a map may have more places than players
        {
            mContext.ui->SetLocalTeam(int(next.GetID()));
            mSelection.Clear();
            mBanners.Hide(mWatchedLine);
            mWatchedLine = Localizer::FormatText(WatchingText, TellApart(players, next));
            mBanners.Show(mWatchedLine);
            const std::vector<Entity*>& forces = next.GetEntities();
            const auto isInView = [&](const Entity* entity) {
                return mBattlefield.IsInView(entity->GetPosition());
            };
            if (!forces.empty() && std::ranges::none_of(forces, isInView)) // all would be dark
            {
                LookAt(FindMiddle(forces));
            }
            return;
        }
    }
}

const char* Hud::GetCursorName()
{
    if (!IsVisible())
    {
        return nullptr;
    }
    const Entity* target = mBattlefield.GetPointedAt();
    const Player* player = GetLocalPlayer();
    const bool isAttack =
        CanCommand() && player && target && IsEnemy(*target) && !mSelection.GetSquads(*player).empty();
    return isAttack || mIsAttackMoveNext ? "attack" : "default";
}

void Hud::LookAt(const Math::Vector3f& place)
{
    mBattlefield.LookAt(place, false);
}

void Hud::ToggleLargeMap()
{
    mIsLargeMapShown = !mIsLargeMapShown;
    UI::GenericWidget(ScreenName, "grpTacticalMap").SetVisible(mIsLargeMapShown);
}

void Hud::ShowMenu()
{
    if (mContext.ui)
    {
        mContext.ui->ShowPauseMenu();
    }
}

Direction::Goal Hud::GetGoal() const
{
    return mSecondsToLeave ? Direction::Goal() : mSimulation.GetDirection().goal;
}

bool Hud::IsMission() const
{
    return mSimulation.IsCampaign();
}

bool Hud::IsCampaignOpen() const
{
    return mContext.campaign && mContext.campaign->IsCampaignGame();
}

bool Hud::HasSupplies() const
{
    return !mSimulation.GetDirection().hidesSupplies;
}

bool Hud::HasVictoryPoints() const
{
    return !mSimulation.IsCampaign() && mSimulation.GetSetup().IsWinConditionEnabled("victory_points");
}

MathPrim::PackedColour Hud::GetSideColour(const Player* owner) const
{
    constexpr MathPrim::PackedColour own = 0xFF5C8CFF, ally = 0xFF58C868, enemy = 0xFFF04A38,
                                     neutral = 0xFFC8C4B4;
    const Player* player = GetLocalPlayer();
    if (!owner)
    {
        return neutral;
    }
    if (const auto chosen = mContext.ui ? mContext.ui->FindPlayerColour(owner->GetID()) : std::nullopt)
    {
        return *chosen;
    }
    if (!player) // nobody plays: the first side is blue
    {
        return owner->GetTeam() == 0 ? own : enemy;
    }
    if (owner == player)
    {
        return own;
    }
    if (World::Current()->AreEnemies(player, owner))
    {
        return enemy;
    }
    return ally;
}

// Notices -------------------------------------------------------------------------------------------------

void Hud::SetPlayerDropped(uint32_t id, int)
{
    World* world = World::Current();
    Player* player = world ? world->GetPlayerManager().GetPlayerFromID(id) : nullptr;
    if (!player || mSecondsToLeave) // to a player who leaves, all others seem to drop out
    {
        return;
    }
    mLeavers.insert(id);
    const Player* local = GetLocalPlayer();
    const Player* heir = mSimulation.FindHeir(*player);
    const bool isReplaced =
        player->HasForces() && mSimulation.GetPlayerDropBehavior() == int(DropBehavior::ComputerTakesOver);
    int text = PlayerLeftText;
    if (isReplaced)
    {
        const bool hasWon = local && !local->IsPlayerDead() && player->GetTeam() != local->GetTeam() &&
                            mSimulation.HasOutstayedOpponents(*local, mLeavers);
        text = hasWon ? OpponentLeftText : ComputerTookOverText;
    }
    else if (player->HasForces() && heir)
    {
        text = heir == local ? ForcesInheritedText : ForcesPassedOnText;
    }
    mBanners.ShowNotice(Localizer::FormatText(text, player->GetName(), heir ? heir->GetName() : u""));
}

void Hud::ShowSlowMachineNotice(uint32_t id, bool local)
{
    World* world = World::Current();
    const Player* player = world ? world->GetPlayerManager().GetPlayerFromID(id) : nullptr;
    if (local)
    {
        mBanners.ShowNotice(Localizer::GetString(OwnMachineSlowText));
    }
    else if (player)
    {
        mBanners.ShowNotice(Localizer::FormatText(MachineSlowText, player->GetName()));
    }
}

void Hud::OnLocalGameOver()
{
    HideMessage(Localizer::GetString(MatchBeatenText).c_str()); // the result says it larger
    if (mSecondsToLeave)
    {
        return;
    }
    mSecondsToLeave = LeaveSeconds;
    constexpr float battleMusicFade = 2; // seconds
    tonekit::MusicManager* music = tonekit::Singleton<tonekit::MusicManager>::instance();
    if (!music || !GetLocalPlayer())
    {
        return;
    }
    if (tonekit::soundsPaused()) // the battle's, for who gives up against others; they stay so
    {
        tonekit::pauseAllSounds(
            tonekit::Singleton<tonekit::VolumeManager>::instance()->groupIndex("LoadScreen"));
    }
    music->play(HasWon() ? "music/victory" : "music/defeat", 0, battleMusicFade);
}

std::u16string Hud::GetResultText() const
{
    if (!mSecondsToLeave)
    {
        return {};
    }
    World* world = World::Current();
    const bool isDraw = world && !mSimulation.IsCampaign() && IsEverybodyBeaten(*world);
    return Localizer::GetString(!GetLocalPlayer() ? MatchOverText
                                : isDraw          ? DrawText
                                : HasWon()        ? VictoryText
                                                  : DefeatText);
}

std::u16string Hud::GetReasonText() const
{
    World* world = World::Current();
    const Player* local = GetLocalPlayer();
    const bool hasWon = HasWon(), hasLost = local && local->GetResult() == int(PlayerResult::Killed);
    const Direction::Reason& told = mSimulation.GetDirection().reason;
    if (const int text = hasWon ? told.won : told.lost; local && text != 0)
    {
        return Localizer::GetString(text);
    }
    if (mSimulation.IsCampaign()) // its script had no time to tell
    {
        return hasLost && local->IsPlayerDead() ? Localizer::GetString(DestroyedText) : LocString();
    }
    if (!world || (!hasWon && !hasLost) || IsEverybodyBeaten(*world))
    {
        return {};
    }
    if (hasWon && hasLost) // against the computer player who took over
    {
        return Localizer::GetString(HadWonText);
    }
    const PlayerManager& players = world->GetPlayerManager();
    int reason = GivenUpText; // they have left, or a script has ended the match
    for (uint32_t i = 0; i < players.GetPlayerCount(); ++i)
    {
        const Player& player = *players.GetPlayerAt(i);
        const bool isLoser = (player.GetTeam() == local->GetTeam()) == hasLost;
        if (isLoser && player.GetResult() == int(PlayerResult::Killed))
        {
            const bool isOutOfPoints = HasVictoryPoints() && player.GetResource(VictoryPoints) <= 0;
            reason = isOutOfPoints ? hasWon ? EnemyOutOfPointsText : OutOfPointsText
                     : hasWon      ? EnemyDestroyedText
                                   : DestroyedText;
        }
    }
    return Localizer::GetString(reason);
}

bool Hud::HasWon() const
{
    const Player* player = GetLocalPlayer();
    return player && mSimulation.GetResult(*player) == PlayerResult::Won;
}

void Hud::SaveReplay()
{
    mSecondsToLeave = LeaveSeconds; // somebody is there
    if (mContext.ui)
    {
        mContext.ui->ShowSaveReplayPrompt();
    }
}

/// In a campaign a won mission makes way for the next one; a lost one begins again.
void Hud::Leave()
{
    mSecondsToLeave.reset();
    if (mContext.ui)
    {
        mContext.ui->LeaveGame(HasWon());
    }
}

// Orders --------------------------------------------------------------------------------------------------

Player* Hud::GetSelector() const
{
    Player* player = GetLocalPlayer();
    return player && !player->IsPlayerDead() && !mIsInputDisabled ? player : nullptr;
}

Player* Hud::GetCommander() const
{
    return CanCommand() ? GetSelector() : nullptr;
}

void Hud::Select(const std::vector<Entity*>& entities, bool add)
{
    const bool isKept = entities.empty() && SystemConfig::GetSetting("StickySelection") == 1;
    if (const Player* player = GetSelector(); player && !isKept)
    {
        mSelection.Select(*player, entities, add);
    }
}

Entity* Hud::GetProducer() const
{
    const Player* player = GetLocalPlayer();
    const auto canProduce = [](const Entity* entity) {
        return entity->GetController() && entity->GetController()->Get<ProducerExt>();
    };
    if (!player || player->IsPlayerDead())
    {
        return nullptr;
    }
    if (Entity* building = mSelection.GetBuilding(*player); building && canProduce(building))
    {
        return building;
    }
    const std::vector<Entity*>& entities = player->GetEntities();
    const auto found = std::find_if(entities.begin(), entities.end(), canProduce);
    return found != entities.end() ? *found : nullptr;
}

bool Hud::IsEnemy(const Entity& entity) const
{
    const Player* player = GetLocalPlayer();
    return player && entity.IsAlive() && entity.GetMaxHealth() > 0 &&
           World::Current()->MayAttack(player, entity);
}

/// Confirms an order with a marker and a sound.
void Hud::Acknowledge(Math::Vector2f place, bool isAttack)
{
    mBattlefield.MarkOrder(place, isAttack ? 0xE0FF5040 : 0xE0A8F070);
    tonekit::play(OrderSound);
}

void Hud::Refuse(int text)
{
    mBanners.ShowNotice(Localizer::GetString(text));
    tonekit::play(RefusalSound);
}

std::vector<Entity*> Hud::GetSelectedEntities() const
{
    const Player* player = GetLocalPlayer();
    std::vector<Entity*> entities;
    if (!player)
    {
        return entities;
    }
    for (const Squad* squad : mSelection.GetSquads(*player))
    {
        entities.insert(entities.end(), squad->GetEntities().begin(), squad->GetEntities().end());
    }
    if (Entity* building = mSelection.GetBuilding(*player))
    {
        entities.push_back(building);
    }
    return entities;
}

void Hud::OrderTo(Math::Vector2f place, Entity* target, bool append)
{
    Player* player = GetCommander();
    if (!player)
    {
        return;
    }
    PlayerOrders orders(mCommands, *player);
    Entity* building = mSelection.GetBuilding(*player);
    if (building)
    {
        orders.SetRallyPoint(*building, place);
    }
    const Selection::Squads squads = mSelection.GetSquads(*player);
    const bool isAttack = target && IsEnemy(*target) && !squads.empty();
    if (isAttack)
    {
        orders.Attack(squads, *target, append);
    }
    else
    {
        orders.Move(squads, place, append);
    }
    if (building || !squads.empty())
    {
        Acknowledge(place, isAttack);
    }
}

void Hud::PrepareAttackMove()
{
    const Player* player = GetCommander();
    mIsAttackMoveNext = player && !mSelection.GetSquads(*player).empty();
}

void Hud::AttackMove(Math::Vector2f place, Entity* target, bool append)
{
    if (target && target->GetOwner() && IsEnemy(*target))
    {
        OrderTo(place, target, append);
        return;
    }
    Player* player = GetCommander();
    const Selection::Squads squads = player ? mSelection.GetSquads(*player) : Selection::Squads();
    if (squads.empty())
    {
        return;
    }
    PlayerOrders(mCommands, *player).AttackMove(squads, place, append);
    Acknowledge(place, true);
}

void Hud::Stop()
{
    if (Player* player = GetCommander())
    {
        PlayerOrders(mCommands, *player).Stop(mSelection.GetSquads(*player));
    }
}

void Hud::Produce(uint8_t index)
{
    Player* player = GetCommander();
    Entity* building = player ? GetProducer() : nullptr;
    const auto* producer = building ? building->GetController()->Get<ProducerExt>() : nullptr;
    const PropertyBagGroup* group = producer ? producer->GetSquadGroup(index) : nullptr;
    const auto* squad = group ? group->FindBag<SquadBag>() : nullptr;
    if (!squad)
    {
        return;
    }
    if (player->GetResource(Supplies) < float(squad->cost))
    {
        Refuse(TooDearText);
    }
    else if (producer->GetQueue().size() >= ProducerExt::MaxQueue)
    {
        Refuse(QueueFullText);
    }
    else
    {
        PlayerOrders(mCommands, *player).Produce(*building, index);
    }
}

void Hud::CancelProduction(uint8_t index)
{
    Player* player = GetCommander();
    Entity* building = player ? GetProducer() : nullptr;
    if (!building)
    {
        return;
    }
    const std::vector<uint8_t>& queue = building->GetController()->Get<ProducerExt>()->GetQueue();
    const auto last = std::find(queue.rbegin(), queue.rend(), index);
    if (last != queue.rend())
    {
        PlayerOrders(mCommands, *player).CancelProduction(*building, uint8_t(queue.rend() - last - 1));
    }
}
}
