#include "renderanim/structures/PanelMeshGroup.h"

#include <algorithm>
#include <cfloat>

#include "kits/calc/Geometry.h"
#include "kits/calc/Vector.h"
#include "kits/fault/Fault.h"
#include "renderanim/MemoryStats.h"
#include "renderanim/mesh/MeshHelpers.h"
#include "renderanim/mesh/TrianglePicking.h"

namespace ra
{
namespace
{
sp::VertexSet::ComponentList ListPanelComponents()
{
    sp::VertexSet::ComponentList list;
    for (const sp::VertexComponent component :
         {sp::ComponentPosition, sp::ComponentNormal, sp::ComponentTangent, sp::ComponentBinormal,
          sp::ComponentTexCoord0, DamageComponent})
    {
        list.Add(component, sp::TypeFloat3);
    }
    list.Add(SecondTexCoordComponent, sp::TypeFloat2);
    list.Add(sp::ComponentBlendIndices, sp::TypeByte4);
    list.Add(sp::ComponentBlendWeights, sp::TypeByte4);
    return list;
}

Math::Vector3f GetPanelDamageCoords(const Math::Vector3f& own, uint32_t variation, const DamagePiece& piece)
{
    if (piece.holeShape == NoHole)
    {
        return {-1, -1, 1};
    }
    const Math::Vector2f place = MapIntoAtlas({own.x, own.y}, variation, piece);
    if (own.z > -1 && own.z < 6)
    {
        return GetCubeDirection(place, int(own.z));
    }
    return {place.x, place.y, std::min(own.z, -1.0f)};
}

/// Only the corners of an intact panel have equal damage coordinates.
bool IsIntactTriangle(const sp::VertexSet& vertices, const uint16_t (&indices)[3],
                      const Math::Vector3f (&)[3])
{
    Math::Vector3f damage[3];
    for (int i = 0; i < 3; ++i)
    {
        vertices.ReadArray(DamageComponent, indices[i], 1, &damage[i]);
    }
    return damage[0] == damage[1] && damage[0] == damage[2];
}

/// A panel that rain may fall on.
struct RainedPanel
{
    MathPrim::OBBf box;
    MathPrim::BoundingBox extent;
    std::span<const SplashSeed>::size_type firstSeed, seedEnd;
    float area;
    size_t panel;
    bool isInTheOpen = true;
};

bool Shelters(const RainedPanel& upper, const SplashSeed& seed, const RainedPanel& lower)
{
    Math::Vector3f hit;
    return MathPrim::IntersectRayBox(lower.box, {seed.position, {0, -1, 0}}, hit) &&
           !(upper.extent.min.y < lower.extent.max.y && MathPrim::IntersectObbObb(upper.box, lower.box));
}
}

PanelMeshGroupInstance::PanelMeshGroupInstance(PanelMeshGroup& group, uint32_t partIndex,
                                               const PanelMeshGroupInstance* source)
    : PieceGroupInstance(group, partIndex, "panel", ListPanelComponents())
{
    for (uint32_t i = 0; i < group.panels.size(); ++i)
    {
        mPanels.emplace_back(*group.panels[i], partIndex + i,
                             source && i < source->mPanels.size() ? &source->mPanels[i] : nullptr);
    }
}

void PanelMeshGroupInstance::Rebuild()
{
    const auto& group = static_cast<const PanelMeshGroup&>(GetMesh());
    if (mPanels.size() != group.panels.size())
    {
        return;
    }
    size_t panelCount = 0, vertexCount = 0, indexCount = 0;
    mHasGeometry = mIsDirty = false;
    for (; panelCount < mPanels.size(); ++panelCount)
    {
        const PanelMesh& panel = *group.panels[panelCount];
        const size_t pieces = mPanels[panelCount].GetPieces().count;
        if (!CanIndex(vertexCount + pieces * panel.positions.size()))
        {
            break;
        }
        vertexCount += pieces * panel.positions.size();
        indexCount += pieces * (panel.indices.size() / 3 * 3);
        mHasGeometry |= pieces > 0;
    }
    mHasGeometry = mHasGeometry && indexCount <= sp::IndexSet::MaxCount;
    if (!mHasGeometry)
    {
        return;
    }

    if (size_t(mVertices.GetCapacity()) < vertexCount)
    {
        mVertices.SetSizeNonDestructive(int(vertexCount * 3 / 2));
    }
    mVertices.SetVertexCount(int(vertexCount));
    mIndices.SetCount(int(indexCount));

    std::vector<Math::Vector3f> damage;
    int vertex = 0, index = 0;
    for (size_t i = 0; i < panelCount; ++i)
    {
        const PanelMesh& panel = *group.panels[i];
        for (const DamagePiece& piece : mPanels[i].GetPieces())
        {
            damage.clear();
            for (const Math::Vector3f& own : panel.damageCoords)
            {
                damage.push_back(GetPanelDamageCoords(own, mPanels[i].GetVariation(), piece));
            }
            WritePiece(panel, group.GetPartBone(i), vertex, index);
            Write(sp::ComponentTexCoord0, panel.texCoords, vertex);
            Write(DamageComponent, damage, vertex);
            vertex += int(panel.positions.size());
            index += int(panel.indices.size() / 3 * 3);
        }
    }
}

void PanelMeshGroupInstance::Accept(MeshInstanceVisitor& visitor)
{
    for (PanelMeshInstance& panel : mPanels)
    {
        visitor.Visit(panel);
    }
    visitor.Visit(*this);
}

void PanelMeshGroupInstance::GetMemoryStats(MemoryStats& stats) const
{
    PieceGroupInstance::GetMemoryStats(stats);
    stats.bytes = sizeof(PanelMeshGroupInstance) + sizeof(PanelMeshInstance) * mPanels.size();
}

void PanelMeshGroup::SetPanelState(uint32_t panel, PanelMeshGroupInstance& instance, uint32_t variation,
                                   uint32_t state, uint32_t directions)
{
    if (panel < instance.mPanels.size())
    {
        instance.mPanels[panel].SetState(variation, state, directions);
    }
    instance.mIsDirty = true;
}

std::unique_ptr<MeshInstance> PanelMeshGroup::CreateInstance(uint32_t partIndex, const MeshInstance* source)
{
    return std::make_unique<PanelMeshGroupInstance>(*this, partIndex,
                                                    dynamic_cast<const PanelMeshGroupInstance*>(source));
}

const char* PanelMeshGroup::GetPartName(uint32_t part) const
{
    return GetNameOrEmpty(part < panels.size() ? panels[part] : nullptr);
}

bool PanelMeshGroup::Prepare()
{
    mBindings.Clear();
    for (uint32_t i = 1; i < bones.size(); ++i)
    {
        mBindings.Add({bones[i].keys.channel, StructureKeys::Get().blendMatrix, bones[i].offset, 0, i});
    }
    return true;
}

bool PanelMeshGroup::BuildPoseLayout(uint32_t part, RunTimeStruct::Layout& layout)
{
    const bool hasBones = Mesh::BuildPoseLayout(part, layout);
    return AddPoseMember(layout, StructureKeys::Get().identity.channel,
                         RunTimeStruct::GetTypeInfo_Math_Matrix43f()) &&
           hasBones;
}

bool PanelMeshGroup::InitPoseBuffer(uint32_t, RunTimeStruct::Buffer&)
{
    dbErrorfAux("Do not call this.");
    RefuseMesh(*this, "stands outside a building");
}

bool PanelMeshGroup::BuildGroupParameters(RunTimeStruct::Buffer& pose)
{
    const bool hasChannels = Mesh::InitPoseBuffer(0, pose);
    return PieceGroup::BuildGroupParameters(pose) && hasChannels;
}

bool PanelMeshGroup::IntersectSphere(const MeshPoseContext&, const Math::Matrix43f&, MeshInstance&,
                                     const MathPrim::Spheref& sphere, Math::Vector3f& contact,
                                     Dictionary::Key*)
{
    NearestPoint nearest(sphere.centre, contact);
    for (const PanelMesh* panel : panels)
    {
        if (Math::Vector3f point; TouchVolume(panel->bounds, sphere, point))
        {
            nearest.Offer(point);
        }
    }
    return nearest.IsFound();
}

bool PanelMeshGroup::IntersectRay(const MeshPoseContext& context, const Math::Matrix43f& transform,
                                  MeshInstance& instance, const MathPrim::Rayf& ray, Math::Vector3f& hit,
                                  Dictionary::Key*, bool)
{
    PieceGroupInstance* shown = FindShown(instance);
    if (!shown)
    {
        return false;
    }
    sp::VertexSet& vertices = shown->GetVertexSet();
    sp::IndexSet& indices = shown->GetIndexSet();
    float best = FLT_MAX;
    return bones.size() <= 1 // the first bone never moves
               ? PickMeshTriangles(hit, best, vertices, indices, ray, IsIntactTriangle, transform)
               : PickPosedTriangles(hit, best, *this, instance, vertices, indices, context, ray, {},
                                    IsIntactTriangle);
}

bool PanelMeshGroup::GetPosedBounds(const MeshPoseContext&, const MeshInstance*, MathPrim::OBBf& box)
{
    BoxUnion all;
    for (const PanelMesh* panel : panels)
    {
        all.Add(panel->bounds);
    }
    return all.Get(box);
}

void PanelMeshGroup::DebugDraw(const MeshPoseContext& context, MeshInstance& instance,
                               const Math::Matrix43f& world)
{
    for (PanelMesh* panel : panels)
    {
        panel->DebugDraw(context, instance, world);
    }
}

bool PanelMeshGroup::BuildSplashSeeds(float density)
{
    bool hasSeeds = false;
    for (PanelMesh* panel : panels)
    {
        hasSeeds |= panel->BuildSplashSeeds(density);
    }
    return hasSeeds;
}

Math::Matrix43f PanelMeshGroup::GetPanelPose(size_t panel, const RunTimeStruct::Buffer& pose) const
{
    const std::vector<uint32_t>& blend = panels[panel]->blendIndices;
    const uint32_t bone = blend.empty() ? GetPartBone(panel) : sp::BlendIndex(blend.front(), 0);
    const Math::Matrix43f* posed =
        bone < bones.size() ? FindPosedMatrix(pose, bones[bone].keys.channel) : nullptr;
    return posed ? bones[bone].offset * *posed : Math::Identity43;
}

float PanelMeshGroup::GetSplashSeeds(const MeshPoseContext& context, const MeshInstance* instance,
                                     const Math::Matrix43f& world, std::vector<SplashSeed>& seeds)
{
    const auto* own = dynamic_cast<const PanelMeshGroupInstance*>(instance);
    if (!own || !own->HasGeometry() || own->mPanels.size() != panels.size())
    {
        return 0;
    }
    std::vector<SplashSeed> all;
    std::vector<RainedPanel> rained;
    for (size_t i = 0; i < panels.size(); ++i)
    {
        const size_t first = all.size();
        const float area = panels[i]->GetSplashSeeds(context, &own->mPanels[i], world, all);
        if (area > 0 && panels[i]->bounds.IsValid())
        {
            const MathPrim::OBBf& box = panels[i]->bounds.GetOBB();
            rained.push_back({box, MathPrim::BoundingBox::FromObb(box), first, all.size(), area, i});
        }
    }
    std::ranges::stable_sort(rained, std::greater(), [](const RainedPanel& one) { return one.extent.max.y; });

    float area = 0;
    for (auto upper = rained.begin(); upper != rained.end(); ++upper)
    {
        if (!upper->isInTheOpen)
        {
            continue;
        }
        area += upper->area;
        const Math::Matrix43f transform = GetPanelPose(upper->panel, context.pose) * world;
        for (size_t i = upper->firstSeed; i < upper->seedEnd; ++i)
        {
            seeds.push_back(TransformSeed(all[i], transform));
            for (auto lower = upper + 1; lower != rained.end(); ++lower)
            {
                lower->isInTheOpen = lower->isInTheOpen && !Shelters(*upper, all[i], *lower);
            }
        }
    }
    return area;
}

void PanelMeshGroup::Accept(MeshVisitor& visitor)
{
    for (PanelMesh* panel : panels)
    {
        panel->Accept(visitor);
    }
    visitor.Visit(*this);
}

void PanelMeshGroup::GetMemoryStats(MemoryStats& stats) const
{
    StructureMesh::GetMemoryStats(stats);
    stats.bytes = sizeof(PanelMeshGroup) + CountBytes(bones, panels, boneLists);
}
}
