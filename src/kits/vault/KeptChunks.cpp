#include "kits/vault/KeptChunks.h"

bool KeptChunks::Keep(Chunky& in)
{
    Chunky::ChunkHeader header;
    if (!in.PeekNextChunk(header))
    {
        return false;
    }
    const uint32_t id = header.GetID(), version = header.GetVersion();
    if (header.GetType() == Chunky::FolderChunk)
    {
        in.ReadFolderChunk(id, version);
    }
    else
    {
        in.ReadDataChunk(id, version);
    }
    mChunks.push_back({header.GetType(), id, version, header.GetName(), in.ReadRest()});
    in.PopChunk();
    return true;
}

void KeptChunks::Write(Chunky& out) const
{
    for (const Chunk& chunk : mChunks)
    {
        if (chunk.type == Chunky::FolderChunk)
        {
            out.WriteFolderChunkName(chunk.id, chunk.version, chunk.name.c_str());
        }
        else
        {
            out.WriteDataChunkName(chunk.id, chunk.version, chunk.name.c_str());
        }
        // past the writer, which lets nothing but chunks into a folder: these are some
        ByteStreamAdapter(out.GetStream()).WriteGenericStruct(chunk.body.data(), chunk.body.size());
        out.PopChunk();
    }
}
