#pragma once

#include <cstdint>

#include "kits/draw/Object.h"
#include "kits/draw/gl/GpuName.h"

namespace sp
{
/// Counts the pixels that pass the depth test between Begin and End.
class OcclusionQuery : public Object
{
public:
    OcclusionQuery();
    ~OcclusionQuery() override;

    /// Drops a result that was not read. False when nothing can be drawn or another query is open.
    bool Begin();
    void End();
    /// Never waits. True also when the result is lost, so that no caller polls for ever.
    bool IsReady();
    /// Waits for the result when it is not ready yet.
    uint32_t GetSamples();

private:
    GpuName mGpu;
    bool mOpen = false;
    bool mPending = false;
    uint32_t mSamples = 0;
};
}
