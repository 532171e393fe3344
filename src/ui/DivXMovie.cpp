#include "ui/DivXMovie.h"

#include "kits/core/DataFile.h"
#include "kits/core/SystemConfig.h"
#include "kits/draw/Device.h"
#include "kits/draw/Scopes.h"
#include "kits/fault/Fault.h"
#include "kits/host/Window.h"
#include "kits/script/LuaConfig.h"
#include "kits/vault/FilePath.h"
#include "kits/vault/Path.h"

namespace ra
{
namespace
{
constexpr uint32_t NoError = 1000;
constexpr int64_t BlackFrame = -2;

bool CanHearSounds()
{
    return SystemConfig::GetSetting("MasterVolume") != 0;
}

float GetFloat(const LuaConfig& file, const char* name)
{
    double value = 0;
    file.GetNumber(name, value);
    return std::isfinite(value) ? float(value) : 0;
}
}

DivXMovie::DivXMovie(const char* descriptionPath, uint32_t id)
    : Movie(id), mPath(descriptionPath), mShader("rendersimple")
{}

DivXMovie::~DivXMovie() = default;

/// Whether a call of the decoder was good; traces the error when not.
bool DivXMovie::Succeeded(int result) const
{
    uint32_t code = NoError;
    if (result != 0)
    {
        DivxGetLastError(mFile.handle, &code);
    }
    if (code == NoError)
    {
        return true;
    }
    char text[200];
    DivxFormatErrorMessage(mFile.handle, code, text, int(sizeof(text)));
    dbTracef("DivXMovie -- ERROR %d: %s!", code, text);
    return false;
}

bool DivXMovie::Load()
{
    std::string path;
    if (mPath.empty() || !ReadDescription(path) || !OpenFile(path))
    {
        return false;
    }
    if (!mAudioName.empty())
    {
        if (tonekit::initialized())
        {
            tonekit::precache(mAudioName.c_str());
        }
        else
        {
            dbWarningfAux(ArtChannel, "MOVIE - playing movie without sound");
        }
    }
    return true;
}

bool DivXMovie::ReadDescription(std::string& moviePath)
{
    DataFile file(mPath);
    if (!file.IsLoaded())
    {
        dbTracef("DivXMovie -- Could not load movie description from '%s'.", mPath);
        return false;
    }
    std::string name;
    if (!file.GetString("movie", name) || name.size() >= size_t(fs::MaxPath))
    {
        dbTracef("DivXMovie -- Could not read movie file name from '%s'.", mPath);
        return false;
    }
    moviePath = "movies:" + name;
    if (!FilePath::ConvertFromAlias(moviePath, StreamRead))
    {
        dbTracef("DivXMovie -- Could not convert movie file name to OS path. Movie description file '%s'.",
                 mPath);
        return false;
    }
    file.GetString("audio", mAudioName);
    mMaintainAspect = file.GetBoolean("maintainAspect", false);
    mIgnoreAudioSync = file.GetBoolean("ignoreAudioSync", false);
    mOffsetX = GetFloat(file, "movieOffsetX");
    mOffsetY = GetFloat(file, "movieOffsetY");
    file.TellUnread();
    return true;
}

bool DivXMovie::OpenFile(const std::string& path)
{
    const auto fail = [&](const char* message) {
        dbTracef(message, path);
        return false;
    };
    mFile.handle = OpenDivxFile(path.c_str());
    if (!mFile.handle)
    {
        Succeeded(1);
        return fail("DivXMovie -- Could not open DivX movie '%s' because an error occured.");
    }
    if (!Succeeded(DivxGetContentInfo(mFile.handle, &mInfo)) || mInfo.frames == 0 || !(mInfo.fps > 0))
    {
        return fail("DivXMovie -- Could not get file information for DivX movie '%s'.");
    }
    if (!Succeeded(DivxModeSet(mFile.handle, 1)))
    {
        return fail("DivXMovie -- Could not set playback to frame control for DivX movie '%s'.");
    }
    if (!sp::Device::Instance() ||
        !mTexture.Create(sp::Texture::MakeFormat("movie", mInfo.width, mInfo.height)))
    {
        return fail("DivXMovie -- Could not create frame texture for DivX movie '%s'.");
    }
    mTexture.SetName("DivX Frame Buffer");
    mPixels.resize(size_t(4) * mInfo.width * mInfo.height);
    if (!Succeeded(DivxSetOutputVideoFormat(mFile.handle, 4)))
    {
        return fail("DivXMovie -- Could not set 32bit ARGB output video format for DivX movie '%s'.");
    }
    if (!Succeeded(DivxSetCallBackFn(mFile.handle, nullptr)))
    {
        return fail("DivXMovie -- Could not set frame decoding to be blocking for DivX movie '%s'.");
    }
    ClearFrame();
    return true;
}

bool DivXMovie::Play()
{
    mTime = 0;
    mFrame = 0;
    mPlaying = true;
    mPaused = mFinished = false;
    tonekit::free(mSound); // of the last time, which may go on
    if (!mAudioName.empty() && !tonekit::play(mAudioName.c_str(), mSound, -1))
    {
        dbWarningfAux(ArtChannel, "MOVIE - playing movie without sound");
    }
    // the sound's position must move in steps finer than a frame
    tonekit::setThreadFPS(2 * int(std::ceil(mInfo.fps)));
    return true;
}

bool DivXMovie::Stop()
{
    if (!mPlaying)
    {
        return false;
    }
    mTime = 0;
    mFrame = 0;
    mPlaying = mPaused = false;
    tonekit::free(mSound);
    tonekit::setThreadFPS(tonekit::setup().threadFPS);
    return true;
}

bool DivXMovie::Pause()
{
    if (!mPlaying || mPaused)
    {
        return false;
    }
    mPaused = true;
    if (mSound)
    {
        mSound->setPause(true);
    }
    return true;
}

bool DivXMovie::Resume()
{
    if (!mPlaying || !mPaused)
    {
        return false;
    }
    mPaused = false;
    if (mSound)
    {
        mSound->setPause(false);
    }
    return true;
}

bool DivXMovie::PlayFrom(float time)
{
    mTime = std::isfinite(time) ? std::max(time, 0.0f) : 0;
    mFrame = 0;
    mPlaying = true;
    mIgnoreAudioSync = true;
    mPaused = mFinished = false;
    return Seek();
}

bool DivXMovie::FollowsSound() const
{
    return mSound && !mIgnoreAudioSync && CanHearSounds();
}

void DivXMovie::Advance(float seconds)
{
    if (FollowsSound())
    {
        const float heard = float(mSound->cursorTime()) / 1000;
        mFinished = mFinished || mTime > heard; // the position goes back to 0 when the sound has ended
        mTime = heard;
    }
    else
    {
        mTime += std::max(seconds, 0.0f);
        mFinished = mFinished || mTime >= GetDuration();
    }
    if (mFinished)
    {
        mTime = GetDuration() - float(1 / mInfo.fps);
    }
}

bool DivXMovie::Update(float seconds)
{
    if (!mPlaying)
    {
        if (!mDecodeOnRender)
        {
            ClearFrame();
        }
        return true;
    }
    if (mPaused)
    {
        return true;
    }
    const bool wasFinished = mFinished;
    Advance(seconds);
    const bool shown = mDecodeOnRender || Seek();
    if (mFinished && !wasFinished)
    {
        tonekit::setThreadFPS(tonekit::setup().threadFPS);
    }
    return shown;
}

bool DivXMovie::Seek()
{
    const float last = GetDuration() - float(1 / mInfo.fps), time = mTime >= GetDuration() ? last : mTime;
    if (!Succeeded(DivxGotoFrameEx(mFile.handle, uint32_t(std::max(time, 0.0f) * 1000), &mFrame)))
    {
        dbTracef("DivXMovie -- Could not go to frame at %.2f in movie.", time);
        return false;
    }
    if (mFrameInTexture == mFrame)
    {
        return true;
    }
    if (!Succeeded(DivxSetVideoBuffer(mFile.handle, mPixels.data())))
    {
        dbTracef("DivXMovie -- Could not set output video buffer for DivX movie.");
        return false;
    }
    if (!Succeeded(DivxDoFrame(mFile.handle)))
    {
        dbTracef("DivXMovie -- Could not decode frame at %.2f in movie.", time);
        return false;
    }
    if (!Upload())
    {
        return false;
    }
    mFrameInTexture = mFrame;
    return true;
}

void DivXMovie::ClearFrame()
{
    if (mFrameInTexture != BlackFrame)
    {
        std::fill_n(reinterpret_cast<uint32_t*>(mPixels.data()), mPixels.size() / 4, 0xFF000000);
        mFrameInTexture = Upload() ? BlackFrame : -1;
    }
}

bool DivXMovie::Upload()
{
    const sp::Texture::Region all{.width = int(mInfo.width), .height = int(mInfo.height)};
    if (!mTexture.Upload(all, mPixels.data(), int(mInfo.width) * 4))
    {
        dbTracef("DivXMovie -- Could not update texture with new frame data.");
        return false;
    }
    return true;
}

void DivXMovie::SetRect(const MathPrim::Rect2f& rect, float depth)
{
    mRect = rect;
    mDepth = depth;
}

/// With the frame's proportions kept, the largest rectangle inside the movie's own.
MathPrim::Rect2f DivXMovie::GetShownRect() const
{
    MathPrim::Rect2f rect = mRect;
    const float windowWidth = float(Plat::Window::GetWidth()),
                windowHeight = float(Plat::Window::GetHeight());
    const float width = (rect.xmax - rect.xmin) / 2 * windowWidth;
    const float height = (rect.ymax - rect.ymin) / 2 * windowHeight;
    const float shape = float(mInfo.height) / float(mInfo.width);
    if (!mMaintainAspect || !(width > 0) || !(height > 0))
    {
        return rect;
    }
    if (height < width * shape)
    {
        const float trim = (width - height / shape) / windowWidth;
        return {rect.xmin + trim, rect.xmax - trim, rect.ymin, rect.ymax};
    }
    const float trim = (height - width * shape) / windowHeight;
    const MathPrim::Rect2f trimmed{rect.xmin, rect.xmax, rect.ymin + trim, rect.ymax - trim};
    const bool tooFlat = trimmed.xmax - trimmed.xmin > 2 * (trimmed.ymax - trimmed.ymin);
    return tooFlat ? rect : trimmed;
}

void DivXMovie::Render()
{
    static const RunTimeStruct::Ref tex0(Dictionary::Instance().GetKey("tex0"), 1,
                                         RunTimeStruct::GetTypeInfo_sp_Texture());
    static const Dictionary::Key technique = Dictionary::Instance().GetKey("nodepth_nocull");
    sp::Device* device = sp::Device::Instance();
    if (!device)
    {
        return;
    }
    if (mDecodeOnRender && !mPlaying)
    {
        ClearFrame();
    }
    else if (mDecodeOnRender && !mPaused)
    {
        Seek();
    }
    const MathPrim::Rect2f rect = GetShownRect();
    const MathPrim::PackedColour colour = MathPrim::Colour::FromFloats(1, 1, 1, mAlpha);
    const float u = 0.5f / float(mInfo.width), v = 0.5f / float(mInfo.height);
    const auto corner = [&](bool right, bool top) {
        return sp::Vertex{(right ? rect.xmax : rect.xmin) + mOffsetX,
                          (top ? rect.ymax : rect.ymin) + mOffsetY,
                          mDepth,
                          colour,
                          right ? 1 - u : u,
                          top ? v : 1 - v};
    };
    const sp::Vertex vertices[] = {corner(false, false), corner(false, true), corner(true, false),
                                   corner(true, false),  corner(false, true), corner(true, true)};
    if (void* place = mShader.GetDataBuffer().GetVoidPtr(tex0))
    {
        *static_cast<uint64_t*>(place) = mTexture.GetHandle();
    }
    sp::Scene scene; // straight to the screen, whatever matrices hold
    scene.SetProjectionMode(1);
    scene.SetViewMatrix(Math::Identity4);
    scene.SetScissor(device->GetScissor());
    scene.SetViewport(device->GetViewport());
    scene.Begin();
    {
        const sp::TechniqueScope blended(*device, technique);
        device->Draw(mShader, sp::DrawTriangles, vertices, int(std::size(vertices)));
    }
    scene.End();
}

float DivXMovie::GetTime() const
{
    return float(mFrame / mInfo.fps);
}

float DivXMovie::GetProgress() const
{
    return float(mFrame) / float(mInfo.frames);
}

float DivXMovie::GetDuration() const
{
    return float(mInfo.frames / mInfo.fps);
}
}
