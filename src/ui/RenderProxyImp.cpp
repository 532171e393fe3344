#include "ui/RenderProxyImp.h"

#include "kits/draw/Device.h"
#include "kits/fault/Assert.h"
#include "text/Font.h"
#include "ui/MovieImp.h"
#include "ui/TextureImp.h"
#include "ui/ThickLine.h"

namespace
{
constexpr float Depth = 1;        // of all interface vertices
constexpr float NoTexture = -100; // a u that tells the shader to draw the plain colour

constexpr const char* BlendTechniques[] = {"nodepth",          "filter_overlay", "filter_hardlight",
                                           "filter_softlight", "filter_screen",  "filter_multiply",
                                           "fowlines"};
constexpr int NoBlendMode = std::size(BlendTechniques);

Dictionary::Key GetTechnique(int mode)
{
    static const std::vector<Dictionary::Key> keys = [] {
        std::vector<Dictionary::Key> all;
        for (const char* name : BlendTechniques)
        {
            all.push_back(Dictionary::Instance().GetKey(name));
        }
        return all;
    }();
    return keys[size_t(mode)];
}

void SetTexture(sp::SimpleShader& shader, uint64_t texture)
{
    static const RunTimeStruct::Ref tex0(Dictionary::Instance().GetKey("tex0"), 1,
                                         RunTimeStruct::GetTypeInfo_sp_Texture());
    if (void* place = shader.GetDataBuffer().GetVoidPtr(tex0))
    {
        *static_cast<uint64_t*>(place) = texture;
    }
}

std::optional<ra::TexturePack::Desc> packDescription;
std::unique_ptr<ra::TexturePack> texturePack;
}

/// Tells the widget library when the display mode changed.
class RenderProxyImp::ResizeCallback : public sp::Callback
{
public:
    ResizeCallback()
    {
        if (sp::Device* device = sp::Device::Instance())
        {
            for (size_t i = 0; i < std::size(Kinds); ++i)
            {
                mHandles[i] = device->AddCallback(this, Kinds[i]);
            }
        }
    }

    ~ResizeCallback() override
    {
        if (sp::Device* device = sp::Device::Instance())
        {
            for (size_t i = 0; i < std::size(Kinds); ++i)
            {
                device->RemoveCallback(Kinds[i], mHandles[i]);
            }
        }
    }

    void OnDeviceEvent(int) override
    {
        const sp::Device* device = sp::Device::Instance();
        if (device && target.function && device->GetMode().height > 0)
        {
            target.function(target.object, float(device->GetMode().width) / float(device->GetMode().height));
        }
    }

    UIResizeCallback target{};

private:
    static constexpr int Kinds[] = {sp::ModeChanging, sp::ModeChanged};
    int mHandles[2] = {};
};

RenderProxyImp::RenderProxyImp() : mAppliedBlendMode(NoBlendMode) {}

RenderProxyImp::~RenderProxyImp() = default;

void RenderProxyImp::SetTexturePackDesc(const ra::TexturePack::Desc& description)
{
    if (!texturePack)
    {
        packDescription = description;
    }
}

ra::TexturePack* RenderProxyImp::GetTexturePack()
{
    if (!texturePack && packDescription)
    {
        texturePack = std::make_unique<ra::TexturePack>(*packDescription);
    }
    return texturePack.get();
}

void RenderProxyImp::ReleaseTexturePack()
{
    packDescription.reset();
    texturePack.reset();
}

void RenderProxyImp::Initialize(const char* name)
{
    mInterfaceShader.SetShaderName("ui");
    mPlainShader.SetShaderName("rendersimple");
    mResizeCallback = std::make_unique<ResizeCallback>();
    mName = name ? name : "";
    mInFrame = mTextIsOpen = false;
    mBatch = {};
    mVertices.clear();
    mAppliedBlendMode = NoBlendMode;
    mScale = 1;
    mDesaturation = 1; // so that the next line takes effect
    SetDesaturation(0);

    constexpr uint32_t side = 2048, compressed = 15;
    SetTexturePackDesc(
        {.name = mName,
         .pages = {{"dxt5_ui_0", side, side, compressed}, {"dxt5_ui_1", side, side, compressed}},
         .options = {1, 0, 0, 0, 1, 0, 1},
         .folder = {},
         .defaultTexture = "Data:Art/UI/MissingUI",
         .makeRoom = UIResources::FlushUnusedTextures});
}

