#include "world/SaveGameShell.h"

#include "kits/calc/Hash.h"
#include "kits/fault/Fault.h"
#include "kits/host/System.h"
#include "kits/phrase/Localizer.h"
#include "kits/vault/Chunky.h"
#include "renderanim/image/Image.h"
#include "world/ScenarioDesc.h"

namespace
{
constexpr uint32_t HeaderVersion = 1;
constexpr const char* GameId = "{6C0E4E0B-54C5-4D5F-9E0C-3B0D6A7F21A8}";
constexpr int GameName = 1081;
constexpr size_t TextUnits = 1024; // the ending zero included

constexpr uint32_t SealChunk = dbChannel("SEAL");
constexpr uint64_t SealSize = 24; // head of a chunk without name, and the checksum

void WriteText(ByteStreamAdapter& out, std::u16string_view text)
{
    std::array<uint16_t, TextUnits> units{};
    std::copy_n(text.begin(), std::min(text.size(), TextUnits - 1), units.begin());
    out.WriteArray(units.data(), units.size());
}

uint32_t ComputeChecksum(ByteStream& in, uint64_t length)
{
    std::vector<uint8_t> block(1 << 16);
    uint32_t crc = 0;
    while (length > 0)
    {
        const size_t got = in.Read(block.data(), size_t(std::min<uint64_t>(length, block.size())));
        if (got == 0)
        {
            break;
        }
        crc = Crc32Update(crc, block.data(), got);
        length -= got;
    }
    return crc;
}

/// Whole chunks, from the stream's position to its end.
bool HasWholeChunks(ByteStream& stream)
{
    try
    {
        Chunky chunks(stream);
        while (chunks.SkipNextChunk())
        {
        }
        return stream.GetPosition() == stream.GetLength();
    }
    catch (const fs::StreamException&)
    {
        return false;
    }
}
}

void SaveGameShell::WriteHeader(ByteStream& stream, const ScenarioDesc& save)
{
    const std::vector<uint8_t> thumbnail = MakeThumbnail(save.GetScreenshotPath());
    GUID id{};
    GUIDFromString(GameId, id);

    ByteStreamAdapter out(stream);
    out.WriteGenericStruct("RGMH", 4);
    out.WriteU32(HeaderVersion);
    out.WriteU32(HeaderSize);
    out.WriteU64(0); // the picture follows the header at once
    out.WriteU32(uint32_t(thumbnail.size()));
    out.WriteU32(id.Data1);
    out.WriteU16(id.Data2);
    out.WriteU16(id.Data3);
    out.WriteGenericStruct(id.Data4, sizeof id.Data4);
    WriteText(out, Localizer::GetString(GameName));
    WriteText(out, save.saveTitle);
    WriteText(out, save.name.text);
    WriteText(out, save.description.text);
    out.WriteArray(thumbnail.data(), thumbnail.size());
}

std::vector<uint8_t> SaveGameShell::MakeThumbnail(const std::string& picturePath)
{
    constexpr uint32_t LongestSide = 256;
    std::vector<uint8_t> bytes;
    std::unique_ptr<Image> picture = Image::Load(picturePath.c_str(), IT_Colour32);
    if (picture && (picture->Width() > LongestSide || picture->Height() > LongestSide))
    {
        std::unique_ptr<Image> small = Image::Create(IT_Colour32);
        small->Resize(std::min(picture->Width(), LongestSide), std::min(picture->Height(), LongestSide));
        Image::Rescale(*small, *picture);
        picture = std::move(small);
    }
    if (picture)
    {
        Image::SaveJpeg(*picture, bytes);
    }
    return bytes;
}

bool SaveGameShell::SkipHeader(ByteStream& stream)
{
    try
    {
        ByteStreamAdapter in(stream);
        in.ReadU32(); // letters
        in.ReadU32(); // version
        const uint64_t headerSize = in.ReadU32();
        if (headerSize != HeaderSize)
        {
            in.ReadU32(); // a larger header has one more value here
        }
        in.ReadU64(); // place of the picture
        const uint32_t thumbnailSize = in.ReadU32();
        return stream.SetPosition(headerSize + thumbnailSize);
    }
    catch (const fs::StreamException&)
    {
        return false;
    }
}

void SaveGameShell::WriteSeal(RamStream& file)
{
    const std::vector<uint8_t>& bytes = file.GetData();
    const uint32_t crc = Crc32Update(0, bytes.data(), bytes.size());
    Chunky out(file);
    out.WriteDataChunk(SealChunk, 1);
    out.WriteU32(crc);
    out.PopChunk();
}

bool SaveGameShell::IsWhole(ByteStream& stream)
{
    const uint64_t position = stream.GetPosition();
    const uint64_t length = stream.GetLength();
    bool isWhole = HasWholeChunks(stream);
    if (isWhole && length > SealSize && stream.SetPosition(0))
    {
        const uint32_t crc = ComputeChecksum(stream, length - SealSize);
        char seal[SealSize] = {};
        stream.Read(seal, sizeof seal);
        const bool isSealed = std::string_view(seal, sizeof seal).starts_with("DATASEAL");
        isWhole = !isSealed || std::memcmp(seal + SealSize - sizeof crc, &crc, sizeof crc) == 0;
    }
    stream.SetPosition(position);
    return isWhole;
}
