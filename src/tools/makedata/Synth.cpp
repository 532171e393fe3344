#include "tools/makedata/Synth.h"

#include <sndfile.h>

#include "kits/vault/FilePath.h"

namespace Synth
{
float Fall(float seconds, float half)
{
    return seconds < 0 ? 0 : std::exp2(-seconds / half);
}

float Rise(float seconds, float time)
{
    const float share = std::clamp(seconds / time, 0.0f, 1.0f);
    return share * share * (3 - 2 * share);
}

float Noise::Next()
{
    mState ^= mState << 13;
    mState ^= mState >> 17;
    mState ^= mState << 5;
    return float(int32_t(mState)) / 2147483648.0f;
}

void Filter::Set(float frequency, float resonance)
{
    mG = std::tan(Turn / 2 * std::clamp(frequency, 10.0f, Rate * 0.45f) / Rate);
    mK = 2 - 1.95f * resonance;
}

void Filter::Next(float in)
{
    high = (in - (mK + mG) * mFirst - mSecond) / (1 + mG * (mG + mK));
    band = mG * high + mFirst;
    low = mG * band + mSecond;
    mFirst = mG * high + band;
    mSecond = mG * band + low;
}

float Saw::Next(float frequency)
{
    const float step = frequency / Rate;
    mPhase += step;
    mPhase -= std::floor(mPhase);
    float value = 2 * mPhase - 1;
    // The jump is rounded over the two samples around it.
    if (mPhase < step)
    {
        const float t = mPhase / step;
        value -= t + t - t * t - 1;
    }
    else if (mPhase > 1 - step)
    {
        const float t = (mPhase - 1) / step;
        value -= t * t + t + t + 1;
    }
    return value;
}

Drift::Drift(float length, float step, uint32_t seed)
    : mTurns(std::max<size_t>(4, size_t(std::lround(length / step)))), mStep(length / float(mTurns.size()))
{
    Noise noise(seed);
    std::generate(mTurns.begin(), mTurns.end(), [&noise] { return noise.Next(0, 1); });
}

float Drift::At(float t) const
{
    const float place = t / mStep;
    const auto turn = size_t(place);
    const float from = mTurns[turn % mTurns.size()], to = mTurns[(turn + 1) % mTurns.size()];
    return from + (to - from) * Rise(place - float(turn), 1);
}

void FadeSeam(Mono& sound, float overlap)
{
    const auto length = size_t(overlap * Rate);
    for (size_t i = 0; i < length; ++i)
    {
        const float share = float(i) / float(length); // noise adds up by its power
        sound[i] *= std::sqrt(share);
        sound[sound.size() - length + i] *= std::sqrt(1 - share);
    }
}

Tape::Tape(float seconds, bool loops)
    : left(size_t(std::lround(seconds * Rate))), right(left.size()), mLoops(loops)
{}

void Tape::Add(const Mono& sound, float at, float gain, float pan)
{
    const float toLeft = gain * std::cos((pan + 1) * Turn / 8),
                toRight = gain * std::sin((pan + 1) * Turn / 8);
    size_t to = size_t(std::lround(at * Rate));
    for (const float value : sound)
    {
        if (to >= left.size() && !mLoops)
        {
            return;
        }
        to %= left.size();
        left[to] += value * toLeft;
        right[to] += value * toRight;
        ++to;
    }
}

void Tape::AddHall(float size, float gain)
{
    // Four echoes that feed each other; their lengths have no common divisor, so that no tone sticks out.
    constexpr size_t lengths[4] = {1557, 2137, 2903, 3769};
    std::array<Mono, 4> lines;
    std::array<size_t, 4> at{};
    std::array<float, 4> dull{}, keep{};
    for (size_t k = 0; k < 4; ++k)
    {
        lines[k].resize(lengths[k]);
        keep[k] = std::pow(0.001f, float(lengths[k]) / Rate / size);
    }
    const Mono dryLeft = left, dryRight = right;
    // First an all-pass or three: a single click would come back as a row of clicks.
    constexpr size_t blurs[3] = {113, 337, 797};
    std::array<std::array<Mono, 3>, 2> blurred;
    for (size_t k = 0; k < 3; ++k)
    {
        blurred[0][k].resize(blurs[k]);
        blurred[1][k].resize(blurs[k] + 29);
    }
    const auto blur = [&blurred](size_t side, size_t step, float value) {
        for (Mono& line : blurred[side])
        {
            float& stored = line[step % line.size()];
            const float in = value + 0.62f * stored;
            value = stored - 0.62f * in;
            stored = in;
        }
        return value;
    };
    size_t step = 0;
    for (int round = mLoops ? 0 : 1; round < 2; ++round) // the first one only fills the hall
    {
        for (size_t i = 0; i < left.size(); ++i)
        {
            std::array<float, 4> out;
            for (size_t k = 0; k < 4; ++k)
            {
                dull[k] += 0.45f * (lines[k][at[k]] - dull[k]);
                out[k] = dull[k] * keep[k];
            }
            const float half = (out[0] + out[1] + out[2] + out[3]) / 2;
            const float in[2] = {blur(0, step, dryLeft[i]), blur(1, step, dryRight[i])};
            for (size_t k = 0; k < 4; ++k)
            {
                lines[k][at[k]] = out[k] - half + in[k % 2] * 0.5f;
                at[k] = (at[k] + 1) % lengths[k];
            }
            ++step;
            if (round == 1)
            {
                left[i] += gain * (out[0] + out[2]);
                right[i] += gain * (out[1] + out[3]);
            }
        }
    }
}

void Tape::Finish(float peak, float warmth)
{
    const auto getLoudest = [this] {
        float loudest = 1e-6f;
        for (const Mono* side : {&left, &right})
        {
            for (const float value : *side)
            {
                loudest = std::max(loudest, std::abs(value));
            }
        }
        return loudest;
    };
    if (warmth > 0)
    {
        const float drive = (1 + warmth) / getLoudest();
        for (Mono* side : {&left, &right})
        {
            std::transform(side->begin(), side->end(), side->begin(),
                           [drive](float value) { return std::tanh(value * drive); });
        }
    }
    const float gain = peak / getLoudest();
    for (Mono* side : {&left, &right})
    {
        std::transform(side->begin(), side->end(), side->begin(),
                       [gain](float value) { return value * gain; });
    }
}

void Tape::Save(const std::string& path, int channels) const
{
    // An empty file first: its folder is made on the way, and then there is a place on the disk.
    std::string place = path;
    const std::unique_ptr<ByteStream> stream = FilePath::OpenStream(path, StreamWrite);
    if (!stream || !stream->Close() || !FilePath::ConvertFromAlias(place))
    {
        throw std::runtime_error(path + " can't be written");
    }
    SF_INFO info{};
    info.samplerate = Rate;
    info.channels = channels;
    info.format =
        path.ends_with(".ogg") ? SF_FORMAT_OGG | SF_FORMAT_VORBIS : SF_FORMAT_WAV | SF_FORMAT_PCM_16;
    SNDFILE* file = sf_open(place.c_str(), SFM_WRITE, &info);
    if (!file)
    {
        throw std::runtime_error(path + ": " + sf_strerror(nullptr));
    }

    Mono samples;
    for (size_t i = 0; i < left.size(); ++i)
    {
        if (channels == 1)
        {
            samples.push_back((left[i] + right[i]) / 2);
        }
        else
        {
            samples.insert(samples.end(), {left[i], right[i]});
        }
    }
    // The encoder takes all its memory from the stack: short pieces.
    bool isWritten = true;
    constexpr size_t piece = 4096;
    for (size_t i = 0; i < left.size(); i += piece)
    {
        const auto count = sf_count_t(std::min(piece, left.size() - i));
        isWritten &= sf_writef_float(file, &samples[i * size_t(channels)], count) == count;
    }
    if (sf_close(file) != 0 || !isWritten)
    {
        throw std::runtime_error(path + " can't be written");
    }
}

float GetPitch(std::string_view note)
{
    constexpr int steps[] = {9, 11, 0, 2, 4, 5, 7}; // A to G
    int step = steps[note[0] - 'A'] + 12 * (note.back() - '0');
    step += note[1] == '#' ? 1 : note[1] == 'b' ? -1 : 0;
    return 440 * std::exp2(float(step - 57) / 12);
}

Mono PlayStrings(float pitch, float seconds, float brightness, uint32_t seed)
{
    // Five players who are never quite together.
    Noise noise(seed);
    std::vector<Saw> players;
    std::array<float, 5> detune, sway;
    for (size_t i = 0; i < 5; ++i)
    {
        players.emplace_back(noise.Next(0, 1));
        detune[i] = 1 + 0.0045f * noise.Next();
        sway[i] = noise.Next(4.6f, 5.8f);
    }
    Filter body, air;
    air.Set(180);
    return Make(seconds + 0.7f, [&](float t) {
        float sum = 0;
        for (size_t i = 0; i < 5; ++i)
        {
            const float vibrato = 1 + 0.003f * Rise(t - 0.3f, 0.6f) * std::sin(Turn * sway[i] * t);
            sum += players[i].Next(pitch * detune[i] * vibrato);
        }
        const float envelope = Rise(t, 0.35f) * (1 - Rise(t - seconds, 0.7f));
        body.Set(300 + (pitch * 2 + 1800) * brightness * (0.4f + 0.6f * envelope), 0.1f);
        body.Next(sum / 5 + 0.02f * noise.Next());
        air.Next(body.low);
        return air.high * envelope;
    });
}

Mono PlayStaccato(float pitch, uint32_t seed)
{
    Noise noise(seed);
    Saw first(noise.Next(0, 1)), second(noise.Next(0, 1)), third(noise.Next(0, 1));
    Filter body;
    return Make(0.45f, [&](float t) {
        const float envelope = Rise(t, 0.012f) * Fall(t, 0.07f);
        const float sum = first.Next(pitch) + second.Next(pitch * 1.004f) + third.Next(pitch * 0.997f);
        body.Set(pitch * 2 + 3200 * Fall(t, 0.05f), 0.15f);
        body.Next(sum / 3 + 0.25f * noise.Next() * Fall(t, 0.006f)); // the bow bites
        return body.low * envelope;
    });
}

Mono PlayHorn(float pitch, float seconds, float strength, uint32_t seed)
{
    Noise noise(seed);
    Saw first(noise.Next(0, 1)), second(noise.Next(0, 1));
    Filter bell, breath;
    breath.Set(pitch * 3, 0.4f);
    return Make(seconds + 0.35f, [&](float t) {
        // Brass grows brighter as it grows louder, and finds its pitch from below.
        const float envelope = Rise(t, 0.09f) * (0.8f + 0.2f * Rise(t, 0.6f)) * (1 - Rise(t - seconds, 0.3f));
        const float vibrato = 1 + 0.004f * Rise(t - 0.4f, 0.7f) * std::sin(Turn * 5.1f * t);
        const float now = pitch * vibrato * (1 - 0.02f * Fall(t, 0.025f));
        bell.Set(now * (1.2f + 5 * strength * envelope), 0.2f);
        bell.Next((first.Next(now) + second.Next(now * 1.0025f)) / 2);
        breath.Next(noise.Next());
        return (bell.low + 0.012f * breath.band) * envelope;
    });
}

Mono PlayFlute(float pitch, float seconds, uint32_t seed)
{
    Noise noise(seed);
    Filter breath;
    breath.Set(pitch * 2, 0.6f);
    float phase = noise.Next(0, 1);
    return Make(seconds + 0.25f, [&](float t) {
        const float envelope = Rise(t, 0.11f) * (1 - Rise(t - seconds, 0.22f));
        const float vibrato = std::sin(Turn * 4.9f * t) * Rise(t - 0.35f, 0.8f);
        phase += pitch * (1 + 0.005f * vibrato - 0.012f * Fall(t, 0.03f)) / Rate;
        breath.Next(noise.Next());
        const float loud = envelope * (0.9f + 0.1f * vibrato);
        return loud * (std::sin(Turn * phase) + (0.18f + 0.2f * loud) * std::sin(Turn * 2 * phase) +
                       0.12f * loud * std::sin(Turn * 3 * phase) + 0.05f * loud * std::sin(Turn * 4 * phase) +
                       (0.05f + 0.12f * Fall(t, 0.05f)) * breath.band);
    });
}

Mono PlayHarp(float pitch, uint32_t seed)
{
    // A plucked string: noise that runs round in a loop, losing its edges in a filter of a third of a sample.
    // What then lacks to the period is made up by an all-pass.
    constexpr float Blur = 0.33f;
    const float period = Rate / pitch - Blur;
    Mono string(size_t(period - 0.2f));
    const float rest = period - float(string.size()), coefficient = (1 - rest) / (1 + rest);
    const float keep = std::pow(0.001f, 1 / (pitch * 3.5f));

    Noise noise(seed);
    float finger = 0;
    for (float& value : string)
    {
        finger += 0.4f * (noise.Next() - finger);
        value = finger;
    }
    size_t at = 0;
    float before = 0, blurredBefore = 0, passedBefore = 0;
    return Make(2.4f, [&](float t) {
        const float value = string[at];
        const float blurred = keep * ((1 - Blur) * value + Blur * before);
        const float passed = coefficient * (blurred - passedBefore) + blurredBefore;
        before = value;
        blurredBefore = blurred;
        passedBefore = passed;
        string[at] = passed;
        at = (at + 1) % string.size();
        return value * Rise(t, 0.004f) * (1 - Rise(t - 1.9f, 0.5f));
    });
}

Mono PlayBass(float pitch, float seconds)
{
    Saw saw(0);
    Filter body;
    return Make(seconds + 0.25f, [&](float t) {
        const float envelope = Rise(t, 0.06f) * (1 - Rise(t - seconds, 0.25f));
        body.Set(120 + pitch * 2.5f, 0.1f);
        body.Next(saw.Next(pitch));
        return (body.low * 0.7f + 0.5f * std::sin(Turn * pitch * t)) * envelope;
    });
}

Mono BeatKettledrum(float pitch, uint32_t seed)
{
    constexpr float modes[] = {1, 1.504f, 1.742f, 2.0f, 2.245f, 2.494f};
    constexpr float gains[] = {1, 0.55f, 0.2f, 0.32f, 0.15f, 0.12f};
    Noise noise(seed);
    Filter felt;
    felt.Set(420);
    return Make(1.8f, [&](float t) {
        float sum = 0;
        for (size_t i = 0; i < 6; ++i)
        {
            const float frequency = pitch * modes[i];
            sum += gains[i] * std::sin(Turn * frequency * (t + 0.0008f * (1 - Fall(t, 0.03f)))) *
                   Fall(t, 0.42f / modes[i]);
        }
        felt.Next(noise.Next() * Fall(t, 0.012f));
        return (sum * 0.6f + felt.low * 1.2f) * Rise(t, 0.002f) * (1 - Rise(t - 1.4f, 0.4f));
    });
}

Mono BeatSnare(float strength, uint32_t seed)
{
    Noise noise(seed);
    Filter wires;
    wires.Set(2600 + 1800 * strength, 0.25f);
    return Make(0.3f, [&](float t) {
        wires.Next(noise.Next());
        const float skin = std::sin(Turn * (185 * t + 1.4f * (1 - Fall(t, 0.01f)))) * Fall(t, 0.03f);
        return strength *
               (0.75f * (wires.band + 0.4f * wires.high) * Fall(t, 0.028f + 0.02f * strength) + 0.6f * skin);
    });
}

Mono ClashCymbal(uint32_t seed)
{
    Noise noise(seed);
    Filter bronze, edge;
    edge.Set(3800);
    return Make(2.6f, [&](float t) {
        bronze.Set(5200 - 1500 * Rise(t, 1.5f), 0.3f);
        bronze.Next(noise.Next());
        edge.Next(bronze.band);
        return edge.high * Rise(t, 0.004f) * (0.5f * Fall(t, 0.05f) + 0.5f * Fall(t, 0.4f)) *
               (1 - Rise(t - 2, 0.6f));
    });
}

Mono RingBell(float pitch, float half)
{
    return Make(half * 8, [&](float t) {
        const float strike = 2.2f * Fall(t, half * 0.5f) * std::sin(Turn * pitch * 3.504f * t);
        return std::sin(Turn * pitch * t + strike) * Fall(t, half) * Rise(t, 0.002f) *
               (1 - Rise(t - half * 7, half));
    });
}
}
