#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "renderanim/image/Image.h"

/// The file formats behind Image::Load and Image::Save. Readers take a whole file and answer null when it is
/// damaged or of a kind that is not supported; they allocate nothing that the bytes can't fill.
namespace ImageFiles
{
using Bytes = std::span<const uint8_t>;

std::unique_ptr<Image> ReadTga(Bytes file);
std::unique_ptr<Image> ReadDds(Bytes file);
std::unique_ptr<Image> ReadJpeg(Bytes file);
std::unique_ptr<Image> ReadBmp(Bytes file);
std::unique_ptr<Image> ReadBw(Bytes file);

bool WriteTga(const Image& image, std::vector<uint8_t>& file);
bool WriteDds(const Image& image, std::vector<uint8_t>& file);
bool WriteJpeg(const Image& image, std::vector<uint8_t>& file);
bool WriteBmp(const Image& image, std::vector<uint8_t>& file);
bool WriteBw(const Image& image, std::vector<uint8_t>& file);

// Whole numbers at a place inside the file, which must be there.
inline uint32_t GetU16(Bytes file, size_t at)
{
    return file[at] | file[at + 1] << 8;
}
inline uint32_t GetU32(Bytes file, size_t at)
{
    return GetU16(file, at) | GetU16(file, at + 2) << 16;
}
inline void PutU16(std::vector<uint8_t>& file, uint32_t value)
{
    file.push_back(uint8_t(value));
    file.push_back(uint8_t(value >> 8));
}
inline void PutU32(std::vector<uint8_t>& file, uint32_t value)
{
    PutU16(file, value);
    PutU16(file, value >> 16);
}

/// The image itself when it is of this type, else a conversion that `storage` keeps.
const Image* As(const Image& image, uint32_t type, std::unique_ptr<Image>& storage);
}
