#pragma once

#include "nis/curves/Controller.h"
#include "nis/curves/Reading.h"

/// A controller is one folder, named after its kind: its own data first, then its children.
namespace NIS
{
struct ControllerFormat
{
    uint32_t id, version = 1000;
};

/// In the order of ControllerKind.
inline constexpr ControllerFormat ControllerFormats[] = {
    {dbChannel("PRSC")}, {dbChannel("LINK")},       {dbChannel("PXYZ")}, {dbChannel("EXYZ")},
    {dbChannel("LOOK")}, {dbChannel("CRGB"), 1001}, {dbChannel("Curv")}, {dbChannel("Evnt")},
    {dbChannel("FNoz")}, {dbChannel("CNoz")},       {dbChannel("ANQT")}, {dbChannel("RFlt")}};

inline void OpenFolder(Chunky& out, const Controller& controller)
{
    const ControllerFormat& format = ControllerFormats[size_t(controller.GetKind())];
    out.WriteFolderChunk(format.id, format.version);
}

/// The stored version.
inline uint32_t EnterFolder(Chunky& in, const Controller& controller)
{
    const ControllerFormat& format = ControllerFormats[size_t(controller.GetKind())];
    return in.ReadFolderChunk(format.id, format.version).GetVersion();
}

// The folder, its data chunk and the name that this begins with. Both chunks stay open.

inline void OpenNamed(Chunky& out, const Controller& controller)
{
    OpenFolder(out, controller);
    out.WriteDataChunk(DataChunkId, 1000);
    out.WriteString(controller.GetName());
}

inline Dictionary::Key EnterNamed(Chunky& in, const Controller& controller)
{
    EnterFolder(in, controller);
    in.ReadDataChunk(DataChunkId, 1000);
    return KeyOf(ReadText(in));
}
}
