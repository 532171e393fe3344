#pragma once

#include <numeric>

#include "dca/CommandDatabase.h"

#include "renderanim/Material.h"
#include "renderanim/mesh/RawTriangleMesh.h"
#include "renderanim/model/ModelFiles.h"
#include "renderanim/model/ModelWriter.h"
#include "renderanim/model/RenderModelInstance.h"
#include "renderanim/startup/Init.h"
#include "tests/kits/core/TempFolder.h"
#include "tests/kits/draw/TestDevice.h"
#include "tests/renderanim/anim/TestAnims.h"

/// Device, commands and model services, with an empty folder for model files in front of the game's own data.
class ModelServices
{
public:
    static constexpr int ScreenSide = 128;

    explicit ModelServices(bool draws = false) : device(StartTestDevice(draws, ScreenSide, ScreenSide))
    {
        FilePath::AddAlias("data", "game", 0,
                           FilePathHD::Create(WrittenDataFolder(), StreamRead, false, false));
        if (!device || !dca::CommandBPDatabase::Setup("Data:") || !ra::Init::Setup("Data:"))
        {
            throw std::runtime_error("The services of the models did not start.");
        }
    }

    ~ModelServices()
    {
        Inv::Shutdown();
        ra::Init::Shutdown();
        dca::CommandBPDatabase::Shutdown();
        sp::Device::Shutdown();
    }

    TempFolder folder{"data"};
    sp::Device* const device;
};

inline dca::Command MakeCommand(const char* name, std::initializer_list<const char*> values)
{
    dca::Command command{dca::CommandBPDatabase::Instance()->FindCommandBP(name), 0, {}};
    for (const char* value : values)
    {
        command.values.push_back(dca::Command::MakeValue(value));
    }
    command.values.resize(command.blueprint->parameters.size(), dca::Command::MakeValue(""));
    return command;
}

/// An action that counts in the variable of its own name.
inline void AddCounter(ra::RenderModel& model, const char* name)
{
    model.GetData().AddVariable({dca::GetKey(name), 0, 0, 1e6f});
    model.GetActions().AddAction({dca::GetKey(name), {MakeCommand("addtovariable", {name, "1"})}});
}

/// A part with a square of side 0.5, facing -z, around each of the bones. It has the material "cloth".
inline void AddSquares(ra::RenderModel& model, const char* name, const std::vector<int>& bones)
{
    ra::ObjectBag& bag = model.GetBag();
    if (!model.GetRootMesh())
    {
        model.SetRootMesh(std::make_unique<ra::MeshGroup>());
        model.GetRootMesh()->SetName("root");
        ra::Material* cloth = bag.materials.Add(std::make_unique<ra::Material>());
        cloth->SetName("cloth");
        cloth->SetShader("model");
    }
    auto mesh = std::make_unique<ra::RawTriangleMesh>();
    mesh->SetName(name);
    mesh->material = bag.materials.Get(0);
    for (const int index : bones)
    {
        const ra::Bone& bone = model.GetSkeleton()->GetBone(size_t(index));
        const auto first = uint32_t(mesh->positions.size());
        for (const Math::Vector2f corner : {Math::Vector2f{0, 0}, {1, 0}, {0, 1}, {1, 1}})
        {
            // Slanted a little, so that the whole has a depth.
            mesh->positions.push_back(bone.model.row[3] + Math::Vector3f{corner.x / 2 - 0.25f,
                                                                         corner.y / 2 - 0.25f,
                                                                         corner.y / 10 - 0.05f});
            mesh->texCoords[0].push_back(corner);
            ra::Influence& influence = mesh->influences.emplace_back();
            influence.bone[0] = uint32_t(mesh->bones.size());
            influence.weight[0] = 1;
        }
        mesh->AddTriangle(first, first + 2, first + 1);
        mesh->AddTriangle(first + 1, first + 2, first + 3);
        mesh->bones.push_back({bone.model, {bone.name, bone.poseKey}});
    }
    model.GetRootMesh()->AddSubMesh({name, bag.meshes.Add(std::move(mesh))});
}

/// Bones of the soldier. Shoulder and hip are at (0, 2, 0) and (0, 1, 0); hand and foot hang a unit below
/// them, a unit to either side. The rest are a tail, for the size of a real skeleton.
enum SoldierBone
{
    Pelvis,
    Shoulder,
    Hand,
    Hip,
    Foot,
    SoldierBoneCount = 18
};

