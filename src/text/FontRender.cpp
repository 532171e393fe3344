#include "text/FontRender.h"

#include "kits/draw/Device.h"
#include "kits/draw/Scopes.h"
#include "kits/fault/Assert.h"
#include "text/FontTypefaceTexture.h"

class FontRender::RenderData
{
public:
    struct Batch
    {
        uint32_t layer;
        Source source;
        std::vector<sp::Vertex> vertices;
    };

    std::vector<sp::Vertex>& FindVertices(uint32_t layer, const Source& source)
    {
        for (Batch& batch : batches)
        {
            if (batch.layer == layer && batch.source == source)
            {
                return batch.vertices;
            }
        }
        const auto behind = std::find_if(batches.begin(), batches.end(),
                                         [layer](const Batch& batch) { return batch.layer > layer; });
        return batches.insert(behind, {layer, source, {}})->vertices;
    }

    std::vector<Batch> batches; // by layer
};

namespace
{
/// Two triangles.
void AppendQuad(std::vector<sp::Vertex>& vertices, const GlyphQuad& q)
{
    const sp::Vertex lowerLeft{q.x0, q.y1, 0, q.bottom, q.u0, q.v1};
    const sp::Vertex upperLeft{q.x0, q.y0, 0, q.top, q.u0, q.v0};
    const sp::Vertex lowerRight{q.x1, q.y1, 0, q.bottom, q.u1, q.v1};
    const sp::Vertex upperRight{q.x1, q.y0, 0, q.top, q.u1, q.v0};
    vertices.insert(vertices.end(), {lowerLeft, upperLeft, lowerRight, lowerRight, upperLeft, upperRight});
}

void AppendRects(std::vector<sp::Vertex>& vertices, std::span<const TextRect> rects)
{
    for (const TextRect& rect : rects)
    {
        AppendQuad(vertices, {rect.x0, rect.x1, rect.y0, rect.y1, 0, 0, 0, 0, 0, rect.top, rect.bottom});
    }
}
}

FontRender::FontRender() : mShader("font") {}

FontRender::Source FontRender::GetSource(const FontTypefaceTexture& typeface, int page)
{
    const sp::Texture* texture = typeface.GetPageTexture(page);
    return {texture ? texture->GetHandle() : 0, typeface.GetPageChannel(page)};
}

void FontRender::Begin()
{
    ++mDepth;
    if (sp::Device* device = sp::Device::Instance())
    {
        device->PushTransforms(Math::Identity4, sp::ViewFractions);
    }
}

void FontRender::End()
{
    Assert(IsOpen());
    --mDepth;
    EndDraw();
    if (sp::Device* device = sp::Device::Instance())
    {
        device->PopTransforms();
    }
}

void FontRender::Flush()
{
    static const RunTimeStruct::Ref tex0(Dictionary::Instance().GetKey("tex0"), 1,
                                         RunTimeStruct::GetTypeInfo_sp_Texture());
    static const RunTimeStruct::Ref channelSelect(Dictionary::Instance().GetKey("channelSelect"), 1,
                                                  RunTimeStruct::GetTypeInfo_Math_Vector4f());
    sp::Device* device = sp::Device::Instance();
    if (device && !mVertices.empty())
    {
        RunTimeStruct::Buffer& parameters = mShader.GetDataBuffer();
        if (void* texture = parameters.GetVoidPtr(tex0))
        {
            *static_cast<uint64_t*>(texture) = mSource.texture;
        }
        const int channel = mSource.channel;
        RunTimeStructWriteVector4f(
            {float(channel == 0), float(channel == 1), float(channel == 2), float(channel == 3)},
            channelSelect, parameters);
        device->Draw(mShader, sp::DrawTriangles, mVertices.data(), int(mVertices.size()));
    }
    mVertices.clear();
}

/// Vertices that are added next belong to this source.
void FontRender::Select(const Source& source)
{
    if (!(source == mSource))
    {
        Flush();
        mSource = source;
    }
}

void FontRender::EndDraw()
{
    if (mDepth <= 0)
    {
        Flush();
    }
}

void FontRender::DrawRects(std::span<const TextRect> rects)
{
    if (!rects.empty())
    {
        Select({});
        AppendRects(mVertices, rects);
        EndDraw();
    }
}

void FontRender::DrawGlyphs(const FontTypefaceTexture& typeface, std::span<const GlyphQuad> quads)
{
    mDrawnPages.clear();
    for (size_t first = 0; first < quads.size();)
    {
        const int page = quads[first].page;
        mDrawnPages.resize(std::max(mDrawnPages.size(), size_t(page) + 1));
        mDrawnPages[size_t(page)] = true;
        Select(GetSource(typeface, page));

        size_t next = quads.size();
        for (size_t i = first; i < quads.size(); ++i)
        {
            const auto other = size_t(quads[i].page);
            if (quads[i].page == page)
            {
                AppendQuad(mVertices, quads[i]);
            }
            else if (next == quads.size() && (other >= mDrawnPages.size() || !mDrawnPages[other]))
            {
                next = i;
            }
        }
        first = next;
    }
    EndDraw();
}

std::shared_ptr<FontRender::RenderData> FontRender::CreateRenderData()
{
    return std::make_shared<RenderData>();
}

void FontRender::ClearRenderData(const std::shared_ptr<RenderData>& data)
{
    if (data)
    {
        data->batches.clear();
    }
}

void FontRender::AddRects(const std::shared_ptr<RenderData>& data, uint32_t layer,
                          std::span<const TextRect> rects)
{
    if (data && !rects.empty())
    {
        AppendRects(data->FindVertices(layer, {}), rects);
    }
}

void FontRender::AddGlyphs(const std::shared_ptr<RenderData>& data, uint32_t layer,
                           const FontTypefaceTexture& typeface, std::span<const GlyphQuad> quads)
{
    for (size_t i = 0; data && i < quads.size(); ++i)
    {
        AppendQuad(data->FindVertices(layer, GetSource(typeface, quads[i].page)), quads[i]);
    }
}

void FontRender::DrawRenderData(const std::shared_ptr<RenderData>& data)
{
    if (!data)
    {
        return;
    }
    for (const RenderData::Batch& batch : data->batches)
    {
        Select(batch.source);
        mVertices.insert(mVertices.end(), batch.vertices.begin(), batch.vertices.end());
    }
    EndDraw();
}

MathPrim::Rect2f FontRender::GetViewport()
{
    const sp::Device* device = sp::Device::Instance();
    return device ? device->GetViewport() : MathPrim::Rect2f(0, 1, 0, 1);
}
