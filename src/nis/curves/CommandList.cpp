#include "nis/curves/CommandList.h"

#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"

namespace NIS
{
namespace
{
constexpr uint32_t ListFolder = dbChannel("CMDS"), CommandFolder = dbChannel("ACMD");
constexpr uint32_t CommandHead = dbChannel("HEAD"), PropertyChunk = dbChannel("PROP");
constexpr uint32_t CommandVersion = 1000;

template<class T> const T& ValueAs(const std::any& value)
{
    const T* held = std::any_cast<T>(&value);
    if (!held)
    {
        dbFatalfAux("Bad Any Reference Cast!!");
    }
    return *held;
}

std::any ReadPropertyValue(Chunky& in, int32_t typeCode)
{
    switch (typeCode)
    {
    case FloatProperty:
        return in.ReadF32();
    case IntProperty:
        return in.ReadI32();
    case ColourProperty:
        return MathPrim::PackedColour{in.ReadU32()};
    case StringProperty:
    case SecondStringProperty:
    case ThirdStringProperty:
    {
        std::string text;
        in.ReadString(text);
        return text;
    }
    case SphereProperty:
        return MathPrim::Spheref{{in.ReadF32(), in.ReadF32(), in.ReadF32()}, in.ReadF32()};
    default:
        return {};
    }
}

void WritePropertyValue(Chunky& out, int32_t typeCode, const std::any& value)
{
    switch (typeCode)
    {
    case FloatProperty:
        return out.WriteF32(ValueAs<float>(value));
    case IntProperty:
        return out.WriteI32(ValueAs<int32_t>(value));
    case ColourProperty:
        return out.WriteU32(ValueAs<MathPrim::PackedColour>(value));
    case StringProperty:
    case SecondStringProperty:
    case ThirdStringProperty:
        return out.WriteString(ValueAs<std::string>(value));
    case SphereProperty:
    {
        const auto& [centre, radius] = ValueAs<MathPrim::Spheref>(value);
        const float values[] = {centre.x, centre.y, centre.z, radius};
        return out.WriteArray(values, std::size(values));
    }
    }
}

Command ReadCommand(Chunky& in)
{
    Command command;
    in.ReadFolderChunk(CommandFolder, CommandVersion);
    in.ReadDataChunk(CommandHead, CommandVersion);
    command.kind = in.ReadI32();
    in.ReadString(command.primaryName);
    in.ReadString(command.secondaryName);
    in.PopChunk();
    while (in.GetRemaining() > 0)
    {
        CommandProperty& property = command.properties.emplace_back();
        in.ReadDataChunk(PropertyChunk, CommandVersion);
        in.ReadString(property.name);
        property.typeCode = in.ReadI32();
        property.value = ReadPropertyValue(in, property.typeCode);
        in.PopChunk();
    }
    in.PopChunk();
    return command;
}

void WriteCommand(Chunky& out, const Command& command)
{
    out.WriteFolderChunk(CommandFolder, CommandVersion);
    out.WriteDataChunk(CommandHead, CommandVersion);
    out.WriteI32(command.kind);
    out.WriteString(command.primaryName);
    out.WriteString(command.secondaryName);
    out.PopChunk();
    for (const CommandProperty& property : command.properties)
    {
        out.WriteDataChunk(PropertyChunk, CommandVersion);
        out.WriteString(property.name);
        out.WriteI32(property.typeCode);
        WritePropertyValue(out, property.typeCode, property.value);
        out.PopChunk();
    }
    out.PopChunk();
}
}

void ReadCommandList(CommandList& commands, Chunky& in)
{
    in.ReadFolderChunk(ListFolder, CommandVersion);
    while (in.ScanNextChunk(Chunky::FolderChunk, CommandFolder))
    {
        commands.push_back(ReadCommand(in));
    }
    in.PopChunk();
}

void WriteCommandList(const CommandList& commands, Chunky& out)
{
    out.WriteFolderChunk(ListFolder, CommandVersion);
    for (const Command& command : commands)
    {
        WriteCommand(out, command);
    }
    out.PopChunk();
}
}
