/*
 * Joins the panel and ribbon groups of a breakable building into one mesh that hands its work on
 * to them. An instance holds a child for each group, and drawing, updating and scars go to each
 * child through its group. Damage enters through SetNodeState, which records a node's state by
 * panel id and passes it to the children that show its panels and ribbon. From that record a new
 * instance can take over the damage of an old one. FindOwn sorts out instances that lack the
 * children.
 */
#include "renderanim/structures/DestructibleBuildingMesh.h"

#include <algorithm>

#include "renderanim/MemoryStats.h"

namespace ra
{
// Parts count up from firstPart, panel groups before ribbon groups. With firstPart 5, two panel
// groups and one ribbon group, the panels get parts 5 and 6 and the ribbons 7.
DestructibleBuildingMeshInstance::DestructibleBuildingMeshInstance(DestructibleBuildingMesh& building,
                                                                   uint32_t firstPart,
                                                                   const MeshInstance* source)
    : MeshInstance(building, firstPart)
{
    // Children can only be copied group by group within one building. Returning here leaves both
    // lists empty, so FindOwn rejects the instance if the building has panel groups.
    if (source && &source->GetMesh() != &building)
    {
        return;
    }
    const auto* original = static_cast<const DestructibleBuildingMeshInstance*>(source);
    if (original)
    {
        // The record is copied as it is, and the loops below hand each new child its counterpart,
        // so nothing is replayed through SetNodeState here.
        nodeStates = original->nodeStates;
    }
    uint32_t part = firstPart;
    for (PanelMeshGroup* group : building.panelGroups)
    {
        const size_t i = panelGroups.size();
        panelGroups.push_back(std::make_unique<PanelMeshGroupInstance>(
            *group, part++,
            original && i < original->panelGroups.size() ? original->panelGroups[i].get() : nullptr));
    }
    for (RibbonMeshGroup* group : building.ribbonGroups)
    {
        const size_t i = ribbonGroups.size();
        ribbonGroups.push_back(std::make_unique<RibbonMeshGroupInstance>(
            *group, part++,
            original && i < original->ribbonGroups.size() ? original->ribbonGroups[i].get() : nullptr));
    }
}

void DestructibleBuildingMeshInstance::Invalidate()
{
    std::ranges::for_each(panelGroups, &PieceGroupInstance::Refresh);
    std::ranges::for_each(ribbonGroups, &PieceGroupInstance::Refresh);
}

// Replays the recorded states instead of copying them, so the old instance may show a different
// building: SetNodeState checks each panel id against this one and drops those it does not have.
void DestructibleBuildingMeshInstance::TakeDamageOf(const MeshInstance& old)
{
    if (const auto* building = dynamic_cast<const DestructibleBuildingMeshInstance*>(&old))
    {
        for (const auto& [panel, node] : building->nodeStates)
        {
            DestructibleBuildingMesh::SetNodeState(panel, *this, node.variation, node.state, node.directions);
        }
    }
}

void DestructibleBuildingMeshInstance::Accept(MeshInstanceVisitor& visitor)
{
    const auto visit = [&](const auto& child) { child->Accept(visitor); };
    std::ranges::for_each(panelGroups, visit);
    std::ranges::for_each(ribbonGroups, visit);
    visitor.Visit(*this);
}

void DestructibleBuildingMeshInstance::GetMemoryStats(MemoryStats& stats) const
{
    stats.bytes = sizeof(DestructibleBuildingMeshInstance) + CountBytes(panelGroups, ribbonGroups);
    stats.owner = this;
}

// A null instance gives null, as does one of another type. Equal counts let callers use an index
// into the mesh's panelGroups for the instance too. Ribbon groups are not compared, so loops over
// ribbon children must go by the instance's own list.
const DestructibleBuildingMeshInstance* DestructibleBuildingMesh::FindOwn(const MeshInstance* instance) const
{
    const auto* own = dynamic_cast<const DestructibleBuildingMeshInstance*>(instance);
    return own && own->panelGroups.size() == panelGroups.size() ? own : nullptr;
}

template<class F> void DestructibleBuildingMesh::ForEachGroup(F callback) const
{
    const auto call = [&](PieceGroup* group) { callback(*group); };
    std::ranges::for_each(panelGroups, call);
    std::ranges::for_each(ribbonGroups, call);
}

// Goes by the children and asks each for its mesh, so no index is needed. An instance that FindOwn
// rejects gets no callback.
template<class F> void DestructibleBuildingMesh::ForEachChild(MeshInstance& instance, F callback) const
{
    if (const DestructibleBuildingMeshInstance* own = FindOwn(&instance))
    {
        const auto call = [&](const auto& child) { callback(child->GetMesh(), *child); };
        std::ranges::for_each(own->panelGroups, call);
        std::ranges::for_each(own->ribbonGroups, call);
    }
}

// The building comes from the instance, and the check of its type is what the cast below relies
// on. Variations count from 0: with a VariationCount of 3, 2 is the last one accepted.
void DestructibleBuildingMesh::SetNodeState(uint32_t panelId, MeshInstance& instance, uint32_t variation,
                                            uint32_t state, uint32_t directions)
{
    const auto* building = dynamic_cast<const DestructibleBuildingMesh*>(&instance.GetMesh());
    if (!building || panelId >= building->nodes.size() || variation >= VariationCount)
    {
        return;
    }
    auto& own = static_cast<DestructibleBuildingMeshInstance&>(instance);
    // Recorded before any child is looked up, so that TakeDamageOf can pass the state on even if
    // no group shows it here. A later call for the same panel replaces the entry.
    own.nodeStates[panelId] = {variation, state, directions};
    const PanelNode& node = building->nodes[panelId];
    // A node has up to two panels. A group number beyond the instance's list skips that part,
    // which also covers an instance without children.
    for (const PanelNode::Part& panel : {node.panelA, node.panelB})
    {
        if (panel.group < own.panelGroups.size())
        {
            PanelMeshGroup::SetPanelState(panel.number, *own.panelGroups[panel.group], variation, state,
                                          directions);
        }
    }
    if (GetRibbonSetting() != 0 && node.ribbon.group < own.ribbonGroups.size())
    {
        RibbonMeshGroup::SetRibbonState(node.ribbon.number, *own.ribbonGroups[node.ribbon.group], variation,
                                        state, directions, building->substances, node);
    }
}

const PanelNode& DestructibleBuildingMesh::GetNode(uint32_t panelId) const
{
    static const PanelNode none;
    return panelId < nodes.size() ? nodes[panelId] : none;
}

std::unique_ptr<MeshInstance> DestructibleBuildingMesh::CreateInstance(uint32_t partIndex,
                                                                       const MeshInstance* source)
{
    return std::make_unique<DestructibleBuildingMeshInstance>(*this, partIndex, source);
}

void DestructibleBuildingMesh::UpdateInstance(const MeshPoseContext& context, MeshInstance& instance)
{
    // The placement goes to the child first, so that its group finds the new one during the
    // update.
    ForEachChild(instance, [&](Mesh& group, MeshInstance& child) {
        child.SetPlacement(instance.GetPlacement());
        group.UpdateInstance(context, child);
    });
}

void DestructibleBuildingMesh::PrepareShaders()
{
    ForEachGroup([](PieceGroup& group) { group.PrepareShaders(); });
}

void DestructibleBuildingMesh::UpdateVisibility(const MeshPoseContext& context, MeshInstance& instance,
                                                bool& visible)
{
    visible = instance.IsVisible(context); // it needs no parameters, and its children keep theirs
}

void DestructibleBuildingMesh::Render(MeshInstance& instance)
{
    ForEachChild(instance, [](Mesh& group, MeshInstance& child) { group.Render(child); });
}

bool DestructibleBuildingMesh::Prepare()
{
    ForEachGroup([](PieceGroup& group) { group.Prepare(); });
    return true;
}

bool DestructibleBuildingMesh::BuildPoseLayout(uint32_t part, RunTimeStruct::Layout& layout)
{
    // all parts of a group need the same members
    bool isComplete = true;
    // The &= makes the call even after an earlier group has failed, so every group adds its
    // members. The base call stands first in the return because && would otherwise skip it after a
    // failure.
    ForEachGroup([&](PieceGroup& group) { isComplete &= group.BuildPoseLayout(0, layout); });
    return Mesh::BuildPoseLayout(part, layout) && isComplete;
}

bool DestructibleBuildingMesh::InitPoseBuffer(uint32_t part, RunTimeStruct::Buffer& pose)
{
    bool isComplete = Mesh::InitPoseBuffer(part, pose);
    ForEachGroup([&](PieceGroup& group) { isComplete &= group.BuildGroupParameters(pose); });
    return isComplete;
}

const std::vector<Material*>& DestructibleBuildingMesh::GetMaterials() const
{
    if (!std::exchange(mAreMaterialsStale, false))
    {
        return mMaterials;
    }
    // The set keeps a material once even if several groups share it. It sorts by pointer, so an
    // index says nothing about the order of the groups and may change after a rebuild.
    std::set<Material*> all;
    const auto add = [&](const Mesh& mesh) {
        for (uint32_t i = 0; i < mesh.GetMaterialCount(); ++i)
        {
            all.insert(mesh.GetMaterial(i));
        }
    };
    ForEachGroup(add);
    for (const SubstanceRibbonSet& substance : substances)
    {
        for (const SubstanceRibbonSet::Entry& entry : substance.entries)
        {
            if (entry.mesh)
            {
                add(*entry.mesh);
            }
        }
    }
    all.erase(nullptr);
    mMaterials.assign(all.begin(), all.end());
    return mMaterials;
}

Material* DestructibleBuildingMesh::GetMaterial(uint32_t index) const
{
    // GetMaterialCount brings mMaterials up to date first, so the index is compared with the same
    // list that is then read.
    return index < GetMaterialCount() ? mMaterials[index] : nullptr;
}

bool DestructibleBuildingMesh::IntersectSphere(const MeshPoseContext&, const Math::Matrix43f&,
                                               MeshInstance& instance, const MathPrim::Spheref& sphere,
                                               Math::Vector3f& contact, Dictionary::Key*)
{
    return FindOwn(&instance) && TouchVolume(bounds, sphere, contact);
}

bool DestructibleBuildingMesh::IntersectRay(const MeshPoseContext& context, const Math::Matrix43f& transform,
                                            MeshInstance& instance, const MathPrim::Rayf& ray,
                                            Math::Vector3f& hit, Dictionary::Key* bone, bool perTriangle)
{
    const DestructibleBuildingMeshInstance* own = FindOwn(&instance);
    Math::Vector3f point;
    // Rays that miss the bounds are ruled out before any group is asked. The point on the bounds
    // is never offered as a hit.
    if (!own || !bounds.Intersect(ray, point))
    {
        return false;
    }
    NearestPoint nearest(ray.origin, hit);
    // Every panel group is asked, as the first hit need not be the nearest. FindOwn ensures a
    // child at each index.
    for (size_t i = 0; i < panelGroups.size(); ++i)
    {
        if (panelGroups[i]->IntersectRay(context, transform, *own->panelGroups[i], ray, point, bone,
                                         perTriangle))
        {
            nearest.Offer(point);
        }
    }
    return nearest.IsFound();
}

bool DestructibleBuildingMesh::GetPosedBounds(const MeshPoseContext& context, const MeshInstance* instance,
                                              MathPrim::OBBf& box)
{
    // without an instance too: that is how the model measures itself
    if (instance && !FindOwn(instance))
    {
        return false;
    }
    BoxUnion all;
    for (PanelMeshGroup* group : panelGroups)
    {
        // The groups are given no instance, so the box does not depend on which panels are broken.
        // Ribbons add nothing to it.
        if (MathPrim::OBBf own; group->GetPosedBounds(context, nullptr, own))
        {
            all.Add(own);
        }
    }
    return all.Get(box);
}

void DestructibleBuildingMesh::DebugDraw(const MeshPoseContext& context, MeshInstance& instance,
                                         const Math::Matrix43f& world)
{
    if (FindOwn(&instance))
    {
        StructureMesh::DebugDraw(context, instance, world);
    }
    ForEachChild(instance, [&](Mesh& group, MeshInstance& child) { group.DebugDraw(context, child, world); });
}

void DestructibleBuildingMesh::CollectScarTargets(const MeshPoseContext& context, MeshInstance& instance,
                                                  std::vector<ScarTarget>& targets)
{
    if (!RefusesScars())
    {
        ForEachChild(instance, [&](Mesh& group, MeshInstance& child) {
            group.CollectScarTargets(context, child, targets);
        });
    }
}

bool DestructibleBuildingMesh::CreateScarData(const MeshPoseContext& context, MeshInstance& instance,
                                              ScarReceiver& record)
{
    if (!RefusesScars())
    {
        ForEachChild(instance,
                     [&](Mesh& group, MeshInstance& child) { group.CreateScarData(context, child, record); });
    }
    return true;
}

bool DestructibleBuildingMesh::BuildSplashSeeds(float density)
{
    bool hasSeeds = false;
    for (PanelMeshGroup* group : panelGroups)
    {
        // Unlike ||, this calls each group even after one has reported seeds.
        hasSeeds |= group->BuildSplashSeeds(density);
    }
    return hasSeeds;
}

float DestructibleBuildingMesh::GetSplashSeeds(const MeshPoseContext& context, const MeshInstance* instance,
                                               const Math::Matrix43f& world, std::vector<SplashSeed>& seeds)
{
    const DestructibleBuildingMeshInstance* own = FindOwn(instance);
    float area = 0;
    // An instance without matching children gives an area of 0 and leaves the seeds untouched.
    for (size_t i = 0; own && i < panelGroups.size(); ++i)
    {
        area += panelGroups[i]->GetSplashSeeds(context, own->panelGroups[i].get(), world, seeds);
    }
    return area;
}

void DestructibleBuildingMesh::Accept(MeshVisitor& visitor)
{
    ForEachGroup([&](PieceGroup& group) { group.Accept(visitor); });
    visitor.Visit(*this);
}

void DestructibleBuildingMesh::AcceptForChange(MeshVisitor& visitor)
{
    // The visitor may change materials, so the next query has to gather the list anew.
    mAreMaterialsStale = true;
    Accept(visitor);
}

void DestructibleBuildingMesh::GetMemoryStats(MemoryStats& stats) const
{
    Mesh::GetMemoryStats(stats);
    stats.bytes = sizeof(DestructibleBuildingMesh) + folderName.size() + 1 +
                  CountBytes(mMaterials, nodes, substances, substanceModels, panelGroups, ribbonGroups);
}
}
