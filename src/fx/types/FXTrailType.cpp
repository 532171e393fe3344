#include "fx/types/FXTrailType.h"

#include "fx/data/FXProperty.h"
#include "fx/types/FXTrailObj.h"

void FXTrailType::Describe(Members& members)
{
    members.Add("Duration", &FXTrailType::duration);
    members.Add("Loop", &FXTrailType::loops);
    members.Add("RandomTile", &FXTrailType::hasRandomTile);
    members.Add("LengthEpsilon", &FXTrailType::lengthEpsilon);
    members.Add("WidthEpsilon", &FXTrailType::widthEpsilon);
    members.Add("MeterPerU", &FXTrailType::meterPerU);
    members.Add("FollowTerrain", &FXTrailType::followTerrain);
    members.Add("Lighting", &FXTrailType::lighting);
    members.Add("LineDistance", &FXTrailType::lineDistance);
    members.Add("UAddressMode", &FXTrailType::addressMode);
    members.Add("Length", &FXTrailType::length);
    members.Add("FadeOutTime", &FXTrailType::fadeOutTime);
    members.Add("Billboard", &FXTrailType::billboard);
    members.Add("Detail", &FXTrailType::detail);
    members.Add("InheritScale", &FXTrailType::inheritsScale);
    members.Add("FXType", &FXTrailType::spawnFx);
    members.Add("Colour", &FXTrailType::colour);
    members.Add("MasterColour", &FXTrailType::masterColour);
    members.Add("FrameWidth", &FXTrailType::frameWidth);
    members.Add("AnimationRate", &FXTrailType::animationRate);
}

void FXTrailType::ListProperties()
{
    Map(fx::DescribeDuration(100), duration);
    Map(FXFloatMetaProperty("Length", 0.1f, 5, "Length, in seconds"), length);
    Map(FXFloatMetaProperty("LengthEpsilon", 0, 1, "Length random modifier"), lengthEpsilon);
    Map(FXFloatMetaProperty("WidthEpsilon", 0, 1, "Width random modifier"), widthEpsilon);
    Map(FXColourMetaProperty("Colour", "Colour of the trail"), colour);
    Map(FXColourMetaProperty("MasterColour", "Colour by age"), masterColour);
    Map(FXFloatMetaProperty("FadeOutTime", 0, 1, "Time, in seconds"), fadeOutTime);
    Map(FXEnumMetaProperty("Billboard",
                           {"Horizontal", "Vertical", "BillBoard", "FakeBillboard", "BestBillboard"}),
        billboard);
    Map(FXFloatMetaProperty("Detail", 0.05f, 1), detail);
    Map(FXFloatMetaProperty("MeterPerU", 0, 1000, "Number of meters to stretch the U coordinate in"),
        meterPerU);
    Map(FXFloatMetaProperty("FrameWidth", 0.1f, 40, "Width a segment should be at the given age."),
        frameWidth);
    MapAddressMode(addressMode);
    Map(fx::DescribeRandomTile(), hasRandomTile);
    Map(fx::DescribeLineDistance(), lineDistance);
    MapLighting(lighting);
    Map(fx::DescribeInheritScale(), inheritsScale);
    Map(fx::DescribeAnimationRate(), animationRate);
    MapLod();
    Map(fx::DescribeLoop(), loops);
    Map(fx::DescribeFollowTerrain(), followTerrain);
    AddProperty(new FXTypeProperty(fx::DescribeSpawnFx(), spawnFx));
    MapShader();
    Map(FXDeprecatedMetaProperty("Blending"), blendMode);
    Map(FXDeprecatedMetaProperty("Width"), mWidth);
}

void FXTrailType::ApplyDefaults()
{
    colour.SetDefault(fx::White, fx::ClearWhite);
    masterColour.SetDefault(fx::White);
    animationRate.SetDefault(1);
    frameWidth.SetDefault(1);
    mWidth = 1;
    FXRenderType::ApplyDefaults();
}

FXObject* FXTrailType::CreateObject(FXObject* parent, uint8_t lod)
{
    return FXObject::Create<FXTrailObj>(*this, parent, lod);
}

void FXTrailType::GetMemoryStats(FXMemoryStats& stats) const
{
    FXRenderType::GetMemoryStats(stats);
    stats.bytes += 112 + FXGetMemorySize(colour, masterColour, frameWidth, animationRate);
}
