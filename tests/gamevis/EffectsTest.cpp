/*
 * Stages small battles in a match that is really drawn and checks which effects appear, when they
 * stay away and what they leave behind. MatchWithEffects loads the match, sends squads and points
 * the camera; its Watch steps the time and gathers the names and classes of the effects it finds
 * among the Viz objects. The fixture brings up the game, a screen and the FXManager first, so a
 * match is created inside a test and is gone before the manager shuts down.
 */
#include "SeenMatch.h"
#include "fx/FXManager.h"
#include "fx/FXVizObject.h"
#include "fx/data/FXRepository.h"
#include "gamevis/MatchEffects.h"
#include "kits/fault/TestLog.h"
#include "kits/world/PropertyBags.h"
#include "scene/GameView.h"
#include "scene/weather/Atmosphere.h"
#include "viz/Manager.h"

namespace
{
class MatchWithEffects : public SeenMatch
{
public:
    MatchWithEffects()
    {
        // Registered before Start, so that the match finds the effects when it is created.
        MatchEffects::Register();
        Start();
        Load();
        me = game.GetLocalPlayer();
        enemy = game.GetWorld()->GetPlayerManager().GetPlayerAt(1);
    }

    // Places a squad at one point and has it fight its way to another. The name completes a
    // property group, as in "sbps\halvorn\tank". The world keeps the squad; the caller just gets a
    // pointer to it.
    Squad* SendSquad(const std::string& squad, Player* owner, Math::Vector2f from, Math::Vector2f to)
    {
        Squad* sent = game.GetWorld()->SpawnSquad(
            PropertyBagGroupManager::Instance()->GetGroup(("sbps\\halvorn\\" + squad).c_str()), owner, from);
        sent->GetController()->GetOrders().Give({Order::AttackMove, to}, false);
        return sent;
    }

    void LookAt(const Math::Vector3f& place, float distance)
    {
        CameraMan& camera = MatchCamera::Get()->man;
        camera.GetFocus(place);
        camera.SetDistance(distance);
        // Jumps to the new view at once, and the frame after it draws from there, so checks don't
        // catch the camera on its way.
        camera.SnapToTarget();
        RunFrame();
    }

    /// Four tanks of the player drive across the river at two of the enemy's; both have riflemen.
    void StartFight()
    {
        // The shift has opposite signs on the two axes, which puts a pair side by side across the
        // diagonal: the player's front tanks stand at (-15, -9) and (-9, -15).
        for (const float shift : {-3.f, 3.f})
        {
            SendSquad("tank", me, {-12 + shift, -12 - shift}, {8, 8});
            SendSquad("tank", me, {-18 + shift, -18 - shift}, {8, 8});
            SendSquad("tank", enemy, {22 + shift, 22 - shift}, {14, 14});
        }
        SendSquad("rifles", me, {-4, -12}, {10, 4});
        SendSquad("rifles", enemy, {24, 14}, {10, 4});
        LookAt({2, 0, 2}, 50);
    }

    /// Notes the effects that are shown meanwhile, and the classes of all their parts.
    void Watch(float seconds)
    {
        // Steps by half a simulation frame, so effects are also looked at between two steps of the
        // world.
        for (float passed = 0; passed < seconds; passed += World::FrameSeconds / 2)
        {
            Update(World::FrameSeconds / 2);
            for (const FXObject* effect : GetEffects())
            {
                (effect->IsVisible() ? shown : hidden).insert(effect->GetType().GetRootName());
                // Classes are noted for hidden effects too, whereas the names are kept apart. One
                // name can end up in both sets if its visibility changes or differs between two
                // effects.
                NoteClasses(*effect);
            }
        }
    }

    // Gathers the effects afresh from the objects known to Viz, skipping those of other kinds. The
    // pointers are borrowed and are meant for use before the next update.
    static std::vector<const FXObject*> GetEffects()
    {
        std::vector<const FXObject*> effects;
        for (const Viz::Object* object : Viz::Manager::Get()->GetObjects())
        {
            if (const auto* effect = dynamic_cast<const FXVizObject*>(object))
            {
                effects.push_back(&effect->GetEffect());
            }
        }
        return effects;
    }