void RenderProxyImp::Shutdown()
{
    mResizeCallback.reset();
    Inv::Warehouse::Flush(UIResources::GetTextureType());
    ReleaseTexturePack();
}

void RenderProxyImp::PrecacheTextures(uint32_t level)
{
    UIResources::PrecacheTextures(level);
}

void RenderProxyImp::FlushTextures()
{
    if (ra::TexturePack* pack = GetTexturePack())
    {
        Flush(); // textures may get another place
        pack->Flush();
    }
}

void RenderProxyImp::SetResizeCallback(const UIResizeCallback& callback)
{
    if (mResizeCallback)
    {
        mResizeCallback->target = callback;
    }
}

void RenderProxyImp::BeginFrame()
{
    mInFrame = true;
}

void RenderProxyImp::Flush()
{
    CloseText();
    DrawVertices();
}

void RenderProxyImp::EndFrame()
{
    Assert(mInFrame && mOuterClips.empty());
    Flush();
    if (std::exchange(mAppliedBlendMode, NoBlendMode) != NoBlendMode)
    {
        if (sp::Device* device = sp::Device::Instance())
        {
            device->ClearTechnique();
        }
    }
    mInFrame = false;
}

void RenderProxyImp::PushProjection(float s)
{
    Flush();
    mScale = s > 0 && std::isfinite(s) ? s : 1;
    if (sp::Device* device = sp::Device::Instance())
    {
        device->PushTransform(sp::ViewTransform);
        device->SetTransform(sp::ViewTransform,
                             {{{2 * mScale, 0, 0, 0}, {0, -2, 0, 0}, {0, 0, 1, 0}, {-mScale, 1, 0, 1}}});
    }
}

void RenderProxyImp::PopProjection()
{
    Flush();
    if (sp::Device* device = sp::Device::Instance())
    {
        device->PopTransform(sp::ViewTransform);
    }
}

/// Vertices that are added next belong to this batch. Plain colours go with the textures of any page.
void RenderProxyImp::SetBatchState(const Batch& batch)
{
    CloseText();
    const bool fits = batch.shader == mBatch.shader && batch.primitive == mBatch.primitive &&
                      (batch.texture == mBatch.texture ||
                       (batch.shader == &mInterfaceShader && (!batch.texture || !mBatch.texture)));
    if (!fits)
    {
        DrawVertices();
    }
    ApplyBlendMode();
    if (mVertices.empty())
    {
        mBatch = batch;
    }
    else if (batch.texture)
    {
        mBatch.texture = batch.texture;
    }
}

void RenderProxyImp::DrawVertices()
{
    sp::Device* device = sp::Device::Instance();
    if (device && !mVertices.empty())
    {
        SetTexture(*mBatch.shader, mBatch.texture);
        device->Draw(*mBatch.shader, mBatch.primitive, mVertices.data(), int(mVertices.size()));
    }
    mVertices.clear();
}

void RenderProxyImp::FlushOutsideFrame()
{
    if (!mInFrame)
    {
        DrawVertices();
    }
}

/// The mode on top of the stack; the mode "none" leaves what was there before.
void RenderProxyImp::ApplyBlendMode()
{
    const int wanted = mBlendModes.empty() ? NoBlendMode : mBlendModes.back().mode;
    if (!mInFrame || wanted == mAppliedBlendMode || (wanted == NoBlendMode && !mBlendModes.empty()))
    {
        return;
    }
    Flush();
    mAppliedBlendMode = wanted;
    if (sp::Device* device = sp::Device::Instance())
    {
        if (wanted == NoBlendMode)
        {
            device->ClearTechnique();
        }
        else
        {
            device->SetTechnique(GetTechnique(wanted));
        }
    }
}

RenderProxyImp::Source RenderProxyImp::FindSource(RPTexture* texture)
{
    const sp::Texture* page = texture ? texture->GetDeviceTexture() : nullptr;
    if (!page)
    {
        return {};
    }
    float uvwh[4];
    texture->GetUV(uvwh);
    return {page->GetHandle(), uvwh[0], uvwh[1], uvwh[2], uvwh[3]};
}

