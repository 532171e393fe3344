#include "terrain/paint/LayerVertex.h"

namespace Dirt::TT
{
sp::VertexSet::ComponentList LayerVertex::GetComponents(bool specular)
{
    sp::VertexSet::ComponentList list;
    list.Add(sp::ComponentPosition, sp::TypeFloat3);
    list.Add(sp::ComponentTexCoord0, sp::TypeFloat2);
    list.Add(sp::ComponentDiffuse, sp::TypeByte4);
    if (specular)
    {
        list.Add(sp::VertexComponent(sp::ComponentTexCoord0 + 1), sp::TypeFloat2);
        list.Add(sp::ComponentBinormal, sp::TypeFloat3);
        list.Add(sp::ComponentTangent, sp::TypeFloat3);
    }
    return list;
}

void LayerVertex::Write(std::span<const LayerVertex> vertices, const MaterialPackSet::Placement& placement,
                        const VertexRangePool& pool, int range)
{
    sp::VertexSet* set = pool.GetVertexSet(range, 0);
    int index = 0, count = 0;
    if (!set || !pool.GetRange(range, index, count))
    {
        return;
    }
    const auto write = [&](int component, const auto& value) {
        set->WriteArray(sp::VertexComponent(component), &value, index, 1);
    };
    const bool hasSpecular = set->GetComponentList().IsUsed(sp::ComponentTangent);
    for (const LayerVertex& vertex : vertices.first(size_t(count)))
    {
        const auto onPage = [&](const ra::TextureRect& rect) {
            return Math::Vector2f{rect.left + vertex.uv.x * rect.width, rect.top + vertex.uv.y * rect.height};
        };
        write(sp::ComponentPosition, Math::Vector3f{vertex.position.x, vertex.position.y, 0});
        write(sp::ComponentTexCoord0, onPage(placement.first));
        write(sp::ComponentDiffuse, vertex.colour);
        if (hasSpecular)
        {
            write(sp::ComponentTexCoord0 + 1, onPage(placement.second));
            write(sp::ComponentBinormal, Math::Vector3f{vertex.axisA.x, vertex.axisA.y, 0});
            write(sp::ComponentTangent, Math::Vector3f{vertex.axisB.x, vertex.axisB.y, 0});
        }
        ++index;
    }
}
}
