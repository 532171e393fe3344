/*
 * Builds small models with known geometry and gives the structure tests a fixture to spawn, draw
 * and hit them. The larger models start from MakeBareModel, whose material AddNamed hands to the
 * meshes it puts in the model's bag; the bag owns these, while groups and the root point to them.
 * StructureTest turns a model into an instance and reads the results back as draw records or ray
 * depths. Positions follow from a part's number, so an expected value can be worked out by hand.
 */
#pragma once

#include "kits/core/SystemConfig.h"
#include "kits/fault/Crash.h"
#include "renderanim/mesh/MeshGroupInstance.h"
#include "renderanim/structures/DestructibleBuildingMesh.h"
#include "renderanim/structures/MergedMesh.h"
#include "renderanim/structures/MergedMeshBuilder.h"
#include "renderanim/structures/StructureLoaders.h"
#include "tests/renderanim/mesh/TestMeshes.h"
#include "tests/renderanim/model/TestModels.h"

// Takes the first material of the bag, so the model needs one before this is called. The bag owns
// the mesh, and the reference holds as long as the mesh stays there.
template<class T> T& AddNamed(ra::RenderModel& model, const std::string& name)
{
    auto mesh = std::make_unique<T>();
    mesh->SetName(name.c_str());
    mesh->material = model.GetBag().materials.Get(0);
    return static_cast<T&>(*model.GetBag().meshes.Add(std::move(mesh)));
}

inline std::unique_ptr<ra::RenderModel> MakeBareModel(const char* shader = "model")
{
    auto model = std::make_unique<ra::RenderModel>();
    model->SetRootMesh(std::make_unique<ra::MeshGroup>());
    model->GetRootMesh()->SetName("root");
    ra::Material* material = model->GetBag().materials.Add(std::make_unique<ra::Material>());
    material->SetName("plaster");
    material->SetShader(shader);
    return model;
}

/// A unit square from `corner` on, facing -z; or lying flat with sides of 4.
inline void FillSquare(ra::PieceGeometry& piece, const Math::Vector3f& corner, bool liesFlat = false)
{
    // The triangles below name the corners by this order. Positions and coordinates are appended
    // while normals and indices are replaced, so the piece has to start empty.
    for (const Math::Vector2f& at : {Math::Vector2f{0, 0}, {1, 0}, {0, 1}, {1, 1}})
    {
        piece.positions.push_back(
            corner + (liesFlat ? Math::Vector3f{4 * at.x, 0, 4 * at.y} : Math::Vector3f{at.x, at.y, 0}));
        piece.secondTexCoords.push_back(at);
        // The second damage coordinate runs against y: 1 at the bottom and 0 at the top.
        piece.damageCoords.push_back({at.x, 1 - at.y, -1});
    }
    piece.normals = piece.tangents = piece.binormals = std::vector<Math::Vector3f>(4, {0, 0, -1});
    piece.indices = {0, 2, 1, 1, 2, 3};
}

inline ra::PanelMesh& AddPanel(ra::RenderModel& model, const std::string& name, const Math::Vector3f& corner,
                               bool liesFlat = false)
{
    auto& panel = AddNamed<ra::PanelMesh>(model, name);
    FillSquare(panel, corner, liesFlat);
    panel.texCoords = panel.damageCoords;
    // Needs the positions that FillSquare has just added.
    panel.bounds.Build(panel.positions.data(), panel.positions.size());
    return panel;
}

