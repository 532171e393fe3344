#include "kits/draw/ShaderDatabase.h"

#include "kits/draw/ShaderFile.h"
#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "kits/vault/FilePath.h"

namespace sp
{
namespace
{
std::string ReadText(const std::string& path)
{
    std::string text;
    if (const std::unique_ptr<ByteStream> stream = FilePath::OpenStream(path, StreamRead))
    {
        text.resize(size_t(stream->GetLength()));
        text.resize(stream->Read(text.data(), text.size()));
    }
    return text;
}
}

ShaderDatabase& ShaderDatabase::Instance()
{
    static ShaderDatabase* database = new ShaderDatabase; // shaders point into it until the very end
    return *database;
}

bool ShaderDatabase::Load(const char* folder)
{
    AssertMainThread();
    std::string common = ReadText(std::string(folder) + "\\common.glsl");
    const ShaderGroups groups = ReadShaderGroups(common);
    for (const std::string& path : FilePath::FindFiles(std::string(folder) + "\\*.glsl", false, 2))
    {
        const size_t slash = path.find_last_of("\\/:");
        const std::string fileName = slash == path.npos ? path : path.substr(slash + 1);
        if (fileName == "common.glsl")
        {
            continue;
        }
        for (std::unique_ptr<ShaderSource>& source : ReadShaderFile(fileName, ReadText(path), groups))
        {
            std::unique_ptr<ShaderSource>& place = mShaders[source->name];
            if (place)
            {
                source->version = place->version + 1;
                *place = std::move(*source);
            }
            else
            {
                place = std::move(source);
            }
        }
    }
    if (common.empty() || mShaders.empty())
    {
        dbTracef("DRAW -- no shaders in %s", folder);
        return false;
    }
    mCommon = std::move(common);
    return true;
}

const ShaderSource* ShaderDatabase::Find(std::string_view name) const
{
    const auto found = mShaders.find(name);
    return found == mShaders.end() ? nullptr : found->second.get();
}

std::string ShaderDatabase::MakeStage(const ShaderSource& source, const std::string& defines,
                                      bool isVertex) const
{
    std::string text = "#version 330 core\n";
    text += isVertex ? "#define VERTEX\n" : "#define FRAGMENT\n";
    text += "#define SHADER_" + source.name + "\n" + defines + source.preamble;
    return text + "#line 1 0\n" + mCommon + "\n#line 1 1\n" + *source.code;
}

std::vector<std::string> ShaderDatabase::GetShaderNames() const
{
    std::vector<std::string> names;
    for (const auto& [name, source] : mShaders)
    {
        names.push_back(name);
    }
    return names;
}

const VertexSet::ComponentList* ShaderDatabase::GetScriptComponentList(const char* shader) const
{
    const ShaderSource* source = shader ? Find(shader) : nullptr;
    return source ? &source->needed : nullptr;
}
}
