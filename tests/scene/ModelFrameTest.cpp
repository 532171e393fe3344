/*
 * Draws single models inside a running match and judges them by pixel colours or by the level of
 * detail they took. Place asks the manager for an object under the "[prop]" prefix, PropFactory
 * turns that into a Prop, and the Prop gives its bounds in Init and draws itself in Render. See
 * draws, projects a world position through the camera and reads the pixel there, so Look has to
 * come before it. The tests mostly compare two readings with each other, such as before and after
 * a hit, which keeps them free of exact colours.
 */
#include "SceneFixture.h"
#include "kits/calc/Geometry.h"
#include "kits/core/Attributes.h"
#include "kits/core/SystemConfig.h"
#include "renderanim/commands/ScarCommands.h"
#include "renderanim/model/ModelFiles.h"
#include "renderanim/model/RenderModelInstance.h"
#include "scene/ObjectScarGE.h"
#include "scene/RenderConfig.h"

namespace
{
using Math::Vector3f;

/// One of the demo's models, standing still.
class Prop : public Viz::Object
{
public:
    Prop(int index, const char* name, const Math::Matrix43f& transform)
        : Object(index),
          instance(Inv::Warehouse::GetResource(name, ra::RenderModelTypeInfo()), nullptr, &attributes),
          mTransform(transform)
    {
        // The pose is brought up to date before the bound volume is read. That box is in the
        // model's own space, so it is moved by the transform and then wrapped in an axis-aligned
        // box, which Init hands to the manager.
        instance.Reset();
        instance.UpdatePose();
        instance.MarkScarActive();
        MathPrim::OBBf shape = instance.GetBoundVolume().GetOBB();
        OBB::Transform(shape, transform);
        box = MathPrim::BoundingBox::FromObb(shape);
    }

    void Init() override
    {
        Viz::Record& record = Viz::Manager::Get()->GetRecord(index);
        record.renderMask = Viz::Record::InWorld | Viz::Record::InShadows;
        record.ApplyMask();
        Viz::Manager::Get()->SetObjectBounds(this, box);
    }

    void Render(const Viz::View&) override
    {
        sp::Device& device = *sp::Device::Instance();
        // The level follows lodDistance at every draw, so a changed detail setting shows in the
        // next frame without making the prop anew.
        instance.SetLODValue(lodDistance);
        instance.UpdatePose();
        instance.UpdateLitObject(mTransform, false);
        device.PushTransform(sp::WorldTransform);
        device.SetTransform(sp::WorldTransform, Matrix4::FromMatrix43(mTransform));
        device.SetRenderState(sp::UnitStencilMask, ~0u);
        device.SetRenderState(sp::UnitStencilValue, side);
        // A side other than 0 draws as "occludes", scenery as "occludable". The option and the
        // world transform are popped after the draw, or the next object would inherit them.
        device.PushOption(KeyOf("unit_occlusion"), KeyOf(side ? "occludes" : "occludable"));
        instance.Render();
        device.PopOption(KeyOf("unit_occlusion"));
        device.PopTransform(sp::WorldTransform);
    }

    // Worked out at each call, because Place sets the side only after the object has been created
    // and a test may change it later.
    int GetLayer(int) const override { return side ? 2 : 3; }
    const Math::Matrix43f& GetTransform() const override { return mTransform; }
    ra::RenderModelInstance* GetModelInstance() override { return &instance; }

    /// Where a ray in the model's space meets it.
    void Shoot(const MathPrim::Rayf& ray, const char* scar, float radius)
    {
        // Ray and hit are in the model's space, so the marker is a plain translation to the hit,
        // and mTransform goes along separately for the place in the world. The projection gets
        // half the radius: 0.6 becomes 0.3. A miss is reported but doesn't end the call.
        Vector3f hit{};
        EXPECT_TRUE(instance.IntersectRay(ray, hit));
        ra::AddScarAtMarker(instance,
                            {.name = scar, .projection = {.radius = radius / 2, .randomRotation = true}},
                            Matrix43::FromTranslation(hit), mTransform, radius);
    }

    // Must stay above the instance, which is given its address in the constructor: members are
    // built in this order and destroyed in reverse.
    KeyValueContainer attributes;
    ra::RenderModelInstance instance;
    uint32_t side = 0; // as units mark their pixels; 0 for scenery

private:
    Math::Matrix43f mTransform;
};

struct PropFactory : Viz::Factory
{
    Viz::Object* CreateObject(const char* name, int index, int, const Math::Matrix43f& transform) override
    {
        // Whatever follows the bracket names the model: "[prop]tank" loads
        // "art/models/halvorn/tank". The name must contain a ']', which Place sees to.
        return new Prop(index, Fault::Format("art/models/halvorn/%s", std::strchr(name, ']') + 1).c_str(),
                        transform);
    }
    void DestroyObject(Viz::Object* object) override { delete object; }
};

/// Outlives the scene and the models in it.
struct ModelLayers
{
    ~ModelLayers()
    {
        DestroyRenderConfigCallback();
        SystemConfig::Shutdown();
        FilePath::RemoveAlias("data", "demo");
        // A static value, so it would carry over into the next test if it weren't put back.
        Viz::Manager::lodDistanceScale = 1;
    }
};

// The order of the bases matters. ModelLayers comes first, so its destructor runs last, after
// SceneGame has let go of the view, the match and the models.
class ModelFrameTest : private ModelLayers, public SceneGame
{
protected:
    void SetUp() override
    {
        StartDevice(true);
        FilePath::AddAlias("data", "demo", 0, FilePathHD::Create(DemoDataFolder(), StreamRead, false, false));
        SystemConfig::Initialize();
        CreateRenderConfigCallback();
        StartMatch();
        ObjectScarGE::Initialize();
        // Comes after StartMatch, which sets up the visual side and registers the ground's factory
        // with the same manager.
        Viz::Manager::Get()->RegisterFactory(new PropFactory, "[prop]");
    }
    // TearDown runs before the fixture's destructors, so the scars go while the match and its
    // models still exist.
    void TearDown() override { ObjectScarGE::Destroy(); }

