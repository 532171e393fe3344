#pragma once

#include "nis/playback/StreamKind.h"

namespace NIS
{
/// Which camera is looked through, and from when.
struct CameraCutStreamInfo final : InfoOf<CameraCutStreamInfo>
{
    static constexpr const char* KindName = "CameraCut";
    static constexpr bool IsPlaced = false;
    static constexpr uint32_t Cuts = 0;

    CameraCutStreamInfo();
    const char* GetName() const override { return "Camera Cut"; }
};

using CameraCutStream = StreamOf<CameraCutStreamInfo>;
using CameraCutInstance = InstanceOf<CameraCutStreamInfo>;

class CameraCutStreamFactory final : public FactoryOf<CameraCutStreamInfo>
{
public:
    std::unique_ptr<Stream> Load(Chunky& in) const override;

private:
    void Write(Chunky& out, const CameraCutStream& stream) const override;
};

/// Tells the player's camera the name of the cut that is due.
class CameraCutExecutor final : public StreamExecutor
{
public:
    void SetTime(float time, StreamInstance& instance) override;
    void Update(const Step& step, StreamInstance& instance) override;
    void SkipToEnd(float from, float to, StreamInstance& instance) override;
};
}