    Player *me = nullptr, *enemy = nullptr;
    // These sets grow over all calls of Watch in a match. A check that something is absent must
    // therefore come before the step that makes it appear.
    std::set<std::string> shown, hidden, classes;

private:
    // Walks down the tree of parts, so the classes inside a combined effect are found as well.
    void NoteClasses(const FXObject& effect)
    {
        classes.insert(Dictionary::Instance().GetString(effect.GetType().GetRegistration().key));
        for (const FXObject* child = effect.GetFirstChild(); child; child = effect.GetNextChild(*child))
        {
            NoteClasses(*child);
        }
    }
};

class EffectsOfAMatch : public testing::Test
{
protected:
    // The order matters: the screen is built once the game is there, and the effects come last. On
    // the way out they are shut down before the screen, a member, is destroyed.
    EffectsOfAMatch()
    {
        TestGame::Get();
        screen.emplace(320, 180);
        EXPECT_TRUE(FXManager::Initialize());
    }
    ~EffectsOfAMatch() override { FXManager::ShutDown(); }

    std::optional<Screen> screen;
};

TEST_F(EffectsOfAMatch, AFightInTheRainStartsEveryKind)
{
    const Fault::TestLog log;
    MatchWithEffects match;
    match.game.GetVis()->GetView()->GetAtmosphere()->Load("Data:Art/Scenarios/Presets/Atmosphere/rain.lua",
                                                          0);
    match.StartFight();
    match.SendSquad("tank", match.me, {3, -12}, {12, -8}); // into the shallows
    match.SendSquad("rifles", match.me, {-12, -2}, {-13, 6});
    match.Watch(45);
    for (const char* effect :
         {"rifle_flash", "tracer", "cannon_flash", "shell", "shell_hit", "blast", "explosion", "wreck_smoke",
          "exhaust", "wake", "wading", "chimney_smoke", "night_flare", "rain_ground", "rain_water"})
    {
        EXPECT_TRUE(match.shown.contains(effect)) << effect;
    }
    const auto isDust = [](const auto& name) { return name.starts_with("dust_"); };
    // Wet ground raises no dust. This is asked before the weather changes, because the names seen
    // so far are kept.
    EXPECT_FALSE(std::ranges::any_of(match.shown, isDust));
    match.game.GetVis()->GetView()->GetAtmosphere()->Load("Data:Art/Scenarios/Presets/Atmosphere/day.lua", 0);
    match.SendSquad("tank", match.me, {-16, -16}, {-30, -30});
    match.Watch(3);
    EXPECT_TRUE(std::ranges::any_of(match.shown, isDust));
    // Compared as a whole set, so a class that no longer appears fails the test just as an
    // unexpected one does.
    EXPECT_EQ(match.classes,
              (std::set<std::string>{"FXBeamType", "FXComboType", "FXDisplacementType",
                                     "FXExperimentalRingType", "FXLensFlareType", "FXLightType", "FXMeshType",
                                     "FXRingType", "FXSprayType", "FXStreamerType", "FXTrailType"}));
    EXPECT_EQ(log.Lines(ArtChannel), std::vector<std::string>());

    match.game.RequestPause(true, true);
    match.Watch(0.5f);
    // Counted half a second into the pause, when effects that were just changing have settled.
    // Five more seconds must then neither add nor end one.
    const int alive = FXObject::GetLiveCount();
    match.Watch(5);
    EXPECT_EQ(FXObject::GetLiveCount(), alive);
}

TEST_F(EffectsOfAMatch, AFlareLightsTheGroundUnlessItIsHidden)
{
    MatchWithEffects match;
    match.game.GetVis()->GetView()->GetAtmosphere()->Load("Data:Art/Scenarios/Presets/Atmosphere/night.lua",
                                                          0);
    const Math::Vector3f place = match.me->GetSquads().front()->GetEntities().front()->GetPosition();
    match.LookAt(place, 40);
    // Runs a second first, so that a change just made can reach the picture. Green is the second
    // lowest byte: 0x336699 gives 0x66, or 102. The sorted values are then read in the middle.
    const auto getMedianGreen = [&match] { // which the flare's own image doesn't move
        match.RunSeconds(1);
        std::vector<uint32_t> greens = match.ReadFrame();
        std::ranges::transform(greens, greens.begin(), [](uint32_t pixel) { return pixel >> 8 & 255; });
        std::ranges::sort(greens);
        return int(greens[greens.size() / 2]);
    };
    const int dark = getMedianGreen();
    FXObjectManagerInterface& objects = FXManager::Instance()->GetObjectManager();
    const FXHandle flare = FXManager::Instance()->Spawn("night_flare", Matrix43::FromTranslation(place));
    flare.Start(objects);
    EXPECT_GT(getMedianGreen(), dark + 5);
    // The flare is hidden and not ended. The ground must fall back to within one step of its dark
    // value, which shows that the light goes with the visibility.
    flare.SetVisible(false);
    flare.Refresh(objects);
    EXPECT_NEAR(getMedianGreen(), dark, 1);
}

TEST_F(EffectsOfAMatch, StartWhereACinematicLooks)
{
    MatchWithEffects match;
    match.LookAt({-90, 0, -90}, 20);
    FXManager& effects = *FXManager::Instance();
    FXObjectManagerInterface::SpawnFilterInterface& filter = *effects.GetObjectManager().GetSpawnFilter();
    // Asks the filter whether an explosion at (60, 0, 60) may start. The match camera looks at
    // (-90, 0, -90), some 212 units away, so the first answer is no.
    const auto isStarted = [&] {
        return filter.Test(dynamic_cast<FXType&>(*effects.TypeGetPrepared("explosion")),
                           Matrix43::FromTranslation({60, 0, 60}), 1, 1);
    };
    EXPECT_FALSE(isStarted());
    // A copy, so the match camera keeps its place and the changed answer can come from the view's
    // current camera alone.
    MathPrim::Camera other = MatchCamera::Get()->man;
    other.SetWorldTransform(Matrix4::FromMatrix43(Matrix43::LookAt({60, 30, 40}, {60, 0, 60}, {0, 1, 0})));
    match.game.GetVis()->GetView()->currentCamera = &other;
    EXPECT_TRUE(isStarted());
    // The view holds a plain pointer to the local camera, which is destroyed before the match. It
    // must point back by then.
    match.game.GetVis()->GetView()->currentCamera = &MatchCamera::Get()->man;
}

TEST_F(EffectsOfAMatch, GiveNoHiddenEnemyAway)
{
    MatchWithEffects match;
    const Entity* tank = match.SendSquad("tank", match.enemy, {40, 40}, {20, 50})->GetEntities().front();
    // The camera looks straight at the tank, so distance can't be the reason when its exhaust is
    // missing.
    match.LookAt(tank->GetPosition(), 50);
    match.Watch(3);
    ASSERT_FALSE(tank->GetAnimator()->IsVisible());
    EXPECT_FALSE(match.shown.contains("exhaust"));

    // The riflemen are sent to where they already stand. They stay there and bring the tank into
    // sight.
    match.SendSquad("rifles", match.me, {10, 30}, {10, 30});
    match.Watch(1);
    ASSERT_TRUE(tank->GetAnimator()->IsVisible());
    EXPECT_TRUE(match.shown.contains("exhaust"));
}

TEST_F(EffectsOfAMatch, ChangeNoChecksumAndLeaveNothingBehind)
{
    const int typesBefore = FXType::GetLiveTypeCount();
    std::set<uint32_t> checksums;
    // Density 3 and 0 leave spawning on, and even at 0 some effects must be alive. With -1
    // spawning is off and the density passed on is raised to 0.
    for (const int density : {3, 0, -1})
    {
        FXManager::Instance()->SetSpawningEnabled(density >= 0);
        FXManager::Instance()->ApplyDensity(uint32_t(std::max(density, 0)));
        {
            // The inner block ends the match before the counts below, which must find no effect
            // left over from it.
            MatchWithEffects match;
            match.StartFight();
            match.Watch(8);
            match.RunFrame();
            EXPECT_EQ(FXObject::GetLiveCount() > 0, density >= 0);
            checksums.insert(match.game.GetWorld()->ComputeChecksum());
        }
        EXPECT_EQ(FXObject::GetLiveCount(), 0);
        EXPECT_EQ(FXVizObject::GetLiveCount(), 0);
        EXPECT_LE(FXType::GetLiveTypeCount(), typesBefore);
    }
    // Three runs of the same fight must give one checksum, whatever the effects did. Otherwise
    // machines with different settings would drift apart.
    EXPECT_EQ(checksums.size(), 1u);
}
}
