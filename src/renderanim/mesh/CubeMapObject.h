#pragma once

#include "kits/draw/IndexSet.h"
#include "kits/draw/Shader.h"
#include "kits/draw/VertexSet.h"

namespace ra
{
/// A white cube from -1 to 1 with a shader without texture, for drawing into cube maps.
struct CubeMapObject
{
    /// False, with a trace, when a part of it can't be made. What was made stays until Destroy.
    static bool Create();
    static void Destroy();
    static CubeMapObject* Instance(); // null before Create and after Destroy

    sp::VertexSet vertices;
    sp::IndexSet indices;
    sp::Shader shader;
    RunTimeStruct::Buffer parameters;
};
}
