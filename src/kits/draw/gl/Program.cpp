/*
 * Turns shader source into a linked GL program and feeds its uniforms, leaving out calls that
 * would change nothing. Compile builds both stages, links them and lets ListUniforms record the
 * uniforms with their locations, texture units and sources. FindPlaces works out once per buffer
 * layout where their values lie, so that later draws can read them by offset. SetValue and
 * SetMatrixPlace compare with what was last sent and skip equal values.
 */
#include "kits/draw/gl/Program.h"

#include "kits/draw/gl/MatrixBuffer.h"
#include "kits/fault/Fault.h"

namespace sp
{
namespace
{
constexpr std::pair<const char*, Program::Builtin> Builtins[] = {
    {"objectToWorld", Program::ObjectToWorld}, {"worldToView", Program::WorldToView},
    {"worldToClip", Program::WorldToClip},     {"flatColour", Program::FlatColour},
    {"alphaScale", Program::AlphaScale},
};

constexpr int MaxBones = 256; // a vertex names them by bytes

std::string GetLog(GLuint object, bool isProgram)
{
    GLint size = 0;
    (isProgram ? glGetProgramiv : glGetShaderiv)(object, GL_INFO_LOG_LENGTH, &size);
    std::string log(size_t(std::max(size, 1)), '\0');
    (isProgram ? glGetProgramInfoLog : glGetShaderInfoLog)(object, size, nullptr, log.data());
    // The length 2 makes the zero part of the set; as a plain C string the set would end before
    // it. A log of nothing else becomes empty, since npos + 1 is 0.
    log.resize(log.find_last_not_of("\n\0", log.npos, 2) + 1); // it ends with line ends and a zero
    return log;
}

GLuint CompileStage(const ShaderSource& source, const std::string& optionDefines, bool vertex)
{
    const std::string text = ShaderDatabase::Instance().MakeStage(source, optionDefines, vertex);
    const GLuint shader = glCreateShader(vertex ? GL_VERTEX_SHADER : GL_FRAGMENT_SHADER);
    const char* pointer = text.c_str();
    glShaderSource(shader, 1, &pointer, nullptr);
    glCompileShader(shader);
    GLint good = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &good);
    if (!good)
    {
        dbTracef("DRAW -- shader %s does not compile (%s): %s", source.name, vertex ? "vertex" : "fragment",
                 GetLog(shader, false));
        glDeleteShader(shader);
        return 0;
    }
    return shader;
}

// Floats per element of a uniform. Ints, bools and samplers fall to 1, which the default case of
// SetFloats counts on.
int GetComponentCount(GLenum type)
{
    switch (type)
    {
    case GL_FLOAT_VEC2:
        return 2;
    case GL_FLOAT_VEC3:
        return 3;
    case GL_FLOAT_VEC4:
        return 4;
    case GL_FLOAT_MAT3:
        return 9;
    case GL_FLOAT_MAT4x3:
        return 12;
    case GL_FLOAT_MAT4:
        return 16;
    default:
        return 1;
    }
}

/// One element as floats; returns how many.
int ReadElement(ParamType type, const uint8_t* data, float (&values)[16])
{
    constexpr int floatCounts[] = {1, 1, 1, 2, 3, 4, 9, 12, 16};
    if (type == ParamInt)
    {
        int32_t value;
        std::memcpy(&value, data, 4);
        values[0] = float(value);
        return 1;
    }
    if (type == ParamBool)
    {
        values[0] = *data ? 1.0f : 0.0f;
        return 1;
    }
    if (type == ParamColour)
    {
        for (int i = 0; i < 4; ++i)
        {
            // Bytes 2, 1, 0, 3 become values 0 to 3: the bytes 0, 128, 255, 255 give 1.0, about
            // 0.5, 0.0 and 1.0.
            constexpr int byteOf[4] = {2, 1, 0, 3};
            values[i] = float(data[byteOf[i]]) / 255.0f;
        }
        return 4;
    }
    if (type > ParamMatrix4f)
    {
        return 0;
    }
    std::memcpy(values, data, size_t(floatCounts[type]) * 4);
    return floatCounts[type];
}

size_t GetElementBytes(ParamType type)
{
    constexpr size_t sizes[] = {4, 4, 4, 8, 12, 16, 36, 48, 64};
    if (type == ParamBool)
    {
        return 1;
    }
    if (type <= ParamMatrix4f)
    {
        return sizes[type];
    }
    // SetValue reads 0 as nothing to set and returns before it touches the uniform.
    return 0;
}
}

