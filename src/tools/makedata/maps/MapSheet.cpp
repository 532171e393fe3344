#include "kits/calc/Vector.h"
#include "kits/fault/Format.h"
#include "tools/makedata/Commands.h"
#include "tools/makedata/land/MapText.h"
#include "tools/makedata/land/MapWays.h"
#include "tools/makedata/maps/Land.h"
#include "tools/makedata/pictures/MapPictures.h"
#include "tools/makedata/pictures/Paint.h"

using Math::Vector2f;
using Paint::Colour;
using Paint::Mix;
using Paint::Path;
using Paint::Rgb;

namespace
{
constexpr int Side = 1100; // of the picture, in pixels
constexpr uint32_t Closed = 0xC0392B, Lost = 0xB030C0, Way = 0xF5E08A, Label = 0xFFFFFF, Ink = 0x14181C;

/// Which cells of 2 by 2 metres one can walk to from the first start.
class Reach
{
public:
    Reach(const MapRecipe& map, const MapWays& ways)
        : mSide(int(map.GetSize() / Cell)), mReached(size_t(mSide) * size_t(mSide))
    {
        std::vector<int> open{GetCell(map.GetStarts().front())};
        while (!open.empty())
        {
            const int cell = open.back(), x = cell % mSide, z = cell / mSide;
            open.pop_back();
            if (mReached[size_t(cell)] || !ways.IsOpen(GetPlace(x, z)))
            {
                continue;
            }
            mReached[size_t(cell)] = true;
            for (const auto& [dx, dz] : {std::pair{1, 0}, {-1, 0}, {0, 1}, {0, -1}})
            {
                if (x + dx >= 0 && x + dx < mSide && z + dz >= 0 && z + dz < mSide)
                {
                    open.push_back(cell + dx + dz * mSide);
                }
            }
        }
    }

    bool Has(const Vector2f& place) const { return mReached[size_t(GetCell(place))]; }

    /// Square metres where one could stand but never gets to.
    int GetLostArea(const MapWays& ways) const
    {
        int lost = 0;
        for (int cell = 0; cell < mSide * mSide; ++cell)
        {
            lost += !mReached[size_t(cell)] && ways.IsOpen(GetPlace(cell % mSide, cell / mSide));
        }
        return lost * int(Cell * Cell);
    }

private:
    static constexpr float Cell = 2;

    Vector2f GetPlace(int x, int z) const
    {
        const float middle = float(mSide) / 2 - 0.5f;
        return Vector2f{float(x) - middle, float(z) - middle} * Cell;
    }
    int GetCell(const Vector2f& place) const
    {
        const auto count = [&](float value) {
            return std::clamp(int(value / Cell + float(mSide) / 2), 0, mSide - 1);
        };
        return count(place.y) * mSide + count(place.x);
    }

    int mSide;
    std::vector<bool> mReached;
};

class Sheet
{
public:
    explicit Sheet(const MapRecipe& map) : mMap(map), mWays(map), mReach(map, mWays), mPicture(Side, Side, 1)
    {}

    std::vector<std::string> FindFaults() { return mWays.FindFaults(); }
    int GetLostArea() const { return mReach.GetLostArea(mWays); }

    std::unique_ptr<ColourImage> Draw()
    {
        DrawGround();
        DrawGrid();
        DrawWays();
        DrawPlaces();
        return mPicture.Finish();
    }

private:
    Paint::Point ToPicture(const Vector2f& place) const
    {
        return {place.x / mMap.GetSize() + 0.5f, 0.5f - place.y / mMap.GetSize()};
    }

    void DrawGround()
    {
        const Land land(mMap, true);
        const float size = mMap.GetSize();
        mPicture.Fill([&](float u, float v) {
            const Vector2f place{(u - 0.5f) * size, (0.5f - v) * size};
            const float height = mMap.GetHeight(place.x, place.y) - MapRecipe::WaterHeight;
            Colour colour = land.GetColour(place.x, place.y);
            if (height < 0)
            {
                return Mix(Mix(colour, Rgb(0x54707A), 0.6f), Rgb(0x16384C), std::min(-height / 2.5f, 1.0f));
            }
            const float slope = mMap.GetSlope(place.x, place.y), contour = std::fmod(height + 0.5f, 2.0f);
            colour = Mix(colour, Rgb(Ink), contour < slope * size / Side * 1.2f ? 0.35f : 0);
            const bool isStripe = int((u + v) * 130) % 2 == 0;
            if (!mWays.IsOpen(place))
            {
                return Mix(colour, Rgb(Closed), 0.55f);
            }
            if (!mReach.Has(place))
            {
                return Mix(colour, Rgb(Lost), isStripe ? 0.8f : 0.35f);
            }
            return colour;
        });
    }

