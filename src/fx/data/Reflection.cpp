#include "fx/data/Reflection.h"

#include "fx/data/FXMemory.h"

namespace fx
{
namespace
{
template<class Value> const Reflection<TimeVarying<Value>>& GetCurveReflection()
{
    using Curve = TimeVarying<Value>;
    using Keys = tonekit::DataAccessArrayImp<Curve, FXAllocator>;
    static const Reflection<Curve> reflection(nullptr, [](typename Reflection<Curve>::List& list) {
        const int32_t count = list.OffsetOf(&Curve::count);
        list.Add("Mode", &Curve::mode);
        list.template Append<Keys>("TimeVector", list.OffsetOf(&Curve::times), int(sizeof(float)), count);
        list.template Append<Keys>("ValueVector", list.OffsetOf(&Curve::values), int(sizeof(Value)), count);
    });
    return reflection;
}

bool IsKeyValue(float value)
{
    return std::isfinite(value);
}

bool IsKeyValue(const Math::Vector3f& value)
{
    return IsKeyValue(value.x) && IsKeyValue(value.y) && IsKeyValue(value.z);
}

bool IsKeyValue(MathPrim::PackedColour)
{
    return true;
}
}

template<class Value> void WriteCurve(const TimeVarying<Value>& curve, fs::ByteStreamAdapterExt& stream)
{
    GetCurveReflection<Value>().Write(curve, stream, false);
}

template<class Value> void ReadCurve(TimeVarying<Value>& curve, fs::ByteStreamAdapterExt& stream)
{
    TimeVarying<Value> read;
    GetCurveReflection<Value>().Read(read, stream, ByteStreamAdapterExt::Version);
    for (int i = 0; i < read.count; ++i)
    {
        if (!IsKeyValue(read.times[i]) || !IsKeyValue(read.values[i]))
        {
            throw fs::StreamException("a key of a curve is no number");
        }
    }
    curve = read;
}

template void WriteCurve(const TimeVaryingFloat&, fs::ByteStreamAdapterExt&);
template void WriteCurve(const TimeVaryingVector&, fs::ByteStreamAdapterExt&);
template void WriteCurve(const TimeVaryingColour&, fs::ByteStreamAdapterExt&);
template void ReadCurve(TimeVaryingFloat&, fs::ByteStreamAdapterExt&);
template void ReadCurve(TimeVaryingVector&, fs::ByteStreamAdapterExt&);
template void ReadCurve(TimeVaryingColour&, fs::ByteStreamAdapterExt&);
}
