#include "terrain/paint/RenderComposite.h"

#include <algorithm>

#include "kits/draw/Device.h"
#include "kits/fault/Fault.h"

namespace Dirt::TT
{
namespace
{
constexpr uint32_t CompositeChunk = dbChannel("COMP"), TilesChunk = dbChannel("RCTI");

/// The device draws flat pictures into targets while this lives; then everything is as it was.
class PaintingScene
{
public:
    PaintingScene() : mDevice(*sp::Device::Instance()), mTargets(mDevice.SaveTargets())
    {
        mScene.SetProjectionMode(1);
        mScene.Begin();
        mDevice.PushTechnique(Dictionary::Instance().GetKey("replace"));
        mDevice.PushTechnique(Dictionary::Instance().GetKey("nodepth"));
    }
    ~PaintingScene()
    {
        mDevice.PopTechnique();
        mDevice.PopTechnique();
        mScene.End();
        mDevice.RestoreTargets(mTargets);
    }
    PaintingScene(const PaintingScene&) = delete;
    PaintingScene& operator=(const PaintingScene&) = delete;

private:
    sp::Device& mDevice;
    sp::Device::TargetState mTargets;
    sp::Scene mScene;
};

/// xmax and ymax: the first texels outside.
void SetViewport(const sp::Texture& target, const MathPrim::Rect2i& texels)
{
    const float width = float(target.GetWidth()), height = float(target.GetHeight());
    sp::Device::Instance()->SetViewport({float(texels.xmin) / width, float(texels.xmax) / width,
                                         float(texels.ymin) / height, float(texels.ymax) / height});
}
}

RenderComposite::RenderComposite(const GroundGrid& grid, const CompositeSettings& settings)
    : mGrid(grid), mSettings(settings), mTiles(grid)
{}

float RenderComposite::GetMargin() const
{
    return 0.5f / (mSettings.specular ? std::min(mSettings.passScale[0], mSettings.passScale[1]) : 1.0f);
}

bool RenderComposite::BeginTarget(const RenderTargetPair& target, int pass)
{
    sp::RenderTarget place;
    place.AddTarget(target.GetTexture(pass));
    return sp::Device::Instance()->BeginTarget(place);
}

bool RenderComposite::Render(const std::vector<Work>& work, float texelsPerUnit)
{
    const PaintingScene scene;
    for (int pass = 0; pass < GetPassCount(); ++pass)
    {
        const RenderTargetPair* bound = nullptr;
        for (const Work& item : work)
        {
            if (item.target != bound && !BeginTarget(*item.target, pass))
            {
                return false;
            }
            bound = item.target;
            const CompositePatch patch =
                FindPatch(item.job, item.column, item.row, mGrid, mSettings.passScale[pass], GetMargin());
            if (!patch.IsEmpty())
            {
                SetViewport(*item.target->GetTexture(pass), patch.texels);
                mTiles.DrawCell(item.column, item.row, patch, pass, texelsPerUnit);
            }
        }
    }
    return true;
}

bool RenderComposite::Copy(const RenderTargetPair& fromTarget, const CompositeJob& from,
                           const RenderTargetPair& toTarget, const CompositeJob& to)
{
    const PaintingScene scene;
    for (int pass = 0; pass < GetPassCount(); ++pass)
    {
        if (!BeginTarget(toTarget, pass))
        {
            return false;
        }
        const float scale = mSettings.passScale[pass];
        const auto toTexel = [&](int place) { return int(float(place) * scale); };
        SetViewport(*toTarget.GetTexture(pass),
                    {toTexel(to.x), toTexel(to.x + to.width), toTexel(to.y), toTexel(to.y + to.height)});
        const CompositeJob::Transform uv =
            from.GetTransform(fromTarget.GetWidth(), fromTarget.GetHeight(), 0);
        const float u0 = uv.offsetU, u1 = u0 + uv.scaleU, v0 = uv.offsetV, v1 = v0 + uv.scaleV;
        constexpr uint32_t white = 0xFFFFFFFF;
        const sp::Vertex topLeft{-1, 1, 0, white, u0, v0}, lowRight{1, -1, 0, white, u1, v1};
        const sp::Vertex corners[] = {topLeft,  {1, 1, 0, white, u1, v0},  lowRight, topLeft,
                                      lowRight, {-1, -1, 0, white, u0, v1}};
        sp::Device::Instance()->Draw(fromTarget.GetTexture(pass), sp::DrawTriangles, corners, 6);
    }
    return true;
}

void RenderComposite::Load(Chunky& in)
{
    // older files have the layers side by side, without a folder around them
    const bool hasFolder = in.ScanNextChunk(Chunky::FolderChunk, CompositeChunk);
    if (hasFolder)
    {
        in.ReadFolderChunk(CompositeChunk, 2001);
    }
    Chunky::ChunkHeader next;
    while (in.PeekNextChunk(next))
    {
        if (next.GetID() == TilesChunk)
        {
            mTiles.Load(in);
        }
        else
        {
            mOtherLayers.Keep(in);
        }
    }
    if (hasFolder)
    {
        in.PopChunk();
    }
}

void RenderComposite::Save(Chunky& out) const
{
    out.WriteFolderChunkName(CompositeChunk, 2001, "RenderComposite");
    mTiles.Save(out);
    mOtherLayers.Write(out);
    out.PopChunk();
}
}
