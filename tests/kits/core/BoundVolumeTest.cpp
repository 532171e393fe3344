/*
 * Checks a bounding volume that keeps a box and a sphere: how it is built from points, how rays
 * and spheres hit it, and how it survives a trip through a chunk file. Written saves a volume into
 * memory inside a folder chunk, and Read opens the same folder and loads from it. The two must
 * agree on the folder's id and version.
 */
#include "kits/core/BoundVolume.h"

#include "kits/fault/Fault.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

namespace
{
constexpr uint32_t FolderId = dbChannel("TEST");

std::vector<uint8_t> Written(const BoundVolume& volume)
{
    RamStream stream;
    Chunky file(stream);
    file.WriteFolderChunk(FolderId, 1);
    BoundVolumeIO::Save(file, volume);
    file.PopChunk();
    return stream.GetData();
}

void Read(std::vector<uint8_t> bytes, BoundVolume& volume)
{
    RamStream stream(bytes);
    Chunky file(stream);
    file.ReadFolderChunk(FolderId, 1);
    BoundVolumeIO::Load(file, volume);
}
}

TEST(BoundVolume, BuildsAroundPointsThatLieApart)
{
    struct Vertex
    {
        Math::Vector3f position;
        float u, v;
    };
    const Vertex vertices[] = {{{0, 0, 0}, 9, 9}, {{2, 4, -4}, 9, 9}, {{1, 1, 0}, 9, 9}};
    BoundVolume volume;
    // The stride steps over u and v; their 9s would stretch the box if taken for positions.
    volume.Build(&vertices[0].position, 3, sizeof(Vertex));
    EXPECT_EQ(volume.GetOBB().centre.z, -2);
    EXPECT_EQ(volume.GetOBB().half.y, 2);
    // The half sizes are 1, 2 and 2, and the sphere reaches the corners: sqrt(1 + 4 + 4) = 3.
    EXPECT_EQ(volume.GetSphere().radius, 3);

    volume.Build(nullptr, 0);
    Math::Vector3f hit;
    EXPECT_FALSE(volume.IsValid());
    EXPECT_FALSE(volume.Intersect(MathPrim::Spheref{{0, 0, 0}, 100}));
    EXPECT_FALSE(volume.Intersect(MathPrim::Rayf{{0, 0, 0}, {1, 0, 0}}, hit));
}

TEST(BoundVolume, RaysHitTheNearSideOrTheirOwnStart)
{
    BoundVolume volume;
    volume.SetOBB({{10, 0, 0}, {1, 1, 1}, Math::Identity3});
    Math::Vector3f hit;
    // The direction has length 2, and the hit is still the point on the near face, 10 - 1 = 9.
    ASSERT_TRUE(volume.Intersect(MathPrim::Rayf{{0, 0, 0}, {2, 0, 0}}, hit));
    EXPECT_FLOAT_EQ(hit.x, 9);
    ASSERT_TRUE(volume.Intersect(MathPrim::Rayf{{10.5f, 0, 0}, {1, 0, 0}}, hit));
    EXPECT_EQ(hit.x, 10.5f);
    EXPECT_FALSE(volume.Intersect(MathPrim::Rayf{{0, 0, 0}, {-1, 0, 0}}, hit));

    EXPECT_TRUE(volume.Intersect(MathPrim::Spheref{{8, 0, 0}, 1}));
    // The nearest point of the box is (9, 1, 0), sqrt(2) = 1.41 away, though each axis alone is
    // within 1.2.
    EXPECT_FALSE(volume.Intersect(MathPrim::Spheref{{8, 2, 0}, 1.2f})); // near the corner only
}

TEST(BoundVolume, ComesBackFromAFileOrNotAtAll)
{
    BoundVolume saved;
    saved.SetOBB({{1, 2, 3}, {4, 5, 6}, {{{0, 1, 0}, {-1, 0, 0}, {0, 0, 1}}}});
    const std::vector<uint8_t> bytes = Written(saved);
    BoundVolume loaded;
    Read(bytes, loaded);
    EXPECT_TRUE(loaded.IsValid());
    EXPECT_EQ(loaded.GetOBB().axes.row[1].x, -1);
    EXPECT_EQ(loaded.GetSphere().radius, saved.GetSphere().radius);

    // SetOBB and saving accept NaN; loading refuses it and must leave the target as it was.
    saved.SetOBB({{std::numeric_limits<float>::quiet_NaN(), 0, 0}, {1, 1, 1}, Math::Identity3});
    EXPECT_THROW(Read(Written(saved), loaded), Chunky::Exception);
    EXPECT_EQ(loaded.GetOBB().centre.x, 1); // as it was
    EXPECT_THROW(Read({bytes.begin(), bytes.end() - 8}, loaded), fs::StreamException);

    // An unbuilt volume can be saved, and loading it clears the previous content.
    Read(Written(BoundVolume()), loaded);
    EXPECT_FALSE(loaded.IsValid());
}
