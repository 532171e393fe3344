#pragma once

#include <string>

#include "kits/draw/Objects.h"
#include "kits/movie/Movie.h"
#include "kits/tone/Tone.h"
#include "ui/Movie.h"

class LuaConfig;

namespace ra
{
/// A movie file, decoded frame by frame into a texture.
class DivXMovie : public Movie
{
public:
    DivXMovie(const char* descriptionPath, uint32_t id);
    ~DivXMovie() override;

    bool Load() override;
    bool Play() override;
    bool Stop() override;
    bool Pause() override;
    bool Resume() override;
    bool Update(float seconds) override;
    bool PlayFrom(float time) override;
    void SetDecodeOnRender(bool decode) override { mDecodeOnRender = decode; }
    bool GetDecodeOnRender() const override { return mDecodeOnRender; }
    void SetRect(const MathPrim::Rect2f& rect, float depth) override;
    void Render() override;
    const char* GetName() const override { return mPath.c_str(); }
    float GetTime() const override;
    float GetProgress() const override;
    float GetDuration() const override;
    tonekit::Container* GetSoundContainer() const override { return mSound.get(); }
    const char* GetAudioName() const override { return mAudioName.empty() ? nullptr : mAudioName.c_str(); }
    void SetAlpha(float alpha) override { mAlpha = alpha; }
    float GetAlpha() const override { return mAlpha; }
    bool IsFinished() const override { return mFinished; }

private:
    struct MovieFile
    {
        ~MovieFile() { CloseDivxFile(handle); }
        void* handle = nullptr;
    };

    bool ReadDescription(std::string& moviePath);
    bool OpenFile(const std::string& path);
    bool Succeeded(int result) const;
    void Advance(float seconds);
    bool FollowsSound() const;
    bool Seek();
    void ClearFrame();
    bool Upload();
    MathPrim::Rect2f GetShownRect() const;

    const std::string mPath;
    std::string mAudioName;
    bool mMaintainAspect = false, mIgnoreAudioSync = false;
    float mOffsetX = 0, mOffsetY = 0;

    MovieFile mFile;
    MovieInfo mInfo{};
    std::vector<uint8_t> mPixels;
    sp::Texture mTexture;
    sp::SimpleShader mShader;
    tonekit::ContainerRef mSound;

    MathPrim::Rect2f mRect{-1, 1, -1, 1};
    float mDepth = 0, mAlpha = 1;
    float mTime = 0;
    uint32_t mFrame = 0;
    int64_t mFrameInTexture = -1; // -1: something else
    bool mDecodeOnRender = false, mPlaying = false, mPaused = false, mFinished = false;
};
}
