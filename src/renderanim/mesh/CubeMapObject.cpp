#include "renderanim/mesh/CubeMapObject.h"

#include <algorithm>
#include <memory>

#include "kits/fault/Fault.h"

namespace ra
{
namespace
{
constexpr const char* CubeName = "Cube map rendering object";
constexpr int CubeCornerCount = 8;
constexpr Math::Vector3f CubeCorners[CubeCornerCount] = {{-1, -1, -1}, {1, -1, -1}, {1, 1, -1}, {-1, 1, -1},
                                                         {-1, -1, 1},  {1, -1, 1},  {1, 1, 1},  {-1, 1, 1}};
constexpr uint16_t CubeIndices[] = {0, 3, 2, 0, 2, 1, 1, 2, 6, 1, 6, 5, 5, 6, 7, 5, 7, 4,
                                    4, 7, 3, 4, 3, 0, 3, 7, 6, 3, 6, 2, 4, 0, 1, 4, 1, 5};

std::unique_ptr<CubeMapObject> cubeMapObject;

bool TraceUnless(bool isDone, const char* complaint)
{
    if (!isDone)
    {
        dbTracef("%s", complaint);
    }
    return isDone;
}
}

bool CubeMapObject::Create()
{
    cubeMapObject = std::make_unique<CubeMapObject>();
    CubeMapObject& cube = *cubeMapObject;
    cube.vertices.SetName(CubeName);
    cube.indices.SetName(CubeName);

    sp::VertexSet::ComponentList list;
    list.Add(sp::ComponentPosition, sp::TypeFloat3);
    list.Add(sp::ComponentDiffuse, sp::TypeByte4);
    MathPrim::PackedColour white[CubeCornerCount];
    std::ranges::fill(white, 0xFFFFFFFF);
    constexpr int indexCount = std::size(CubeIndices);

    return TraceUnless(cube.vertices.Create(list, sp::UsageStatic, CubeCornerCount),
                       "RMU:Cube -- Could not create vertex buffer.") &&
           TraceUnless(cube.vertices.WriteArray(sp::ComponentPosition, CubeCorners, 0, CubeCornerCount),
                       "RMU:Cube -- Could not lock vertex buffer position component.") &&
           TraceUnless(cube.vertices.WriteArray(sp::ComponentDiffuse, white, 0, CubeCornerCount),
                       "RMU:Cube -- Could not lock vertex buffer diffuse component.") &&
           TraceUnless(cube.indices.Create(sp::UsageStatic, indexCount),
                       "RMU:Cube -- Could not create index buffer.") &&
           TraceUnless(cube.indices.SetIndecies(0, indexCount, CubeIndices),
                       "RMU:Cube -- Could not lock index buffer.") &&
           TraceUnless(cube.shader.SetShaderName("rendersimple_notex"), "RMU:Cube -- Unable to setup shader");
}

void CubeMapObject::Destroy()
{
    cubeMapObject.reset();
}

CubeMapObject* CubeMapObject::Instance()
{
    return cubeMapObject.get();
}
}
