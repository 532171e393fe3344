#include "kits/physics/Packfile.h"

#include <cstring>
#include <map>

#include "kits/calc/ByteBuffer.h"
#include "kits/calc/Hash.h"
#include "kits/calc/Vector.h"
#include "kits/physics/Internal.h"

namespace PhysKit
{
namespace
{
constexpr uint32_t PackfileMagic[2] = {0x57E0E057, 0x10C0C010}, PackfileVersion = 1;
constexpr size_t PackfileHeadBytes = 20;
constexpr const char *BodyClass = "hkRigidBody", *JointClass = "hkConstraint";
constexpr int MaxCompoundDepth = 4, MaxChildren = 256;
constexpr float LargestValue = 1e9f; // finite is not enough: squares must be finite too
constexpr float SmallestSize = 1e-6f;

struct Refusal
{
    const char* reason;
};

void Require(bool holds, const char* reason)
{
    if (!holds)
    {
        throw Refusal{reason};
    }
}

// The two have the same calls, so that one list of fields serves both ways.

struct FieldWriter
{
    void operator()(uint8_t value) { out.WriteU8(value); }
    void operator()(uint16_t value) { out.WriteU16(value); }
    void operator()(uint32_t value) { out.WriteU32(value); }
    void operator()(int value) { out.WriteU32(uint32_t(value)); }
    void operator()(float value) { out.WriteFloat(value); }

    ByteWriter out;
};

struct FieldReader
{
    void operator()(uint8_t& value) { Require(in.ReadU8(value), "it is cut short"); }
    void operator()(uint16_t& value) { Require(in.ReadU16(value), "it is cut short"); }
    void operator()(uint32_t& value) { Require(in.ReadU32(value), "it is cut short"); }
    void operator()(int& value) { value = int(Read<uint32_t>()); }
    void operator()(float& value)
    {
        Require(in.ReadFloat(value), "it is cut short");
        Require(std::abs(value) <= LargestValue, "a number is not finite");
    }

    template<class T> T Read()
    {
        T value{};
        (*this)(value);
        return value;
    }

