#include "scene/weather/AtmosphereFields.h"

#include "kits/calc/ViewRange.h"
#include "kits/core/DataFile.h"
#include "kits/fault/Fault.h"
#include "kits/script/LuaConfig.h"
#include "kits/vault/Chunky.h"
#include "kits/vault/FilePath.h"

namespace ra
{
namespace
{
constexpr uint32_t PlainVersion = 1, VersionWithBlend = 2; // the second while the weather changes

#define NUMBER(member)                                                                                       \
    {                                                                                                        \
        #member, &Atmosphere::Settings::member                                                               \
    }
constexpr AtmosphereNumber Numbers[] = {
    NUMBER(sunlightIntensity),     NUMBER(sunInclination),   NUMBER(sunDeclination),
    NUMBER(shadowIntensity),       NUMBER(skyRotation),      NUMBER(skyScale),
    NUMBER(desaturation),          NUMBER(exposureLow),      NUMBER(exposureHigh),
    NUMBER(exposureBlurThreshold), NUMBER(fogTowardsStart),  NUMBER(fogTowardsEnd),
    NUMBER(fogAwayStart),          NUMBER(fogAwayEnd),       NUMBER(ambientFactor),
    NUMBER(soldierDirection),      NUMBER(soldierTimeOfDay), NUMBER(soldierIntensity),
    NUMBER(soldierDesaturation),   NUMBER(rainDensity),      NUMBER(rainSplashDensity),
    NUMBER(rainSplashDistance),    NUMBER(windAngle),        NUMBER(windSpeed),
};
#undef NUMBER

void WriteGradient(Chunky& out, const Atmosphere::Gradient& gradient)
{
    out.WriteU32(uint32_t(gradient.size()));
    for (const auto& [distance, colour] : gradient)
    {
        out.WriteF32(distance);
        out.WriteU32(colour);
    }
}

void ReadGradient(Chunky& in, Atmosphere::Gradient& gradient)
{
    gradient.resize(in.ReadCount(8));
    for (auto& [distance, colour] : gradient)
    {
        distance = ViewRange::Hold(in.ReadF32());
        colour = in.ReadU32();
    }
}

void WriteSettings(Chunky& out, const Atmosphere::Settings& settings)
{
    out.WriteU32(uint32_t(std::size(Numbers)));
    for (const AtmosphereNumber& number : Numbers)
    {
        out.WriteF32(settings.*number.member);
    }
    out.WriteU32(settings.sunlightColour);
    out.WriteU32(settings.soldierColour);
    WriteGradient(out, settings.fog1);
    WriteGradient(out, settings.fog2);
    out.WriteU32(uint32_t(settings.ambient.size()));
    for (const Math::Vector3f& coefficient : settings.ambient)
    {
        out.WriteArray(&coefficient.x, 3);
    }
    out.WriteU32(uint32_t(settings.ambientEntries.size()));
    for (const Atmosphere::Settings::Ambient& entry : settings.ambientEntries)
    {
        out.WriteString(entry.name);
        out.WriteU32(entry.value);
        out.WriteF32(entry.a);
        out.WriteF32(entry.b);
        out.WriteU32(entry.d);
    }
}

void ReadSettings(Chunky& in, Atmosphere::Settings& settings)
{
    const uint32_t count = in.ReadCount(4); // older files have fewer
    for (uint32_t i = 0; i < count; ++i)
    {
        const float value = in.ReadF32();
        if (i < std::size(Numbers))
        {
            settings.*Numbers[i].member = ViewRange::Hold(value);
        }
    }
    settings.sunlightColour = in.ReadU32();
    settings.soldierColour = in.ReadU32();
    ReadGradient(in, settings.fog1);
    ReadGradient(in, settings.fog2);
    settings.ambient.resize(in.ReadCount(12));
    for (Math::Vector3f& coefficient : settings.ambient)
    {
        in.ReadArray(&coefficient.x, 3);
        coefficient = ViewRange::Hold(coefficient);
    }
    settings.ambientEntries.resize(in.ReadCount(20));
    for (Atmosphere::Settings::Ambient& entry : settings.ambientEntries)
    {
        in.ReadString(entry.name);
        entry.value = in.ReadU32();
        entry.a = ViewRange::Hold(in.ReadF32());
        entry.b = ViewRange::Hold(in.ReadF32());
        entry.d = in.ReadU32();
    }
}

void ReadColour(const LuaConfig& lua, const char* name, MathPrim::PackedColour& out)
{
    double value = 0;
    if (lua.GetNumber(name, value) && value >= 0 && value <= 0xFFFFFFFF)
    {
        out = MathPrim::PackedColour(value);
    }
}

/// Lists of tables with `width` numbers each. Entries that lack one are left out.
std::vector<std::vector<double>> ReadRows(LuaConfig& lua, const char* name, size_t width)
{
    std::vector<std::vector<double>> rows;
    if (!lua.TableExists(name) || !lua.PushTable(name))
    {
        return rows;
    }
    for (auto entry = lua.IterateBegin(); entry != lua.IterateEnd(); ++entry)
    {
        if (entry.GetType() != LuaConfig::Table || !lua.PushTable(entry.GetName()))
        {
            continue;
        }
        std::vector<double> row;
        double value = 0;
        while (row.size() < width && lua.GetNumber(std::to_string(row.size() + 1), value))
        {
            row.push_back(value);
        }
        if (row.size() == width)
        {
            rows.push_back(std::move(row));
        }
        else
        {
            dbWarningfAux(ArtChannel, "%s: %s[%s] needs %d numbers", lua.GetName(), name, entry.GetName(),
                          int(width));
        }
        lua.PopTable();
    }
    lua.PopTable();
    return rows;
}

void ReadGradient(LuaConfig& lua, const char* name, Atmosphere::Gradient& gradient)
{
    if (lua.TableExists(name))
    {
        gradient.clear();
        for (const std::vector<double>& row : ReadRows(lua, name, 2))
        {
            gradient.emplace_back(ViewRange::Hold(row[0]),
                                  MathPrim::PackedColour(std::clamp(row[1], 0.0, 4294967295.0)));
        }
    }
}
}

std::span<const AtmosphereNumber> GetAtmosphereNumbers()
{
    return Numbers;
}

void Atmosphere::Write(Chunky& out) const
{
    const bool isBlending = mBlendLeft > 0;
    out.WriteFolderChunk(ChunkID, 1);
    out.WriteDataChunk(DataChunkId, isBlending ? VersionWithBlend : PlainVersion);
    out.WriteF32(timeOfDay);
    out.WriteBool(mReal ? mReal->timeOfDayRuns : timeOfDayRuns);
    out.WriteBool(sunFollowsTimeOfDay);
    WriteSettings(out, mReal ? mReal->to : isBlending ? mTo : current);
    out.WriteU32(uint32_t(presets.size()));
    for (const Settings& preset : presets)
    {
        WriteSettings(out, mReal && &preset == &presets.front() ? mReal->to : preset);
    }
    if (isBlending)
    {
        out.WriteF32(mBlendSeconds);
        out.WriteF32(mBlendLeft);
        WriteSettings(out, mReal ? mReal->from : mFrom);
    }
    out.PopChunk();
    out.PopChunk();
}

std::unique_ptr<Atmosphere> Atmosphere::Read(Chunky& in)
{
    auto atmosphere = std::make_unique<Atmosphere>();
    in.ReadFolderChunk(ChunkID, 1);
    const uint32_t version = in.ReadDataChunk(DataChunkId, VersionWithBlend).GetVersion();
    atmosphere->timeOfDay = in.ReadF32();
    atmosphere->timeOfDayRuns = in.ReadBool();
    atmosphere->sunFollowsTimeOfDay = in.ReadBool();
    ReadSettings(in, atmosphere->current);
    constexpr size_t smallestSettings = 30;
    atmosphere->presets.resize(in.ReadCount(smallestSettings));
    for (Settings& preset : atmosphere->presets)
    {
        ReadSettings(in, preset);
    }
    if (version == VersionWithBlend)
    {
        const float seconds = in.ReadF32(), left = in.ReadF32();
        ReadSettings(in, atmosphere->mFrom);
        atmosphere->mTo = atmosphere->current;
        if (left > 0 && left <= seconds && std::isfinite(seconds))
        {
            atmosphere->mBlendSeconds = seconds;
            atmosphere->mBlendLeft = left;
        }
    }
    in.PopChunk();
    in.PopChunk();
    return atmosphere;
}

bool Atmosphere::Load(const char* luaFile, float blendSeconds)
{
    const std::string path = luaFile;
    DataFile lua(FilePath::GetFileType(path) == FilePlain ? path : path + ".lua");
    if (!lua.IsLoaded())
    {
        dbTracef("SCENE -- no atmosphere '%s'", luaFile);
        return false;
    }
    Settings wanted; // what the file doesn't name is as in a new world
    for (const AtmosphereNumber& number : Numbers)
    {
        double value = 0;
        if (lua.GetNumber(number.name, value))
        {
            wanted.*number.member = ViewRange::Hold(value);
        }
    }
    ReadColour(lua, "sunlightColour", wanted.sunlightColour);
    ReadColour(lua, "soldierColour", wanted.soldierColour);
    ReadGradient(lua, "fog1", wanted.fog1);
    ReadGradient(lua, "fog2", wanted.fog2);
    const std::vector<std::vector<double>> ambient = ReadRows(lua, "ambient", 3);
    if (ambient.size() == 9)
    {
        for (size_t i = 0; i < 9; ++i)
        {
            wanted.ambient[i] = {ViewRange::Hold(ambient[i][0]), ViewRange::Hold(ambient[i][1]),
                                 ViewRange::Hold(ambient[i][2])};
        }
    }

    double hour = 12;
    timeOfDay = lua.GetNumber("timeOfDay", hour) && hour >= 0 && hour < 24 ? float(hour) : 12;
    lua.TellUnread();
    if (mReal)
    {
        mReal->from = GetBetween(mReal->from, mReal->to);
        mReal->to = wanted;
    }
    mFrom = current;
    mTo = wanted;
    mBlendSeconds = mBlendLeft = std::max(blendSeconds, 0.0f);
    presets.resize(std::max<size_t>(presets.size(), 1));
    presets.front() = wanted;
    if (mBlendLeft == 0)
    {
        current = wanted;
        ApplyCurrentSettings();
    }
    return true;
}
}
