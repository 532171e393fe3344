// Cinematics from their texts; docs/cinematics.md has the form.

#include <set>

#include "kits/calc/Extras.h"
#include "kits/calc/Text.h"
#include "kits/calc/Vector.h"
#include "kits/vault/Chunky.h"
#include "kits/vault/FilePath.h"
#include "nis/curves/CurveEvaluation.h"
#include "nis/curves/FloatControllers.h"
#include "nis/curves/PlacementControllers.h"
#include "nis/playback/Cinematic.h"
#include "nis/streams/MovieStream.h"
#include "nis/streams/StreamKinds.h"
#include "tools/makedata/CinematicEvents.h"
#include "tools/makedata/Commands.h"
#include "tools/makedata/Models.h"
#include "tools/makedata/land/MapRecipe.h"
#include "tools/makedata/land/MapText.h"

namespace
{
using namespace NIS;
using Math::Vector3f;
using Modeller::Value;

constexpr const char* TextFolder = "Data:art\\cinematics\\";
constexpr uint32_t MostChannels = 64;  // of any kind of stream
constexpr uint32_t FixedHandle = 3;    // a tangent mode that nothing recomputes
constexpr float TurnKeySeconds = 0.2f; // angles are keyed so densely that a turn doesn't tilt the horizon
constexpr float Vector3f::*Axes[] = {&Vector3f::x, &Vector3f::y, &Vector3f::z};

struct Knot
{
    float time, value;
    bool rests = false; // the curve is level there
};

/// A smooth curve through the knots, which doesn't swing beyond one at which it turns or stays.
void AddKnots(Channel& curve, const std::vector<Knot>& knots)
{
    for (size_t i = 0; i < knots.size(); ++i)
    {
        const Knot &knot = knots[i], &before = knots[i > 0 ? i - 1 : i],
                   &after = knots[std::min(i + 1, knots.size() - 1)];
        const bool isInner = i > 0 && i + 1 < knots.size();
        const bool isLevel = knot.rests || after.time <= before.time ||
                             (isInner && (knot.value - before.value) * (after.value - knot.value) <= 0);
        std::unique_ptr<EventCurveKey> key = EventCurveKey::Make(knot.time);
        key->value = knot.value;
        key->outTangent = {1, isLevel ? 0 : (after.value - before.value) / (after.time - before.time)};
        key->inTangent = -key->outTangent;
        key->inMode = key->outMode = FixedHandle;
        curve.AddKey(std::move(key));
    }
}

/// One value for all time, or a list of { seconds, value }.
template<class F> std::vector<Knot> ReadKnots(const Value& text, F&& getNumber)
{
    if (!text.IsTable())
    {
        return {{0, getNumber(text)}};
    }
    std::vector<Knot> knots;
    for (const Value& knot : text.GetList())
    {
        knots.push_back({knot.At(0).GetNumber(), getNumber(knot.At(1)), knot["rest"].GetFlag(false)});
    }
    return knots;
}

void FillChannel(Controller& controller, const Value& text)
{
    if (controller.GetKind() == ControllerKind::Event)
    {
        AddCinematicEvents(*controller.GetChannel(), text);
    }
    else if (controller.GetKind() == ControllerKind::ColourRGB)
    {
        for (int part = 0; part < 3; ++part)
        {
            Channel& curve = *controller.GetChild(part)->GetChannel();
            curve.CopyFrom(CurveChannel(), false);
            AddKnots(curve,
                     ReadKnots(text, [&](const Value& colour) { return colour.GetColour().*Axes[part]; }));
        }
    }
    else
    {
        controller.GetChannel()->CopyFrom(CurveChannel(), false); // it may have come with a default
        AddKnots(*controller.GetChannel(),
                 ReadKnots(text, [](const Value& number) { return number.GetNumber(); }));
    }
}

class CinematicMaker
{
public:
    CinematicMaker(const Value& text, const StreamManager& factories) : mText(text), mFactories(factories)
    {
        const std::string map = text["map"].GetText("");
        if (!map.empty())
        {
            mMap = std::make_unique<MapRecipe>(MapText::Find(map));
        }
    }

