#pragma once

#include <memory>
#include <string>

#include "fx/data/Reflection.h"
#include "fx/render/FXTextures.h"
#include "kits/core/RunTimeStruct.h"

namespace sp
{
class Shader;
}

/// How an effect is drawn: a texture, and a way to blend it that is the shader's name ("fxshader_alpha" ...).
class FXShader : public FXClass<FXShader, FXBase>
{
public:
    static constexpr const char* ClassName = "FXShader";
    static constexpr Category ClassCategory = ShaderCategory;
    static void Describe(Members& members);

    /// What the name of a shader means.
    struct Blend
    {
        const char* name;
        uint32_t packPriority;
        int mode;            // as types count them: 0 none, 1 alpha, 2 additive, 3 multiply
        Math::Vector2f vars; // tell the batched shader how to blend
        bool isFiltered;
    };

    explicit FXShader(Dictionary::Key name = {}, FXBase* parent = nullptr);
    ~FXShader() override;

    /// For a type that names none. Unknown modes count as 0.
    static FXShader* CreateDefault(int blendMode, FXBase* parent);

    const Blend& GetBlend() const; // that of "fxshader_none" for an unknown name

    /// Effects whose shaders are shareable are drawn in one batch.
    bool IsShareable() const { return mIsShareable; }

    /// Below the effects' folder unless it has an alias; "" is "BADFX". A missing file is warned about.
    void FetchTexture(const std::string& path);
    const std::string& GetTexturePath() const { return mTexturePath; }

    const FXFragment& GetFragment()
    {
        if (const FXTextures* textures = FXTextures::Instance();
            textures && textures->GetVersion() != mVersion)
        {
            BindTextures();
        }
        return mFragment;
    }

    // A name that the shader lacks with that type is traced.
    void SetVariable(Dictionary::Key name, bool value);
    void SetVariable(Dictionary::Key name, int32_t value);
    void SetVariable(Dictionary::Key name, float value);
    void SetVariable(Dictionary::Key name, MathPrim::PackedColour value);
    void SetVariable(Dictionary::Key name, const Math::Vector3f& value);
    void SetVariable(Dictionary::Key name, const sp::Texture* value);

    sp::Shader* GetDeviceShader() const { return mDeviceShader.get(); } // may be null

    /// Lays the buffer out for the device shader and fills it.
    void CopyVariablesTo(RunTimeStruct::Buffer& buffer);

    void OnLoaded(FXObjectManagerInterface* manager) override;
    void Prepare() override;
    void Unprepare() override;
    bool NeedsPrepare() const override { return mNeedsPrepare; }
    void Read(fs::ByteStreamAdapterExt& stream, uint32_t version) override;
    void ReadProperties(FXPropertyReader& reader) override;
    void GetMemoryStats(FXMemoryStats& stats) const override;

    float tileX = 1, tileY = 1; // the texture holds so many columns and rows of images

protected:
    void ListProperties() override;

private:
    bool CreateDeviceShader();
    bool SetupLayout(const char* technique);
    void BindTextures();
    bool HasTextureVariable(Dictionary::Key name) const;
    void WriteVariable(Dictionary::Key name, const RunTimeStruct::TypeInfo* type, const void* value);
    template<class T> void ListVariable(const RunTimeStruct::Layout::Member& member, const void* value);
    template<class T> void TakeVariable(const FXProperty& property);

    std::unique_ptr<sp::Shader> mDeviceShader;
    RunTimeStruct::Buffer mVariables;
    RunTimeStruct::Copier mCopier;
    std::string mTexturePath; // as it was given
    int mTexture = -1;
    FXFragment mFragment;
    uint32_t mGeneration = 0, mVersion = 0; // of FXTextures, when handle and fragment were taken
    bool mNeedsPrepare = true, mIsShareable = false;
};

/// Draws hot air; the displacement pass sets its variables.
class FXDisplacementShader : public FXClass<FXDisplacementShader, FXShader>
{
public:
    static constexpr const char* ClassName = "FXDisplacementShader";
    static void Describe(Members&) {}

    using FXClass::FXClass;
};
