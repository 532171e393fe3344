#include "kits/draw/ShaderFile.h"

#include <charconv>
#include <mutex>

#include "kits/fault/Fault.h"

namespace sp
{
namespace
{
struct TypeName
{
    const char* name;
    ParamType type;
    const char* glsl;
};

constexpr TypeName TypeNames[] = {
    {"int", ParamInt, "int"},
    {"float", ParamFloat, "float"},
    {"bool", ParamBool, "bool"},
    {"colour", ParamColour, "vec4"},
    {"vec2", ParamVector2f, "vec2"},
    {"vec3", ParamVector3f, "vec3"},
    {"vec4", ParamVector4f, "vec4"},
    {"mat3", ParamMatrix3f, "mat3"},
    {"mat43", ParamMatrix43f, "mat4x3"},
    {"mat4", ParamMatrix4f, "mat4"},
    {"texture", ParamTexture, "sampler2D"},
    {"cube", ParamTexture, "samplerCube"},
    {"volume", ParamTexture, "sampler2DArray"},
    {"shadow", ParamTexture, "sampler2DShadow"},
};

const RunTimeStruct::TypeInfo* GetTypeInfo(ParamType type)
{
    switch (type)
    {
    case ParamInt:
        return RunTimeStruct::GetTypeInfo_int();
    case ParamFloat:
        return RunTimeStruct::GetTypeInfo_float();
    case ParamBool:
        return RunTimeStruct::GetTypeInfo_bool();
    case ParamColour:
        return RunTimeStruct::GetTypeInfo_MathPrim_Colour();
    case ParamVector2f:
        return RunTimeStruct::GetTypeInfo_Math_Vector2f();
    case ParamVector3f:
        return RunTimeStruct::GetTypeInfo_Math_Vector3f();
    case ParamVector4f:
        return RunTimeStruct::GetTypeInfo_Math_Vector4f();
    case ParamMatrix3f:
        return RunTimeStruct::GetTypeInfo_Math_Matrix3f();
    case ParamMatrix43f:
        return RunTimeStruct::GetTypeInfo_Math_Matrix43f();
    case ParamMatrix4f:
        return RunTimeStruct::GetTypeInfo_Math_Matrix4f();
    default:
        return RunTimeStruct::GetTypeInfo_sp_Texture();
    }
}

std::vector<std::string_view> SplitWords(std::string_view text)
{
    std::vector<std::string_view> words;
    while (true)
    {
        const size_t start = text.find_first_not_of(" \t\r");
        if (start == text.npos)
        {
            return words;
        }
        const size_t end = std::min(text.find_first_of(" \t\r", start), text.size());
        words.push_back(text.substr(start, end - start));
        text.remove_prefix(end);
    }
}

template<class T> bool ToNumber(std::string_view text, T& number)
{
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    return error == std::errc() && end == text.data() + text.size();
}

std::string MakeUpperCase(std::string_view text)
{
    std::string upper(text);
    for (char& c : upper)
    {
        c = c >= 'a' && c <= 'z' ? char(c - 32) : c;
    }
    return upper;
}

/// Calls back with the rest of each line that begins with //@, and its number.
template<class F> void ForEachMarkedLine(std::string_view code, F callback)
{
    int number = 0;
    for (size_t start = 0; start < code.size();)
    {
        const size_t end = std::min(code.find('\n', start), code.size());
        const std::string_view line = code.substr(start, end - start);
        start = end + 1;
        ++number;
        if (line.starts_with("//@"))
        {
            callback(line.substr(3), number);
        }
    }
}

/// Collects the lines of one shader, then turns them into a ShaderSource.
class SourceBuilder
{
public:
    explicit SourceBuilder(const ShaderGroups& groups, std::string_view name = {})
        : mGroups(groups), mSource(std::make_unique<ShaderSource>())
    {
        mSource->name = name;
    }

    /// What the lines before the first shader gave to all of the file.
    SourceBuilder Derive(std::string_view name) const
    {
        SourceBuilder builder(mGroups, name);
        builder.mSource->parameters = mSource->parameters;
        builder.mSource->samplers = mSource->samplers;
        builder.mSource->states = mSource->states;
        builder.mSource->options = mSource->options;
        builder.mSource->components = mSource->components;
        builder.mSource->needed = mSource->needed;
        builder.mSource->preamble = mSource->preamble;
        builder.mSource->posed = mSource->posed;
        builder.mDefaults = mDefaults;
        builder.mDeclarations = mDeclarations;
        builder.mBad = mBad;
        return builder;
    }

