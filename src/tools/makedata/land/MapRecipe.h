#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "tools/makedata/land/Area.h"
#include "tools/makedata/land/Relief.h"

/// What stands on a map and belongs to the simulation.
struct MapThing
{
    enum Kind
    {
        Tree,
        Rock,
        House
    };
    Kind kind;
    std::string blueprint; // "oak"
    Math::Vector2f at;
    std::optional<Math::Vector2f> front; // absent: any
};

/// A map as its text describes it. The map's file and all pictures of it are made from this, so that they
/// agree. Places are in world units: x to the right, z up on the map, the origin in the middle.
class MapRecipe
{
public:
    /// Reads the text of a map, "Scenarios\MP\2p_demo". Throws std::runtime_error that names file and line.
    explicit MapRecipe(const std::string& path);

    MapRecipe(const MapRecipe&) = delete;

    static constexpr float Surroundings = 128; // ground beyond each border, for the eye alone
    static constexpr float WaterHeight = 6;    // ground is nowhere below 0: that would be water, too
    static constexpr float SafeMargin = 12;    // nothing is scattered nearer to the border

    struct Road
    {
        MapPath path;
        float width;
        bool isTrack;
    };
    struct Wall
    {
        MapPath path;
        std::string blueprint; // of a section
        bool mayCloseRoads;
        std::string source; // where in the text it stands
    };
    struct Heap
    {
        std::string kind;
        Math::Vector2f at;
        Modeller::Value word;
    };
    struct Marker
    {
        std::string name;
        Math::Vector2f at;
        float radius;
    };

    /// Ground or grass that the text asks for, where height and slope suit.
    struct Cover
    {
        Area area;
        std::string kind;
        float share, edge;
        Math::Vector2f above, slope; // ranges
        float shore;                 // metres from the water at most; 0: anywhere
    };
    float GetShare(const Cover& cover, float x, float z) const;

    const std::string& GetPath() const { return mPath; }
    float GetSize() const { return mSize; } // of a side
    uint32_t GetSeed() const { return mSeed; }
    const std::string& GetLight() const { return mLight; } // in its pictures
    const Symmetry& GetSymmetry() const { return mSymmetry; }

    float GetHeight(float x, float z) const { return WaterHeight + mRelief->GetHeight(x, z); }
    float GetSlope(float x, float z) const { return mRelief->GetSlope(x, z); }

    /// From the middle of the nearest road, as if all were of the usual width; far away it is FarFromRoads.
    float GetRoadDistance(float x, float z, bool withTracks = true) const;
    static constexpr float FarFromRoads = 16, RoadWidth = 6.4f;

    /// Where people and vehicles have worn the grass away, 0 to 1.
    float GetDirt(float x, float z) const;

    // Of player 1, 2, ...: odd ones and even ones are the two sides.
    const std::vector<Math::Vector2f>& GetStarts() const { return mStarts; }
    const std::vector<Math::Vector2f>& GetSupplyPoints() const { return mPoints; }
    const std::vector<MapThing>& GetThings() const { return mThings; }
    const std::vector<Road>& GetRoads() const { return mRoads; }
    const std::vector<Wall>& GetWalls() const { return mWalls; }
    const std::vector<Heap>& GetHeaps() const { return mHeaps; }
    const std::vector<Marker>& GetMarkers() const { return mMarkers; } // without starts and points
    const std::vector<Cover>& GetGrounds() const { return mGrounds; }
    const std::vector<Cover>& GetGrasses() const { return mGrasses; }

    std::vector<Math::Vector2f> GetPlaces(MapThing::Kind kind) const;

private:
    using Value = Modeller::Value;
    void ReadMap(const Value& map);
    void Apply(const MapWord& word);
    void AddStarts(const Value& word);
    void AddPoints(const Value& word);
    void AddRoad(const Value& word, bool isTrack);
    void AddCover(const Value& word, bool isGrass);
    void AddThings(const Value& word, MapThing::Kind kind);
    void Scatter(const Value& word, MapThing::Kind kind);
    float GetWetness(const Math::Vector2f& place, float shore) const;
    bool IsFree(const Math::Vector2f& place, MapThing::Kind kind, float spacing) const;
    std::optional<Math::Vector2f> FaceRoad(const Math::Vector2f& place) const;

    /// The place, and its images unless the word says `once`. One that is its own image is there once.
    std::vector<Math::Vector2f> GetImages(const Value& word, const Math::Vector2f& place) const;

    std::string mPath, mLight = "noon";
    float mSize = 256;
    uint32_t mSeed = 1;
    Symmetry mSymmetry;
    std::unique_ptr<Relief> mRelief;
    std::vector<Math::Vector2f> mStarts, mPoints;
    std::vector<MapThing> mThings;
    std::vector<Road> mRoads;
    std::vector<Wall> mWalls;
    std::vector<Heap> mHeaps;
    std::vector<Marker> mMarkers;
    std::vector<Cover> mGrounds, mGrasses;
    std::vector<Area> mPassages; // where nothing is scattered
    uint32_t mScattered = 0;     // words so far
};
