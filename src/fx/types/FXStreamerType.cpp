#include "fx/types/FXStreamerType.h"

#include "fx/data/FXProperty.h"
#include "fx/types/FXStreamerObj.h"

void FXStreamerType::Describe(Members& members)
{
    members.Add("Duration", &FXStreamerType::duration);
    members.Add("Loop", &FXStreamerType::loops);
    members.Add("Length", &FXStreamerType::length);
    members.Add("LengthEpsilon", &FXStreamerType::lengthEpsilon);
    members.Add("Billboard", &FXStreamerType::billboard);
    members.Add("Detail", &FXStreamerType::detail);
    members.Add("MeterPerU", &FXStreamerType::meterPerU);
    members.Add("Texture_U_Speed", &FXStreamerType::uSpeed);
    members.Add("UAddressMode", &FXStreamerType::addressMode);
    members.Add("RandomTile", &FXStreamerType::hasRandomTile);
    members.Add("Speed", &FXStreamerType::speed);
    members.Add("Drag", &FXStreamerType::drag);
    members.Add("Gravity", &FXStreamerType::gravity);
    members.Add("Wind", &FXStreamerType::wind);
    members.Add("Lighting", &FXStreamerType::lighting);
    members.Add("ScaleSpeed", &FXStreamerType::scalesSpeed);
    members.Add("Colour", &FXStreamerType::colour);
    members.Add("MasterColour", &FXStreamerType::masterColour);
    members.Add("FrameWidth", &FXStreamerType::frameWidth);
    members.Add("FrameWidthEpsilon", &FXStreamerType::frameWidthEpsilon);
    members.Add("AnimationRate", &FXStreamerType::animationRate);
}

void FXStreamerType::ListProperties()
{
    Map(fx::DescribeDuration(100), duration);
    Map(FXFloatMetaProperty("Length", 0, 1000, "Length, in seconds"), length);
    Map(FXFloatMetaProperty("LengthEpsilon", 0, 1, "Length random modifier"), lengthEpsilon);
    Map(FXFloatMetaProperty("FrameWidth", 0.1f, 40, "Width a segment should be at the given age."),
        frameWidth);
    Map(FXFloatMetaProperty("FrameWidthEpsilon", 0, 2, "Animatable width modifier"), frameWidthEpsilon);
    Map(FXColourMetaProperty("Colour", "Colour of the streamer"), colour);
    Map(FXColourMetaProperty("MasterColour", "This will multiply the whole colour of the streamer"),
        masterColour);
    Map(FXEnumMetaProperty("Billboard", {"Horizontal", "Vertical", "BillBoard", "FakeBillboard"}), billboard);
    Map(FXFloatMetaProperty("Detail", 0.01f, 1), detail);
    Map(FXFloatMetaProperty("MeterPerU", 0, 1000, "Number of meters to stretch the U coordinate in"),
        meterPerU);
    Map(FXFloatMetaProperty("Texture_U_Speed", -1000, 1000, "U speed, only used if a U Per Meter is set"),
        uSpeed);
    MapAddressMode(addressMode);
    Map(fx::DescribeRandomTile(), hasRandomTile);
    Map(FXFloatMetaProperty("Speed", 0.1f, 100, "Speed the segments are ejected at"), speed);
    Map(FXFloatMetaProperty("Drag", 0, 1, "The drag factor, 0 is no drag"), drag);
    Map(FXFloatMetaProperty("Gravity", 0, 100,
                            "The gravity in multiples of -9.81m/s that affects the segments"),
        gravity);
    Map(FXFloatMetaProperty("Wind", 0, 1, "The percentage that wind affects the segments"), wind);
    MapLighting(lighting);
    Map(FXBoolMetaProperty("ScaleSpeed", "Scale the speed of particles by the fx_scale parameter"),
        scalesSpeed);
    Map(FXBoolMetaProperty("Loop"), loops);
    Map(fx::DescribeAnimationRate(), animationRate);
    MapLod();
    MapShader();
}

FXObject* FXStreamerType::CreateObject(FXObject* parent, uint8_t)
{
    return FXObject::Create<FXStreamerObj>(*this, parent);
}

void FXStreamerType::GetMemoryStats(FXMemoryStats& stats) const
{
    FXRenderType::GetMemoryStats(stats);
    stats.bytes += sizeof(FXStreamerType) - sizeof(FXRenderType) +
                   FXGetMemorySize(colour, masterColour, frameWidth, frameWidthEpsilon, animationRate);
}