inline std::unique_ptr<ra::Skeleton> MakeSoldierSkeleton()
{
    auto skeleton = std::make_unique<ra::Skeleton>();
    skeleton->AddBone("Man_MetaRig_Pelvis", -1, Matrix43::FromTranslation({0, 1, 0}));
    skeleton->AddBone("shoulder", Pelvis, Matrix43::FromTranslation({0, 1, 0}));
    skeleton->AddBone("Man_MetaRig_Hand", Shoulder, Matrix43::FromTranslation({1, -1, 0}));
    skeleton->AddBone("hip", Pelvis, Math::Identity43);
    skeleton->AddBone("foot", Hip, Matrix43::FromTranslation({-1, -1, 0}));
    for (int i = Foot + 1; i < SoldierBoneCount; ++i)
    {
        skeleton->AddBone("tail" + std::to_string(i), i == Foot + 1 ? Pelvis : i - 1,
                          Matrix43::FromTranslation({0, 0, 0.1f}));
    }
    skeleton->FinishSkeleton();
    return skeleton;
}

/// A second, in 24 steps, in which the bones turn about z by angle(time).
template<class AnimType, class Angle>
void AddTurning(ra::RenderModel& model, const char* name, const std::vector<int>& bones, const Angle& angle)
{
    auto anim = std::make_unique<AnimType>(name, 1.f);
    for (const int index : bones)
    {
        const ra::Bone& bone = model.GetSkeleton()->GetBone(size_t(index));
        std::vector<float> times;
        std::vector<ra::TransformSample> samples;
        for (int key = 0; key <= 24; ++key)
        {
            times.push_back(float(key) / 24);
            samples.push_back({TurnAboutZ(index == Pelvis ? 0 : angle(times.back())), bone.local.row[3]});
        }
        anim->AddChannel(bone.poseKey, times, samples);
    }
    model.GetBag().anims.Add(std::move(anim));
}

/// Walks one stride for each unit of "Speed", and counts its "steps". While its "Posture" is "aim" the hand
/// is at (1, 3, 0). Parts: "body", beyond a distance of 10 "far", and when it is "dead" also "cross".
inline std::unique_ptr<ra::RenderModel> MakeSoldier()
{
    auto model = std::make_unique<ra::RenderModel>();
    model->SetName("soldier");
    model->SetSkeleton(MakeSoldierSkeleton());
    std::vector<int> allBones(SoldierBoneCount);
    std::iota(allBones.begin(), allBones.end(), 0);
    AddSquares(*model, "body", allBones);
    AddSquares(*model, "far", {Foot});
    AddSquares(*model, "cross", {Shoulder});
    model->AddMarker({KeyOf("muzzle"), KeyOf("Man_MetaRig_Hand"), Matrix43::FromTranslation({0, 0, 2})});

    dca::DataBP& data = model->GetData();
    data.AddVariable({dca::GetKey("Speed")});
    data.AddVariable({dca::GetKey("LOD")});
    for (const char* state : {"idle", "aim", "dead"})
    {
        data.AddState(dca::GetKey("Posture"), dca::GetKey(state));
    }
    AddCounter(*model, "steps");

    AddTurning<ra::KeyFramedAnim>(*model, "idle", allBones, [](float) { return 0.f; });
    AddTurning<ra::CompressedAnim>(*model, "walk", allBones,
                                   [](float t) { return std::sin(t * Math::TwoPi) * Math::HalfPi; });
    AddTurning<ra::KeyFramedAnim>(*model, "aim", {Shoulder}, [](float) { return Math::HalfPi; });
    ra::MotionTreeNode walk = MakeLeaf("walk", WhenAbove("Speed", 0));
    walk.play.variableMode = ra::VariableRate;
    walk.play.variable = dca::GetKey("Speed");
    model->GetMotionTree().root.children = {MakeFirst("legs", {walk, MakeLeaf("idle")}),
                                            MakeLeaf("aim", WhenIn("Posture", "aim"))};
    model->GetAnimEvents().AddAnimEvent({dca::GetKey("walk"), 0.4f, dca::GetKey("steps")});
    model->GetAnimEvents().AddAnimEvent({dca::GetKey("walk"), 0.9f, dca::GetKey("steps")});

    model->GetMeshSelectors().AddSelector(dca::GetKey("grave"), {dca::GetKey("cross")},
                                          WhenIn("Posture", "dead"));
    ra::LODSelector levels{
        KeyOf("detail"), {{KeyOf("body"), BitArray(2)}, {KeyOf("far"), BitArray(2)}}, {10}};
    levels.parts[0].levels.Set(0, true);
    levels.parts[1].levels.Set(1, true);
    model->GetLODSelectors().AddLODSelector(levels);
    return model;
}

/// Writes the model's file and loads it from there.
inline Inv::ResourceRef SaveAndFetch(const char* name, const ra::RenderModel& model,
                                     const ra::ModelFileExtras& extras = {})
{
    ra::SaveModel(name, model, extras);
    return Inv::Warehouse::GetResource(name, ra::RenderModelTypeInfo());
}
