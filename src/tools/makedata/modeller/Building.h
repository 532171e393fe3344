#pragma once

#include "renderanim/mesh/MeshGroup.h"
#include "renderanim/structures/DestructibleBuildingMesh.h"
#include "tools/makedata/modeller/ModelFile.h"
#include "tools/makedata/modeller/Shape.h"

namespace Modeller
{
/// What a building's walls, or its roof, are made of.
struct Substance
{
    Value given;
    ra::Material *panels, *ribbons;
    ra::MaterialDescription core; // for the model of its broken edges
};

/// Cuts the shapes that are marked as `panels` along the grids of the recipe's `building.faces`, and writes
/// the models of the substances' broken edges. The meshes go into the draft's bag.
ra::DestructibleBuildingMesh& MakeBuilding(Draft& draft, std::span<const Shape> shapes, const Substance& wall,
                                           const Substance& roof);

/// The node whose panel lies nearest to a place.
ra::PanelNode& FindNodeAt(ra::DestructibleBuildingMesh& building, const Vector3f& place);

/// Borrows the meshes, bones, animations, motions and data of the recipe's `building.fittings`, under names
/// of their own, and hangs them on their panels. Gives the names of the new parts.
std::vector<std::string> AddFittings(Draft& draft, ra::DestructibleBuildingMesh& building,
                                     ra::MeshGroup& root);
}
