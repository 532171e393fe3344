#pragma once
#include <cstdint>
namespace ra
{
class Mesh;
class SkinnedTriMesh;
class AutoLodList;
struct Influence
{
    uint32_t bone[4];
    float weight[4];
};
void NormalizeInfluence(Influence&); // sort by bone, merge equals (merged: 0, 0), divide by the sum, order by
                                     // falling weight, stable; sum 0: leave, no NaN
struct MeshDecimator
{
    float mergeDistSq = 1e-6f, boundary = 100, material = 10, inversion = 10, tangent = 10, area = 10;
    bool reuse = true;
    void Init();
    void Destroy();
    void DecimateToCount(SkinnedTriMesh&, uint32_t target); // target 0 or no triangles: nothing
    void DecimateWithError(SkinnedTriMesh&, uint32_t target, float bound);
}; // only 0 < target < count. Quadric edge collapse
bool AddAutoLodRecord(AutoLodList&, const char* name, Mesh* made, Mesh* source, float ratio, float bound,
                      float area); // false: name or source missing, or same name (any case) and mesh held
}
