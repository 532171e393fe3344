#pragma once

/// The part of the models' start-up that brings buildings, borrowed and merged meshes.
namespace ra::StructureMeshes
{
/// MeshLoaders::ClearLoaders and AnimLoaders::ClearLoaders take them away again.
void RegisterLoaders();

/// The commands of buildings, and the collector of memory statistics. False without the database of commands.
bool Setup();
void Shutdown();
}
