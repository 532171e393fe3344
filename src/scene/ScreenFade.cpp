#include "scene/ScreenFade.h"

#include <algorithm>

#include "kits/calc/Vector.h"
#include "kits/draw/Device.h"
#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"
#include "renderanim/texture/TextureSet.h"
#include "scene/ScreenQuad.h"
#include "ui/Movie.h"

namespace
{

Inv::ResourceRef LoadCard(const char* name)
{
    Inv::ResourceRef texture;
    ra::LoadTextureSet((std::string("DATA:") + name).c_str(), texture);
    return texture;
}
}

// Colours ---------------------------------------------------------------------------------------------------

void ScreenFade::SetColour(MathPrim::PackedColour packed, int index, float seconds)
{
    if (index < 0 || index >= LayerCount)
    {
        return;
    }
    Layer& layer = layers[index];
    const MathPrim::Colour colour = MathPrim::Colour::FromPackedARGB(packed);
    const float target[4] = {colour.r, colour.g, colour.b, colour.a};
    std::copy_n(layer.current, 4, layer.start);
    std::copy_n(target, 4, layer.target);
    layer.remaining = layer.duration = seconds;
    if (!(seconds > 0))
    {
        std::copy_n(target, 4, layer.current);
        layer.remaining = 0;
    }
}

void ScreenFade::Save(Chunky& out) const
{
    out.WriteDataChunk(DataChunkId, 1);
    const Layer& layer = layers[ScriptLayer];
    out.WriteArray(layer.current, 4);
    out.WriteArray(layer.start, 4);
    out.WriteArray(layer.target, 4);
    out.WriteF32(layer.remaining);
    out.WriteF32(layer.duration);
    out.PopChunk();
}

void ScreenFade::Load(Chunky& in)
{
    in.ReadDataChunk(DataChunkId, 1);
    Layer layer;
    in.ReadArray(layer.current, 4);
    in.ReadArray(layer.start, 4);
    in.ReadArray(layer.target, 4);
    layer.remaining = in.ReadF32();
    layer.duration = in.ReadF32();
    in.PopChunk();
    const bool isRunning = layer.remaining > 0 && layer.remaining <= layer.duration && layer.duration < 1e6f;
    layer.remaining = isRunning ? layer.remaining : 0;
    for (float* colour : {layer.current, layer.start, layer.target})
    {
        std::replace_if(
            colour, colour + 4, [](float share) { return !(share >= 0 && share <= 1); }, 0.0f);
    }
    layers[ScriptLayer] = layer;
}

// Cards -----------------------------------------------------------------------------------------------------

ScreenFade::Card* ScreenFade::FindCard(uint32_t handle)
{
    const auto place = std::find_if(mCards.begin(), mCards.end(),
                                    [handle](const Card& card) { return card.handle == handle; });
    return place != mCards.end() ? &*place : nullptr;
}

uint32_t ScreenFade::AddCard(const CardRecord& record)
{
    constexpr size_t maxCards = 100;
    Inv::ResourceRef texture = mCards.size() < maxCards ? LoadCard(record.texture) : nullptr;
    if (!texture)
    {
        return 0;
    }
    mCards.push_back({++mLastHandle, record, std::move(texture), record.seconds, record.startAlpha});
    return mLastHandle;
}

bool ScreenFade::UpdateCard(uint32_t handle, const CardRecord& record)
{
    Card* card = FindCard(handle);
    if (!card)
    {
        return false;
    }
    card->record = record;
    card->remaining = record.seconds;
    card->alpha = record.startAlpha;
    return true;
}

bool ScreenFade::RemoveCard(uint32_t handle)
{
    return std::erase_if(mCards, [handle](const Card& card) { return card.handle == handle; }) > 0;
}

void ScreenFade::RemoveAllCards()
{
    mCards.clear();
}

bool ScreenFade::CardFinished(uint32_t handle) const
{
    const Card* card = FindCard(handle);
    return card && card->remaining <= 0 && card->alpha <= 0;
}

const char* ScreenFade::GetCardName(uint32_t handle) const
{
    const Card* card = FindCard(handle);
    return card ? card->record.texture : nullptr;
}

void ScreenFade::PreloadTexture(const char* name)
{
    LoadCard(name);
}

void ScreenFade::RemoveMovie(int id)
{
    const auto place = std::find(mMovies.begin(), mMovies.end(), id);
    if (place != mMovies.end())
    {
        mMovies.erase(place);
    }
}

// The frame -------------------------------------------------------------------------------------------------

void ScreenFade::Step(float seconds)
{
    for (Layer& layer : layers)
    {
        if (layer.remaining <= 0)
        {
            continue;
        }
        layer.remaining = std::max(layer.remaining - seconds, 0.0f);
        const float done = 1 - layer.remaining / layer.duration;
        for (int i = 0; i < 4; ++i)
        {
            layer.current[i] = MathPrim::Lerpf(layer.start[i], layer.target[i], done);
        }
    }
    for (Card& card : mCards)
    {
        const CardRecord& record = card.record;
        if (card.remaining > 0 && record.seconds > 0)
        {
            card.remaining = std::max(card.remaining - seconds, 0.0f);
            const float done = std::clamp(1 - card.remaining / record.seconds, 0.0f, 1.0f);
            card.alpha = record.startAlpha + (record.endAlpha - record.startAlpha) * done;
        }
    }
    std::erase_if(mCards, [](const Card& card) { return card.alpha <= 0 && card.remaining <= 0; });
}

void ScreenFade::Draw()
{
    sp::Device* device = sp::Device::Instance();
    if (!device)
    {
        return;
    }
    const FlatView flat(*device);
    for (const Layer& layer : layers)
    {
        if (layer.current[3] > 0)
        {
            const float* c = layer.current;
            DrawScreenQuad(*device, nullptr, {0, 1, 0, 1},
                           MathPrim::Colour::FromFloats(c[0], c[1], c[2], c[3]));
        }
    }
    for (const Card& card : mCards)
    {
        const ra::TextureSet* set = card.texture.Data<ra::TextureSet>();
        if (set && card.alpha > 0)
        {
            const CardRecord& r = card.record;
            DrawScreenQuad(*device, set->GetTexture(),
                           {r.x, r.x + std::max(r.w, 0.0f), r.y, r.y + std::max(r.h, 0.0f)},
                           MathPrim::Colour::FromFloats(1, 1, 1, card.alpha));
        }
    }
    for (const int id : mMovies)
    {
        ra::MovieManager* movies = ra::MovieManager::Instance();
        if (ra::Movie* movie = movies ? movies->GetMovie(uint32_t(id)) : nullptr)
        {
            movie->Render();
        }
    }
}
