#pragma once

#include "fx/data/FXType.h"
#include "fx/render/FXRender.h"
#include "fx/render/FXShader.h"

// Values that several types store.

enum class FXLighting : int8_t
{
    Default,
    None,
    DirectedNormals, // these two: beams only
    RoundNormals
};

enum class FXAddressMode : int8_t
{
    Clamp,
    Wrap
};

/// The type of effects that FXRender draws.
class FXRenderType : public FXType
{
public:
    using FXType::FXType;

    uint32_t GetRenderPassMask() const override { return FXType::GetRenderPassMask() | OwnPasses; }

    void OnLoaded(FXObjectManagerInterface* manager) override;
    void Prepare() override;
    void Unprepare() override;
    void Write(fs::ByteStreamAdapterExt& stream, bool withClassKey) const override;
    void Read(fs::ByteStreamAdapterExt& stream, uint32_t version) override;

    /// Without a shader it gets one for its blend mode; everything else follows from the shader's name.
    void ApplyDefaults() override;
    void GetMemoryStats(FXMemoryStats& stats) const override;

    /// Makes the renderer ready for one of its effects, and counts that. Null: nothing is to be drawn.
    FXRender* BeginDrawing(uint32_t pass) const
    {
        FXRender* renderer = FXRender::Instance();
        if (!renderer || !shader || !(pass & OwnPasses))
        {
            return nullptr;
        }
        renderer->SetShader(shader.Get());
        renderer->SetTechnique(mTechniqueFlags, false);
        renderer->CountObject();
        return renderer;
    }

    /// What all vertices of one of its effects share. Only after BeginDrawing.
    FXBatchVertex MakeVertex(MathPrim::PackedColour colour, float phase) const
    {
        const FXFragment& fragment = shader->GetFragment();
        return {.position = {0, 0, 0},
                .normal = {0, 0, 0},
                .colour = colour,
                .uv = {0, 0},
                .blend = {blendVarsX, blendVarsY},
                .tiles = {shader->tileX, shader->tileY},
                .rect = fragment.rect,
                .size = 0,
                .phase = phase,
                .page = fragment.page,
                .spare = fragment.spare,
                .wrap = mTechniqueFlags & FXRender::WrapU ? -1.0f : 0.0f,
                .lit = mTechniqueFlags & FXRender::Lit ? 1.0f : 0.0f,
                .filter = mIsFiltered ? 1.0f : 0.0f};
    }

    FXPtr<FXShader> shader;
    int blendMode = 0; // see FXShader::Blend
    float blendVarsX = 0, blendVarsY = 0;

protected:
    static constexpr uint32_t OwnPasses = FXPassWorld | FXPassWater;

    /// Bits of FXRender::TechniqueFlag; asked when the type is prepared.
    virtual uint32_t SetupTechniqueFlags() const { return 0; }
    static uint32_t MakeTechniqueFlags(FXLighting lighting, FXAddressMode mode = FXAddressMode::Clamp);

    void MapShader(const char* description = "Name of shader");
    void MapAddressMode(FXAddressMode& mode);
    void MapLighting(FXLighting& lighting);

private:
    uint32_t mTechniqueFlags = 0;
    bool mIsFiltered = true;
};