std::unique_ptr<Program> Program::Compile(const ShaderSource& source, const std::string& optionDefines,
                                          PipelineState& state)
{
    const GLuint vertex = CompileStage(source, optionDefines, true);
    const GLuint fragment = vertex ? CompileStage(source, optionDefines, false) : 0;
    if (!fragment)
    {
        glDeleteShader(vertex);
        return nullptr;
    }
    const GLuint name = glCreateProgram();
    std::unique_ptr<Program> program(new Program);
    // Owned from here on, so the early returns below drop the name through GpuName.
    program->mGpu.Set(GpuName::Program, name);
    glAttachShader(name, vertex);
    glAttachShader(name, fragment);
    glLinkProgram(name);
    glDeleteShader(vertex);
    glDeleteShader(fragment);
    GLint good = 0;
    glGetProgramiv(name, GL_LINK_STATUS, &good);
    if (!good)
    {
        dbTracef("DRAW -- shader %s does not link: %s", source.name, GetLog(name, true));
        return nullptr;
    }
    const int textures = program->ListUniforms(source, state);
    if (textures > MostTextures)
    {
        dbTracef("DRAW -- shader %s takes %d textures, which is more than every card does", source.name,
                 textures);
        return nullptr;
    }
    return program;
}

int Program::ListUniforms(const ShaderSource& source, PipelineState& state)
{
    const GLuint program = mGpu.Get();
    GLint count = 0;
    glGetProgramiv(program, GL_ACTIVE_UNIFORMS, &count);
    // glUniform1i below acts on the program in use, so this one is put in use for the loop and the
    // earlier one restored at the end.
    GLint bound = 0;
    glGetIntegerv(GL_CURRENT_PROGRAM, &bound);
    glUseProgram(program);
    int units = 0;
    for (GLint i = 0; i < count; ++i)
    {
        char name[128];
        Uniform uniform{};
        glGetActiveUniform(program, GLuint(i), sizeof(name), nullptr, &uniform.size, &uniform.type, name);
        uniform.location = glGetUniformLocation(program, name);
        // These share the fixed unit of the matrix buffer, 16, just above the units 0 to 15 that
        // MostTextures allows. They are neither listed nor counted as textures.
        if (uniform.type == GL_SAMPLER_BUFFER)
        {
            glUniform1i(uniform.location, MatrixBuffer::Unit);
            mTakesLights |= std::strcmp(name, "lights") == 0;
            continue;
        }
        if (std::strcmp(name, "matrixPlace") == 0)
        {
            mMatrixPlace = uniform.location;
            continue;
        }
        if (char* bracket = std::strchr(name, '['))
        {
            *bracket = 0;
        }
        for (const auto& [builtinName, builtin] : Builtins)
        {
            if (std::strcmp(builtinName, name) == 0)
            {
                uniform.builtin = builtin;
            }
        }
        uniform.name = Dictionary::Instance().GetKey(name);
        uniform.variable = &state.GetVariable(uniform.name);
        uniform.parameter = -1;
        for (size_t k = 0; k < source.parameters.size(); ++k)
        {
            if (source.parameters[k].name == uniform.name)
            {
                uniform.parameter = int(k);
            }
        }
        uniform.unit = -1;
        if (uniform.type == GL_SAMPLER_2D || uniform.type == GL_SAMPLER_CUBE ||
            uniform.type == GL_SAMPLER_2D_SHADOW || uniform.type == GL_SAMPLER_2D_ARRAY)
        {
            // Units are handed out from 0 in the order in which GL lists the textures; Compile
            // checks the final count.
            uniform.unit = units++;
            glUniform1i(uniform.location, uniform.unit);
        }
        if (uniform.builtin == ObjectToWorld)
        {
            mObjectToWorld = int(mUniforms.size());
        }
        mUniforms.push_back(std::move(uniform));
    }
    glUseProgram(GLuint(bound));
    return units;
}

