/*
 * Builds shapes from small recipe tables, bakes their paint into textures and poses a leg, then
 * checks the results by geometry. Parse turns a Lua table into a Value, Build makes the shapes
 * from it, and BakeAtlas takes both, so a test goes through them in that order. A picture is baked
 * straight from its recipe. The helpers measure volume, look for open edges and read single
 * texels, so that expected values can be worked out by hand.
 */
#include <lua.hpp>

#include "kits/script/LuaConfig.h"
#include "tools/makedata/modeller/Bake.h"
#include "tools/makedata/modeller/Poses.h"

using namespace Modeller;

namespace
{
// The name "recipe" is the root of the paths in error messages, such as recipe.shapes[2].size[2].
// The Lua state ends with this function, so the returned Value has to stand on its own.
Value Parse(const std::string& table)
{
    LuaConfig config;
    lua_State* L = config.GetLuaState();
    EXPECT_EQ(luaL_dostring(L, ("return " + table).c_str()), 0) << lua_tostring(L, -1);
    return Value::FromLua(L, -1, "recipe");
}

std::vector<Shape> Build(const Value& recipe)
{
    constexpr float smallest[] = {0, 0, 0};
    return MakeShapes(recipe["shapes"], Rig(recipe["bones"]), smallest);
}

/// Negative when the triangles look inwards.
float GetVolume(const Solid& solid)
{
    float volume = 0;
    for (const Solid::Triangle& triangle : solid.triangles)
    {
        // Each triangle spans a tetrahedron with the origin. The area normal is twice as long as
        // the triangle's area, hence the sixth. Tetrahedra outside the solid cancel out, so the
        // position does not matter as long as the surface is closed.
        volume += Math::Dot(solid.points[triangle.corners[0].point], solid.GetAreaNormal(triangle)) / 6;
    }
    return volume;
}

// In a closed surface with one winding, every edge is walked once in each direction by its two
// neighbours. The multisets keep the number of uses, so a doubled triangle shows up too. Edges are
// compared by point index, so two points in the same place still count as a gap.
bool IsWatertight(const Solid& solid)
{
    std::multiset<std::pair<uint32_t, uint32_t>> edges, reversed;
    for (const Solid::Triangle& triangle : solid.triangles)
    {
        for (size_t i = 0; i < 3; ++i)
        {
            edges.insert({triangle.corners[i].point, triangle.corners[(i + 1) % 3].point});
            reversed.insert({triangle.corners[(i + 1) % 3].point, triangle.corners[i].point});
        }
    }
    return edges == reversed;
}

uint32_t GetTexel(const Baked::Pixels& pixels, int side, const Vector2f& uv)
{
    // Takes the texel that contains the place, without blending. With a side of 64, {0.25, 0.5} is
    // row 32, column 16, so index 2064. A v of 1 would lie behind the last row, where at() throws.
    return pixels.at(size_t(int(uv.y * float(side)) * side + int(uv.x * float(side))));
}

/// Where the upper side of a solid shows the place.
Vector2f FindFromAbove(const Solid& solid, float x, float z)
{
    for (const Solid::Triangle& triangle : solid.triangles)
    {
        // Moves the place to the origin and drops the height, which leaves a point-in-triangle
        // test in the plane.
        const auto flat = [&](size_t i) {
            const Vector3f& point = solid.points[triangle.corners[i].point];
            return Vector2f{point.x - x, point.z - z};
        };
        // Each value is twice the area between the place and the side opposite one corner, so it
        // serves as that corner's weight below.
        const float a = Math::Cross(flat(2), flat(1)), b = Math::Cross(flat(0), flat(2)),
                    c = Math::Cross(flat(1), flat(0));
        // The signs agree only for triangles wound to face upwards. Upright ones have no area in
        // this view and fail the last condition, which also prevents a division by zero. The first
        // hit is returned, not the highest.
        if (a >= 0 && b >= 0 && c >= 0 && a + b + c > 0)
        {
            return (triangle.corners[0].uv * a + triangle.corners[1].uv * b + triangle.corners[2].uv * c) /
                   (a + b + c);
        }
    }
    ADD_FAILURE() << "nothing lies at " << x << ", " << z;
    return {0, 0};
}

// The thigh is 0.5 long and the shin 0.4, so the leg reaches 0.9 down from the hip at height 1.
// The bones are numbered in this order, from 0 for the hip to 3 for the foot.
constexpr const char* Leg = R"(bones = {
    { "hip", at = { 0, 1, 0 } }, { "thigh", parent = "hip", at = { 0, 1, 0 } },
    { "shin", parent = "thigh", at = { 0, 0.5, 0 } },
    { "foot", parent = "shin", at = { 0, 0.1, 0 }, bend = { 0, 0, 1 }, foot = true } })";
}

