#include "nis/streams/CameraFadeStream.h"

#include <algorithm>

#include "kits/calc/Text.h"
#include "kits/calc/Vector.h"
#include "kits/vault/Chunky.h"
#include "scene/ScreenFade.h"

namespace NIS
{
namespace
{
constexpr uint32_t FadeFolder = dbChannel("FADE"), FadeInfoFolder = dbChannel("FadI");
constexpr ChannelName OldFadeChannels[] = {{CameraFadeStreamInfo::Colours, "Colour", EventKind::CameraFade},
                                           {CameraFadeStreamInfo::Cards, "Texture", EventKind::CameraCard}};

ScreenFade::CardRecord ToCardRecord(const CameraCard& card)
{
    ScreenFade::CardRecord record{.x = card.position.x,
                                  .y = card.position.y,
                                  .w = card.size.x,
                                  .h = card.size.y,
                                  .startAlpha = card.startAlpha,
                                  .endAlpha = card.endAlpha,
                                  .seconds = card.fadeTime,
                                  .flag = card.cardFlag};
    CopyString512(record.texture, card.texture);
    return record;
}
}

CameraFadeStreamInfo::CameraFadeStreamInfo() : InfoOf(2)
{
    for (const ChannelName& channel : OldFadeChannels)
    {
        SetSlot(channel.keyIndex, ControllerTable::NewEvents(channel.name, channel.kind));
    }
}

bool CameraFadeStreamInfo::IsValid() const
{
    for (const std::unique_ptr<Event>& event : GetEvents(Cards, EventKind::CameraCard))
    {
        for (const CameraCard& card : event->As<EventCameraCard>()->cards)
        {
            ScreenFade::PreloadTexture(card.texture.c_str());
        }
    }
    return true;
}

MathPrim::PackedColour CameraFadeStreamInfo::ComputeFadeColour(float time) const
{
    using MathPrim::Colour;
    MathPrim::PackedColour reached = 0, shown = 0;
    for (const std::unique_ptr<Event>& event : GetEvents(Colours, EventKind::CameraFade))
    {
        const EventCameraFade& fade = *event->As<EventCameraFade>();
        if (time >= fade.time + fade.duration)
        {
            shown = reached = fade.colour;
        }
        else if (time < fade.time)
        {
            break;
        }
        else
        {
            shown = Colour::Lerp(Colour::FromPackedARGB(reached), Colour::FromPackedARGB(fade.colour),
                                 (time - fade.time) / fade.duration)
                        .ToPacked();
        }
    }
    return shown;
}

std::vector<CameraCard> CameraFadeStreamInfo::CollectCards(float time) const
{
    std::vector<CameraCard> shown;
    for (const std::unique_ptr<Event>& event : GetEvents(Cards, EventKind::CameraCard))
    {
        if (event->time >= time)
        {
            break;
        }
        for (CameraCard card : event->As<EventCameraCard>()->cards)
        {
            if (time < event->time + card.fadeTime)
            {
                card.endAlpha =
                    MathPrim::Lerpf(card.startAlpha, card.endAlpha, (time - event->time) / card.fadeTime);
            }
            card.startAlpha = card.endAlpha;
            card.fadeTime = 0;
            const auto same = std::ranges::find_if(
                shown, [&](const CameraCard& other) { return StrEqualNoCase(other.texture, card.texture); });
            (same == shown.end() ? shown.emplace_back() : *same) = std::move(card);
        }
    }
    return shown;
}

void CameraFadeInstance::Reset()
{
    ScreenFade* fade = mScreen.GetScreenFade();
    for (size_t i = 0; fade && i < mActiveCards.size(); ++i)
    {
        fade->RemoveCard(mActiveCards[i]);
    }
    mActiveCards.clear();
}

void CameraFadeInstance::Apply(float time)
{
    ScreenFade* fade = mScreen.GetScreenFade();
    if (!fade)
    {
        return;
    }
    if (!GetInfo().GetEvents(CameraFadeStreamInfo::Colours, EventKind::CameraFade).empty())
    {
        fade->SetColour(GetInfo().ComputeFadeColour(time), ScreenFade::ScriptLayer, 0);
    }
    UpdateCards(*fade, time);
}

void CameraFadeInstance::UpdateCards(ScreenFade& fade, float time)
{
    std::vector<uint32_t> active;
    for (const CameraCard& card : GetInfo().CollectCards(time))
    {
        const auto shown = std::ranges::find_if(mActiveCards, [&](uint32_t handle) {
            const char* name = fade.GetCardName(handle);
            return name && StrEqualNoCase(name, card.texture);
        });
        uint32_t handle = 0;
        if (shown != mActiveCards.end())
        {
            handle = *shown;
            fade.UpdateCard(handle, ToCardRecord(card));
        }
        else if (card.endAlpha > 0)
        {
            handle = fade.AddCard(ToCardRecord(card));
        }

        if (handle != 0 && fade.CardFinished(handle))
        {
            fade.RemoveCard(handle);
        }
        else if (handle != 0)
        {
            active.push_back(handle);
        }
    }
    mActiveCards = std::move(active);
}

std::unique_ptr<StreamInstance> CameraFadeStreamFactory::CreateInstance(Player& player,
                                                                        const Stream& stream) const
{
    const CameraFadeStream* own = Own(stream);
    return own && mScreen ? std::make_unique<CameraFadeInstance>(player, *own, *mScreen) : nullptr;
}

void CameraFadeStreamFactory::Write(Chunky& out, const CameraFadeStream& stream) const
{
    out.WriteFolderChunk(FadeFolder, 2000);
    WriteStreamId(out, stream);
    out.WriteFolderChunk(FadeInfoFolder, 1000);
    stream.GetInfo().SaveControllers(out);
    out.PopChunk();
    out.PopChunk();
}

std::unique_ptr<Stream> CameraFadeStreamFactory::Load(Chunky& in) const
{
    const uint32_t version = in.ReadFolderChunk(FadeFolder, 2000).GetVersion();
    auto stream = std::make_unique<CameraFadeStream>(ReadStreamId(in));
    CameraFadeStreamInfo& info = stream->GetInfo();
    if (version >= 2000)
    {
        in.ReadFolderChunk(FadeInfoFolder, 1000);
        info.SetSlot(info.Colours, ControllerTable::Load<EventController>(in));
        info.SetSlot(info.Cards, ControllerTable::Load<EventController>(in));
        in.PopChunk();
    }
    else
    {
        ChannelList list;
        LoadChannelList(in, OldFadeChannels, list);
        BindEventChannel(list, info.Colours, info.GetSlot(info.Colours));
        BindEventChannel(list, info.Cards, info.GetSlot(info.Cards));
    }
    in.PopChunk();
    return stream;
}

void CameraFadeExecutor::SetTime(float time, StreamInstance& instance)
{
    static_cast<CameraFadeInstance&>(instance).Apply(time);
}

void CameraFadeExecutor::Update(const Step& step, StreamInstance& instance)
{
    if (ScreenFade* fade = mScreen.GetScreenFade(); fade && step.fromTime < 0)
    {
        fade->SetColour(0, ScreenFade::ScriptLayer, 0);
    }
    SetTime(step.toTime, instance);
}

void CameraFadeExecutor::SkipToEnd(float, float to, StreamInstance& instance)
{
    DoAtEnd(to, instance);
}

void CameraFadeExecutor::DoAtEnd(float time, StreamInstance& instance)
{
    if (ScreenFade* fade = mScreen.GetScreenFade())
    {
        fade->RemoveAllCards();
    }
    SetTime(time, instance);
}
}
