#include <cstdlib>

#include "kits/draw/Device.h"
#include "kits/host/Window.h"
#include "renderanim/PlayerColours.h"
#include "renderanim/light/LightManager.h"
#include "renderanim/model/ModelFiles.h"
#include "renderanim/model/PlayerColourOverride.h"
#include "renderanim/model/RenderModelInstance.h"
#include "renderanim/texture/Screenshot.h"
#include "scene/weather/Atmosphere.h"
#include "tools/makedata/Commands.h"
#include "tools/makedata/Models.h"
#include "tools/makedata/modeller/ModelFile.h"

// A model as the game draws it: eight views, its levels of detail and its wreck, then a strip for each
// animation.
namespace
{
using Math::Vector3f;

constexpr int SheetWidth = 1600, ViewsInRow = 4, FramesInStrip = 10;
constexpr int ViewSide = SheetWidth / ViewsInRow, FrameSide = SheetWidth / FramesInStrip;
constexpr int ViewRows = 3;
constexpr int SheetPlayer = 1000;
constexpr MathPrim::PackedColour SheetPlayerColour = 0xFF3A62C8;

/// In place of the null device that the tool starts with.
void StartDrawing(int height)
{
    sp::Device::Shutdown();
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    Plat::Window::Setup();
    sp::Device::InspectDevices({});
    if (!sp::Device::Setup(sp::Device::GetDeviceList().front(), "Data:Shaders", {}) ||
        sp::Device::Instance()->IsNull() ||
        !sp::Device::Instance()->SetMode({.width = SheetWidth, .height = uint32_t(height), .multisample = 4}))
    {
        throw std::runtime_error("there is nothing to draw with");
    }
}

/// The first one with the others merged into it, as an .abp file would have them.
Inv::ResourceRef LoadMerged(Arguments recipes)
{
    std::unique_ptr<ra::RenderModel> merged;
    for (const std::string& name : recipes)
    {
        Inv::ResourceRef part;
        ra::FetchRenderModel(Modeller::GetModelName(name, Modeller::LoadRecipe(RecipeFolder, name)).c_str(),
                             part);
        if (!part || (merged && !merged->Merge(part)))
        {
            throw std::runtime_error("the model " + name + " can't be used");
        }
        merged = merged ? std::move(merged) : std::make_unique<ra::RenderModel>(part);
    }
    merged->FinishLoad();
    merged->SetName("sheet");
    return Inv::Warehouse::AddResource(merged.release(), ra::RenderModelTypeInfo());
}

class Sheet
{
public:
    Sheet(const Inv::ResourceRef& model, int height) : mModel(model), mHeight(height)
    {
        ra::RenderModelInstance instance(mModel);
        instance.Reset();
        instance.Update(0.5f);
        instance.UpdatePose();
        instance.RefreshBounds();
        const MathPrim::OBBf& box = instance.GetBoundVolume().GetOBB();
        mCentre = box.centre;
        mRadius = Math::Length(box.half);
        mTall = box.half.y;
    }

    /// All around, the second row from as high as the player looks. Each column may have another look.
    void DrawViews()
    {
        for (int i = 0; i < 2 * ViewsInRow; ++i)
        {
            const auto instance = MakeInstance();
            instance->GetData().SetVariable(dca::GetKey("Variation"), float(i % ViewsInRow) / ViewsInRow);
            instance->Reset();
            const bool isHigh = i >= ViewsInRow;
            Draw(*instance, i % ViewsInRow * ViewSide, isHigh ? ViewSide : 0, ViewSide,
                 {isHigh ? 50.0f : 14.0f, 90 * float(i) + (isHigh ? 225.0f : 200.0f), 0});
        }
    }

    void DrawLevels(const Modeller::Value& recipe)
    {
        std::vector<float> distances{0};
        for (const Modeller::Value& level : recipe[recipe["decimate"] ? "decimate" : "levels"].GetList())
        {
            distances.push_back(level["from"].GetNumber() + 3);
        }
        distances.resize(ViewsInRow - 1, distances.back());
        for (int i = 0; i < ViewsInRow; ++i)
        {
            const auto instance = MakeInstance();
            if (i < int(distances.size()))
            {
                instance->SetLODValue(distances[size_t(i)]);
            }
            else
            {
                instance->GetData().SetState(dca::GetKey("Posture"), dca::GetKey("dead"));
            }
            instance->Reset();
            Draw(*instance, i * ViewSide, 2 * ViewSide, ViewSide, {32, 235, 0});
        }
    }