TEST(Modeller, ShapesAreClosedAndKeepTheirBulkAtEveryLevelAndInTheMirror)
{
    // The volumes follow from plain formulas. The L has an area of 3 and a width of 2, which makes
    // 6. The lathe is a cylinder of pi and a cone of pi * 3 / 3. The loft is an ellipse of pi / 2
    // along a path of 2.83, so 4.44. The outline of the L and the profile of the lathe are given
    // in both directions, because the order must not turn the solid inside out.
    const struct
    {
        const char* shape;
        float volume;
    } cases[] = {
        {"kind = 'box', size = { 1, 2, 3 }, bevel = 0.05", 6},
        {"kind = 'extrusion', width = 2, bevel = 0.02, outline = { {0,0}, {2,0}, {2,1}, {1,1}, {1,2}, {0,2} "
         "}",
         6},
        {"kind = 'extrusion', width = 2, outline = { {0,2}, {1,2}, {1,1}, {2,1}, {2,0}, {0,0} }", 6},
        {"kind = 'stack', rings = { { {0,0,0}, {1,0,0}, {0,0,1} }, { {0,2,0}, {1,2,0}, {0,2,1} } }", 1},
        {"kind = 'lathe', sides = 12, profile = { {1,0}, {1,1}, {0,4} }", 2 * Math::Pi},
        {"kind = 'lathe', sides = 12, profile = { {0,4}, {1,1}, {1,0} }", 2 * Math::Pi},
        {"kind = 'loft', sides = 10, radius = { 1, 0.5 }, path = { {0,0,0}, {0,1,1}, {0,2,2} }", 4.44f},
        {"kind = 'belt', width = 1, thickness = 0.1, pitch = 1, path = { {0,4}, {4,4}, {4,0}, {0,0} }",
         1.11f},
        {"kind = 'rock', size = 2, cuts = 0, rough = 0, cells = 12", 5.5f},
    };
    for (const auto& [text, volume] : cases)
    {
        const std::vector<Shape> shapes = Build(
            Parse(std::string("{ shapes = { paint = {}, mirror = true, at = { 3, 0, 0 }, ") + text + " } }"));
        // The mirror yields a second shape beside the first.
        ASSERT_EQ(shapes.size(), 2u) << text;
        for (const Shape& shape : shapes)
        {
            ASSERT_EQ(shape.levels.size(), 3u) << text;
            for (const Solid& solid : shape.levels)
            {
                EXPECT_TRUE(IsWatertight(solid)) << text;
                // The sign counts as well: a mirrored copy whose winding was not turned back would
                // have a negative volume. A 12-sided ring drawn inside the circle has an area of 3
                // against pi, 4.5% too little for this limit, so round shapes must make up for
                // their flat sides.
                EXPECT_NEAR(GetVolume(solid), volume, volume * 0.03f) << text;
                EXPECT_NEAR(solid.GetArea(), shape.levels[0].GetArea(), solid.GetArea() * 0.15f) << text;
            }
        }
    }
}

TEST(Modeller, AMistakeInARecipeIsNamedWithItsPlace)
{
    // List positions in the messages count from 1, as in Lua. Nine copies of a box with six sides
    // make the 54 charts that do not fit into 16 by 16 texels. The last table contains itself, and
    // reading it without a check would not end.
    const std::pair<const char*, const char*> cases[] = {
        {"shapes = { paint = {}, {}, { kind = 'box', size = { 1, 'x', 1 } } }",
         "recipe.shapes[2].size[2] must be a number"},
        {"shapes = { paint = {}, kind = 'cone' }", "recipe.shapes.kind is no kind of shape"},
        {"shapes = { kind = 'box', size = 1 }", "recipe.shapes has neither paint nor picture"},
        {"shapes = { kind = 'box', size = 0, paint = {} }", "recipe.shapes has no area"},
        {"shapes = { kind = 'box', size = 1, turn = 80, paint = {} }",
         "recipe.shapes.turn must be three angles"},
        {"shapes = { kind = 'box', size = 1, paint = {}, bone = 'arm' }", "names the unknown bone arm"},
        {"shapes = { kind = 'stack', paint = {}, bevel = 1, rings = { { 0, 1, 2 }, { 0, 1 } } }",
         "same number of points"},
        {"shapes = { kind = 'box', size = 1, paint = { pattern = 'tartan' } }",
         "recipe.shapes.paint.pattern is no pattern"},
        {"atlas = { size = 100 }", "recipe.atlas.size must be a power of two"},
        {"atlas = { size = 16 }, shapes = { kind = 'box', size = 1, paint = {}, copies = { 9 } }",
         "too small for 54 charts"},
        {"shapes = (function() local t = {} t[1] = t return t end)()", "recipe.shapes[1] holds itself"},
    };
    for (const auto& [text, expected] : cases)
    {
        try
        {
            // Reading, building and baking share one try, because a mistake may be noticed in any
            // of them.
            const Value recipe = Parse(std::string("{") + text + "}");
            std::vector<Shape> shapes = Build(recipe);
            BakeAtlas(recipe, shapes);
            ADD_FAILURE() << text;
        }
        catch (const std::runtime_error& error)
        {
            EXPECT_NE(std::string(error.what()).find(expected), std::string::npos) << error.what();
        }
    }
}