    bool AddLine(std::string_view line)
    {
        const size_t wordEnd = std::min(line.find_first_of(" \t\r"), line.size());
        const std::string_view kind = line.substr(0, wordEnd), rest = line.substr(wordEnd);
        const bool good = kind == "param"    ? AddParameter(rest)
                          : kind == "option" ? AddOptions(rest)
                          : kind == "state"  ? AddStates(rest)
                          : kind == "vertex" ? AddComponents(rest)
                          : kind == "use"    ? AddGroups(rest)
                                             : false;
        mBad |= !good;
        return good;
    }

    /// Null when a line was bad.
    std::unique_ptr<ShaderSource> Finish(const std::shared_ptr<const std::string>& code)
    {
        ShaderSource& source = *mSource;
        if (mBad)
        {
            return nullptr;
        }
        source.id = Dictionary::Instance().GetKey(source.name).GetValue();
        source.code = code;
        DeclareParameters();
        DeclareComponents();
        FillDefaults();
        return std::move(mSource);
    }

private:
    bool AddParameter(std::string_view text)
    {
        const size_t equals = std::min(text.find('='), text.size());
        std::vector<std::string_view> words = SplitWords(text.substr(0, equals));
        const std::vector<std::string_view> values =
            SplitWords(equals < text.size() ? text.substr(equals + 1) : std::string_view());
        Shader::Param parameter{{}, ParamInt, ScopeConstant, 1};
        if (!words.empty() && (words[0] == "engine" || words[0] == "instance"))
        {
            parameter.scope = words[0] == "engine" ? ScopeEngine : ScopeInstance;
            words.erase(words.begin());
        }
        if (words.size() != 2)
        {
            return false;
        }

        const auto type = std::find_if(std::begin(TypeNames), std::end(TypeNames),
                                       [&](const TypeName& candidate) { return words[0] == candidate.name; });
        std::string_view name = words[1];
        std::string array;
        if (const size_t bracket = name.find('['); bracket != name.npos)
        {
            array = name.substr(bracket);
            if (array.back() != ']' ||
                !ToNumber(std::string_view(array).substr(1, array.size() - 2), parameter.length) ||
                parameter.length < 1 || parameter.length > 256)
            {
                return false;
            }
            name = name.substr(0, bracket);
        }
        if (type == std::end(TypeNames) || name.empty())
        {
            return false;
        }
        parameter.type = type->type;
        parameter.name = Dictionary::Instance().GetKey(name);

        ShaderSource::Sampler sampler;
        std::vector<float> numbers;
        if (parameter.type == ParamTexture ? !ReadSampler(name, type->name, values, sampler)
                                           : !ReadNumbers(values, numbers))
        {
            return false;
        }
        mSource->parameters.push_back(parameter);
        mSource->samplers.push_back(sampler);
        mDefaults.push_back(std::move(numbers));
        mDeclarations.push_back(std::string(type->glsl) + " " + std::string(name) + array + ";\n");
        mSource->posed |= name == "blendMatrix";
        return true;
    }

    static bool ReadSampler(std::string_view name, std::string_view type,
                            const std::vector<std::string_view>& words, ShaderSource::Sampler& sampler)
    {
        sampler.kind = type == "cube"     ? ShaderSource::Cube
                       : type == "volume" ? ShaderSource::Volume
                       : type == "shadow" ? ShaderSource::Shadow
                                          : ShaderSource::Flat;
        constexpr uint32_t flatNormal = 0xFF8080FF;
        if (sampler.kind == ShaderSource::Cube)
        {
            sampler.missing = 0xFF000000;
        }
        else if (name.find("ormal") != name.npos || name.starts_with("bump"))
        {
            sampler.missing = flatNormal;
        }
        for (const std::string_view word : words)
        {
            if (word == "white" || word == "black" || word == "normal")
            {
                sampler.missing = word == "white" ? 0xFFFFFFFF : word == "black" ? 0xFF000000 : flatNormal;
            }
            else if (word == "clamp")
            {
                sampler.clamp = true;
            }
            else if (word == "nearest")
            {
                sampler.nearest = true;
            }
            else
            {
                return false;
            }
        }
        return true;
    }