void RenderProxyImp::Append(const Source& source, const UIPoint& point, float x, float y)
{
    mVertices.push_back({x, y, Depth, point.colour,
                         source.texture ? source.u + point.u * source.width : NoTexture,
                         source.v + point.v * source.height});
}

void RenderProxyImp::DrawLine(RPTexture* texture, const UIPoint& a, const UIPoint& b)
{
    const sp::Device* device = sp::Device::Instance();
    if (!device)
    {
        return;
    }
    const Source source = FindSource(texture);
    SetBatchState({&mInterfaceShader, source.texture, sp::DrawLines});
    int width = 1, height = 1;
    device->GetTargetSize(width, height);
    // through the middle of the pixels; on their borders the driver would choose a side
    const float offset = device->GetSettings().pixelCentreOffset;
    const float dx = offset / float(std::max(width, 1)), dy = offset / float(std::max(height, 1));
    Append(source, {a.x, a.y, a.colour, 0, 0}, a.x + dx, a.y + dy);
    Append(source, {b.x, b.y, b.colour, 1, 0}, b.x + dx, b.y + dy);
    FlushOutsideFrame();
}

void RenderProxyImp::DrawTriangle(RPTexture* texture, const UIPoint& a, const UIPoint& b, const UIPoint& c,
                                  uint32_t overlay)
{
    const Source source = FindSource(texture);
    SetBatchState({&mInterfaceShader, source.texture, sp::DrawTriangles});
    for (const UIPoint* point : {&a, &b, &c})
    {
        Append(source, *point, point->x, point->y);
    }
    if (overlay >> 24)
    {
        for (const UIPoint* point : {&a, &b, &c})
        {
            Append({}, {point->x, point->y, overlay}, point->x, point->y);
        }
    }
    FlushOutsideFrame();
}

void RenderProxyImp::DrawThickLine(const UIVertex* points, int count, float width,
                                   const Inv::ResourceRef& texture)
{
    const Source source = FindSource(texture.Data<RPTexture>());
    SetBatchState({&mPlainShader, source.texture, sp::DrawTriangles});
    AppendThickLine(points, count, width, {source.u, source.v, source.width, source.height}, mVertices);
    FlushOutsideFrame();
}

void RenderProxyImp::DrawLineStrip(const UIVertex* vertices, int count)
{
    SetBatchState({&mPlainShader, 0, sp::DrawLineStrip});
    DrawVertices(); // a strip that waits would be joined with this one
    mVertices.assign(vertices, vertices + std::max(count, 0));
    FlushOutsideFrame();
}

void RenderProxyImp::DrawTriangles(const UIVertex* vertices, int count, const Inv::ResourceRef& texture)
{
    const Source source = FindSource(texture.Data<RPTexture>());
    SetBatchState({&mPlainShader, source.texture, sp::DrawTriangles});
    for (int i = 0; i < count; ++i)
    {
        UIVertex vertex = vertices[i];
        vertex.u = source.u + vertex.u * source.width;
        vertex.v = source.v + vertex.v * source.height;
        mVertices.push_back(vertex);
    }
    FlushOutsideFrame();
}

Inv::ResourceRef RenderProxyImp::GetTexture(const char* name)
{
    return Inv::Warehouse::GetResource(name, UIResources::GetTextureType());
}

Inv::ResourceRef RenderProxyImp::GetTextureIfNamed(const char* name)
{
    return name && *name ? GetTexture(name) : Inv::ResourceRef();
}

Inv::ResourceRef RenderProxyImp::GetTypeface(const char* name)
{
    Inv::ResourceTypeInfo& type = UIResources::GetTypefaceType();
    Inv::ResourceRef typeface = Inv::Warehouse::FindNamedResource(name, type);
    if (!typeface)
    {
        auto* added = new TypefaceImp;
        added->SetName(name);
        typeface = Inv::Warehouse::AddResource(added, type);
    }
    return typeface;
}

void RenderProxyImp::ReloadTexture(Inv::ResourceRef texture)
{
    Inv::Warehouse::Reload(texture, UIResources::GetTextureType());
}