TEST(Modeller, EveryTriangleOfEveryLevelShowsThePaintOfItsOwnShape)
{
    // Shade is switched off so that the fills arrive unchanged and can be compared exactly.
    const Value recipe = Parse(R"({ atlas = { size = 128, shade = 0 }, shapes = { at = { 0, 2, 0 },
        { kind = "box", size = 1, bevel = 0.1, paint = { pattern = "fill", colour = 0xFF0000 } },
        { kind = "lathe", sides = 12, profile = { {1,0}, {0.5,1} }, paint = { pattern = "fill", colour = 0x00FF00 } },
        { kind = "rock", size = 1, at = { 3, 0, 0 }, mirror = true, share = true,
          paint = { pattern = "fill", colour = 0x0000FF } } } })");
    std::vector<Shape> shapes = Build(recipe);
    const Baked baked = BakeAtlas(recipe, shapes);
    // Three recipes give four shapes, as the rock is mirrored and its twin shares the paint. The
    // texels carry full alpha above the recipe's colour.
    const uint32_t expected[] = {0xFFFF0000, 0xFF00FF00, 0xFF0000FF, 0xFF0000FF};
    ASSERT_EQ(shapes.size(), std::size(expected));
    for (size_t i = 0; i < shapes.size(); ++i)
    {
        for (const Solid& solid : shapes[i].levels)
        {
            for (const Solid::Triangle& triangle : solid.triangles)
            {
                const auto& [a, b, c] = triangle.corners;
                // Tangents are worked out from the texture coordinates, so a triangle without area
                // in the atlas would have none.
                EXPECT_NE(Math::Cross(b.uv - a.uv, c.uv - a.uv), 0) << "no tangents could be found";
                for (const Solid::Corner& corner : triangle.corners)
                {
                    ASSERT_EQ(GetTexel(baked.colour, baked.side, corner.uv), expected[i]) << i;
                }
            }
        }
    }
}

TEST(Modeller, TheAtlasHasShadeInHollowsAndTheTeamsMaskUnderNoOtherPaint)
{
    // The long box reaches from -6 to 6 in x, with its top at 0.5. The team's paint starts at x =
    // 2, and a triangle lies on top of it around x = 4. The second box is a roof 0.25 above the
    // top, from x = -5.5 to -2.5.
    const Value recipe = Parse(R"({ atlas = { size = 256, reach = 2, shade = 1 }, shapes = {
        { kind = "box", size = { 12, 1, 4 }, paint = {
            { pattern = "fill", colour = 0xFFFFFF },
            { pattern = "fill", team = 1, inside = { { 2, -9, -9 }, { 9, 9, 9 } } },
            { pattern = "decal", outline = { {-1,-1}, {1,-1}, {0,1} }, at = { 4, 0.5, 0 }, turn = { 90, 0, 0 }, colour = 0 } } },
        { kind = "box", size = { 3, 0.1, 4 }, at = { -4, 0.8, 0 }, paint = {} } } })");
    std::vector<Shape> shapes = Build(recipe);
    const Baked baked = BakeAtlas(recipe, shapes);
    const auto blueAt = [&](const Baked::Pixels& pixels, float x, float z) {
        // The lowest byte is blue in the colour. In the gloss it is where the team's mask is
        // expected.
        return GetTexel(pixels, baked.side, FindFromAbove(shapes[0].levels[0], x, z)) & 255;
    };
    // The place is 3.5 from the roof's edge, beyond the reach of 2, so the white must stay
    // untouched.
    EXPECT_EQ(blueAt(baked.colour, 1, 0), 255u);
    EXPECT_LT(blueAt(baked.colour, -4, 0), 60u); // under the roof

    EXPECT_EQ(blueAt(baked.gloss, 1, 0), 0u);
    // The triangle narrows towards +z. At z = 0.7 it is only 0.15 wide to each side, so x = 4.7 is
    // outside it. At z = -0.7 it is 0.85 wide, so x = 4.5 is covered, and the later paint has to
    // clear the mask there.
    EXPECT_EQ(blueAt(baked.gloss, 4.7f, 0.7f), 255u); // beside the triangle's tip
    EXPECT_EQ(blueAt(baked.gloss, 4.5f, -0.7f), 0u);
    EXPECT_EQ(blueAt(baked.colour, 4.5f, -0.7f), 0u);
}