/// Two nodes side by side, from x 0 to 2, with faces at z 0 and 1 and ribbons of "Brick", whose model is
/// written. On the first hang "doorA" and "doorB".
inline std::unique_ptr<ra::RenderModel> MakeBuilding()
{
    std::unique_ptr<ra::RenderModel> model = MakeBareModel("model_building"), edges = MakeBareModel();
    auto& building = AddNamed<ra::DestructibleBuildingMesh>(*model, "hut");
    model->GetRootMesh()->AddSubMesh({"hut", &building});
    building.folderName = "hut";
    building.bounds.SetOBB({{1, 0.5f, 0.5f}, {1, 0.5f, 0.5f}, Math::Identity3});
    building.substances.push_back({KeyOf("Brick")});
    for (size_t i = 0; i < 24; ++i)
    {
        auto& edge = AddNamed<ra::RawTriangleMesh>(*model, "edge" + std::to_string(i));
        AddSheet(edge, 1, 1, [](float u, float v) { return Math::Vector3f{0.25f, v - 0.5f, u}; });
        building.substances[0].entries[i].mesh = &edge;
        // The edge meshes belong to the bag of `model` and `edges` merely points to them. It is
        // saved on its own below and is gone when this function returns.
        edges->GetRootMesh()->AddSubMesh({edge.GetName(), &edge});
    }
    ra::SaveModel(ra::DestructibleBuildingMeshLoad::GetSubstanceModelName("hut", "brick").c_str(), *edges);

    building.panelGroups = {&AddNamed<ra::PanelMeshGroup>(*model, "outside"),
                            &AddNamed<ra::PanelMeshGroup>(*model, "inside")};
    building.ribbonGroups = {&AddNamed<ra::RibbonMeshGroup>(*model, "seams")};
    for (uint32_t i = 0; i < 2; ++i)
    {
        for (uint32_t side = 0; side < 2; ++side)
        {
            // The name is made of node and side: "panel10" is the face of node 1 at z 0.
            building.panelGroups[side]->panels.push_back(
                &AddPanel(*model, Fault::Format("panel%u%u", i, side), {float(i), 0, float(side)}));
        }
        // The reference is good for this turn, since the next emplace_back may move the ribbons.
        ra::Ribbon& ribbon = building.ribbonGroups[0]->ribbons.emplace_back();
        FillSquare(ribbon, {float(i), 0, 0.5f});
        ribbon.texCoords = ribbon.secondTexCoords;
        ribbon.substance = KeyOf("brick");
        // The origin is the middle of the node in x and y: {0.5, 0.5} for node 0 and {1.5, 0.5}
        // for node 1.
        ribbon.transform = Matrix43::FromTranslation({float(i) + 0.5f, 0.5f, 0});
        ribbon.cutPlanes = {{1, 0, 0, 0.5f}};
        // The pairs are a group and an index in it: panel i of group 0 lies at z 0, panel i of
        // group 1 at z 1, and ribbon i is in the one ribbon group.
        building.nodes.push_back(
            {.pieceScale = {2, 1, 1}, .panelA = {0, i}, .panelB = {1, i}, .ribbon = {0, i}});
    }
    building.nodes[0].accessoryPrefixes = {"doorA", "doorB"};
    return model;
}

/// Parts "part0", "part1" ...: unit squares at x 0, 2, 4 ..., each one further away.
inline std::unique_ptr<ra::RenderModel> MakeMerged(int count)
{
    std::unique_ptr<ra::RenderModel> model = MakeBareModel();
    std::vector<const ra::TriangleMesh*> parts;
    for (int i = 0; i < count; ++i)
    {
        auto& raw = AddNamed<ra::RawTriangleMesh>(*model, "part" + std::to_string(i));
        // Part i covers x 2i to 2i + 1 at z i, so a ray at x 2i + 0.5 reports the depth i: 14.5
        // gives 7. The gap of 1 keeps neighbours apart.
        AddSheet(raw, 1, 1, [&](float u, float v) { return Math::Vector3f{float(2 * i) + u, v, float(i)}; });
        parts.push_back(raw.GetBuiltMesh());
    }
    // The single parts stay in the bag, but just the merged mesh hangs on the root, as submesh 0.
    ra::Mesh* merged = model->GetBag().meshes.Add(ra::MergedMeshBuilder::Merge(parts));
    merged->SetName("merged");
    model->GetRootMesh()->AddSubMesh({"merged", merged});
    return model;
}

class StructureTest : public testing::Test
{
protected:
    // Brings the instance to a state in which it can be hit or asked for its visible parts without
    // a render.
    static std::unique_ptr<ra::RenderModelInstance> Spawn(const Inv::ResourceRef& model)
    {
        auto instance = std::make_unique<ra::RenderModelInstance>(model);
        instance->Reset();
        instance->UpdatePose();
        instance->UpdateMeshInstance();
        return instance;
    }

    // A wrong type or index throws, so the test fails at once instead of going on with a bad
    // reference.
    template<class T> static T& GetChild(ra::RenderModelInstance& instance, size_t index = 0)
    {
        auto& root = dynamic_cast<ra::MeshGroupInstance&>(*instance.GetMeshInstance());
        return dynamic_cast<T&>(*root.GetChildren().at(index).instance);
    }

    /// Of a ray along z; -1 when it hits nothing.
    static float GetDepthAt(ra::RenderModelInstance& instance, float x, float y = 0.4f)
    {
        Math::Vector3f hit;
        // The models above lie at z 0 or more, so -1 cannot be mistaken for a depth of theirs.
        return instance.IntersectRay({{x, y, -5}, {0, 0, 1}}, hit) ? hit.z : -1;
    }

    // Fills `draws` with the records of this one render; they hold until the next call. The
    // recorder is taken off again because `draws` is declared after `services` and so destroyed
    // before it, which would leave the device with a dangling pointer.
    size_t CountDraws(ra::RenderModelInstance& instance)
    {
        draws.clear();
        services.device->SetRecorder(&draws);
        instance.UpdatePose();
        instance.Render();
        services.device->SetRecorder(nullptr);
        return draws.size();
    }

    Fault::TestLog log;
    ModelServices services;
    std::vector<sp::Device::DrawRecord> draws;
};
