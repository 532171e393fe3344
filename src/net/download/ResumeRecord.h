#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "kits/calc/ByteBuffer.h"

namespace Net
{

/// The content of "<name>.resume": which download the file beside it belongs to, and how far that has come.
struct ResumeRecord
{
    static constexpr size_t Size = 552;

    /// What is missing of a short record reads as zeros.
    static ResumeRecord FromBytes(ByteVector bytes);
    ByteVector ToBytes() const;

    int64_t completeSize = 0;
    uint32_t checksum = 0;
    int64_t position = 0; // so many bytes of the file are good
    uint32_t startCount = 0;
    std::string url;
};

}
