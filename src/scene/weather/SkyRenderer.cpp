#include "scene/weather/SkyRenderer.h"

#include <array>

#include "kits/draw/Device.h"

namespace
{
/// A cube around the eye: its corners are the directions that the shader needs.
std::array<MathPrim::Vertex, 36> MakeCube()
{
    std::array<MathPrim::Vertex, 36> cube{};
    size_t count = 0;
    for (int axis = 0; axis < 3; ++axis)
    {
        for (const float side : {-1.0f, 1.0f})
        {
            for (const auto& [u, v] : {std::pair{-1, -1}, {1, -1}, {-1, 1}, {-1, 1}, {1, -1}, {1, 1}})
            {
                float place[3];
                place[axis] = side;
                place[(axis + 1) % 3] = float(u);
                place[(axis + 2) % 3] = float(v);
                cube[count++] = {place[0], place[1], place[2], 0xFFFFFFFF, 0, 0};
            }
        }
    }
    return cube;
}
}

void SkyRenderer::Draw()
{
    static const std::array<MathPrim::Vertex, 36> cube = MakeCube();
    sp::Device::Instance()->Draw(mShader, sp::DrawTriangles, cube.data(), int(cube.size()));
}