TEST(Modeller, APictureIsCutOutAndItsNormalsLeanAsShapeAndReliefDo)
{
    // The picture shows 4 by 4 units around the origin with v running downwards. The ball at {-1,
    // 1} therefore has its middle at {0.25, 0.25}, the box fills the lower right quarter, and the
    // upper right one stays empty.
    const Baked baked = BakePicture(Parse(R"({ size = 64, area = 4, shapes = {
        { kind = "rock", size = 1.8, cuts = 0, rough = 0, at = { -1, 1, 0 }, paint = {} },
        { kind = "box", size = 2, at = { 1, -1, 0 }, paint = { pattern = "fill", height = { 0, -2 }, raise = 1 } } } })"));
    const auto leanAt = [&](float u, float v) {
        const uint32_t texel = GetTexel(baked.normals, baked.side, {u, v});
        // Red holds the lean to the right and green the lean downwards, with 127.5 for none.
        return Vector2f{float(texel >> 16 & 255) - 127.5f, float(texel >> 8 & 255) - 127.5f};
    };
    EXPECT_EQ(GetTexel(baked.colour, baked.side, {0.25f, 0.25f}) >> 24, 255u);
    EXPECT_EQ(GetTexel(baked.colour, baked.side, {0.75f, 0.25f}) >> 24, 0u);
    EXPECT_GT(leanAt(0.42f, 0.25f).x, 50);
    EXPECT_GT(leanAt(0.25f, 0.42f).y, 50);
    EXPECT_GT(leanAt(0.75f, 0.75f).y, 50); // the relief falls towards the bottom, as the ball does
}

TEST(Modeller, AFootGoesWhereItIsPutOrAsFarAsTheLegReaches)
{
    // The first two goals are 0.7 and 0.57 from the hip and can be reached. The third is far
    // below, so the leg stretches towards it and ends at 1 - 0.9 = 0.1.
    const struct
    {
        const char* at;
        Vector3f reached;
    } cases[] = {{"{ 0.2, 0.4, 0.3 }", {0.2f, 0.4f, 0.3f}},
                 {"{ 0, 0.6, -0.4 }", {0, 0.6f, -0.4f}},
                 {"{ 0, -5, 0 }", {0, 0.1f, 0}}};
    for (const auto& [at, reached] : cases)
    {
        const Value recipe =
            Parse(std::string("{") + Leg + ", keys = { { 0, { foot = { at = " + at + " } } } } }");
        const Rig rig(recipe["bones"]);
        const Poses poses(recipe, rig);
        const std::vector<Math::Matrix43f> pose = poses.GetPose(0);
        const Vector3f knee = MathPrim::TransformPoint({0, -0.5f, 0}, pose[1]);
        // The thigh's lower end must meet the start of the shin, and the shin's end the foot, or
        // the leg would come apart.
        EXPECT_LT(Math::Length(knee - pose[2].row[3]), 0.001f) << at;
        EXPECT_LT(Math::Length(MathPrim::TransformPoint({0, -0.4f, 0}, pose[2]) - reached), 0.001f) << at;
        EXPECT_LT(Math::Length(pose[3].row[3] - reached), 0.001f) << at;
        // The knee has to stay in front of the middle between hip and foot, on the side that bend
        // names, even when the leg is stretched.
        EXPECT_GT(knee.z, reached.z / 2) << at;
        // Only the foot has a key, yet the thigh counts as moved because the leg is bent to suit
        // it. The hip stays still.
        EXPECT_TRUE(poses.Moves(1));
        EXPECT_FALSE(poses.Moves(0));
    }
}

TEST(Modeller, FleshFollowsTheNearestBoneAndIsSharedAtAJoint)
{
    const Rig rig(Parse(std::string("{") + Leg + "}")["bones"]);
    // The thigh and the shin. The weights name bones by their number in the rig, not by their
    // place in this list, so the calf gives 2.
    constexpr int bones[] = {1, 2};
    const Weights calf = rig.Weigh({0.08f, 0.25f, 0}, bones), knee = rig.Weigh({0.08f, 0.5f, 0}, bones);
    EXPECT_EQ(calf.bones[0], 2);
    EXPECT_FLOAT_EQ(calf.shares[0], 1);
    // Height 0.5 is where thigh and shin meet, so both pull equally and the flesh bends without a
    // crease.
    EXPECT_FLOAT_EQ(knee.shares[0], 0.5f);
    EXPECT_FLOAT_EQ(knee.shares[1], 0.5f);
}
