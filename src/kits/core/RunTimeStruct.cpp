#include "kits/core/RunTimeStruct.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <mutex>
#include <tuple>

namespace RunTimeStruct
{
namespace
{
template<class T> constexpr TypeInfo MakeInfo(const char* name)
{
    return {name, sizeof(T), alignof(T)};
}

constexpr uint64_t LargestLayout = 1 << 30; // bytes

constexpr TypeInfo BoolInfo = MakeInfo<bool>("bool");
constexpr TypeInfo IntInfo = MakeInfo<int32_t>("int");
constexpr TypeInfo FloatInfo = MakeInfo<float>("float");
constexpr TypeInfo ColourInfo = MakeInfo<MathPrim::PackedColour>("MathPrim::Colour");
constexpr TypeInfo Vector2Info = MakeInfo<Math::Vector2f>("Math::Vector2f");
constexpr TypeInfo Vector3Info = MakeInfo<Math::Vector3f>("Math::Vector3f");
constexpr TypeInfo Vector4Info = MakeInfo<Math::Vector4f>("Math::Vector4f");
constexpr TypeInfo Matrix3Info = MakeInfo<Math::Matrix3f>("Math::Matrix3f");
constexpr TypeInfo Matrix43Info = MakeInfo<Math::Matrix43f>("Math::Matrix43f");
constexpr TypeInfo Matrix4Info = MakeInfo<Math::Matrix4f>("Math::Matrix4f");

/// Numbers every layout that was ever made. A layout is the one without its last member plus that member, so
/// its number is found with one look-up for each member added. Any thread.
class LayoutTable
{
public:
    static LayoutTable& Instance()
    {
        static LayoutTable& instance = *new LayoutTable;
        return instance;
    }

    uint32_t Number(uint32_t shorter, const Layout::Member& last)
    {
        std::lock_guard lock(mMutex);
        const auto next = uint32_t(mNumbers.size() + 1);
        return mNumbers.try_emplace({shorter, last.key, last.type, last.count}, next).first->second;
    }

