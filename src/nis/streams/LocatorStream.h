#pragma once

#include "nis/playback/StreamKind.h"

namespace NIS
{
/// A named place that may move. It does nothing by itself: other streams look it up.
struct LocatorStreamInfo final : InfoOf<LocatorStreamInfo>
{
    static constexpr const char* KindName = "Locator";
    static constexpr bool IsPlaced = true;

    LocatorStreamInfo();
};

using LocatorStream = StreamOf<LocatorStreamInfo>;
using LocatorInstance = InstanceOf<LocatorStreamInfo>;

class LocatorStreamFactory final : public FactoryOf<LocatorStreamInfo>
{
public:
    std::unique_ptr<Stream> Load(Chunky& in) const override;

private:
    void Write(Chunky& out, const LocatorStream& stream) const override;
};

class LocatorExecutor final : public StreamExecutor
{
public:
    void SetTime(float, StreamInstance&) override {}
    void Update(const Step&, StreamInstance&) override {}
};
}
