#pragma once

#include "nis/playback/PlayerCamera.h"
#include "nis/playback/StreamKind.h"

namespace NIS
{
/// One named camera, with the channels of CameraChannel. PlayerCamera looks through it.
struct CameraStreamInfo final : InfoOf<CameraStreamInfo>
{
    static constexpr const char* KindName = "Camera";
    static constexpr bool IsPlaced = true;

    CameraStreamInfo();

    /// Only the field of view can be replaced.
    bool SetController(uint32_t index, std::unique_ptr<Controller> controller) override;

    /// The index; the number of channels when it is there already or not optional.
    int CreateController(int index, uint32_t id) override;

    /// The id that it had; -1 when it isn't there or not optional.
    int DetachController(int index) override;
};

using CameraStream = StreamOf<CameraStreamInfo>;
using CameraInstance = InstanceOf<CameraStreamInfo>;

class CameraStreamFactory final : public FactoryOf<CameraStreamInfo>
{
public:
    std::unique_ptr<Stream> Load(Chunky& in) const override;

private:
    void Write(Chunky& out, const CameraStream& stream) const override;
};

/// Gives the shadows back at the end.
class CameraExecutor final : public StreamExecutor
{
public:
    void SetTime(float, StreamInstance&) override {}
    void Update(const Step&, StreamInstance&) override {}
    void SkipToEnd(float, float, StreamInstance&) override { ReleaseShadowSettings(); }
    void DoAtEnd(float, StreamInstance&) override { ReleaseShadowSettings(); }
};
}
