#pragma once

#include <cstdint>

namespace sp
{
/// What an object owns in the graphics context. It may be dropped on any thread: the renderer collects it
/// later. When the context is lost every name reads as 0, and its owner fills a new one.
class GpuName
{
public:
    enum Kind : uint8_t
    {
        Buffer,
        Texture,
        Query,
        Renderbuffer,
        Framebuffer,
        Program,
        KindCount
    };

    GpuName() = default;
    ~GpuName() { Release(); }
    GpuName(const GpuName&) = delete;
    GpuName& operator=(const GpuName&) = delete;

    uint32_t Get() const { return mContext == sContext ? mName : 0; }
    void Set(Kind, uint32_t name);
    void Release();
    void Swap(GpuName&);

    /// Main thread, with the context current: deletes what was dropped since the last call. True when
    /// textures were among it: the context may give their names to others now.
    static bool CollectDropped();
    /// After a context was made, and before it goes.
    static void NextContext();

private:
    static uint32_t sContext; // changes on the main thread while no other thread uses the device

    uint32_t mName = 0;
    uint32_t mContext = 0;
    Kind mKind = Buffer;
};
}