// Computes the places at the first buffer of a layout and looks them up by layout id afterwards.
// The id is the only key, so a program needs the same source at each call.
const Program::Places& Program::FindPlaces(const ShaderSource& source, const RunTimeStruct::Buffer& buffer)
{
    const uint32_t id = buffer.GetLayoutID();
    for (const auto& [known, places] : mPlaces)
    {
        if (known == id)
        {
            return *places;
        }
    }
    const auto findMember = [&](Dictionary::Key name) {
        return buffer.GetLayout() ? buffer.GetLayout()->FindMember(name) : nullptr;
    };
    const auto findParameter = [&](Dictionary::Key name) {
        // a member of another type is not this parameter
        const RunTimeStruct::Layout::Member* member = findMember(name);
        // The name has to be in the shader's own layout too, with the same type object; otherwise
        // the member counts as absent.
        const RunTimeStruct::Layout::Member* own = member ? source.GetLayout(1).FindMember(name) : nullptr;
        return own && own->type == member->type ? member : nullptr;
    };
    // Held by pointer, so the reference given out survives growth of the list.
    Places& places = *mPlaces.emplace_back(id, std::make_unique<Places>()).second;
    places.takesLights = mTakesLights;
    for (const Uniform& uniform : mUniforms)
    {
        const RunTimeStruct::Layout::Member* member = findParameter(uniform.name);
        places.uniforms.push_back(member ? int(member->offset) : -1);
        if (member)
        {
            places.values.emplace_back(int(member->offset), int(member->type->size) * member->count);
        }
    }
    // what lies side by side is compared at once
    std::ranges::sort(places.values);
    // Goes from the back so that a merged run can join the one before it. Parts (0, 16), (16, 16),
    // (48, 4) become (0, 32), (48, 4), and the end is 52.
    for (size_t i = places.values.size(); i-- > 1;)
    {
        auto& [first, size] = places.values[i - 1];
        if (first + size == places.values[i].first)
        {
            size += places.values[i].second;
            places.values.erase(places.values.begin() + ptrdiff_t(i));
        }
    }
    places.end = places.values.empty() ? 0 : size_t(places.values.back().first + places.values.back().second);
    for (size_t i = 0; mTakesLights && i < source.parameters.size(); ++i)
    {
        const RunTimeStruct::Layout::Member* member =
            source.lightTexels[i] >= 0 ? findParameter(source.parameters[i].name) : nullptr;
        if (member)
        {
            // Texel 2 starts at byte 32 of a copy's light data. The size is capped at the declared
            // length, so a longer array in the buffer does not spill into the values behind it.
            places.AddLight(int(member->offset), source.lightTexels[i] * int(MatrixBuffer::BytesPerTexel),
                            int(member->type->size) * std::min(member->count, source.parameters[i].length));
        }
    }
    // Looked up without findParameter, as the bones need not be a parameter of the shader. When
    // the member is missing or of another type, bones stays -1 and boneCount 1.
    const RunTimeStruct::Layout::Member* bones = findMember(KeyOf("blendMatrix"));
    if (bones && bones->type == RunTimeStruct::GetTypeInfo_Math_Matrix43f())
    {
        places.bones = int(bones->offset);
        places.boneCount = std::min(bones->count, MaxBones);
    }
    return places;
}

// Joins a part to the last one only when both sides continue. After {0, 32, 16}, 16 bytes from 16
// to 48 give {0, 32, 32}; 16 more from 32 to 80 start a new part, as 64 was due.
void Program::Places::AddLight(int from, int to, int size)
{
    if (!lights.empty() && lights.back().from + lights.back().size == from &&
        lights.back().to + lights.back().size == to)
    {
        lights.back().size += size;
        return;
    }
    lights.push_back({from, to, size});
}

