#pragma once

#include <functional>
#include <vector>

#include "tools/makedata/land/Area.h"

struct MapWord;

/// The heights of a map on a grid of metres, in metres above the water. Words change it one after the other:
/// what comes later lies on top.
class Relief
{
public:
    /// Size: of the map's side. Around it lie as many metres more as `surroundings` says.
    Relief(const Symmetry& symmetry, int size, int surroundings, uint32_t seed);

    float GetHeight(float x, float z) const;

    /// Rise over run.
    float GetSlope(float x, float z) const;

    using Change = std::function<float(const Math::Vector2f& place, float height)>;
    void Apply(const Change& change);

    /// False: the word is about something else.
    bool Apply(const MapWord& word);

    /// The ground around a place comes to its height.
    void Level(const Math::Vector2f& place, float height, float radius, float edge);

    /// Cuts a road into the slopes that it runs along. Smooth: metres over which it evens out its own rises.
    void LevelRoad(const MapPath& path, float width, float smooth);

private:
    using Value = Modeller::Value;
    void Raise(const Value& word, float height);
    void AddNoise(const Value& word);
    void AddSwell(const Value& word);
    void AddPlateau(const Value& word);
    void CutTerraces(const Value& word);
    void AddCliff(const Value& word);
    void AddRamp(const Value& word);
    void AddRiver(const Value& word);
    void AddLake(const Value& word);
    void AddFord(const Value& word);
    void AddIsland(const Value& word);
    uint32_t GetSeed(const Value& word) const;

    const Symmetry& mSymmetry;
    int mSide;     // of the ground, with its surroundings
    float mBorder; // of the map, from its middle
    uint32_t mSeed;
    std::vector<float> mHeights; // southernmost row first
};