    Cinematic Make() const
    {
        Cinematic cinematic;
        cinematic.framesPerSecond = mText["rate"].GetCount(30);
        cinematic.endTime = mText["seconds"].GetNumber();
        for (const Value& stream : mText.GetList())
        {
            cinematic.AddStream(MakeStream(stream, cinematic.GetNextStreamId()));
        }
        for (const Value& squad : mText["squads"].GetList())
        {
            cinematic.squadRecords.push_back({squad["name"].GetText(), squad["type"].GetText(),
                                              squad["sgroup"].GetText(""),
                                              uint32_t(squad["playerindex"].GetCount(0, 0))});
        }
        return cinematic;
    }

private:
    /// Streams are numbered from 1, as they stand in the text.
    uint32_t FindStreamId(const Value& name) const
    {
        const std::vector<Value>& streams = mText.GetList();
        const auto found = std::ranges::find(streams, name.GetText(),
                                             [](const Value& stream) { return stream["name"].GetText(""); });
        if (found == streams.end())
        {
            name.Refuse("is the name of no stream");
        }
        return uint32_t(found - streams.begin()) + 1;
    }

    std::unique_ptr<Stream> MakeStream(const Value& text, uint32_t id) const
    {
        const StreamFactory* factory = mFactories.Find(GetKeyDictionary().GetKey(text.At(0).GetText()));
        if (!factory)
        {
            text.At(0).Refuse("is no kind of stream");
        }
        const bool mayUseModels = std::ranges::any_of(
            mText.GetList(), [](const Value& stream) { return stream.At(0).GetText() == "Animation"; });
        if (text.At(0).GetText() == "CameraCut" && !mayUseModels) // models have cameras of their own
        {
            for (const Value& cut : text["Camera"].GetList())
            {
                FindStreamId(cut.At(1));
            }
        }
        std::unique_ptr<Stream> stream = factory->NewStream(id);
        StreamInfo& info = stream->GetInfo();
        info.SetName(text["name"].GetText(""));
        std::set<std::string> known = {"name"};
        if (stream->GetTransformController())
        {
            stream->SetTransformController(MakeTransform(text));
            known.insert({"path", "watch", "link", "shake"});
        }
        if (auto* movie = dynamic_cast<MovieStreamInfo*>(&info))
        {
            movie->movie = text["movie"].GetText();
            known.insert("movie");
        }
        for (uint32_t channel = stream->GetTransformController() ? 1 : 0; channel < MostChannels; ++channel)
        {
            const bool isOptional = !info.GetSlot(channel);
            info.CreateController(int(channel), 0);
            if (Controller* controller = info.GetSlot(channel);
                controller && !text[controller->GetName()].IsNil())
            {
                FillChannel(*controller, text[controller->GetName()]);
                known.insert(controller->GetName());
            }
            else if (controller && isOptional)
            {
                info.SetSlot(channel, nullptr);
            }
        }
        for (const auto& [name, value] : text.GetFields())
        {
            if (!known.contains(name) &&
                (value.IsTable() || !info.SetParameter(name.c_str(), GetParameterText(value).c_str())))
            {
                value.Refuse("is neither a channel nor a parameter of this kind of stream");
            }
        }
        return stream;
    }

    static std::string GetParameterText(const Value& value)
    {
        if (value.IsNumber())
        {
            return Fault::Format("%g", value.GetNumber());
        }
        return value.IsText() ? value.GetText() : (value ? "true" : "false");
    }

    static void RefuseUnknownFields(const Value& path)
    {
        for (const Value& key : path.GetList())
        {
            for (const auto& [name, value] : key.GetFields())
            {
                if (name != "at" && name != "look" && name != "rest")
                {
                    value.Refuse("is unknown: a place of a path has at, look and rest");
                }
            }
        }
    }

    /// Heights count from the ground or the water.
    Vector3f ReadPlace(const Value& text, bool isOnMap) const
    {
        Vector3f place = text.GetVector();
        if (isOnMap && mMap)
        {
            place.y += std::max(mMap->GetHeight(place.x, place.z), MapRecipe::WaterHeight);
        }
        return place;
    }

    /// Through the places that the path's keys have under that field.
    void FillPath(PositionController& position, const Value& path, const char* field, bool isOnMap) const
    {
        for (int axis = 0; axis < 3; ++axis)
        {
            std::vector<Knot> knots;
            for (const Value& key : path.GetList())
            {
                if (key[field])
                {
                    knots.push_back({key.At(0).GetNumber(), ReadPlace(key[field], isOnMap).*Axes[axis],
                                     key["rest"].GetFlag(false)});
                }
            }
            AddKnots(*position.GetChild(axis)->GetChannel(),
                     knots.empty() ? std::vector<Knot>{{0, 0}} : knots);
        }
    }