    /// One copy for all buffers of a layout.
    std::shared_ptr<const Layout> Share(const Layout& layout)
    {
        std::lock_guard lock(mMutex);
        std::shared_ptr<const Layout>& shared = mShared[layout.GetLayoutID()];
        if (!shared)
        {
            shared = std::make_shared<const Layout>(layout);
        }
        return shared;
    }

private:
    std::mutex mMutex;
    std::map<std::tuple<uint32_t, Dictionary::Key, const TypeInfo*, int>, uint32_t> mNumbers;
    std::map<uint32_t, std::shared_ptr<const Layout>> mShared;
};
}

const TypeInfo* GetTypeInfo_bool()
{
    return &BoolInfo;
}

const TypeInfo* GetTypeInfo_int()
{
    return &IntInfo;
}

const TypeInfo* GetTypeInfo_float()
{
    return &FloatInfo;
}

const TypeInfo* GetTypeInfo_MathPrim_Colour()
{
    return &ColourInfo;
}

const TypeInfo* GetTypeInfo_Math_Vector2f()
{
    return &Vector2Info;
}

const TypeInfo* GetTypeInfo_Math_Vector3f()
{
    return &Vector3Info;
}

const TypeInfo* GetTypeInfo_Math_Vector4f()
{
    return &Vector4Info;
}

const TypeInfo* GetTypeInfo_Math_Matrix3f()
{
    return &Matrix3Info;
}

const TypeInfo* GetTypeInfo_Math_Matrix43f()
{
    return &Matrix43Info;
}

const TypeInfo* GetTypeInfo_Math_Matrix4f()
{
    return &Matrix4Info;
}

bool Layout::AddMember(Dictionary::Key key, const TypeInfo* type, int count)
{
    if (!type || count < 1 || FindMember(key))
    {
        return false;
    }
    const uint64_t offset = (uint64_t{mSize} + type->align - 1) / type->align * type->align;
    const uint64_t end = offset + uint64_t{type->size} * uint32_t(count);
    if (end > LargestLayout)
    {
        return false;
    }
    mMembers.push_back({key, type, count, uint32_t(offset)});
    mSize = uint32_t(end);
    mId = LayoutTable::Instance().Number(mId, mMembers.back());
    return true;
}

void Layout::ClearAllMembers()
{
    *this = Layout();
}

int Layout::GetMemberCount() const
{
    return int(mMembers.size());
}

const Layout::Member& Layout::GetMember(int index) const
{
    return mMembers[size_t(index)];
}

const Layout::Member* Layout::FindMember(Dictionary::Key key) const
{
    const int index = GetMemberIndex(key);
    return index < 0 ? nullptr : &mMembers[size_t(index)];
}

const Layout::Member* Layout::FindMember(const Ref& ref) const
{
    const Member* member = FindMember(ref.key);
    const bool isMeant = member && member->type == ref.type && ref.length >= 1 && ref.length <= member->count;
    return isMeant ? member : nullptr;
}

int Layout::GetMemberIndex(Dictionary::Key key) const
{
    for (size_t i = 0; i < mMembers.size(); ++i)
    {
        if (mMembers[i].key == key)
        {
            return int(i);
        }
    }
    return -1;
}

uint32_t Layout::GetSize() const
{
    return mSize;
}

uint32_t Layout::GetLayoutID() const
{
    return mId;
}

bool Buffer::Setup(const Layout& layout)
{
    if (layout.GetMemberCount() == 0)
    {
        Reset();
        return false;
    }
    // The caller's layout may be this buffer's own.
    std::shared_ptr<const Layout> shared = LayoutTable::Instance().Share(layout);
    mBytes.assign((shared->GetSize() + 7) / 8, 0);
    mLayout = std::move(shared);
    return true;
}

void Buffer::Reset()
{
    mLayout.reset();
    mBytes.clear();
}

bool Buffer::IsAllocated() const
{
    return mLayout != nullptr;
}

uint32_t Buffer::GetSize() const
{
    return mLayout ? mLayout->GetSize() : 0;
}

uint32_t Buffer::GetLayoutID() const
{
    return mLayout ? mLayout->GetLayoutID() : 0;
}

const Layout* Buffer::GetLayout() const
{
    return mLayout.get();
}

void* Buffer::GetVoidPtr(const Ref& ref)
{
    return const_cast<void*>(std::as_const(*this).GetVoidPtr(ref));
}

const void* Buffer::GetVoidPtr(const Ref& ref) const
{
    const Layout::Member* member = mLayout ? mLayout->FindMember(ref) : nullptr;
    return member ? reinterpret_cast<const unsigned char*>(mBytes.data()) + member->offset : nullptr;
}

void* Buffer::GetMemberPtr(int index)
{
    return const_cast<void*>(std::as_const(*this).GetMemberPtr(index));
}

const void* Buffer::GetMemberPtr(int index) const
{
    if (!mLayout || index < 0 || index >= mLayout->GetMemberCount())
    {
        return nullptr;
    }
    return reinterpret_cast<const unsigned char*>(mBytes.data()) + mLayout->GetMember(index).offset;
}

void Copier::AddLayout(const Layout& source, const Layout& destination)
{
    for (int i = 0; i < source.GetMemberCount(); ++i)
    {
        const Layout::Member& from = source.GetMember(i);
        const Layout::Member* to = destination.FindMember(from.key);
        if (to && to->type == from.type)
        {
            AddRef({from.key, from.count, from.type}, {to->key, to->count, to->type});
        }
    }
}

void Copier::AddRef(const Ref& source, const Ref& destination)
{
    mPairs.emplace_back(source, destination);
}

void Copier::Clear()
{
    mPairs.clear();
}

template<class F>
void Copier::ForEachPart(const Layout& source, const Layout& destination, const F& use) const
{
    for (const auto& [from, to] : mPairs)
    {
        const Layout::Member *read = source.FindMember(from), *written = destination.FindMember(to);
        if (read && written && from.type == to.type)
        {
            const auto count = uint32_t(std::min(from.length, to.length));
            use(Part{read->offset, written->offset, from.type->size * count});
        }
    }
}

std::vector<Copier::Part> Copier::Resolve(const Layout& source, const Layout& destination) const
{
    std::vector<Part> parts;
    ForEachPart(source, destination, [&](const Part& part) { parts.push_back(part); });
    return parts;
}

void Copier::Copy(const Buffer& source, Buffer& destination) const
{
    if (!source.IsAllocated() || !destination.IsAllocated())
    {
        return;
    }
    // The first member stands at the start of the bytes.
    const auto* read = static_cast<const unsigned char*>(source.GetMemberPtr(0));
    auto* written = static_cast<unsigned char*>(destination.GetMemberPtr(0));
    ForEachPart(*source.GetLayout(), *destination.GetLayout(),
                [&](const Part& part) { std::memmove(written + part.to, read + part.from, part.size); });
}
}

bool RunTimeStructWriteColour(const RunTimeStruct::Ref& ref, RunTimeStruct::Buffer& buffer,
                              MathPrim::PackedColour value)
{
    if (ref.type != RunTimeStruct::GetTypeInfo_MathPrim_Colour() || ref.length != 1)
    {
        return false;
    }
    void* place = buffer.GetVoidPtr(ref);
    if (place)
    {
        std::memcpy(place, &value, sizeof value);
    }
    return place != nullptr;
}

namespace RunTimeStructRef
{
void InitFloat(RunTimeStruct::Ref& out, Dictionary::Key key, int length)
{
    out = {key, length, RunTimeStruct::GetTypeInfo_float()};
}

void InitVector3f(RunTimeStruct::Ref& out, Dictionary::Key key, int length)
{
    out = {key, length, RunTimeStruct::GetTypeInfo_Math_Vector3f()};
}

void InitVector4f(RunTimeStruct::Ref& out, Dictionary::Key key, int length)
{
    out = {key, length, RunTimeStruct::GetTypeInfo_Math_Vector4f()};
}
}
