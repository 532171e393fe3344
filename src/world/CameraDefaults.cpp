#include "world/CameraDefaults.h"

#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"

namespace
{
constexpr uint32_t CameraChunk = dbChannel("CMRS");
}

void CameraDefaults::Save(Chunky& out) const
{
    out.WriteFolderChunk(CameraChunk, 0);
    out.WriteDataChunk(DataChunkId, 0);
    out.WriteU32(isSet);
    out.WriteF32(distance);
    out.WriteF32(height);
    out.WriteF32(declination);
    out.PopChunk();
    out.PopChunk();
}

void CameraDefaults::Load(Chunky& in)
{
    if (!in.ScanNextChunk(Chunky::FolderChunk, CameraChunk))
    {
        return;
    }
    in.ReadFolderChunk(CameraChunk, 0);
    in.ReadDataChunk(DataChunkId, 0);
    isSet = in.ReadU32();
    distance = in.ReadF32();
    height = in.ReadF32();
    declination = in.ReadF32();
    in.PopChunk();
    in.PopChunk();
}
