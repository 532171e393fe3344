#include "renderanim/mesh/MeshHelpers.h"

#include <algorithm>
#include <stdexcept>

#include "kits/calc/Vector.h"
#include "kits/draw/Device.h"
#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"
#include "renderanim/Material.h"
#include "renderanim/ObjectBag.h"
#include "renderanim/light/LightManager.h"
#include "renderanim/mesh/BuildSplashSeedsUtil.h"
#include "renderanim/mesh/Mesh.h"
#include "renderanim/mesh/VertexView.h"

namespace ra
{
uint8_t VertexBlend::GetDominantBone() const
{
    int best = 0;
    for (int k = 1; k < 4; ++k)
    {
        best = sp::BlendWeight(weights, k) > sp::BlendWeight(weights, best) ? k : best;
    }
    return sp::BlendIndex(indices, best);
}

int VertexBlend::GetWeight(uint8_t bone) const
{
    for (int k = 0; k < 4; ++k)
    {
        if (sp::BlendIndex(indices, k) == bone)
        {
            return sp::BlendWeight(weights, k);
        }
    }
    return 0;
}

uint8_t FindTriangleBone(const VertexBlend (&corners)[3])
{
    uint8_t best = 0;
    int bestWeight = -1;
    for (const VertexBlend& corner : corners)
    {
        const uint8_t bone = corner.GetDominantBone();
        const int weight =
            corners[0].GetWeight(bone) + corners[1].GetWeight(bone) + corners[2].GetWeight(bone);
        if (weight > bestWeight)
        {
            best = bone;
            bestWeight = weight;
        }
    }
    return best;
}

Math::Vector3f FindNearestPointOfBox(const MathPrim::OBBf& box, const Math::Vector3f& point)
{
    const Math::Vector3f way = point - box.centre;
    const float half[3] = {box.half.x, box.half.y, box.half.z};
    Math::Vector3f nearest = box.centre;
    for (int axis = 0; axis < 3; ++axis)
    {
        const Math::Vector3f& direction = box.axes.row[axis];
        nearest += direction * MathPrim::ClampMinMax(Math::Dot(way, direction), half[axis], -half[axis]);
    }
    return nearest;
}

void SubmitWithLights(sp::DrawItem& item)
{
    if (LightManager* lights = LightManager::Instance())
    {
        lights->BindLightsToShader(item);
    }
    sp::Device::Instance()->SubmitDrawItem(item);
}

float AddSplashCandidate(const Math::Vector3f& a, const Math::Vector3f& b, const Math::Vector3f& c,
                         float density, int32_t bone)
{
    const Math::Vector3f edge1 = b - a, edge2 = c - a, cross = Math::Cross(edge1, edge2);
    const float area = Math::Length(cross) * 0.5f;
    if (!(area > 0) || !(cross.y / (2 * area) >= BuildSplashSeedsUtil::UpThreshold))
    {
        return 0;
    }
    if (const uint32_t seeds = BuildSplashSeedsUtil::CountSeeds(area, density))
    {
        BuildSplashSeedsUtil::AddCandidate({a, edge1, edge2, seeds, cross / (2 * area), area, bone});
    }
    return area;
}

SplashSeed TransformSeed(const SplashSeed& seed, const Math::Matrix43f& transform)
{
    return {MathPrim::TransformPoint(seed.position, transform),
            MathPrim::RotateVector(seed.normal, transform)};
}

const char* GetNameOrEmpty(const Inv::NamedResource* object)
{
    return object && object->GetName() ? object->GetName() : "";
}

std::string ReadMeshText(Chunky& file)
{
    char text[1024];
    file.ReadString(text, sizeof text);
    return text;
}

void WriteKeyText(Chunky& file, Dictionary::Key key)
{
    file.WriteString(Dictionary::Instance().GetString(key));
}

Material* ReadMaterialName(Chunky& file, const ObjectBag& bag)
{
    const std::string name = ReadMeshText(file);
    Material* material = bag.materials.Find(name);
    if (!material)
    {
        dbTracef("unable to load material %s", name);
        throw std::runtime_error("unable to load material.");
    }
    return material;
}

void RefuseMesh(const Mesh& mesh, const char* reason)
{
    throw std::runtime_error(Fault::Format("Mesh [%s] %s.", GetNameOrEmpty(&mesh), reason));
}

void CheckPositions(const Mesh& mesh, sp::VertexSet& vertices)
{
    const sp::VertexSet::ComponentList& list = vertices.GetComponentList();
    if (!list.IsUsed(sp::ComponentPosition) || list.Get(sp::ComponentPosition) != sp::TypeFloat3)
    {
        RefuseMesh(mesh, "has no positions");
    }
    const VertexView<const Math::Vector3f> positions(vertices, sp::ComponentPosition);
    for (uint32_t i = 0; i < positions.size(); ++i)
    {
        if (!IsValidFloatArray(&positions[i].x, 3, FloatCheckFinite))
        {
            RefuseMesh(mesh, "has a position that is no number");
        }
    }
}

void CheckIndices(const Mesh& mesh, std::span<const uint16_t> indices, size_t vertexCount)
{
    if (std::ranges::any_of(indices, [&](uint16_t index) { return index >= vertexCount; }))
    {
        RefuseMesh(mesh, "has an index beyond its vertices");
    }
}

void CheckIndices(const Mesh& mesh, const sp::IndexSet& indices, size_t vertexCount)
{
    std::vector<uint16_t> all(size_t(indices.GetCount()));
    indices.GetIndecies(0, int(all.size()), all.data());
    CheckIndices(mesh, all, vertexCount);
}

void CheckBlendIndices(const Mesh& mesh, uint32_t& indices, const uint32_t* weights)
{
    for (int k = 0; k < 4; ++k)
    {
        if (sp::BlendIndex(indices, k) < std::max(mesh.GetBoneCount(), 1u))
        {
            continue;
        }
        if (weights ? sp::BlendWeight(*weights, k) > 0 : k == 0)
        {
            RefuseMesh(mesh, "has a vertex that follows a bone that it doesn't have");
        }
        indices &= ~(0xFFu << (8 * k));
    }
}

void CheckBlendIndices(const Mesh& mesh, sp::VertexSet& vertices)
{
    const VertexView<uint32_t> indices(vertices, sp::ComponentBlendIndices);
    const VertexView<const uint32_t> weights(vertices, sp::ComponentBlendWeights);
    for (uint32_t i = 0; i < indices.size(); ++i)
    {
        CheckBlendIndices(mesh, indices[i], weights ? &weights[i] : nullptr);
    }
}
}