    static Prop& Place(const char* model, const Vector3f& place, uint32_t side = 0)
    {
        // The cast holds because the prefix leads to PropFactory, which makes nothing but Props.
        // The object is deleted through that factory, so tests keep just the reference.
        auto& prop = static_cast<Prop&>(*Viz::Manager::Get()->CreateObject(
            (std::string("[prop]") + model).c_str(), Matrix43::FromTranslation(place)));
        prop.side = side;
        return prop;
    }

    MathPrim::Colour See(const Vector3f& place)
    {
        DrawFrame();
        DrawFrame();
        Vector3f seen;
        camera.WorldToNdc(place, seen);
        // Normalised coordinates run from -1 to 1 with y upwards, while rows count downwards,
        // hence 1 - y. The middle (0, 0) gives row 180 and column 320, index 180 * 640 + 320 =
        // 115520. The place has to lie inside the view.
        return MathPrim::Colour::FromPackedARGB(
            ReadFrame().at(size_t((1 - seen.y) / 2 * Height) * Width + size_t((seen.x + 1) / 2 * Width)));
    }
};

TEST_F(ModelFrameTest, ATankShowsWhereItWasHit)
{
    const Vector3f place{0, 0, -12};
    Prop& tank = Place("tank", place, 8);
    Look(place + Vector3f{6, 4, 3}, place + Vector3f{0, 1, 0});
    const MathPrim::Rayf shell{{5, 1.3f, -0.6f}, {-1, 0, 0}};
    Vector3f hit{};
    ASSERT_TRUE(tank.instance.IntersectRay(shell, hit));
    // The tank is only moved, not turned, so place + hit is the same point in the world. Its green
    // is read before the first shot as the measure for later.
    const float paint = See(place + hit).g;

    tank.Shoot(shell, "shell", 0.6f);
    tank.Shoot({{0.2f, 1.2f, 6}, {0, 0, -1}}, "default_scar", 1);
    tank.Shoot({{5, 2, 0}, {-1, 0, 0}}, "shell", 0.6f);
    tank.Shoot({{5, 1.3f, 1.2f}, {-1, 0, 0}}, "bullet", 0.12f);
    EXPECT_LT(See(place + hit).g, paint / 2);
}

TEST_F(ModelFrameTest, AUnitBehindAHouseShowsInTheColourOfItsSide)
{
    // away from the supply point in the middle of the map
    Prop& tank = Place("tank", {2, 0, 68}, 24);
    Place("house", {0, 0, 60});
    Place("oak", {9, 0, 62});
    Look({0, 9, 38}, {0, 1, 64});
    // Both points are at the tank's depth behind the house. The first is on the tank, the second 4
    // units to its left, where only the house should be seen.
    const Vector3f covered{2, 1, 68}, uncovered{-2, 1, 68};
    const MathPrim::Colour enemy = See(covered), house = See(uncovered);
    EXPECT_GT(enemy.r, enemy.b + 0.3f);
    tank.side = 8;
    const MathPrim::Colour own = See(covered);
    EXPECT_GT(own.b, own.r + 0.1f);
    // Compared exactly: changing the tank's side must not touch a pixel of the house where no tank
    // is behind it.
    EXPECT_EQ(See(uncovered).ToPacked(), house.ToPacked());
}

TEST_F(ModelFrameTest, LeavesThrowTheirShadowOnEveryLevelOfDetail)
{
    const Vector3f foot{0, 0, -20}, sun = match->scene->GetAtmosphere()->GetDirectionToSun();
    // Where the shadow of a point 5 above the foot meets flat ground. With a sun direction of
    // (0.6, 0.8, 0) the factor is 5 / 0.8 = 6.25 and the shadow falls 3.75 to the negative x side.
    // The sun must be above the horizon.
    const Vector3f underTheCrown = foot - Vector3f{sun.x, 0, sun.z} * (5 / sun.y);
    // The eye is the foot mirrored about the shadowed spot and raised by 3, so it looks back
    // towards the tree and the tree doesn't stand in the way.
    Look(underTheCrown * 2 - foot + Vector3f{0, 3, 0}, underTheCrown);
    // Read before the oak is planted, so this is the same ground in full light.
    const float lit = See(underTheCrown).g;
    Place("oak", foot);
    for (const uint32_t detail : {0u, 1u, 2u})
    {
        SystemConfig::SetSetting(KeyOf("TreeDetail"), detail);
        EXPECT_LT(See(underTheCrown).g, 0.8f * lit);
    }
}

TEST_F(ModelFrameTest, TheSettingOfDetailMovesTheLevels)
{
    Prop& tank = Place("tank", {0, 0, 0}, 8);
    Look({0, 50, -50}, {0, 0, 0});
    std::vector<int> levels;
    for (const uint32_t detail : {0u, 511u})
    {
        SystemConfig::SetSetting(KeyOf("ModelDetail"), detail);
        DrawFrame();
        levels.push_back(tank.instance.GetLODLevel());
    }
    // A higher setting must give a lower level number, that is, the finer model at the same
    // distance.
    EXPECT_GT(levels[0], levels[1]);
}
}