    /// With a stride the ground passes by, so that a sliding foot shows against its squares.
    void DrawStrip(int row, const std::string& name, float stride)
    {
        for (int i = 0; i < FramesInStrip; ++i)
        {
            const auto instance = MakeInstance();
            const ra::Anim* anim = instance->GetModel().GetBag().anims.Find(name);
            const float phase = float(i) / (FramesInStrip - 1);
            instance->Reset();
            ra::PlayStateHandle handle;
            instance->GetPlayList().Play({.anim = anim,
                                          .name = {},
                                          .mode = ra::PlayClamp,
                                          .start = std::min(phase, 0.999f),
                                          .rate = 0,
                                          .variable = {}},
                                         1, handle, INT_MAX);
            Draw(*instance, i * FrameSide, ViewRows * ViewSide + row * FrameSide, FrameSide, {12, 262, 0},
                 phase * stride);
        }
    }

private:
    std::unique_ptr<ra::RenderModelInstance> MakeInstance() const
    {
        auto instance = std::make_unique<ra::RenderModelInstance>(mModel);
        ra::AddPlayerColourOverride(instance.get(), SheetPlayer, SheetPlayerColour);
        return instance;
    }

    void DrawGround(float travelled) const
    {
        constexpr int half = 12;
        const float side = std::ceil(mRadius / 2) / 2;
        std::vector<sp::Vertex> vertices;
        for (int i = 0; i < 4 * half * half; ++i)
        {
            const int column = i % (2 * half) - half, row = i / (2 * half) - half;
            for (const int corner : {0, 1, 2, 2, 1, 3})
            {
                vertices.push_back({float(column + corner % 2) * side, 0,
                                    float(row + corner / 2) * side - travelled,
                                    (column + row) % 2 ? 0xFF77735A : 0xFF817D62, 0, 0});
            }
        }
        sp::Device::Instance()->Draw(nullptr, sp::DrawTriangles, vertices.data(), int(vertices.size()));
    }

    /// The model turns and the camera stays, so that the sun always stands over the camera's shoulder.
    void Draw(ra::RenderModelInstance& instance, int left, int top, int side, const Vector3f& view,
              float travelled = 0) const
    {
        constexpr float fieldOfView = 0.4f, cameraHeading = 250;
        const Math::Matrix43f world = Matrix43::RotationY((cameraHeading - view.y) * Math::Pi / 180);
        const Math::Matrix3f axes = Modeller::MakeTurn({view.x, cameraHeading, 0});
        // The corners of the box are mostly empty, the ends of a mast aren't.
        const float reach = std::max(mRadius * (side == ViewSide ? 0.9f : 1.05f), mTall * 1.15f);
        const float distance = reach / std::tan(fieldOfView / 2);
        MathPrim::Camera camera;
        camera.SetAspect(1);
        camera.SetFov(fieldOfView);
        camera.SetClipPlanes(distance / 8, distance * 8);
        camera.SetWorldTransform(
            Matrix4::Make(axes, MathPrim::TransformPoint(mCentre, world) - axes.row[2] * distance));

        sp::Device& device = *sp::Device::Instance();
        device.SetViewport({float(left) / SheetWidth, float(left + side) / SheetWidth,
                            float(top) / float(mHeight), float(top + side) / float(mHeight)});
        device.SetTransform(sp::ProjectionTransform, camera.projection);
        device.SetTransform(sp::ViewTransform, camera.view);
        device.SetTransform(sp::WorldTransform, Matrix4::FromMatrix43(world));
        DrawGround(travelled);
        instance.Update(0.5f);
        instance.UpdatePose();
        instance.UpdateLitObject(world, false);
        instance.Render();
    }

    Inv::ResourceRef mModel;
    int mHeight;
    Vector3f mCentre;
    float mRadius, mTall; // half of its diagonal, half of its height
};
}

void DrawSheet(Arguments names)
{
    if (names.empty())
    {
        throw std::runtime_error("name a recipe");
    }
    const Modeller::Value recipe = Modeller::LoadRecipe(RecipeFolder, names[0]);
    std::map<std::string, Modeller::Value> strips = recipe["animations"].GetFields();
    std::erase_if(strips, [](const auto& entry) {
        return !entry.second["seconds"] || entry.first.ends_with("_travel");
    });
    const int height = ViewRows * ViewSide + int(strips.size()) * FrameSide;
    StartDrawing(height);

    const ModelLibrary library;
    ra::RegisterPlayerColour(0, SheetPlayer, SheetPlayerColour, 0);
    ra::Atmosphere day;
    day.Load("Data:Art/Scenarios/Presets/Atmosphere/day", 0);
    day.Update(0);
    Sheet sheet(LoadMerged(names), height);
    library.RefuseWarnings();

    sp::Device& device = *sp::Device::Instance();
    device.BeginFrame();
    device.Clear(sp::ClearAll, 0xFFA9BCCB, 1, 0);
    sheet.DrawViews();
    sheet.DrawLevels(recipe);
    int row = 0;
    for (const auto& [name, animation] : strips)
    {
        sheet.DrawStrip(row++, name, animation["stride"].GetNumber(0) * recipe["enlarge"].GetNumber(1));
    }
    device.EndFrame();
    if (!ra::GrabScreenshot(("Data:Sheets\\" + names[0] + ".jpg").c_str(), 0, 0))
    {
        throw std::runtime_error("the sheet can't be written");
    }
    for (const auto& [name, animation] : strips)
    {
        std::printf("%s%s", name == strips.begin()->first ? "rows of animations, from the top: " : ", ",
                    name.c_str());
    }
    std::puts(strips.empty() ? "no animations" : "");
}
