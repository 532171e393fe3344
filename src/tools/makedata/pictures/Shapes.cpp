/*
 * Builds the signs for icons as outlines in a square from 0 to 1, with y pointing down. Each
 * function starts with one piece, adds others to it and returns the whole by value, so the signs
 * share no state. Colour and size are left to whoever draws them. Openings are pieces passed
 * through Hole before they are added; gaps between pieces serve as dividing lines.
 */
#include "tools/makedata/pictures/Shapes.h"

namespace Shapes
{
namespace
{
/// Cuts a hole: turns against everything around it.
Path Hole(Path path)
{
    // The order of the points decides which way an outline turns. A hole takes away one turn, so
    // it opens a place covered by a single piece, but not one where two pieces overlap. `path` is
    // a copy, so the caller's outlines stay as they are.
    for (auto& outline : path.outlines)
    {
        std::reverse(outline.begin(), outline.end());
    }
    return path;
}
}

Path Soldier()
{
    Path path = Path::Polygon({{0.2f, 0.42f},
                               {0.22f, 0.26f},
                               {0.32f, 0.13f},
                               {0.5f, 0.08f},
                               {0.68f, 0.13f},
                               {0.78f, 0.26f},
                               {0.8f, 0.42f},
                               {0.88f, 0.48f},
                               {0.12f, 0.48f}}); // helmet
    // The face starts at 0.5, a little below the helmet's rim at 0.48, and ends at 0.73 above the
    // shoulders at 0.74. These gaps keep the parts apart in a sign of one colour.
    path.Add(Path::Polygon(
        {{0.32f, 0.5f}, {0.68f, 0.5f}, {0.66f, 0.64f}, {0.58f, 0.73f}, {0.42f, 0.73f}, {0.34f, 0.64f}}));
    path.Add(Path::Polygon({{0.06f, 0.95f},
                            {0.1f, 0.83f},
                            {0.38f, 0.74f},
                            {0.5f, 0.8f},
                            {0.62f, 0.74f},
                            {0.9f, 0.83f},
                            {0.94f, 0.95f}}));
    return path;
}

Path Tank()
{
    Path path = Path::Polygon(
        {{0.1f, 0.5f}, {0.3f, 0.48f}, {0.72f, 0.48f}, {0.84f, 0.56f}, {0.8f, 0.64f}, {0.06f, 0.64f}}); // hull
    path.Add(Path::Polygon(
        {{0.26f, 0.47f}, {0.24f, 0.4f}, {0.32f, 0.32f}, {0.54f, 0.31f}, {0.63f, 0.38f}, {0.64f, 0.47f}}));
    path.Add(Path::Box(0.33f, 0.27f, 0.13f, 0.06f, 0.02f)); // hatch
    path.Add(Path::Polygon({{0.6f, 0.37f}, {0.98f, 0.355f}, {0.98f, 0.395f}, {0.6f, 0.42f}}));
    path.Add(Path::Box(0.94f, 0.345f, 0.05f, 0.06f, 0.01f));
    // The rounding of 0.074 is just under half the height of 0.15, which makes the ends nearly
    // half circles.
    path.Add(Path::Box(0.02f, 0.6f, 0.84f, 0.15f, 0.074f)); // track
    for (int i = 0; i < 5; ++i)
    {
        // Hole reverses both the outer and the inner outline of the ring, so only a thin circle is
        // cut and the wheel inside stays filled. The centres run from 0.13 to 0.75.
        path.Add(Hole(Path::Ring(0.13f + 0.155f * float(i), 0.675f, 0.056f, 0.016f)));
    }
    path.Add(Path::Line({{0.3f, 0.3f}, {0.27f, 0.1f}}, 0.012f)); // aerial
    return path;
}

Path House()
{
    Path path = Path::Box(0.12f, 0.46f, 0.62f, 0.4f);
    // The roof reaches down to 0.48 and the wall begins at 0.46, so no gap opens between them.
    path.Add(Path::Polygon({{0.06f, 0.48f}, {0.2f, 0.28f}, {0.66f, 0.28f}, {0.8f, 0.48f}}));
    // The door ends at 0.6 + 0.26 = 0.86, exactly the foot of the wall.
    path.Add(Hole(Path::Box(0.36f, 0.6f, 0.15f, 0.26f)));
    path.Add(Hole(Path::Box(0.18f, 0.56f, 0.11f, 0.11f))).Add(Hole(Path::Box(0.57f, 0.56f, 0.11f, 0.11f)));
    path.Add(Path::Box(0.84f, 0.1f, 0.035f, 0.76f)); // flag pole
    path.Add(Path::Polygon({{0.84f, 0.11f}, {0.56f, 0.14f}, {0.6f, 0.2f}, {0.55f, 0.27f}, {0.84f, 0.25f}}));
    return path;
}

Path Flag()
{
    Path path = Path::Box(0.2f, 0.08f, 0.055f, 0.84f, 0.02f);
    path.Add(Path::Polygon({{0.27f, 0.12f},
                            {0.42f, 0.09f},
                            {0.58f, 0.14f},
                            {0.72f, 0.17f},
                            {0.88f, 0.13f},
                            {0.82f, 0.31f},
                            {0.88f, 0.5f},
                            {0.72f, 0.54f},
                            {0.58f, 0.51f},
                            {0.42f, 0.46f},
                            {0.27f, 0.49f}}));
    // Add returns a reference to `path`, and returning it by value makes a copy before the local
    // is gone.
    return path.Add(Path::Box(0.1f, 0.86f, 0.26f, 0.07f, 0.02f));
}

Path Crate()
{
    Path path = Path::Box(0.1f, 0.3f, 0.8f, 0.56f, 0.03f);
    path.Add(Hole(Path::Box(0.18f, 0.38f, 0.64f, 0.4f)));
    // The boards lie across the opening and fill parts of it again; their ends run into the frame.
    path.Add(Path::Line({{0.2f, 0.42f}, {0.8f, 0.74f}}, 0.07f))
        .Add(Path::Line({{0.2f, 0.74f}, {0.8f, 0.42f}}, 0.07f));
    return path.Add(Path::Box(0.06f, 0.18f, 0.88f, 0.1f, 0.02f));
}

Path Arrow()
{
    return Path::Polygon({{0.08f, 0.38f},
                          {0.52f, 0.38f},
                          {0.52f, 0.17f},
                          {0.94f, 0.5f},
                          {0.52f, 0.83f},
                          {0.52f, 0.62f},
                          {0.08f, 0.62f}});
}

Path Target()
{
    Path path = Path::Ring(0.5f, 0.5f, 0.34f, 0.075f);
    for (int i = 0; i < 4; ++i)
    {
        // Turned works around the origin, so the mark is built there, turned by 0, 90, 180 or 270
        // degrees and only then moved to the middle. The first one ends up between y = 0.04 and
        // 0.3.
        path.Add(Path::Box(-0.035f, -0.46f, 0.07f, 0.26f).Turned(90 * float(i)).Moved(0.5f, 0.5f));
    }
    return path.Add(Path::Disc(0.5f, 0.5f, 0.055f));
}

Path Padlock()
{
    Path path = Path::Box(0.18f, 0.44f, 0.64f, 0.46f, 0.05f);
    path.Add(Hole(Path::Disc(0.5f, 0.62f, 0.07f))).Add(Hole(Path::Box(0.47f, 0.66f, 0.06f, 0.13f)));
    // Both ends of the shackle stop at 0.44, the top of the body, and their round caps reach into
    // it.
    return path.Add(Path::Line({{0.3f, 0.44f},
                                {0.3f, 0.3f},
                                {0.36f, 0.18f},
                                {0.5f, 0.13f},
                                {0.64f, 0.18f},
                                {0.7f, 0.3f},
                                {0.7f, 0.44f}},
                               0.09f));
}

Path Fist()
{
    Path path = Path::Box(0.27f, 0.4f, 0.5f, 0.46f, 0.12f);
    const float tops[] = {0.2f, 0.11f, 0.13f, 0.22f};
    for (int i = 0; i < 4; ++i)
    {
        // Half the thickness, 0.05, is added because the round end sticks out by that much: a line
        // from 0.25 has its tip at 0.2. Steps of 0.127 with a thickness of 0.1 leave narrow gaps
        // between the fingers, and the lower ends lie inside the palm.
        path.Add(Path::Line(
            {{0.33f + 0.127f * float(i), tops[i] + 0.05f}, {0.33f + 0.127f * float(i), 0.55f}}, 0.1f));
    }
    return path.Add(Path::Line({{0.14f, 0.46f}, {0.34f, 0.7f}}, 0.11f));
}

Path Wrench()
{
    Path path = Path::Box(-0.07f, -0.22f, 0.14f, 0.68f, 0.06f).Add(Path::Disc(0, -0.27f, 0.2f));
    // The cut ends at -0.24, above the handle's top at -0.22. It thus meets the disc alone, where
    // one hole is enough.
    path.Add(Hole(Path::Box(-0.07f, -0.48f, 0.14f, 0.24f)));
    // Built upright around the origin, so the turn tips the head to the upper right; moving it
    // first would swing the whole wrench away.
    return path.Turned(45).Moved(0.53f, 0.5f);
}

Path Medal()
{
    Path path = Path::Polygon({{0.3f, 0.06f}, {0.7f, 0.06f}, {0.7f, 0.32f}, {0.5f, 0.44f}, {0.3f, 0.32f}});
    // The star's circle begins at 0.66 - 0.3 = 0.36, above the ribbon's tip at 0.44, so the medal
    // sits close under the ribbon.
    return path.Add(Path::Star(0.5f, 0.66f, 0.3f, 0.15f, 5));
}
}
