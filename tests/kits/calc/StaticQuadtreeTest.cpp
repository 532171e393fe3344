/*
 * Checks the tree by comparing it with a plain loop over all proxies that uses the same geometry
 * tests and masks. Callers own the proxies: setting bounds files one in the tree, and destroying
 * it takes it out again. The remaining tests fix the cell counts, the order of results, the
 * statistics and what happens when the tree goes first.
 */
#include "kits/calc/StaticQuadtree.h"

#include "kits/calc/Camera.h"
#include "kits/calc/Geometry.h"
#include "kits/calc/Vector.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <random>

using MathCollision::Proxy;
using MathCollision::Internal::StaticQuadtree;
using MathPrim::BoundingBox;

namespace
{
// The tree answers in its own cell order, while the plain loop runs in ascending order of user
// value. Sorting makes them comparable and still shows duplicates.
std::vector<uintptr_t> Sorted(std::vector<uintptr_t> values)
{
    std::sort(values.begin(), values.end());
    return values;
}
}

TEST(StaticQuadtree, BuildsAPyramidOfCells)
{
    // 1536 / 24 gives 64 cells a side, and the levels add up as 4096 + 1024 + 256 + 64 + 16 + 4 +
    // 1.
    EXPECT_EQ(StaticQuadtree(1536, 1536, 24).GetStatistics().cells, 5461u);
    EXPECT_EQ(StaticQuadtree(400, 100, 100).GetStatistics().cells, 4u + 2 + 1);
    // The sum for a finest level of 1024 x 1024, so zero sizes have to end at a fixed limit.
    EXPECT_EQ(StaticQuadtree(0, 0, 0).GetStatistics().cells, 1398101u); // as fine as it gets
}

/// Boxes of all sizes, many of them at or beyond the border, against a plain search.
TEST(StaticQuadtree, FindsWhatAPlainSearchFinds)
{
    std::mt19937 random(5);
    std::uniform_real_distribution<float> unit(-1, 1);
    for (const float extentZ : {1536.0f, 384.0f})
    {
        StaticQuadtree tree(1536, extentZ, 24);
        std::vector<std::unique_ptr<Proxy>> proxies;
        for (uintptr_t i = 0; i < 600; ++i)
        {
            proxies.push_back(tree.CreateProxy(i));
            // The masks are 1, 2 and 4 in turn. Query masks run from 0 to 7, so they cover
            // everything from no group to all three.
            proxies.back()->SetMask(1u << i % 3);
        }
        // Later rounds move proxies that are already filed, so stale entries in old cells would
        // show up.
        for (int round = 0; round < 3; ++round)
        {
            for (auto& proxy : proxies)
            {
                // 850 is more than half of 1536, and 0.6 more than half of the z extent, which
                // puts some centres outside the field.
                const Math::Vector3f centre{850 * unit(random), 50 * unit(random),
                                            0.6f * extentZ * unit(random)};
                // The fourth power keeps most boxes small and a few large: 0.5 gives 4.75, 1 gives
                // 61.
                const float half = 1 + 60 * std::pow(std::fabs(unit(random)), 4.0f);
                const Math::Vector3f size{half, half, half};
                proxy->SetBounds({centre - size, centre + size});
            }
            for (int i = 0; i < 40; ++i)
            {
                const Math::Vector3f eye{900 * unit(random), 60 * unit(random),
                                         0.7f * extentZ * unit(random)};
                const Math::Vector3f way{unit(random), 0.3f * unit(random), unit(random)};
                const MathPrim::Spheref sphere{eye, 80 + 60 * unit(random)};
                const MathPrim::Rayf ray{eye, way};
                MathPrim::Camera camera;
                camera.SetFarPlane(700);
                camera.SetWorldTransform(Matrix4::FromMatrix43(Matrix43::LookAt(eye, eye + way, {0, 1, 0})));
                const uint32_t mask = i % 8;

                std::vector<uintptr_t> inSphere, inFrustum, whollyInFrustum, onRay;
                for (const auto& proxy : proxies)
                {
                    Math::Vector3f hit;
                    const BoundingBox& box = proxy->GetBounds();
                    if (!(proxy->GetMask() & mask))
                    {
                        continue;
                    }
                    if (MathPrim::IntersectSphereBox(sphere, box))
                    {
                        inSphere.push_back(proxy->GetUser());
                    }
                    bool isWhollyInside = false;
                    // A box goes into one of the two lists, never both, as the query with two
                    // outputs has to do.
                    if (MathPrim::Frustum::IntersectsBoxInside(camera.frustum.planes, 5, box, isWhollyInside))
                    {
                        (isWhollyInside ? whollyInFrustum : inFrustum).push_back(proxy->GetUser());
                    }
                    if (MathPrim::IntersectRayAabb(box.min, box.max, ray, hit))
                    {
                        onRay.push_back(proxy->GetUser());
                    }
                }
                std::vector<uintptr_t> results;
                tree.QuerySphere(sphere, mask, results);
                ASSERT_EQ(Sorted(results), inSphere);
                results.clear();
                std::vector<uintptr_t> inside;
                tree.QueryFrustum(camera.frustum, mask, results, inside);
                ASSERT_EQ(Sorted(results), inFrustum);
                ASSERT_EQ(Sorted(inside), whollyInFrustum);
                results.clear();
                // With a single output the same query returns both groups together, hence the
                // merge before comparing.
                tree.QueryFrustum(camera.frustum, mask, results);
                inFrustum.insert(inFrustum.end(), inside.begin(), inside.end());
                ASSERT_EQ(Sorted(results), Sorted(inFrustum));
                results.clear();
                tree.QueryRay(ray, mask, results);
                ASSERT_EQ(Sorted(results), onRay);
            }
        }
    }
}

