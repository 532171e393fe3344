#include "nis/curves/ControllerTable.h"

#include <algorithm>

#include "kits/fault/Assert.h"
#include "nis/curves/ControllerChunks.h"
#include "nis/curves/FloatControllers.h"
#include "nis/curves/PlacementControllers.h"

namespace NIS
{
namespace
{
using Kind = ControllerKind;

constexpr int DeepestController = 16; // noise on noise could be nested until the stack ends

uint32_t nextControllerId = 1;
const TransformSource* playedStreams = nullptr;
int loadDepth = 0;

template<class T> std::unique_ptr<T> Narrow(std::unique_ptr<Controller> controller)
{
    return std::unique_ptr<T>(static_cast<T*>(controller.release()));
}

std::vector<Kind> GetDefaultChildren(Kind kind)
{
    switch (kind)
    {
    case Kind::PRS:
    case Kind::Link:
    case Kind::ANQTransform:
        return {Kind::PositionXYZ, Kind::EulerXYZ};
    case Kind::PositionXYZ:
    case Kind::EulerXYZ:
    case Kind::ColourRGB:
        return {Kind::Curve, Kind::Curve, Kind::Curve};
    case Kind::LookAt:
    case Kind::FloatNoise:
    case Kind::CurveNoise:
        return {Kind::Curve};
    default:
        return {};
    }
}

std::unique_ptr<Controller> Construct(Kind kind)
{
    // clang-format off
    switch (kind)
    {
    case Kind::PRS: return std::make_unique<PRSController>();
    case Kind::Link: return std::make_unique<LinkController>();
    case Kind::PositionXYZ: return std::make_unique<PositionXYZController>();
    case Kind::EulerXYZ: return std::make_unique<EulerXYZController>();
    case Kind::LookAt: return std::make_unique<LookAtController>();
    case Kind::ColourRGB: return std::make_unique<ColourRGBController>();
    case Kind::Curve: return std::make_unique<CurveController>();
    case Kind::Event: return std::make_unique<EventController>();
    case Kind::FloatNoise: return std::make_unique<FloatNoiseController>();
    case Kind::CurveNoise: return std::make_unique<CurveNoiseController>();
    case Kind::ANQTransform: return std::make_unique<ANQTransformController>();
    case Kind::ANQFloat: return std::make_unique<ANQFloatController>();
    }
    // clang-format on
    return nullptr;
}

/// Keys and limits; a curve's flags start clear.
std::unique_ptr<Channel> CloneChannel(const Channel& source, bool keepIds)
{
    const auto* curve = dynamic_cast<const CurveChannel*>(&source);
    std::unique_ptr<Channel> copy = curve ? std::make_unique<CurveChannel>(curve->minValue, curve->maxValue)
                                          : std::make_unique<Channel>(source.GetKind());
    copy->CopyFrom(source, keepIds);
    return copy;
}

std::unique_ptr<Controller> ConvertCurve(const Controller& source, Kind from, Kind to, const char* toName)
{
    if (source.GetKind() != from)
    {
        dbTimeStampedTracefAux("Conversion to %s from existing controller not supported yet", toName);
        return nullptr;
    }
    const CurveChannel none;
    const CurveChannel& curve =
        source.GetChannel() ? static_cast<const CurveChannel&>(*source.GetChannel()) : none;
    auto made = Narrow<FloatController>(ControllerTable::NewController(to));
    made->InitChannel(KeyOf(source.GetName()), curve.minValue, curve.maxValue);
    if (Channel* channel = made->GetChannel())
    {
        channel->CopyFrom(curve, false);
    }
    if (to == Kind::CurveNoise)
    {
        static_cast<CurveNoiseController&>(*made).GetAmplitude().SetValue(1);
    }
    return made;
}
}

void ControllerTable::Reset()
{
    nextControllerId = 1;
    playedStreams = nullptr;
}

uint32_t ControllerTable::TakeId()
{
    return nextControllerId++;
}

void ControllerTable::SetStreams(const TransformSource* streams)
{
    playedStreams = streams;
}

const TransformSource* ControllerTable::GetStreams()
{
    return playedStreams;
}

std::unique_ptr<Controller> ControllerTable::CreateBare(ControllerKind kind, uint32_t id)
{
    std::unique_ptr<Controller> controller = Construct(kind);
    if (controller)
    {
        controller->mId = id;
    }
    return controller;
}

std::unique_ptr<Controller> ControllerTable::CreateController(ControllerKind kind, uint32_t id)
{
    std::unique_ptr<Controller> controller = CreateBare(kind, id);
    for (const Kind child : GetDefaultChildren(kind))
    {
        controller->mChildren.push_back(NewController(child));
    }
    return controller;
}

std::unique_ptr<Controller> ControllerTable::NewController(ControllerKind kind)
{
    AssertMainThread();
    return CreateController(kind, TakeId());
}

std::unique_ptr<Controller> ControllerTable::CreateWithId(ControllerKind kind, uint32_t id)
{
    return CreateController(kind, id != 0 ? id : TakeId());
}

std::unique_ptr<FloatController> ControllerTable::NewFloatController()
{
    return Narrow<FloatController>(NewController(Kind::Curve));
}

std::unique_ptr<TransformController> ControllerTable::NewPRSController()
{
    std::unique_ptr<Controller> transform = CreateBare(Kind::PRS, 0);
    transform->mChildren.push_back(NewController(Kind::PositionXYZ));
    transform->mChildren.push_back(NewController(Kind::LookAt));
    transform->mId = TakeId();
    return Narrow<TransformController>(std::move(transform));
}

std::unique_ptr<TransformController> ControllerTable::NewTransform()
{
    auto transform = Narrow<TransformController>(NewController(Kind::PRS));
    transform->InitChannels();
    return transform;
}

std::unique_ptr<FloatController> ControllerTable::NewCurve(const char* name, float lower, float upper,
                                                           uint32_t id)
{
    auto curve = Narrow<FloatController>(CreateWithId(Kind::Curve, id));
    curve->InitChannel(KeyOf(name), lower, upper);
    return curve;
}

std::unique_ptr<ColourController> ControllerTable::NewColour(const char* name, uint32_t id)
{
    auto colour = Narrow<ColourController>(CreateWithId(Kind::ColourRGB, id));
    colour->InitChannels(KeyOf(name));
    return colour;
}

std::unique_ptr<EventController> ControllerTable::NewEvents(const char* name, EventKind kind, uint32_t id)
{
    auto events = Narrow<EventController>(CreateWithId(Kind::Event, id));
    events->SetChannel(KeyOf(name), kind);
    return events;
}

std::unique_ptr<Controller> ControllerTable::LoadController(Chunky& in)
{
    AssertMainThread();
    Chunky::ChunkHeader next;
    if (!in.PeekNextChunk(next))
    {
        return nullptr;
    }
    const ControllerFormat* format =
        std::ranges::find(ControllerFormats, next.GetID(), &ControllerFormat::id);
    if (format == std::end(ControllerFormats))
    {
        return nullptr;
    }
    struct Nesting
    {
        Nesting() { ++loadDepth; }
        ~Nesting() { --loadDepth; }
    } nesting;
    if (loadDepth > DeepestController)
    {
        throw Chunky::Exception("controllers are nested too deeply", Chunky::Exception::BadData);
    }
    std::unique_ptr<Controller> controller = CreateBare(Kind(format - ControllerFormats), TakeId());
    controller->Read(in);
    return controller;
}

void ControllerTable::RefuseController()
{
    throw Chunky::Exception("a controller is missing or of the wrong kind", Chunky::Exception::BadData);
}

std::unique_ptr<Controller> ControllerTable::CloneController(const Controller& source, bool keepIds,
                                                             uint32_t id)
{
    std::unique_ptr<Controller> copy = CreateBare(source.GetKind(), id);
    copy->CopyFields(source);
    if (source.mChannel)
    {
        copy->mChannel = CloneChannel(*source.mChannel, keepIds);
    }
    for (const std::unique_ptr<Controller>& child : source.mChildren)
    {
        copy->mChildren.push_back(CloneController(*child, keepIds, keepIds ? child->mId : TakeId()));
    }
    return copy;
}

std::unique_ptr<Controller> ControllerTable::ConvertController(const Controller& source, ControllerKind kind)
{
    switch (kind)
    {
    case Kind::Curve:
        return ConvertCurve(source, Kind::CurveNoise, kind, "Curve Float");
    case Kind::CurveNoise:
        return ConvertCurve(source, Kind::Curve, kind, "Curve Noise");
    case Kind::ANQFloat:
        return ConvertCurve(source, Kind::Curve, kind, "ANQFloat");
    default:
        break;
    }
    if ((kind != Kind::Link && kind != Kind::ANQTransform) ||
        !dynamic_cast<const TransformController*>(&source))
    {
        return nullptr;
    }
    std::unique_ptr<Controller> transform = CreateBare(kind, TakeId());
    for (const std::unique_ptr<Controller>& child : source.mChildren)
    {
        transform->mChildren.push_back(CloneController(*child, false, TakeId()));
    }
    return transform;
}
}
