#pragma once

#include "nis/curves/ANQData.h"
#include "nis/curves/Controller.h"

namespace NIS
{
// Angles about x, y and z in radians; the turn about y comes first, then x, then z.
Math::Matrix3f EulerXYZToMatrix(const Math::Vector3f& angles);
Math::Vector3f MatrixToEulerXYZ(const Math::Matrix3f& rotation);

/// The angle, give or take whole turns, that is nearest to the current one. Degrees.
float UnwrapAngle(float current, float angle);

class PositionXYZController final : public PositionController
{
public:
    const char* GetName() const override { return "PositionXYZ"; }
    ControllerKind GetKind() const override { return ControllerKind::PositionXYZ; }
    void InitChannels() override;
    void SetValue(const Math::Vector3f& position) override;
    void SetKey(float time, const Math::Vector3f& position) override;
    void OffsetValues(const Math::Vector3f& offset) override;
    void TransformKeys(const Math::Matrix43f& transform) override;
    Math::Vector3f Evaluate(float time) const override;
    void CollectKeyTimes(KeyTimes& times) const override;
    void Save(Chunky& out) const override;

private:
    void Read(Chunky& in) override;
};

class EulerXYZController final : public RotationController
{
public:
    const char* GetName() const override { return "RotationXYZ"; }
    ControllerKind GetKind() const override { return ControllerKind::EulerXYZ; }
    void InitChannels() override;
    void SetValue(const Math::Quaternionf& rotation) override;
    void SetKey(float time, const Math::Vector3f& angleOffsets, const Math::Quaternionf& rotation) override;
    void RotateKeys(const Math::Vector3f& angleOffsets, const Math::Quaternionf& rotation) override;
    Math::Matrix3f EvaluateMatrix(float time, const Math::Vector3f& position) const override;
    Math::Vector3f EvaluateAngles(float time, const Math::Vector3f& position) const override;
    bool IsAbsolute() const override { return false; }
    void CollectKeyTimes(KeyTimes& times) const override;
    void Save(Chunky& out) const override;

private:
    void Read(Chunky& in) override;
};

/// Faces another stream, or the world's origin when that isn't found. Child 0 is the roll.
class LookAtController final : public RotationController
{
public:
    const char* GetName() const override { return "LookAt (Rotation)"; }
    ControllerKind GetKind() const override { return ControllerKind::LookAt; }
    bool SetChild(uint32_t i, std::unique_ptr<Controller> child) override;
    void InitChannels() override;
    void SetValue(const Math::Quaternionf& rotation) override;
    void SetKey(float time, const Math::Vector3f& angleOffsets, const Math::Quaternionf& rotation) override;
    void RotateKeys(const Math::Vector3f& angleOffsets, const Math::Quaternionf& rotation) override;
    Math::Matrix3f EvaluateMatrix(float time, const Math::Vector3f& position) const override;
    Math::Vector3f EvaluateAngles(float time, const Math::Vector3f& position) const override;
    bool IsAbsolute() const override { return true; }
    void CollectKeyTimes(KeyTimes&) const override {}
    void Save(Chunky& out) const override;

    uint32_t target = 0; // a stream's id

private:
    void Read(Chunky& in) override;
    void CopyFields(const Controller& other) override;
    FloatController& GetRoll() const { return Child<FloatController>(0); }
};

class PRSController final : public TransformController
{
public:
    const char* GetName() const override { return "Position/Rotation (Transform)"; }
    ControllerKind GetKind() const override { return ControllerKind::PRS; }
    void Save(Chunky& out) const override;

private:
    void Read(Chunky& in) override;
};

/// A placement relative to another stream; which one may change with time.
class LinkController final : public TransformController
{
public:
    struct Link
    {
        uint32_t target; // a stream's id; 0 lets go, and the object stays where its parent then was
        float time;
    };

    /// The stream that is followed at that time, and when it is to be sampled.
    Link LinkAt(float time) const;

    const char* GetName() const override { return "Link (Transform)"; }
    ControllerKind GetKind() const override { return ControllerKind::Link; }
    void SetValue(const Math::Matrix43f& ignored) override;
    void SetKey(float time, const Math::Matrix43f& transform) override;
    void SetPositionKey(float time, const Math::Vector3f& position) override;
    void SetRotationKey(float time, const Math::Vector3f& angleOffsets,
                        const Math::Quaternionf& rotation) override;
    Math::Matrix43f Evaluate(float time) const override;
    Math::Vector3f EvaluatePosition(float time) const override;
    Math::Matrix43f GetParentTransform(float time) const override;
    void Save(Chunky& out) const override;

    std::vector<Link> links; // by time

private:
    void Read(Chunky& in) override;
    void CopyFields(const Controller& other) override;
};

/// A placement that carries the motion of an animation.
class ANQTransformController final : public TransformController
{
public:
    const char* GetName() const override { return "ANQ Anim (Transform)"; }
    ControllerKind GetKind() const override { return ControllerKind::ANQTransform; }
    Math::Matrix43f Evaluate(float time) const override;
    Math::Vector3f EvaluatePosition(float time) const override;
    void Save(Chunky& out) const override;

    ANQData animation;
    float startTime = 0;

private:
    void Read(Chunky& in) override;
    void CopyFields(const Controller& other) override;
};
}
