#pragma once

#include "nis/playback/PlayerParts.h"
#include "nis/playback/StreamKind.h"

namespace NIS
{
/// Colours over the whole screen, and cards: images on it.
struct CameraFadeStreamInfo final : InfoOf<CameraFadeStreamInfo>
{
    static constexpr const char* KindName = "CameraFade";
    static constexpr bool IsPlaced = false;
    static constexpr uint32_t Colours = 0, Cards = 1;

    CameraFadeStreamInfo();
    const char* GetName() const override { return "Camera Fade"; }

    /// Loads the cards' images.
    bool IsValid() const override;

    /// A fade that begins before the last has ended starts from the last colour that was reached.
    MathPrim::PackedColour ComputeFadeColour(float time) const;

    /// One for each image, with startAlpha and endAlpha as they are at that time.
    std::vector<CameraCard> CollectCards(float time) const;
};

using CameraFadeStream = StreamOf<CameraFadeStreamInfo>;

class CameraFadeInstance final : public InstanceOf<CameraFadeStreamInfo>
{
public:
    CameraFadeInstance(Player& player, const CameraFadeStream& stream, ScreenFadeHolder& screen)
        : InstanceOf(player, stream), mScreen(screen)
    {}

    /// Takes its cards off the screen; the colour stays.
    void Reset() override;
    void Apply(float time);

private:
    void UpdateCards(ScreenFade& fade, float time);

    ScreenFadeHolder& mScreen;
    std::vector<uint32_t> mActiveCards;
};

class CameraFadeStreamFactory final : public FactoryOf<CameraFadeStreamInfo, CameraFadeInstance>
{
public:
    /// Without a screen it serves tools, and makes no instances.
    explicit CameraFadeStreamFactory(ScreenFadeHolder* screen) : mScreen(screen) {}

    std::unique_ptr<StreamInstance> CreateInstance(Player& player, const Stream& stream) const override;
    std::unique_ptr<Stream> Load(Chunky& in) const override;

private:
    void Write(Chunky& out, const CameraFadeStream& stream) const override;

    ScreenFadeHolder* mScreen;
};

class CameraFadeExecutor final : public StreamExecutor
{
public:
    explicit CameraFadeExecutor(ScreenFadeHolder& screen) : mScreen(screen) {}

    void SetTime(float time, StreamInstance& instance) override;
    void Update(const Step& step, StreamInstance& instance) override;
    void SkipToEnd(float from, float to, StreamInstance& instance) override;
    void DoAtEnd(float time, StreamInstance& instance) override;

private:
    ScreenFadeHolder& mScreen;
};
}
