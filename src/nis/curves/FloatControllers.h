#pragma once

#include "nis/curves/ANQData.h"
#include "nis/curves/Controller.h"

namespace NIS
{
/// Keys on a curve. Without a channel it is 0 and can't be changed.
class CurveController : public FloatController
{
public:
    CurveChannel* GetCurve() const { return static_cast<CurveChannel*>(mChannel.get()); }

    ControllerKind GetKind() const override { return ControllerKind::Curve; }
    void InitChannel(Dictionary::Key name, float lower, float upper) override;
    void SetValue(float value) override;
    void SetKey(float time, float value) override;
    void OffsetValues(float offset) override;
    float Evaluate(float time) const override;
    void CollectKeyTimes(KeyTimes& times) const override;
    void Save(Chunky& out) const override;

protected:
    void Read(Chunky& in) override;
    void CopyFields(const Controller& other) override;
    void SaveLimits(Chunky& out) const;
    void ReadLimits(Chunky& in);
    void SaveCurve(Chunky& out) const;
};

/// Noise, as strong as child 0 says.
class FloatNoiseController final : public FloatController
{
public:
    FloatController& GetAmplitude() const { return Child<FloatController>(0); }

    ControllerKind GetKind() const override { return ControllerKind::FloatNoise; }
    void InitChannel(Dictionary::Key name, float lower, float upper) override;
    void SetValue(float value) override;
    void SetKey(float, float) override {}
    void OffsetValues(float) override {}
    float Evaluate(float time) const override;
    void CollectKeyTimes(KeyTimes&) const override {}
    void Save(Chunky& out) const override;

    uint32_t seed = 0;
    float period = 0.05f; // seconds between two knots

private:
    void Read(Chunky& in) override;
    void CopyFields(const Controller& other) override;
};

/// A curve with noise on it, as strong as child 0 says.
class CurveNoiseController final : public CurveController
{
public:
    FloatController& GetAmplitude() const { return Child<FloatController>(0); }

    ControllerKind GetKind() const override { return ControllerKind::CurveNoise; }
    void InitChannel(Dictionary::Key name, float lower, float upper) override;
    void SetValue(float value) override;
    void SetKey(float time, float value) override;
    float Evaluate(float time) const override;
    void Save(Chunky& out) const override;

    uint32_t seed = 0;
    float period = 0.05f;

private:
    void Read(Chunky& in) override;
    void CopyFields(const Controller& other) override;
    float GetNoise(float time) const;
};

/// A channel of an animation; 0 while that isn't found.
class ANQFloatController final : public FloatController
{
public:
    ControllerKind GetKind() const override { return ControllerKind::ANQFloat; }
    void InitChannel(Dictionary::Key name, float, float) override { mKey = name; }
    void SetValue(float) override {}
    void SetKey(float, float) override {}
    void OffsetValues(float) override {}
    float Evaluate(float time) const override;
    void CollectKeyTimes(KeyTimes&) const override {}
    void Save(Chunky& out) const override;

    ANQData animation;
    float startTime = 0;
    bool inDegrees = false; // the animation has radians

private:
    void Read(Chunky& in) override;
    void CopyFields(const Controller& other) override;
};

/// Red, green and blue, each from 0 to 1.
class ColourRGBController final : public ColourController
{
public:
    const char* GetName() const override;
    ControllerKind GetKind() const override { return ControllerKind::ColourRGB; }
    bool SetChild(uint32_t, std::unique_ptr<Controller>) override { return false; }
    void InitChannels(Dictionary::Key name) override;
    void SetValue(MathPrim::PackedColour colour) override;
    void SetKey(float time, MathPrim::PackedColour colour) override;
    MathPrim::PackedColour Evaluate(float time) const override;
    void Save(Chunky& out) const override;

private:
    void Read(Chunky& in) override;

    Dictionary::Key mKey = KeyOf("Colour");
};
}