    /// Towards what the keys look at; without that upright and along the path.
    void FillTurn(TransformController& transform, const Value& path, bool isOnMap) const
    {
        const std::vector<Value>& keys = path.GetList();
        const bool looks = std::ranges::any_of(keys, [](const Value& key) { return bool(key["look"]); });
        const std::unique_ptr<TransformController> target = ControllerTable::NewTransform();
        FillPath(target->GetPosition(), path, "look", isOnMap);

        const PositionController& position = transform.GetPosition();
        const float first = keys.empty() ? 0 : keys.front().At(0).GetNumber();
        const float last = keys.empty() ? 0 : keys.back().At(0).GetNumber();
        const int steps = int(std::ceil((last - first) / TurnKeySeconds));
        std::vector<Knot> angles[3];
        for (int step = 0; step <= steps; ++step)
        {
            const float time = steps > 0 ? MathPrim::Lerpf(first, last, float(step) / float(steps)) : first;
            Vector3f forward = target->EvaluatePosition(time) - position.Evaluate(time);
            if (!looks)
            {
                forward = position.Evaluate(time + TurnKeySeconds) - position.Evaluate(time - TurnKeySeconds);
                forward.y = 0;
            }
            if (Math::Length(forward) < 0.01f)
            {
                continue; // it stands, and keeps its heading
            }
            const Vector3f turn =
                MatrixToEulerXYZ(Matrix3::FromMatrix43(MathPrim::LookAtBasis(forward, {0, 0, 0}, {0, 1, 0})));
            for (int axis = 0; axis < 3; ++axis)
            {
                const float before = angles[axis].empty() ? 0 : angles[axis].back().value;
                angles[axis].push_back({time, UnwrapAngle(before, turn.*Axes[axis] * (360 / Math::TwoPi))});
            }
        }
        for (int axis = 0; axis < 3; ++axis)
        {
            AddKnots(*transform.GetRotation().GetChild(axis)->GetChannel(),
                     angles[axis].empty() ? std::vector<Knot>{{0, 0}} : angles[axis]);
        }
    }

    static void AddShake(PositionController& position, const Value& strength)
    {
        for (int axis = 0; axis < 3; ++axis)
        {
            std::unique_ptr<Controller> noisy =
                ControllerTable::ConvertController(*position.GetChild(axis), ControllerKind::CurveNoise);
            static_cast<CurveNoiseController&>(*noisy).seed = axis + 1;
            FillChannel(*noisy->GetChild(0), strength);
            position.SetChild(axis, std::move(noisy));
        }
    }

    std::unique_ptr<TransformController> MakeTransform(const Value& text) const
    {
        const bool isOnMap = !text["link"];
        std::unique_ptr<TransformController> transform =
            text["watch"] ? ControllerTable::NewPRSController() : ControllerTable::NewTransform();
        transform->InitChannels();
        RefuseUnknownFields(text["path"]);
        FillPath(transform->GetPosition(), text["path"], "at", isOnMap);
        if (auto* lookAt = dynamic_cast<LookAtController*>(&transform->GetRotation()))
        {
            lookAt->target = FindStreamId(text["watch"]);
            lookAt->SetValue(Math::IdentityQuaternion);
        }
        else
        {
            FillTurn(*transform, text["path"], isOnMap);
        }
        if (text["shake"])
        {
            AddShake(transform->GetPosition(), text["shake"]);
        }
        if (text["link"])
        {
            std::unique_ptr<LinkController> link(static_cast<LinkController*>(
                ControllerTable::ConvertController(*transform, ControllerKind::Link).release()));
            link->links = {{FindStreamId(text["link"]), 0}};
            return link;
        }
        return transform;
    }

    const Value& mText;
    const StreamManager& mFactories;
    std::unique_ptr<MapRecipe> mMap;
};
}

void MakeCinematics(Arguments names)
{
    if (names.empty())
    {
        throw std::runtime_error("name the texts, which lie in " + std::string(TextFolder));
    }
    const ModelLibrary library; // for actors with animations of their own
    StreamManager factories;
    RegisterStreamKinds(factories, nullptr);
    for (const std::string& name : names)
    {
        const Value text = Modeller::LoadRecipe(TextFolder, name);
        const Cinematic cinematic = CinematicMaker(text, factories).Make();
        const std::string path = "Data:scenarios\\" + name + ".nis";
        const std::unique_ptr<ByteStream> file = FilePath::OpenStream(path, StreamWrite);
        if (file)
        {
            Chunky out(*file);
            WriteCinematic(out, cinematic, factories);
        }
        if (!file || !file->Close())
        {
            throw std::runtime_error("can't write " + path);
        }
        const std::unique_ptr<Cinematic> written = LoadCinematic(path, factories);
        if (!written || written->GetNextStreamId() != cinematic.GetNextStreamId())
        {
            throw std::runtime_error("can't read back the cinematic " + name);
        }
    }
}