    ByteReader in;
};

template<class Stream, class Value> void Transfer(Stream& stream, Value& value);

template<class Stream, class... Values> void TransferAll(Stream& stream, Values&... values)
{
    (Transfer(stream, values), ...);
}

template<class Stream, class Value> void Transfer(Stream& stream, Value& v)
{
    using Plain = std::remove_const_t<Value>;
    if constexpr (std::is_same_v<Plain, Math::Vector3f>)
    {
        TransferAll(stream, v.x, v.y, v.z);
    }
    else if constexpr (std::is_same_v<Plain, Pose>)
    {
        TransferAll(stream, v.rotation.x, v.rotation.y, v.rotation.z, v.rotation.w, v.position);
    }
    else if constexpr (std::is_same_v<Plain, BodySetup>)
    {
        TransferAll(stream, v.pose, v.collisionFilterInfo, v.motionType, v.objectQualityType, v.mass,
                    v.centreOfMass, v.inertia, v.friction, v.restitution, v.linearDamping, v.angularDamping,
                    v.maxSpeed, v.maxSpin, v.deactivatorType);
    }
    else if constexpr (std::is_same_v<Plain, ConstraintSetup>)
    {
        TransferAll(stream, v.type, v.frameA, v.frameB, v.minLimit, v.maxLimit, v.coneLimit, v.motorSpeed,
                    v.motorForce, v.length, v.stiffness, v.breakForce, v.innerType);
    }
    else
    {
        stream(v);
    }
}

void WriteShape(FieldWriter& out, const Shape* shape)
{
    Require(shape && !shape->GetData().ground, "no shape to store");
    const ShapeData& data = shape->GetData();
    out(uint8_t(data.kind));
    if (data.kind == ShapeData::Hull || data.kind == ShapeData::Compound)
    {
        out(uint16_t(data.points.size() + data.children.size()));
    }
    for (const Math::Vector3f& point : data.points)
    {
        Transfer(out, point);
    }
    if (data.kind == ShapeData::Sphere || data.kind == ShapeData::Capsule || data.kind == ShapeData::Cylinder)
    {
        out(data.radius);
    }
    for (const ShapeData::Child& child : data.children)
    {
        TransferAll(out, child.pose, child.filterInfo);
        WriteShape(out, child.shape.Get());
    }
}

float ReadSize(FieldReader& in)
{
    const float size = in.Read<float>();
    Require(size >= SmallestSize, "a size is not above 0");
    return size;
}

template<class T> Ref<Shape> MakeShape(const auto&... arguments)
{
    return Ref<Shape>::Adopt(new T(arguments...));
}

Ref<Shape> ReadShape(FieldReader& in, int depth)
{
    switch (const uint8_t kind = in.Read<uint8_t>())
    {
    case ShapeData::Sphere:
        return MakeShape<hkSphereShape>(ReadSize(in));
    case ShapeData::Box:
        return MakeShape<hkBoxShape>(Math::Vector3f{ReadSize(in), ReadSize(in), ReadSize(in)});
    case ShapeData::Capsule:
    case ShapeData::Cylinder:
    {
        Math::Vector3f end0, end1;
        TransferAll(in, end0, end1);
        Require(kind == ShapeData::Capsule || Math::Length(end1 - end0) >= SmallestSize,
                "a size is not above 0");
        return kind == ShapeData::Capsule ? MakeShape<CapsuleShape>(end0, end1, ReadSize(in))
                                          : MakeShape<CylinderShape>(end0, end1, ReadSize(in));
    }
    case ShapeData::Hull:
    {
        const int count = in.Read<uint16_t>();
        Require(count >= HullShape::MinPoints && count <= HullShape::MaxPoints,
                "a hull has too few or too many points");
        std::vector<Math::Vector3f> points(static_cast<size_t>(count));
        for (Math::Vector3f& point : points)
        {
            Transfer(in, point);
        }
        return MakeShape<HullShape>(points.data(), count);
    }
    case ShapeData::Compound:
    {
        const int count = in.Read<uint16_t>();
        Require(depth < MaxCompoundDepth, "compounds lie too deep inside each other");
        Require(count > 0 && count <= MaxChildren, "a compound has too few or too many children");
        const Ref<CompoundShape> compound = Make<CompoundShape>();
        for (int i = 0; i < count; ++i)
        {
            Pose pose;
            uint32_t filterInfo;
            TransferAll(in, pose, filterInfo);
            compound->AddChild(ReadShape(in, depth + 1).Get(), pose, filterInfo);
        }
        return compound.Get();
    }
    }
    throw Refusal{"a shape is of an unknown kind"};
}

Ref<hkReferencedObject> ReadBody(FieldReader& in)
{
    BodySetup setup;
    Transfer(in, setup);
    const Math::Vector3f& inertia = setup.inertia;
    Require(setup.motionType == MOTION_DYNAMIC || setup.motionType == MOTION_KEYFRAMED ||
                setup.motionType == MOTION_FIXED,
            "the motion type is unknown");
    Require(std::min({setup.mass, setup.maxSpeed, setup.maxSpin}) >= SmallestSize,
            "a mass or a greatest speed is not above 0");
    Require(inertia == Math::Vector3f{0, 0, 0} || std::min({inertia.x, inertia.y, inertia.z}) >= SmallestSize,
            "an inertia is not above 0");
    Require(std::min({setup.friction, setup.restitution, setup.linearDamping, setup.angularDamping}) >= 0,
            "a friction or a damping is below 0");
    const Ref<Shape> shape = ReadShape(in, 0);
    setup.shape = shape.Get();
    return Ref<hkReferencedObject>::Adopt(new hkRigidBody(setup));
}

Ref<hkReferencedObject> ReadJoint(FieldReader& in)
{
    ConstraintSetup setup;
    Transfer(in, setup);
    Require(unsigned(setup.type) <= CONSTRAINT_TYPE_POINTTOPLANE &&
                unsigned(setup.innerType) <= CONSTRAINT_TYPE_POINTTOPLANE,
            "the kind of joint is unknown");
    return Ref<hkReferencedObject>::Adopt(new hkConstraint(setup));
}

Ref<hkReferencedObject> ReadPackfile(std::span<const uint8_t> bytes, std::string_view className)
{
    FieldReader in{ByteReader(bytes)};
    Require(in.Read<uint32_t>() == PackfileMagic[0] && in.Read<uint32_t>() == PackfileMagic[1],
            "it is no packfile");
    Require(in.Read<uint32_t>() == PackfileVersion, "its version is unknown");
    Require(in.Read<uint32_t>() == bytes.size(), "its length is wrong");
    const uint32_t checksum = in.Read<uint32_t>();
    Require(checksum == Crc32Update(0, bytes.data() + PackfileHeadBytes, bytes.size() - PackfileHeadBytes),
            "its checksum is wrong");

    ByteVector name(in.Read<uint16_t>());
    Require(in.in.ReadRaw(name), "it is cut short");
    Require(std::ranges::equal(name, className) && (className == BodyClass || className == JointClass),
            "it holds another class");
    Ref<hkReferencedObject> object = className == BodyClass ? ReadBody(in) : ReadJoint(in);
    Require(in.in.GetRemaining() == 0, "bytes are left over");
    return object;
}

/// By their buffers. Never destroyed: buffers may be freed while the program ends.
struct LoadedObjects
{
    static LoadedObjects& Get()
    {
        static auto* const all = new LoadedObjects;
        return *all;
    }

