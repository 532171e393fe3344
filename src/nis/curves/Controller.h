#pragma once

#include <memory>
#include <vector>

#include "kits/calc/Types.h"
#include "nis/curves/Channel.h"

namespace NIS
{
enum class ControllerKind : int32_t
{
    PRS,
    Link,
    PositionXYZ,
    EulerXYZ,
    LookAt,
    ColourRGB,
    Curve,
    Event,
    FloatNoise,
    CurveNoise,
    ANQTransform,
    ANQFloat
};

using KeyTimes = std::vector<float>;

/// The source of one animated value. Composite values have a child for each component, never a null one; the
/// leaves own the keys. ControllerTable makes, loads and copies them.
class Controller
{
public:
    Controller(const Controller&) = delete;
    Controller& operator=(const Controller&) = delete;
    virtual ~Controller() = default;

    uint32_t GetId() const { return mId; }
    virtual const char* GetName() const = 0;
    virtual ControllerKind GetKind() const = 0;

    /// The one that it owns itself; may be null.
    Channel* GetChannel() { return mChannel.get(); }
    const Channel* GetChannel() const { return mChannel.get(); }

    // Null out of range.
    uint32_t GetChildCount() const { return uint32_t(mChildren.size()); }
    Controller* GetChild(uint32_t i) { return i < mChildren.size() ? mChildren[i].get() : nullptr; }
    const Controller* GetChild(uint32_t i) const { return const_cast<Controller*>(this)->GetChild(i); }

    /// Takes float controllers only; transforms and colours keep their children.
    virtual bool SetChild(uint32_t i, std::unique_ptr<Controller> child);

    virtual void Save(Chunky& out) const = 0;

protected:
    friend class ControllerTable;

    Controller() = default;

    /// Reads its whole chunk into a controller without children.
    virtual void Read(Chunky& in) = 0;

    /// All but id, children and channel, from a controller of the same kind.
    virtual void CopyFields(const Controller&) {}

    template<class T> T& Child(size_t i) const { return static_cast<T&>(*mChildren[i]); }
    void SaveChildren(Chunky& out) const;

    /// Appends so many float controllers.
    void ReadFloatChildren(Chunky& in, int count);

    std::vector<std::unique_ptr<Controller>> mChildren;
    std::unique_ptr<Channel> mChannel;

private:
    uint32_t mId = 0;
};

class FloatController : public Controller
{
public:
    /// Names it and gives it an empty curve, whose values are kept within the limits.
    virtual void InitChannel(Dictionary::Key name, float lower, float upper) = 0;

    /// Adds a key at time 0.
    virtual void SetValue(float value) = 0;

    /// Changes the key of that time. Where there is none, one is put on the curve as it is, whatever the
    /// value.
    virtual void SetKey(float time, float value) = 0;
    virtual void OffsetValues(float offset) = 0;
    virtual float Evaluate(float time) const = 0;

    /// Leaves the list sorted and without repeats.
    virtual void CollectKeyTimes(KeyTimes& times) const = 0;

    const char* GetName() const override;

protected:
    Dictionary::Key mKey;
};

class ColourController : public Controller
{
public:
    virtual void InitChannels(Dictionary::Key name) = 0;
    virtual void SetValue(MathPrim::PackedColour colour) = 0;
    virtual void SetKey(float time, MathPrim::PackedColour colour) = 0;
    virtual MathPrim::PackedColour Evaluate(float time) const = 0; // opaque
};

class PositionController : public Controller
{
public:
    virtual void InitChannels() = 0;
    virtual void SetValue(const Math::Vector3f& position) = 0;
    virtual void SetKey(float time, const Math::Vector3f& position) = 0;
    virtual void OffsetValues(const Math::Vector3f& offset) = 0;
    virtual void TransformKeys(const Math::Matrix43f& transform) = 0;
    virtual Math::Vector3f Evaluate(float time) const = 0;
    virtual void CollectKeyTimes(KeyTimes& times) const = 0;
};

/// Angles are degrees. Only a look-at reads `position`, where the turned object is in the world, and
/// `angleOffsets`, whose z is roll.
class RotationController : public Controller
{
public:
    virtual void InitChannels() = 0;
    virtual void SetValue(const Math::Quaternionf& rotation) = 0;
    virtual void SetKey(float time, const Math::Vector3f& angleOffsets,
                        const Math::Quaternionf& rotation) = 0;
    virtual void RotateKeys(const Math::Vector3f& angleOffsets, const Math::Quaternionf& rotation) = 0;
    virtual Math::Matrix3f EvaluateMatrix(float time, const Math::Vector3f& position) const = 0;
    virtual Math::Vector3f EvaluateAngles(float time, const Math::Vector3f& position) const = 0;

    /// It is in the world already: a parent's rotation isn't added.
    virtual bool IsAbsolute() const = 0;
    virtual void CollectKeyTimes(KeyTimes& times) const = 0;
};

/// A placement: a position, child 0, and a rotation, child 1.
class TransformController : public Controller
{
public:
    PositionController& GetPosition() const { return Child<PositionController>(0); }
    RotationController& GetRotation() const { return Child<RotationController>(1); }
    bool SetChild(uint32_t, std::unique_ptr<Controller>) override { return false; }

    void InitChannels();
    virtual void SetValue(const Math::Matrix43f& transform);
    virtual void SetKey(float time, const Math::Matrix43f& transform);
    virtual void SetPositionKey(float time, const Math::Vector3f& position);
    virtual void SetRotationKey(float time, const Math::Vector3f& angleOffsets,
                                const Math::Quaternionf& rotation);
    void TransformKeys(const Math::Matrix43f& transform);
    void OffsetPositions(const Math::Vector3f& offset);
    void RotateKeys(const Math::Vector3f& angleOffsets, const Math::Quaternionf& rotation);

    virtual Math::Matrix43f Evaluate(float time) const;
    virtual Math::Vector3f EvaluatePosition(float time) const;
    virtual Math::Quaternionf EvaluateRotation(float time) const;
    virtual Math::Matrix43f GetParentTransform(float time) const;

    /// Empties the list first.
    void CollectKeyTimes(KeyTimes& times) const;

protected:
    void ReadChildren(Chunky& in);
};

/// Owns a channel of events.
class EventController final : public Controller
{
public:
    /// Names it and gives it an empty channel.
    void SetChannel(Dictionary::Key name, EventKind kind);

    const char* GetName() const override;
    ControllerKind GetKind() const override { return ControllerKind::Event; }
    void Save(Chunky& out) const override;

private:
    void Read(Chunky& in) override;
    void CopyFields(const Controller& other) override;

    Dictionary::Key mName;
};
}
