/*
 * Builds a cinematic in memory, writes it to bytes, reads those back and plays the result. Tests
 * add streams and keys to one cinematic that stays the source; Play decodes a new copy of it for
 * the player, so later edits reach the player with the next Play. Run then steps the player and
 * calls afterFrame after each step. Executors are not set here: a test gives them to the player
 * before Play.
 */
#pragma once

#include <gtest/gtest.h>

#include "kits/vault/Chunky.h"
#include "nis/playback/Player.h"
#include "nis/playback/StreamKind.h"
#include "nis/streams/StreamKinds.h"

/// A cinematic of 30 frames a second that a test puts together, and a player for it.
class Stage
{
public:
    explicit Stage(float seconds = 2)
    {
        NIS::RegisterStreamKinds(factories, nullptr);
        cinematic.framesPerSecond = 30;
        cinematic.endTime = seconds;
    }

    template<class Info> Info& Add(const char* name = "")
    {
        auto stream = std::make_unique<NIS::StreamOf<Info>>(cinematic.GetNextStreamId());
        // Taken before the stream is moved away. The move hands over the pointer, not the object,
        // so callers can go on editing through this reference.
        Info& info = stream->GetInfo();
        info.SetName(name);
        cinematic.AddStream(std::move(stream));
        return info;
    }

    template<class T> static T& AddEvent(NIS::StreamInfo& info, uint32_t channel, float time)
    {
        std::unique_ptr<T> event = T::Make(time);
        // AddKey takes the pointer, so the reference is bound first. Callers fill in the other
        // fields afterwards; at the moment of adding, the event has just its time.
        T& added = *event;
        info.GetSlot(channel)->GetChannel()->AddKey(std::move(event));
        return added;
    }

    /// Straight lines through these times and values.
    static void SetCurve(NIS::Controller* curve, std::initializer_list<std::pair<float, float>> keys)
    {
        for (const auto& [time, value] : keys)
        {
            auto key = NIS::EventCurveKey::Make(time);
            key->value = value;
            key->inMode = key->outMode = key->Linear;
            curve->GetChannel()->AddKey(std::move(key));
        }
    }

    /// From the origin's depth of 20 along x.
    static void SetPath(NIS::StreamInfo& info, std::initializer_list<std::pair<float, float>> x)
    {
        NIS::Controller& position = info.GetSlot<NIS::TransformController>(0)->GetPosition();
        SetCurve(position.GetChild(0), x);
        SetCurve(position.GetChild(1), {{0, 0}});
        SetCurve(position.GetChild(2), {{0, 20}});
        NIS::Controller& rotation = info.GetSlot<NIS::TransformController>(0)->GetRotation();
        for (uint32_t axis = 0; axis < 3; ++axis)
        {
            SetCurve(rotation.GetChild(axis), {{0, 0}});
        }
    }

    std::vector<uint8_t> Encode() const
    {
        RamStream file;
        Chunky out(file);
        NIS::WriteCinematic(out, cinematic, factories);
        return file.GetData();
    }

    std::unique_ptr<NIS::Cinematic> Decode(std::vector<uint8_t> bytes) const
    {
        RamStream file(bytes);
        Chunky in(file, 0, Chunky::AcceptNewer);
        return NIS::ReadCinematic(in, factories);
    }

    /// What plays has been through a file.
    void Play()
    {
        player.SetCinematic(Decode(Encode()));
        player.Play();
    }

    void Run(float seconds, int rate = 60)
    {
        // Rounded, so that a product a hair below a whole number does not lose a step: 0.4 seconds
        // at 60 a second are 24 steps.
        for (long frame = std::lround(seconds * float(rate)); frame > 0; --frame)
        {
            player.Update(1 / float(rate));
            afterFrame(1 / float(rate));
        }
    }

    /// All the ways in which a cinematic can be over.
    std::vector<std::function<void()>> GetEndings()
    {
        // This one runs a whole length more from wherever the player stands, so it passes the end
        // after a partial run too. The functions hold this stage and must not outlive it.
        return {[this] { Run(cinematic.endTime); }, [this] { player.Skip(); }, [this] { player.Stop(); },
                [this] { player.SetCinematic(nullptr); }};
    }

    // Declared before the player, which takes it in its initializer and is destroyed first.
    StreamManager factories;
    NIS::Cinematic cinematic;
    NIS::Player player{factories};
    std::function<void(float)> afterFrame = [](float) {};
};