    std::mutex lock;
    std::multimap<void*, Ref<hkReferencedObject>> objects;
};
}

const char* GetClassName(const hkReferencedObject* object)
{
    if (dynamic_cast<const hkRigidBody*>(object))
    {
        return BodyClass;
    }
    if (dynamic_cast<const hkConstraint*>(object))
    {
        return JointClass;
    }
    return nullptr;
}

bool WritePackfile(const hkReferencedObject* object, hkArrayStreamWriter& stream)
{
    const char* className = GetClassName(object);
    if (!className)
    {
        return false;
    }
    ByteVector contents, head;
    FieldWriter out{ByteWriter(contents)};
    out(uint16_t(std::strlen(className)));
    contents.insert(contents.end(), className, className + std::strlen(className));
    try
    {
        if (const auto* body = dynamic_cast<const hkRigidBody*>(object))
        {
            const BodySetup setup = body->GetSetup();
            Transfer(out, setup);
            WriteShape(out, setup.shape);
        }
        else
        {
            Transfer(out, static_cast<const hkConstraint*>(object)->setup);
        }
    }
    catch (const Refusal&)
    {
        return false;
    }
    for (const uint32_t word :
         {PackfileMagic[0], PackfileMagic[1], PackfileVersion, uint32_t(PackfileHeadBytes + contents.size()),
          Crc32Update(0, contents.data(), contents.size())})
    {
        ByteWriter(head).WriteU32(word);
    }
    stream.bytes.insert(stream.bytes.end(), head.begin(), head.end());
    stream.bytes.insert(stream.bytes.end(), contents.begin(), contents.end());
    return true;
}

hkReferencedObject* LoadPackfile(void* buffer, int bytes, const char* className)
{
    try
    {
        Require(buffer && bytes >= 0 && className, "there is nothing to read");
        const Ref<hkReferencedObject> object =
            ReadPackfile({static_cast<const uint8_t*>(buffer), size_t(bytes)}, className);
        const std::lock_guard lock(LoadedObjects::Get().lock);
        LoadedObjects::Get().objects.emplace(buffer, object);
        return object.Get();
    }
    catch (const Refusal& refusal)
    {
        Say(ErrorMessage, PackfileRefusedId, std::string("packfile refused: ") + refusal.reason);
        return nullptr;
    }
}

void ForgetPackfile(void* buffer)
{
    const std::lock_guard lock(LoadedObjects::Get().lock);
    LoadedObjects::Get().objects.erase(buffer);
}
}
