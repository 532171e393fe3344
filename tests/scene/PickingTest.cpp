/*
 * Turns world positions into screen positions and checks what the camera's picking finds there:
 * units, ground or nothing. SetUp spawns a tank and a rifleman, aims the camera and passes one
 * frame, after which GetScreenPlace can supply the points. The last test plays the same match with
 * and without the visual side and expects equal records.
 */
#include "SceneFixture.h"
#include "kits/world/Player.h"
#include "scene/camera/CameraHitTesting.h"

namespace
{
/// Without a screen all is there but the frame.
class PickingTest : public SceneGame
{
protected:
    void SetUp() override
    {
        StartDevice(false);
        StartMatch();
        World& world = match->GetWorld();
        Player* player = world.GetPlayerManager().GetPlayerAt(0);
        tank = world.SpawnEntity(Group("ebps\\halvorn\\tank"), player, {0, 60});
        soldier = world.SpawnEntity(Group("ebps\\halvorn\\rifleman"), player, {8, 60});
        Look({0, 30, 25}, {0, 0, 60});
        // Even with nothing drawn, a frame commits the pending visuals of the new entities and
        // updates the objects, so the picks have something to meet.
        DrawFrame();
    }

    Math::Vector2f GetScreenPlace(const Math::Vector3f& place) const
    {
        Math::Vector3f seen;
        camera.WorldToNdc(place, seen);
        // From -1..1 with y up to 0..1 with y down: the middle becomes (0.5, 0.5) and the top left
        // corner (-1, 1) becomes (0, 0).
        return {(seen.x + 1) / 2, (1 - seen.y) / 2};
    }

    Entity* tank = nullptr;
    Entity* soldier = nullptr;
};

TEST_F(PickingTest, FindsUnitsAndGround)
{
    CameraHitTestingImpl picking(camera, match->GetWorld());
    const Math::Vector2f onTank = GetScreenPlace(tank->GetPosition() + Math::Vector3f{0, 1, 0});
    EXPECT_EQ(picking.PickEntity(onTank.x, onTank.y), tank);
    const Math::Vector2f beside = GetScreenPlace(soldier->GetPosition() + Math::Vector3f{0.6f, 1, 0});
    EXPECT_EQ(picking.PickEntity(beside.x, beside.y), soldier) << "small units forgive a few pixels";
    const Math::Vector2f onGround = GetScreenPlace({4, 0, 50});
    EXPECT_EQ(picking.PickEntity(onGround.x, onGround.y), nullptr);

    Math::Vector3f place;
    ASSERT_TRUE(picking.PickGround(onGround.x, onGround.y, place));
    EXPECT_LT(Math::Length(place - Math::Vector3f{4, 0, 50}), 0.1f);
    // Far above the upper edge: -3 corresponds to 7 in normalised coordinates, where the screen
    // ends at 1.
    EXPECT_FALSE(picking.PickGround(0.5f, -3, place)) << "the sky";

    EntityGroupTemp group;
    picking.PickRect({0, 1, 0, 1}, group);
    // The rectangle is the whole screen. Counting leaves the order open and lets other entities be
    // in the group too.
    EXPECT_TRUE(std::count(group.begin(), group.end(), tank) &&
                std::count(group.begin(), group.end(), soldier));

    tank->Kill();
    EXPECT_NE(picking.PickEntity(onTank.x, onTank.y), tank) << "the dead can't be commanded";
}

TEST_F(PickingTest, AUnitIsFoundThroughATree)
{
    const Math::Vector3f middle = tank->GetPosition() + Math::Vector3f{0, 1, 0};
    const Math::Vector2f onTank = GetScreenPlace(middle);
    const Entity* tree = match->GetWorld().SpawnEntity(Group("ebps\\halvorn\\oak"), nullptr, {0, 53});
    DrawFrame();
    CameraHitTestingImpl picking(camera, match->GetWorld());
    float distance = 0;
    // The oak at z 53 stands between the camera at 25 and the tank at 60. Pick returns the nearest
    // thing, the tree, while PickEntity has to look past it.
    ASSERT_EQ(picking.Pick(onTank, distance)->GetAnimator(), tree->GetAnimator());
    EXPECT_EQ(picking.PickEntity(onTank.x, onTank.y), tank);
}

TEST_F(PickingTest, NothingSeenChangesTheSimulation)
{
    const std::vector<uint32_t> watched = match->Play(200);
    // The view was built on the match's scene, so it goes first. The fixture's destructor resets
    // both again, which does no harm to empty pointers.
    view.reset();
    match.reset();
    SimInterfaceImp::Instance().SetAnimatorFactory(nullptr);
    WorldScenery::Install(nullptr);
    match = Load(GetManager().FindScenarioDesc(-1, "field"));
    ASSERT_TRUE(match);
    World& world = match->GetWorld();
    Player* player = world.GetPlayerManager().GetPlayerAt(0);
    // Same groups, player, places and order as in SetUp. Any difference here would change the
    // record for reasons that have nothing to do with the visuals.
    world.SpawnEntity(Group("ebps\\halvorn\\tank"), player, {0, 60});
    world.SpawnEntity(Group("ebps\\halvorn\\rifleman"), player, {8, 60});
    EXPECT_EQ(match->Play(200), watched);
}
}