TEST(StaticQuadtree, GivesTheNewestOfACellFirstAndCounts)
{
    StaticQuadtree tree(1536, 1536, 24);
    std::vector<std::unique_ptr<Proxy>> proxies;
    for (uintptr_t i = 0; i < 3; ++i)
    {
        proxies.push_back(tree.CreateProxy(i));
        proxies.back()->SetBounds({{5, 0, 5}, {6, 1, 6}});
    }
    proxies.push_back(tree.CreateProxy(3));
    proxies.back()->SetBounds({{700, 0, 700}, {701, 1, 701}});

    std::vector<uintptr_t> results;
    tree.QuerySphere({{5, 0, 5}, 1}, ~0u, results);
    EXPECT_EQ(results, (std::vector<uintptr_t>{2, 1, 0}));
    EXPECT_EQ(tree.GetStatistics().sphereQueries, 1u);
    // The fourth proxy sits far off at 700 and is not even tested, which shows that distant cells
    // are skipped.
    EXPECT_EQ(tree.GetStatistics().tested, 3u);
    EXPECT_EQ(tree.GetStatistics().accepted, 3u);

    // Destroying the proxy is all it takes to remove it from the tree.
    proxies.erase(proxies.begin() + 1);
    results.clear();
    // Without planes nothing is excluded, so this lists the whole tree: the shared cell newest
    // first, then the far one.
    tree.QueryPlanes(nullptr, 0, ~0u, results);
    EXPECT_EQ(results, (std::vector<uintptr_t>{2, 0, 3}));
    EXPECT_EQ(tree.GetStatistics().proxies, 3u);
}

TEST(StaticQuadtree, ProxiesMayOutliveIt)
{
    auto tree = std::make_unique<StaticQuadtree>(1536, 1536, 24);
    const auto filed = tree->CreateProxy(1), outside = tree->CreateProxy(2);
    outside->SetBounds({{9000, 0, 0}, {9001, 1, 1}});
    tree.reset();
    // The tree is gone, so this may only store the bounds in the proxy. Both proxies are also
    // destroyed after it, at the end of the test.
    filed->SetBounds({{1, 1, 1}, {2, 2, 2}});
    EXPECT_EQ(filed->GetBounds().max.x, 2);
}
