#pragma once

#include <cstdint>

namespace ra
{
class TriangleMesh;

/// Takes triangles out of a mesh by collapsing the edges whose loss changes it least. Bones, texture
/// coordinates and morph frames stay with the vertices that remain.
struct MeshDecimator
{
    /// Nothing for a target of 0. May end a triangle or so below the target.
    void DecimateToCount(TriangleMesh& mesh, uint32_t target) const;

    /// Ends above the target when the surface would move by more than `bound` times the mesh's radius.
    void DecimateWithError(TriangleMesh& mesh, uint32_t target, float bound) const;

    float mergeDistSq = 1e-6f; // vertices this close, squared, are one point of the surface

    // How much it costs to ...
    float boundary = 100; // move an open border
    float material = 10;  // move a seam of the texture, or the border between two bones
    float inversion = 10; // turn a triangle over
    float tangent = 10;   // join vertices that are lit differently
    float area = 10;      // make a sliver

    bool reuse = true; // an edge ends in one of its vertices; else also in its middle
};
}
