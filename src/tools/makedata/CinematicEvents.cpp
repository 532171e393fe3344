#include "tools/makedata/CinematicEvents.h"

#include "kits/calc/Vector.h"
#include "nis/curves/Channel.h"
#include "nis/curves/CommandList.h"
#include "renderanim/anim/Clip.h"

namespace
{
using namespace NIS;
using Modeller::Value;

/// Each { kind, "first name", "second name", property = number or text, ... }.
CommandList MakeCommands(const Value& list)
{
    CommandList commands;
    for (const Value& text : list.GetList())
    {
        NIS::Command& command = commands.emplace_back();
        command.kind = int(text.At(0).GetNumber());
        command.primaryName = text.At(1).GetText("");
        command.secondaryName = text.At(2).GetText("");
        for (const auto& [name, value] : text.GetFields())
        {
            command.properties.push_back(value.IsText()
                                             ? CommandProperty{name, StringProperty, value.GetText()}
                                             : CommandProperty{name, FloatProperty, value.GetNumber()});
        }
    }
    return commands;
}

/// An action is numbered by `id` where a later command is to stop it.
std::unique_ptr<raclip::CmdBase> MakeAnimatorCommand(const Value& text, float time)
{
    const auto key = [](const Value& name) { return dca::GetKey(name.GetText()); };
    if (text["event"])
    {
        return std::make_unique<raclip::SetEventCmd>(time, key(text["event"]));
    }
    if (text["state"])
    {
        return std::make_unique<raclip::SetStateCmd>(time, key(text["state"]), key(text["value"]));
    }
    if (text["variable"])
    {
        return std::make_unique<raclip::SetVariableCmd>(
            time, key(text["variable"]), text["value"].GetNumber(), text["ease"].GetFlag(false));
    }
    if (text["action"])
    {
        return std::make_unique<raclip::StartActionCmd>(
            time, key(text["action"]), text["loops"].GetFlag(false), int(text["id"].GetNumber(0)));
    }
    if (text["stop"])
    {
        return std::make_unique<raclip::StopActionCmd>(time, int(text["stop"].GetNumber()));
    }
    if (text["parameter"])
    {
        return std::make_unique<raclip::SetActionParameterCmd>(time, key(text["parameter"]),
                                                               key(text["value"]));
    }
    if (text["target"])
    {
        return std::make_unique<raclip::SetTargetVisual>(time, key(text["target"]),
                                                         text["stream"].GetCount(0));
    }
    text.Refuse("must have one of event, state, variable, action, stop, parameter and target");
}

CameraCard MakeCard(const Value& text)
{
    return {text.At(1).GetText(),      text["at"].GetVector2({0, 0}), text["size"].GetVector2({1, 1}),
            text["from"].GetNumber(1), text["to"].GetNumber(1),       text["seconds"].GetNumber(0)};
}

std::vector<EventFog::Stop> MakeGradient(const Value& list)
{
    std::vector<EventFog::Stop> stops;
    for (const Value& stop : list.GetList())
    {
        stops.push_back({stop.At(0).GetNumber(), GetCinematicColour(stop.At(1), stop.At(2).GetNumber(1))});
    }
    return stops;
}

void Fill(Event& event, const Value& text)
{
    const Value first = text.At(1);
    if (auto* animator = event.As<EventAnimCmd>())
    {
        animator->command = MakeAnimatorCommand(text, event.time);
    }
    else if (auto* cut = event.As<EventCameraCut>())
    {
        cut->cameraName = first.GetText();
    }
    else if (auto* flag = event.As<EventBool>())
    {
        flag->value = bool(first);
    }
    else if (auto* fade = event.As<EventCameraFade>())
    {
        fade->colour = GetCinematicColour(first, text["alpha"].GetNumber(1));
        fade->duration = text["seconds"].GetNumber(0);
    }
    else if (auto* cards = event.As<EventCameraCard>())
    {
        cards->cards.push_back(MakeCard(text));
    }
    else if (auto* effect = event.As<EventTrigger>())
    {
        effect->effectSlot = text["slot"].GetCount(0, 0);
        effect->scale = text["scale"].GetNumber(1);
        effect->alpha = text["alpha"].GetNumber(1);
        effect->advanceTime = text["advance"].GetNumber(0);
        effect->follow = text["follow"].GetFlag(true);
    }
    else if (auto* sound = event.As<EventSound>())
    {
        sound->soundName = first.GetText();
        sound->orphanFlag = text["orphan"].GetFlag(false);
    }
    else if (auto* trigger = event.As<EventSimTrigger>())
    {
        trigger->groupName = first.GetText();
        trigger->commands = MakeCommands(text["commands"]);
    }
    else if (auto* point = event.As<EventSimPointTrigger>())
    {
        point->locatorName = first.GetText();
        point->commands = MakeCommands(text["commands"]);
    }
    else if (auto* explosion = event.As<EventExplosion>())
    {
        explosion->locatorName = first.GetText();
        explosion->radius = text["radius"].GetNumber(explosion->radius);
        explosion->commands = MakeCommands(text["commands"]);
    }
    else if (auto* script = event.As<EventVesk>())
    {
        script->scriptName = first.GetText();
    }
    else if (auto* pair = event.As<EventKeyValue>())
    {
        pair->key = GetKeyDictionary().GetKey(first.GetText());
        pair->value = GetKeyDictionary().GetKey(text.At(2).GetText());
    }
    else if (auto* animation = event.As<EventAnimation>())
    {
        animation->animation = KeyOf(first.GetText());
        animation->fileName = text["file"].GetText();
        animation->mode = text["mode"].GetCount(0, 0);
        animation->blendIn = text["blendIn"].GetNumber(0);
        animation->blendOut = text["blendOut"].GetNumber(0);
    }
    else if (auto* movie = event.As<EventMovie>())
    {
        movie->movieValue = first ? 0 : 1;
    }
    else if (auto* ambient = event.As<EventAmbientLight>())
    {
        constexpr float evenHarmonic = 0.28209478f; // the first of the nine, which is the same all around
        ambient->coefficients.assign(9, {0, 0, 0});
        ambient->coefficients[0] = first.GetColour() / evenHarmonic;
        ambient->factor = text["factor"].GetNumber(1);
    }
    else if (auto* fog = event.As<EventFog>())
    {
        fog->firstGradient = MakeGradient(first);
        fog->secondGradient = MakeGradient(text.At(2));
    }
    else
    {
        text.Refuse("is an event that has no form as text");
    }
}
}

void AddCinematicEvents(NIS::Channel& channel, const Modeller::Value& events)
{
    for (const Value& text : events.GetList())
    {
        std::unique_ptr<Event> event =
            Event::Create(channel.GetKind(), EventIdSource::Take(), text.At(0).GetNumber());
        Fill(*event, text);
        channel.AddKey(std::move(event));
    }
}

MathPrim::PackedColour GetCinematicColour(const Modeller::Value& colour, float alpha)
{
    return MathPrim::PackedColour(std::lround(std::clamp(alpha, 0.0f, 1.0f) * 255)) << 24 |
           (MathPrim::PackedColour(colour.GetNumber()) & 0xFFFFFF);
}