void RenderProxyImp::PushClipRect(const Rect2f& rect)
{
    Flush();
    sp::Device* device = sp::Device::Instance();
    if (!device)
    {
        return;
    }
    const Rect2f outer = device->GetScissor(), view = device->GetViewport();
    mOuterClips.push_back(outer);
    const float margin = (1 - mScale) / 2, width = view.xmax - view.xmin, height = view.ymax - view.ymin;
    const auto clip = [](float value, float low, float high) { return std::min(std::max(value, low), high); };
    const float left = clip(view.xmin + (mScale * rect.xmin + margin) * width, outer.xmin, outer.xmax);
    const float right = clip(view.xmin + (mScale * rect.xmax + margin) * width, left, outer.xmax);
    const float top = clip(view.ymin + rect.ymin * height, outer.ymin, outer.ymax);
    const float bottom = clip(view.ymin + rect.ymax * height, top, outer.ymax);
    device->SetScissor({left, right, top, bottom});
}

void RenderProxyImp::PopClipRect()
{
    Flush();
    if (sp::Device* device = sp::Device::Instance())
    {
        Assert(!mOuterClips.empty());
        device->SetScissor(mOuterClips.back());
        mOuterClips.pop_back();
    }
}

void RenderProxyImp::PushBlendMode(int mode)
{
    mode = mode >= 0 && mode < NoBlendMode ? mode : NoBlendMode;
    if (mBlendModes.empty() || mBlendModes.back().mode != mode)
    {
        mBlendModes.push_back({0, mode});
    }
    ++mBlendModes.back().count;
}

void RenderProxyImp::PopBlendMode()
{
    if (!mBlendModes.empty() && --mBlendModes.back().count == 0)
    {
        mBlendModes.pop_back();
    }
}

void RenderProxyImp::GetPixelExactUV(RPTexture* texture, const Rect2f& pixel, const Rect2f& rect, Rect2f& out)
{
    const sp::Device* device = sp::Device::Instance();
    int pageWidth = 0, pageHeight = 0;
    if (!device || !texture || !texture->GetDeviceTexture() || !texture->GetPageSize(pageWidth, pageHeight))
    {
        return;
    }
    int width = 0, height = 0;
    device->GetTargetSize(width, height);
    const float w = float(width), h = float(height),
                shift = 0.5f * (1 - device->GetSettings().pixelCentreOffset);
    const float left = std::trunc(pixel.xmin * w), right = std::trunc(pixel.xmax * w);
    const float top = std::trunc(pixel.ymin * h), bottom = std::trunc(pixel.ymax * h);
    if (right <= left || bottom <= top)
    {
        return;
    }
    const auto place = [](float value, float size, float begin, float end, float back) {
        return std::clamp((value * size - begin) / (end - begin) - back, 0.0f, 1.0f);
    };
    const float backU = shift / float(pageWidth), backV = shift / float(pageHeight);
    out = {place(rect.xmin, w, left, right, backU), place(rect.xmax, w, left, right, backU),
           place(rect.ymin, h, top, bottom, backV), place(rect.ymax, h, top, bottom, backV)};
}

void RenderProxyImp::SetDesaturation(float value)
{
    static const RunTimeStruct::Ref desaturation(Dictionary::Instance().GetKey("desaturation"), 1,
                                                 RunTimeStruct::GetTypeInfo_float());
    if (value != mDesaturation)
    {
        Flush();
        mDesaturation = value;
        RunTimeStructWriteFloat(desaturation, mInterfaceShader.GetDataBuffer(), value);
    }
}

void RenderProxyImp::DumpTexturePages()
{
    if (const ra::TexturePack* pack = GetTexturePack())
    {
        pack->DumpPages("RenderProxyImp");
    }
}

void RenderProxyImp::DumpInventory(const char* logName)
{
    Inv::Warehouse::DumpToLogfile("inventory info");
    if (const ra::TexturePack* pack = GetTexturePack())
    {
        pack->DumpUsage(logName);
    }
}

RenderProxy::RPMovie* RenderProxyImp::CreateMovie(const char* name)
{
    return new MovieImp(name);
}

void RenderProxyImp::DestroyMovie(RPMovie* movie)
{
    delete movie;
}
