#include "fx/data/EffectFile.h"
#include "fx/data/FXPropertyReader.h"
#include "fx/data/FXRepository.h"
#include "fx/render/FXTextures.h"
#include "fx/types/FXClasses.h"
#include "kits/script/LuaConfig.h"
#include "kits/vault/FilePath.h"
#include "kits/vault/Path.h"
#include "tools/makedata/Check.h"
#include "tools/makedata/Commands.h"

namespace
{
/// Effects as their texts describe them, so that none needs the file of another.
class EffectTexts : public FXTypeSource
{
public:
    FXBase* LoadType(const std::string& name) override
    {
        const auto [entry, isNew] = mEffects.try_emplace(name);
        if (isNew)
        {
            entry->second = Read(name);
        }
        return entry->second.Get(); // null in a circle
    }

private:
    FXPtr<FXBase> Read(const std::string& name)
    {
        const std::string path = fx::MakePath(name + ".lua");
        if (FilePath::GetFileType(path) != FilePlain)
        {
            throw std::runtime_error("there is no " + path);
        }
        LuaConfig text;
        std::string problem = "can't run " + path;
        text.SetOnAlert([&problem](const char* error) { problem = error; });
        if (!LuaConfigSave::LoadLua(text, fx::MakePath("helpers.lua")) || !LuaConfigSave::LoadLua(text, path))
        {
            throw std::runtime_error(problem);
        }
        try
        {
            FXPtr<FXBase> effect = FXPropertyReader(text, *this).ReadObject("effect", nullptr);
            effect->SetName(KeyOf(name));
            return effect;
        }
        catch (const std::runtime_error& error)
        {
            throw std::runtime_error(path + ": " + error.what());
        }
    }

    std::map<std::string, FXPtr<FXBase>> mEffects;
};

void MakeEffect(EffectTexts& texts, const std::string& name)
{
    RamStream written, again;
    fx::WriteRootObject(written, *texts.LoadType(name));
    written.SetPosition(0);
    fx::WriteRootObject(again, *fx::ReadRootObject(written, texts));
    const std::vector<uint8_t>& bytes = written.GetData();
    if (again.GetData() != bytes)
    {
        throw std::runtime_error("the effect " + name + " reads back as another");
    }

    const std::string path = fx::MakePath(name + ".bfx");
    const std::unique_ptr<ByteStream> file = FilePath::OpenStream(path, StreamWrite);
    if (!file || file->Write(bytes.data(), bytes.size()) != bytes.size() || !file->Close())
    {
        throw std::runtime_error("can't write " + path);
    }
}
}

void MakeEffects(Arguments names)
{
    if (names.empty())
    {
        throw std::runtime_error("name the texts, which lie in " + fx::MakePath(""));
    }
    RegisterEffectClasses();
    FXTextures textures;
    textures.CreatePack(3);
    EffectTexts texts;
    for (const std::string& name : names)
    {
        MakeEffect(texts, name);
        if (textures.TakeLoadError())
        {
            throw std::runtime_error("the effect " + name + " names a texture that is missing");
        }
    }
}

void CheckEffects(MissingList& missing)
{
    RegisterEffectClasses();
    FXTextures textures;
    textures.CreatePack(3);
    EffectTexts texts;
    for (const std::string& path : FilePath::FindFiles(fx::MakePath("*.bfx"), false, 2))
    {
        fs::PathParts parts;
        fs::SplitPath(path, parts);
        try
        {
            texts.LoadType(parts.name);
        }
        catch (const std::runtime_error& error)
        {
            missing.AddFault(error.what());
        }
        if (textures.TakeLoadError())
        {
            missing.AddFault(path + " names a texture that is missing");
        }
    }
}
