#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "kits/vault/Chunky.h"

/// Chunks that this program doesn't read, carried from one file to the next as they are.
class KeptChunks
{
public:
    /// Takes the next chunk over, with all that is in it. False when there is none.
    bool Keep(Chunky& in);

    /// All of them, in the order in which they came.
    void Write(Chunky& out) const;

    bool IsEmpty() const { return mChunks.empty(); }

private:
    struct Chunk
    {
        Chunky::ChunkType type;
        uint32_t id, version;
        std::string name;
        std::vector<uint8_t> body;
    };

    std::vector<Chunk> mChunks;
};
