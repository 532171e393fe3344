#include "terrain/cover/GrassTufts.h"

#include "kits/calc/Vector.h"
#include "kits/core/Random.h"

namespace Dirt
{
namespace
{
/// Of each quad the two lower corners, and the one above the first.
constexpr Math::Vector3f TuftCorners[GrassTufts::Templates][3][3] = {
    {{{-0.5f, 0, 0.1f}, {0.5f, 0, 0.1f}, {-0.5f, 0.1732f, 0.2f}},
     {{-0.1634f, 0, -0.483f}, {0.3366f, 0, 0.383f}, {-0.0768f, 0.1732f, -0.533f}},
     {{0.1634f, 0, -0.483f}, {-0.3366f, 0, 0.383f}, {0.0768f, 0.1732f, -0.533f}}},
    {{{-0.5f, 0, 0}, {0.5f, 0, 0}, {-0.5f, 0.5f, 0}},
     {{-0.25f, 0, -0.433f}, {0.25f, 0, 0.433f}, {-0.25f, 0.5f, -0.433f}},
     {{0.25f, 0, -0.433f}, {-0.25f, 0, 0.433f}, {0.25f, 0.5f, -0.433f}}}};

GrassTuft MakeTuft(int mesh, float angle, const Math::Vector3f& offset)
{
    const float cos = std::cos(angle), sin = std::sin(angle);
    const auto turn = [&](const Math::Vector3f& p) {
        return Math::Vector3f{p.x * cos + p.z * sin, p.y, -p.x * sin + p.z * cos};
    };
    GrassTuft tuft{{}, offset};
    for (size_t i = 0; i < tuft.quads.size(); ++i)
    {
        const auto& [left, right, above] = TuftCorners[mesh][i];
        const Math::Vector3f up = Math::Normalize(turn(above - left));
        tuft.quads[i] = {turn(left), turn(right), up, Math::Cross(Math::Normalize(turn(right - left)), up)};
    }
    return tuft;
}
}

GrassTufts::GrassTufts(Random& random)
{
    const auto spread = [&] { return random.GetUnitInclusive() - 0.5f; };
    for (int mesh = 0; mesh < Templates; ++mesh)
    {
        mTufts[size_t(mesh)][0] = MakeTuft(mesh, 0, {0, 0, 0});
        for (size_t k = 1; k < Orientations; ++k)
        {
            const float angle = (float(k) + spread()) * Math::TwoPi / Orientations;
            mTufts[size_t(mesh)][k] = MakeTuft(mesh, angle, {spread(), 0, spread()});
        }
    }
}
}