    static bool ReadNumbers(const std::vector<std::string_view>& words, std::vector<float>& numbers)
    {
        for (const std::string_view word : words)
        {
            if (!ToNumber(word, numbers.emplace_back()))
            {
                return false;
            }
        }
        return true;
    }

    bool AddOptions(std::string_view text)
    {
        for (const std::string_view word : SplitWords(text))
        {
            mSource->options.push_back({Dictionary::Instance().GetKey(word), MakeUpperCase(word)});
        }
        return true;
    }

    bool AddGroups(std::string_view text)
    {
        bool good = true;
        for (const std::string_view word : SplitWords(text))
        {
            const auto group = mGroups.find(word);
            good &= group != mGroups.end();
            if (good)
            {
                mSource->preamble += "#define USE_" + MakeUpperCase(word) + "\n";
                for (const std::string& line : group->second)
                {
                    good &= AddLine(line);
                }
            }
        }
        return good;
    }

    bool AddStates(std::string_view text)
    {
        for (const std::string_view word : SplitWords(text))
        {
            mSource->states.push_back(Dictionary::Instance().GetKey(word));
        }
        return true;
    }

    bool AddComponents(std::string_view text)
    {
        mSource->components.Clear();
        mSource->needed.Clear();
        for (std::string_view word : SplitWords(text))
        {
            const bool isOptional = word.ends_with('?');
            word.remove_suffix(isOptional);
            int component = -1;
            if (!ToNumber(word, component) || component < 0 || component >= ComponentCount)
            {
                return false;
            }
            mSource->components.Set(VertexComponent(component), TypeFloat4);
            if (!isOptional)
            {
                mSource->needed.Set(VertexComponent(component), TypeFloat4);
            }
        }
        return true;
    }

    /// Copies of a posed mesh share a call though they stand in different light: instead of uniforms they
    /// have variables, which common.glsl fills with FIND_LIGHTS. Bones are read where they lie.
    void DeclareParameters()
    {
        ShaderSource& source = *mSource;
        std::string findLights;
        for (size_t i = 0; i < source.parameters.size(); ++i)
        {
            const Shader::Param& parameter = source.parameters[i];
            const bool isVector = parameter.type == ParamVector3f || parameter.type == ParamVector4f;
            const bool isLight = source.posed && parameter.scope == ScopeEngine && isVector;
            source.lightTexels.push_back(isLight ? source.lightTexelCount : -1);
            if (parameter.name == KeyOf("blendMatrix"))
            {
                continue;
            }
            source.preamble += (isLight ? "" : "uniform ") + mDeclarations[i];
            for (int k = 0; isLight && k < parameter.length; ++k)
            {
                const std::string name = Dictionary::Instance().GetString(parameter.name);
                findLights += name + (parameter.length > 1 ? "[" + std::to_string(k) + "]" : "") +
                              " = lightTexel(" + std::to_string(source.lightTexelCount++) + ")" +
                              (parameter.type == ParamVector3f ? ".xyz; " : "; ");
            }
        }
        if (source.posed)
        {
            source.preamble += "#define POSED\n#define FIND_LIGHTS " + findLights + "\n";
        }
    }

    /// Position, colour and the first texture coordinates always have the locations 0, 1 and 2, so that all
    /// flat shaders share one vertex array.
    void DeclareComponents()
    {
        ShaderSource& source = *mSource;
        source.attributes = {ComponentPosition, ComponentDiffuse, ComponentTexCoord0};
        for (int i = 0; i < ComponentCount; ++i)
        {
            const VertexComponent component = VertexComponent(i);
            if (!source.components.IsUsed(component))
            {
                continue;
            }
            auto place = std::find(source.attributes.begin(), source.attributes.end(), component);
            if (place == source.attributes.end())
            {
                place = source.attributes.insert(place, component);
            }
            mAttributeText += "layout(location=" + std::to_string(place - source.attributes.begin()) +
                              ") in " + (component == ComponentBlendIndices ? "uvec4 " : "vec4 ") +
                              GetVertexComponentName(i) + ";\n";
        }
        source.preamble += "#ifdef VERTEX\n" + mAttributeText + "#endif\n";
    }