bool Program::Places::AreEqual(const uint8_t* a, const uint8_t* b) const
{
    // Bytes that no uniform takes, such as gaps between members, may differ. With no values the
    // answer is true. Both buffers need at least end bytes.
    return std::ranges::all_of(values, [&](const std::pair<int, int>& part) {
        return std::memcmp(a + part.first, b + part.first, size_t(part.second)) == 0;
    });
}

void Program::SetObjectToWorld(const Math::Matrix4f& matrix)
{
    if (mObjectToWorld >= 0)
    {
        SetValue(mUniforms[size_t(mObjectToWorld)], ParamMatrix4f, &matrix, 1);
    }
}

void Program::SetMatrixPlace(int first, int step)
{
    // The held place starts at -1, so the first real place is sent. GL ignores a location of -1,
    // which programs without matrixPlace keep.
    if (mHeldMatrixPlace[0] != first || mHeldMatrixPlace[1] != step)
    {
        mHeldMatrixPlace[0] = first;
        mHeldMatrixPlace[1] = step;
        glUniform2i(mMatrixPlace, first, step);
    }
}

void Program::SetValue(Uniform& uniform, ParamType type, const void* data, int count)
{
    const uint8_t* bytes = static_cast<const uint8_t*>(data);
    const size_t elementBytes = GetElementBytes(type);
    const int elements = std::min(count, uniform.size);
    const size_t size = elementBytes * size_t(elements);
    // The source bytes are compared, before conversion. A shorter or longer run differs in size
    // and is sent again.
    if (size == 0 || (uniform.held.size() == size && std::memcmp(uniform.held.data(), bytes, size) == 0))
    {
        return;
    }
    // Noted before the upload: with another program in use, held would claim a value that this
    // uniform never got.
    uniform.held.assign(bytes, bytes + size);

    const int wanted = GetComponentCount(uniform.type);
    const bool areFloats = type != ParamInt && type != ParamBool && type != ParamColour;
    // Same width means no conversion. Ints are kept out though they are as wide as one float,
    // because 3 has to become 3.0.
    if (areFloats && elementBytes == size_t(wanted) * sizeof(float))
    {
        return SetFloats(uniform, static_cast<const float*>(data), elements);
    }
    std::vector<float> values(size_t(wanted * elements));
    for (int i = 0; i < elements; ++i)
    {
        float element[16] = {0, 0, 0, 1};
        const int given = ReadElement(type, bytes + elementBytes * size_t(i), element);
        // Short values are filled up with zeros and a final 1: a single 0.5 becomes 0.5, 0, 0, 1,
        // and three floats get 1 as the fourth.
        if (given < 4 && wanted == 4)
        {
            std::fill(element + given, element + 3, 0.0f);
            element[3] = 1;
        }
        std::copy_n(element, wanted, values.begin() + i * wanted);
    }
    SetFloats(uniform, values.data(), elements);
}

void Program::SetFloats(Uniform& uniform, const float* values, int count)
{
    switch (uniform.type)
    {
    case GL_FLOAT:
        glUniform1fv(uniform.location, count, values);
        break;
    case GL_FLOAT_VEC2:
        glUniform2fv(uniform.location, count, values);
        break;
    case GL_FLOAT_VEC3:
        glUniform3fv(uniform.location, count, values);
        break;
    case GL_FLOAT_VEC4:
        glUniform4fv(uniform.location, count, values);
        break;
    // row vectors in rows are column vectors in columns: nothing to turn
    case GL_FLOAT_MAT3:
        glUniformMatrix3fv(uniform.location, count, GL_FALSE, values);
        break;
    case GL_FLOAT_MAT4x3:
        glUniformMatrix4x3fv(uniform.location, count, GL_FALSE, values);
        break;
    case GL_FLOAT_MAT4:
        glUniformMatrix4fv(uniform.location, count, GL_FALSE, values);
        break;
    default:
        // Ints, bools and samplers arrive here as floats, one per element, and are turned into
        // integers for GL.
        const std::vector<GLint> numbers(values, values + count);
        glUniform1iv(uniform.location, count, numbers.data());
    }
}
}