    /// Lines at round coordinates, with their numbers.
    void DrawGrid()
    {
        const int step = mMap.GetSize() > 300 ? 50 : 25;
        for (int at = -int(mMap.GetSize() / 2) / step * step; float(at) < mMap.GetSize() / 2; at += step)
        {
            const Paint::Point place = ToPicture({float(at), float(at)});
            const Colour ink = Rgb(Ink, at == 0 ? 0.6f : 0.25f);
            mPicture.Fill(Path::Line({{place.x, 0}, {place.x, 1}}, 0.001f), ink);
            mPicture.Fill(Path::Line({{0, place.y}, {1, place.y}}, 0.001f), ink);
            Write(std::to_string(at), {place.x, 0.988f}, 0.008f);
            Write(std::to_string(at), {0.014f, place.y}, 0.008f);
        }
    }

    /// From each start to the two supply points that are nearest on foot.
    void DrawWays()
    {
        for (const Vector2f& start : mMap.GetStarts())
        {
            std::vector<std::pair<float, Vector2f>> points;
            for (const Vector2f& point : mMap.GetSupplyPoints())
            {
                if (mWays.IsReached(start, point))
                {
                    points.emplace_back(mWays.GetLength(start, point), point);
                }
            }
            std::ranges::sort(points, {}, [](const auto& point) { return point.first; });
            for (size_t i = 0; i < std::min<size_t>(points.size(), 2); ++i)
            {
                std::vector<Paint::Point> line;
                for (const Vector2f& corner : mWays.GetWay(start, points[i].second))
                {
                    line.push_back(ToPicture(corner));
                }
                mPicture.Fill(Path::Line(line, 0.003f), Rgb(Way, 0.8f));
                Write(std::to_string(int(points[i].first)) + " m", line[line.size() / 2], 0.009f);
            }
        }
    }

    void DrawPlaces()
    {
        const auto draw = [&](const std::string& name, const Vector2f& place, float radius, uint32_t colour) {
            const Paint::Point at = ToPicture(place);
            mPicture.Fill(Path::Ring(at.x, at.y, radius / mMap.GetSize(), 0.003f), Rgb(colour));
            Write(name, {at.x, at.y - 0.016f}, 0.012f);
        };
        for (size_t i = 0; i < mMap.GetStarts().size(); ++i)
        {
            draw("start_" + std::to_string(i + 1), mMap.GetStarts()[i], 20, i % 2 ? 0xE0604A : 0x5B9BD8);
        }
        for (size_t i = 0; i < mMap.GetSupplyPoints().size(); ++i)
        {
            draw("point_" + std::to_string(i + 1), mMap.GetSupplyPoints()[i], 8, 0xF0C040);
        }
        for (const MapRecipe::Marker& marker : mMap.GetMarkers())
        {
            draw(marker.name, marker.at, marker.radius, 0xE8E8E8);
        }
    }

    void Write(const std::string& text, const Paint::Point& at, float size)
    {
        mPicture.Fill(Path::Text(text.c_str(), at.x + 0.0012f, at.y + 0.0012f, size), Rgb(Ink));
        mPicture.Fill(Path::Text(text.c_str(), at.x, at.y, size), Rgb(Label));
    }

    const MapRecipe& mMap;
    MapWays mWays;
    Reach mReach;
    Paint::Picture mPicture;
};
}

void DrawMap(Arguments names)
{
    if (names.size() != 1)
    {
        throw std::runtime_error("name one map");
    }
    const MapRecipe map(MapText::Find(names[0]));
    const std::string name = MapText::GetName(map.GetPath());
    Sheet sheet(map);
    MapPictures::Save("Data:Sheets\\" + name + ".jpg", sheet.Draw());
    for (const std::string& fault : sheet.FindFaults())
    {
        std::puts(fault.c_str());
    }
    std::printf("%u players, %u supply points, %d m2 of open ground out of reach: Data/Sheets/%s.jpg\n",
                unsigned(map.GetStarts().size()), unsigned(map.GetSupplyPoints().size()), sheet.GetLostArea(),
                name.c_str());
}