    void FillDefaults()
    {
        ShaderSource& source = *mSource;
        for (const Shader::Param& parameter : source.parameters)
        {
            if (parameter.scope != ScopeEngine || parameter.type < ParamMatrix3f ||
                parameter.type > ParamMatrix4f)
            {
                source.defaultLayout.AddMember(parameter.name, GetTypeInfo(parameter.type), parameter.length);
            }
        }
        source.defaultBuffer.Setup(source.defaultLayout);
        for (size_t i = 0; i < source.parameters.size(); ++i)
        {
            const Shader::Param& parameter = source.parameters[i];
            void* to = source.defaultBuffer.GetVoidPtr({parameter.name, 1, GetTypeInfo(parameter.type)});
            if (to && parameter.type != ParamTexture)
            {
                WriteDefault(parameter, mDefaults[i], to);
            }
        }
    }

    static void WriteDefault(const Shader::Param& parameter, const std::vector<float>& values, void* to)
    {
        const size_t size = GetTypeInfo(parameter.type)->size;
        const auto value = [&](size_t i) { return i < values.size() ? values[i] : 0.0f; };
        if (parameter.type == ParamInt)
        {
            *static_cast<int32_t*>(to) = int32_t(value(0));
        }
        else if (parameter.type == ParamBool)
        {
            *static_cast<uint8_t*>(to) = value(0) != 0;
        }
        else if (parameter.type == ParamColour)
        {
            *static_cast<uint32_t*>(to) =
                MathPrim::Colour::FromFloats(value(0), value(1), value(2), value(3));
        }
        else
        {
            const size_t count = std::min(values.size(), size / 4 * size_t(parameter.length));
            std::copy_n(values.begin(), count, static_cast<float*>(to));
        }
    }

    const ShaderGroups& mGroups;
    std::unique_ptr<ShaderSource> mSource;
    std::vector<std::vector<float>> mDefaults; // one for each parameter
    std::vector<std::string> mDeclarations;    // likewise
    std::string mAttributeText;
    bool mBad = false;
};
}

const RunTimeStruct::Layout& ShaderSource::GetLayout(int bones) const
{
    // the workers of the object update lay out the buffers of parts that come into sight
    static std::mutex mutex;
    const std::lock_guard lock(mutex);
    const int count = std::max(bones, 1);
    const auto [place, isNew] = mLayouts.try_emplace(count);
    if (isNew)
    {
        const Dictionary::Key blendMatrix = Dictionary::Instance().GetKey("blendMatrix");
        for (const Shader::Param& parameter : parameters)
        {
            place->second.AddMember(parameter.name, GetTypeInfo(parameter.type),
                                    parameter.name == blendMatrix ? count : parameter.length);
        }
    }
    return place->second;
}

ShaderGroups ReadShaderGroups(std::string_view commonCode)
{
    ShaderGroups groups;
    std::vector<std::string>* group = nullptr;
    ForEachMarkedLine(commonCode, [&](std::string_view line, int) {
        const std::vector<std::string_view> words = SplitWords(line);
        if (words.size() == 2 && words[0] == "group")
        {
            group = &groups[std::string(words[1])];
        }
        else if (group)
        {
            group->emplace_back(line);
        }
    });
    return groups;
}

std::vector<std::unique_ptr<ShaderSource>> ReadShaderFile(std::string_view fileName, std::string text,
                                                          const ShaderGroups& groups)
{
    const auto code = std::make_shared<const std::string>(std::move(text));
    SourceBuilder forAll(groups);
    std::vector<SourceBuilder> shaders;
    ForEachMarkedLine(*code, [&](std::string_view line, int number) {
        const std::vector<std::string_view> words = SplitWords(line);
        if (words.size() == 2 && words[0] == "shader")
        {
            shaders.push_back(forAll.Derive(words[1]));
        }
        else if (!(shaders.empty() ? forAll : shaders.back()).AddLine(line))
        {
            dbTracef("DRAW -- %s(%d): cannot read \"//@%s\"", fileName, number, line);
        }
    });

    std::vector<std::unique_ptr<ShaderSource>> sources;
    for (SourceBuilder& shader : shaders)
    {
        if (std::unique_ptr<ShaderSource> source = shader.Finish(code))
        {
            sources.push_back(std::move(source));
        }
    }
    return sources;
}
}
