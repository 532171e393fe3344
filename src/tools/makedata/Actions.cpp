#include "dca/ActionDatabase.h"
#include "kits/fault/Format.h"
#include "kits/vault/Chunky.h"
#include "tools/makedata/Commands.h"
#include "tools/makedata/modeller/Value.h"

namespace
{
constexpr const char* ActionFolder = "Data:art\\actions\\";

std::string GetParameterText(const Modeller::Value& value)
{
    if (value.IsTable())
    {
        value.Refuse("must be a text, a number or a truth");
    }
    if (value.IsText())
    {
        return value.GetText();
    }
    if (value.IsNumber())
    {
        return Fault::Format("%g", value.GetNumber());
    }
    return (value ? "true" : "false");
}

bool IsNumber(const std::string& text)
{
    char* end = nullptr;
    std::strtod(text.c_str(), &end);
    return !text.empty() && *end == 0;
}

/// Where the command list names values, or a number as the default, other words mean nothing.
void RefuseUnknownWord(const dca::CommandParameterBP& parameter, const Modeller::Value& given)
{
    const std::string text = GetParameterText(given);
    const bool isFree = parameter.values.empty() && !IsNumber(parameter.defaultValue);
    if (isFree || IsNumber(text) || text.starts_with('%') || std::ranges::count(parameter.values, text) > 0)
    {
        return;
    }
    std::string wanted = IsNumber(parameter.defaultValue) ? "a number" : "";
    for (const std::string& value : parameter.values)
    {
        wanted += (wanted.empty() ? "" : ", ") + value;
    }
    given.Refuse("must be one of these: " + wanted);
}

/// { "command", after = seconds, parameter = value, ... }. What is not given has the default of the command
/// list.
dca::Command MakeCommand(const Modeller::Value& step)
{
    dca::Command command;
    command.blueprint = dca::CommandBPDatabase::Instance()->FindCommandBP(step.At(0).GetText().c_str());
    if (!command.blueprint)
    {
        step.Refuse("is not in the command list: " + step.At(0).GetText());
    }
    const auto& known = command.blueprint->parameters;
    for (const dca::CommandParameterBP& parameter : known)
    {
        const Modeller::Value given = step[parameter.name];
        if (!given.IsNil())
        {
            RefuseUnknownWord(parameter, given);
        }
        command.values.push_back(
            dca::Command::MakeValue(given.IsNil() ? parameter.defaultValue : GetParameterText(given)));
    }
    for (const auto& [name, given] : step.GetFields())
    {
        if (name != "after" && std::ranges::count(known, name, &dca::CommandParameterBP::name) == 0)
        {
            given.Refuse("is no parameter of " + step.At(0).GetText());
        }
    }
    if (const Modeller::Value effect = step["fx"];
        effect && !FilePath::OpenStream("Data:art\\fx\\" + effect.GetText() + ".lua", StreamRead))
    {
        effect.Refuse("names no effect: " + effect.GetText());
    }
    command.time = step["after"].GetNumber(0);
    return command;
}

void WriteAction(const std::string& name, const Modeller::Value& steps)
{
    std::vector<dca::Command> commands;
    std::ranges::transform(steps.GetList(), std::back_inserter(commands), MakeCommand);
    std::ranges::stable_sort(commands, {}, &dca::Command::time);
    const std::string path = ActionFolder + name + ".action";
    const std::unique_ptr<ByteStream> stream = FilePath::OpenStream(path, StreamWrite);
    if (!stream)
    {
        throw std::runtime_error("can't write " + path);
    }
    Chunky chunky(*stream);
    dca::Action(dca::GetKey(name), std::move(commands)).Save(chunky);
    if (!stream->Close())
    {
        throw std::runtime_error("can't write " + path);
    }
    Chunky written(FilePath::OpenStream(path, StreamRead));
    if (dca::Action action; !action.Load(written) || action.GetCommands().size() != steps.GetList().size())
    {
        throw std::runtime_error("can't read back the action " + name);
    }
}
}

void MakeActions(Arguments files)
{
    if (files.empty())
    {
        throw std::runtime_error("name the texts, which lie in " + std::string(ActionFolder));
    }
    if (!dca::CommandBPDatabase::Setup("Data:"))
    {
        throw std::runtime_error("the command list can't be read");
    }
    for (const std::string& file : files)
    {
        const Modeller::Value actions = Modeller::LoadRecipe(ActionFolder, file);
        for (const auto& [name, steps] : actions.GetFields())
        {
            WriteAction(name, steps);
        }
    }
    dca::CommandBPDatabase::Shutdown();
}
