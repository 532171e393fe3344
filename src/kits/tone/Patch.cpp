#include "kits/tone/Patch.h"

#include "kits/fault/Fault.h"
#include "kits/host/Crt.h"
#include "kits/script/LuaUnread.h"
#include "kits/tone/SoundRandom.h"
#include "kits/vault/FilePath.h"
#include "kits/vault/Path.h"

namespace tonekit
{
namespace
{
constexpr uint32_t SoundChannel = dbChannel("SND");
constexpr const char* Extensions[] = {".wav", ".ogg", ".flac"};
constexpr double LongestKept = 10; // seconds; longer files are read while they play
constexpr size_t BlockFrames = 1 << 14;

bool IsFile(const std::string& path)
{
    return FilePath::GetFileType(path) == FilePlain;
}

/// Throws SoundError unless the number is missing or lies between the two, both included.
void ReadNumber(const LuaConfig& file, const char* key, float lowest, float highest, float& out)
{
    if (file.GetType(key) == LuaConfig::Nil)
    {
        return;
    }
    float value;
    if (!LCGetFloat(file, key, value) || !(value >= lowest && value <= highest))
    {
        throw SoundError(Fault::Format("%s must be a number from %g to %g", key, lowest, highest));
    }
    out = value;
}

bool ReadFlag(const LuaConfig& file, const char* key, bool absent)
{
    const LuaConfig::Kind kind = file.GetType(key);
    if (kind != LuaConfig::Nil && kind != LuaConfig::Boolean)
    {
        throw SoundError(Fault::Format("%s must be true or false", key));
    }
    return file.GetBoolean(key, absent);
}

Curve ReadCurve(LuaConfig& file)
{
    std::vector<float> numbers;
    for (auto entry = file.IterateBegin(); entry != file.IterateEnd(); ++entry)
    {
        double value;
        if (!entry.GetNumber(value) || !std::isfinite(float(value)))
        {
            throw SoundError("a curve holds something else than numbers");
        }
        numbers.push_back(float(value));
    }
    Curve curve;
    for (size_t i = 0; i + 1 < numbers.size(); i += 2)
    {
        curve.points.push_back({numbers[i], numbers[i + 1]});
    }
    const bool rises = std::is_sorted(curve.points.begin(), curve.points.end(),
                                      [](const Curve::Point& a, const Curve::Point& b) { return a.x < b.x; });
    if (numbers.empty() || numbers.size() % 2 || !rises)
    {
        throw SoundError("a curve must be pairs of numbers, the first ones rising");
    }
    return curve;
}
}

float Curve::At(float x) const
{
    const auto right = std::find_if(points.begin(), points.end(), [x](const Point& p) { return p.x > x; });
    if (right == points.begin())
    {
        return right->y;
    }
    const auto left = right - 1;
    if (right == points.end())
    {
        return left->y;
    }
    return left->y + (right->y - left->y) * (x - left->x) / (right->x - left->x);
}

const std::shared_ptr<const Clip>& Patch::PickClip() const
{
    const size_t count = clips.size();
    const bool hasLast = mLastPick < count && count > 1;
    size_t pick = size_t(GetSoundRandom().GetMax(int(hasLast ? count - 1 : count)));
    if (hasLast && pick >= mLastPick)
    {
        ++pick;
    }
    mLastPick = pick;
    return clips[pick];
}

PatchReader::PatchReader(const Setup& setup, Keeper keeper)
    : mSetup(setup), mSoundFolder(setup.soundFolder.empty() ? "data:sound" : setup.soundFolder),
      mWaveFolder(setup.waveFolder.empty() ? "data:sound\\wav" : setup.waveFolder), mKeeper(std::move(keeper))
{
    for (std::string* folder : {&mSoundFolder, &mWaveFolder})
    {
        fs::Canonicalize(*folder);
        if (!folder->ends_with('\\'))
        {
            *folder += '\\';
        }
    }
}

std::string PatchReader::GetPath(const char* name) const
{
    std::string path = name;
    if (!fs::HasAlias(path))
    {
        path = mSoundFolder;
        fs::AppendPath(path, name);
    }
    if (fs::HasExtension(path, "bsc"))
    {
        fs::SetExtension(path, "");
    }
    fs::Canonicalize(path);
    return path;
}

std::shared_ptr<const Patch> PatchReader::Read(const std::string& path)
{
    auto patch = std::make_shared<Patch>();
    patch->mName = path;
    patch->isMusic = path.starts_with(mSoundFolder + "music\\");
    const std::string description = path + ".bsc";
    if (IsFile(description))
    {
        LuaConfig file(description);
        LuaUnread unread(file);
        std::string error = description + ": it can't be read";
        file.SetOnAlert([&error](const char* problem) { error = problem; });
        if (!LuaConfigSave::LoadLua(file, description))
        {
            throw SoundError(error);
        }
        try
        {
            ReadDescription(file, *patch, path);
            for (const std::string& problem : unread.Find())
            {
                dbWarningfAux(SoundChannel, "SOUND -- %s: %s", description, problem);
            }
        }
        catch (const SoundError& error)
        {
            throw SoundError(description + ": " + error.what());
        }
    }
    else
    {
        const auto* extension = std::find_if(std::begin(Extensions), std::end(Extensions),
                                             [&](const char* e) { return IsFile(path + e); });
        if (extension == std::end(Extensions))
        {
            throw SoundError(path + ": there is no such sound");
        }
        if (patch->isMusic)
        {
            patch->group = "Music";
            patch->priority = 10;
            patch->mLooping = true;
        }
        AddClip(*patch, path + *extension, patch->isMusic);
    }

    for (const auto& clip : patch->clips)
    {
        patch->mLength = std::max(patch->mLength, float(clip->length));
    }
    return patch;
}

void PatchReader::ReadDescription(LuaConfig& file, Patch& patch, const std::string& path)
{
    constexpr float FarAway = 1e6f;
    LCGetString(file, "group", patch.group);
    patch.mLooping = ReadFlag(file, "loop", false);
    ReadNumber(file, "volume", 0, 1, patch.volume);
    ReadNumber(file, "priority", 0, 100, patch.priority);
    ReadNumber(file, "near", 0, FarAway, patch.near);
    ReadNumber(file, "far", 0, FarAway, patch.far);
    if (patch.far <= patch.near)
    {
        throw SoundError("far must be more than near");
    }

    if (file.TableExists("pitch"))
    {
        file.PushTable("pitch");
        ReadNumber(file, "1", 0.1f, 4, patch.lowestPitch);
        ReadNumber(file, "2", 0.1f, 4, patch.highestPitch);
        file.PopTable();
    }
    else
    {
        ReadNumber(file, "pitch", 0.1f, 4, patch.lowestPitch);
        patch.highestPitch = patch.lowestPitch;
    }
    ReadChannels(file, patch);

    if (!file.TableExists("files"))
    {
        throw SoundError("it names no files");
    }
    const bool streamed = ReadFlag(file, "stream", false);
    file.PushTable("files");
    std::string folder = path;
    fs::SetFileName(folder, "");
    std::string lastError = "it names no files";
    for (auto entry = file.IterateBegin(); entry != file.IterateEnd(); ++entry)
    {
        std::string name;
        if (!entry.GetString(name))
        {
            throw SoundError("files must hold names of files");
        }
        try
        {
            AddClip(patch, IsFile(folder + name) ? folder + name : mWaveFolder + name, streamed);
        }
        catch (const SoundError& error)
        {
            dbWarningfAux(SoundChannel, "SOUND -- %s", error.what());
            lastError = "none of its files can be played";
        }
    }
    file.PopTable();
    if (patch.clips.empty())
    {
        throw SoundError(lastError);
    }
}

void PatchReader::ReadChannels(LuaConfig& file, Patch& patch)
{
    if (!file.TableExists("channels"))
    {
        return;
    }
    file.PushTable("channels");
    const AttributesLua list(file);
    for (int i = 1; i <= list.GetCount(); ++i)
    {
        std::string name, steered;
        const std::string position = std::to_string(i);
        if (!file.TableExists(position))
        {
            throw SoundError("channels must be a list of { name, what it steers, curve }");
        }
        file.PushTable(position);
        if (!file.GetString("1", name) || !file.GetString("2", steered) || !file.TableExists("3"))
        {
            throw SoundError("channels must be a list of { name, what it steers, curve }");
        }

        Channel channel{};
        if (steered == "volume")
        {
            channel.steered = Steered::Volume;
        }
        else if (steered == "pitch")
        {
            channel.steered = Steered::Pitch;
        }
        else if (steered == "lowpass")
        {
            channel.steered = Steered::Lowpass;
        }
        else
        {
            throw SoundError("a channel steers volume, pitch or lowpass, not " + steered);
        }
        file.PushTable("3");
        channel.curve = ReadCurve(file);
        file.PopTable();

        const auto& globals = mSetup.globals;
        const auto global = std::find_if(globals.begin(), globals.end(),
                                         [&](const std::string& g) { return Crt::StrICmp(g, name) == 0; });
        if (global != globals.end())
        {
            channel.global = int(global - globals.begin());
        }
        patch.channels.push_back(std::move(channel));
        patch.mChannelNames.push_back(dca::GetKey(name));
        file.PopTable();
    }
    file.PopTable();
}

void PatchReader::AddClip(Patch& patch, const std::string& path, bool streamed)
{
    std::string key = path;
    fs::Canonicalize(key);
    if (auto known = mClips[key].lock())
    {
        patch.clips.push_back(std::move(known));
        return;
    }

    SoundFile file(path);
    auto clip = std::make_shared<Clip>();
    clip->path = path;
    clip->length = file.GetLength();
    clip->streamed = (streamed && mSetup.streamContainers) || clip->length > LongestKept;

    Samples samples;
    size_t before;
    do
    {
        before = samples.values.size();
        file.Read(BlockFrames, samples);
    } while (!clip->streamed && samples.values.size() > before);
    if (samples.values.empty())
    {
        throw SoundError(path + ": the file is damaged");
    }
    if (!clip->streamed)
    {
        clip->length = double(samples.GetFrames()) / samples.rate;
        mKeeper(clip, std::move(samples));
    }
    mClips[key] = clip;
    patch.clips.push_back(std::move(clip));
}
}
