#include "kits/draw/PipelineState.h"

#include "kits/fault/Assert.h"

namespace sp
{
namespace
{
size_t GetParamSize(ParamType type)
{
    switch (type)
    {
    case ParamVector2f:
    case ParamTexture:
    case ParamVector4h:
        return 8;
    case ParamVector3f:
        return 12;
    case ParamVector4f:
        return 16;
    case ParamMatrix3f:
        return 36;
    case ParamMatrix43f:
        return 48;
    case ParamMatrix4f:
        return 64;
    case ParamBool:
        return 1;
    case ParamText:
        return 0;
    default:
        return 4;
    }
}

size_t GetValueSize(ParamType type, const void* data, int count)
{
    return data && count > 0 ? GetParamSize(type) * size_t(count) : 0;
}

Dictionary::Key On()
{
    static const Dictionary::Key on = Dictionary::Instance().GetKey("on");
    return on;
}
}

Math::Matrix4f Multiply(const Math::Matrix4f& a, const Math::Matrix4f& b)
{
    Math::Matrix4f product;
    for (int i = 0; i < 4; ++i)
    {
        const Math::Vector4f& r = a.row[i];
        product.row[i] = {r.x * b.row[0].x + r.y * b.row[1].x + r.z * b.row[2].x + r.w * b.row[3].x,
                          r.x * b.row[0].y + r.y * b.row[1].y + r.z * b.row[2].y + r.w * b.row[3].y,
                          r.x * b.row[0].z + r.y * b.row[1].z + r.z * b.row[2].z + r.w * b.row[3].z,
                          r.x * b.row[0].w + r.y * b.row[1].w + r.z * b.row[2].w + r.w * b.row[3].w};
    }
    return product;
}

PipelineState::PipelineState() : mLongerSets(1)
{
    for (TransformStack& stack : mTransforms)
    {
        stack.top = Math::Identity4;
    }
}

PipelineState::TransformStack& PipelineState::GetStack(int kind)
{
    Assert(kind >= 0 && kind < TransformCount);
    return mTransforms[kind];
}

void PipelineState::PushTransform(int kind)
{
    TransformStack& stack = GetStack(kind);
    stack.below.push_back(stack.top);
}

void PipelineState::PopTransform(int kind)
{
    TransformStack& stack = GetStack(kind);
    Assert(!stack.below.empty());
    stack.top = stack.below.back();
    stack.below.pop_back();
    CountChange(kind);
}

void PipelineState::SetTransform(int kind, const Math::Matrix4f& matrix)
{
    TransformStack& stack = GetStack(kind);
    if (std::memcmp(&stack.top, &matrix, sizeof(matrix)) != 0)
    {
        stack.top = matrix;
        CountChange(kind);
    }
}

void PipelineState::CountChange(int kind)
{
    mViewVersion += kind != WorldTransform;
}

const Math::Matrix4f& PipelineState::GetTransform(int kind) const
{
    Assert(kind >= 0 && kind < TransformCount);
    return mTransforms[kind].top;
}

void PipelineState::PushTechnique(Dictionary::Key name)
{
    mSwitches.push_back({name, On(), Switch::PushedTechnique});
    NumberSwitches(mSwitches.size() - 1);
}

void PipelineState::PopTechnique()
{
    [[maybe_unused]] const bool wasPushed = RemoveLast({}, Switch::PushedTechnique);
    Assert(wasPushed);
}

void PipelineState::SetTechnique(Dictionary::Key name)
{
    if (!mSwitches.empty() && mSwitches[0].origin == Switch::SetTechnique)
    {
        mSwitches.erase(mSwitches.begin());
    }
    if (name)
    {
        mSwitches.insert(mSwitches.begin(), {name, On(), Switch::SetTechnique});
    }
    NumberSwitches(0);
}

void PipelineState::SetOption(Dictionary::Key name, Dictionary::Key value)
{
    ClearOption(name);
    const auto place = std::find_if(mSwitches.begin(), mSwitches.end(),
                                    [](const Switch& entry) { return entry.origin >= Switch::Pushed; });
    const size_t index = size_t(place - mSwitches.begin());
    mSwitches.insert(place, {name, value, Switch::SetOption});
    NumberSwitches(index);
}

void PipelineState::ClearOption(Dictionary::Key name)
{
    RemoveLast(name, Switch::SetOption);
}

void PipelineState::PushOption(Dictionary::Key name, Dictionary::Key value)
{
    mSwitches.push_back({name, value, Switch::Pushed});
    NumberSwitches(mSwitches.size() - 1);
}

void PipelineState::PopOption(Dictionary::Key name)
{
    [[maybe_unused]] const bool wasPushed = RemoveLast(name, Switch::Pushed);
    Assert(wasPushed);
}

size_t PipelineState::CountPushes() const
{
    const auto isPushed = [](const Switch& entry) { return entry.origin >= Switch::Pushed; };
    size_t count = size_t(std::ranges::count_if(mSwitches, isPushed));
    for (const TransformStack& stack : mTransforms)
    {
        count += stack.below.size();
    }
    return count;
}

bool PipelineState::RemoveLast(Dictionary::Key name, Switch::Origin origin)
{
    for (size_t i = mSwitches.size(); i-- > 0;)
    {
        if (mSwitches[i].origin == origin && (!name || mSwitches[i].name == name))
        {
            mSwitches.erase(mSwitches.begin() + ptrdiff_t(i));
            NumberSwitches(i);
            return true;
        }
    }
    return false;
}

/// Objects push and pop the same few switches thousands of times a frame: each set is numbered once.
void PipelineState::NumberSwitches(size_t firstChanged)
{
    mSwitchSets.resize(firstChanged + 1);
    for (size_t i = firstChanged; i < mSwitches.size(); ++i)
    {
        const Switch& added = mSwitches[i];
        const uint32_t shorter = mSwitchSets.back();
        const auto known = std::ranges::find_if(mLongerSets[shorter], [&](const SwitchSet& set) {
            return set.name == added.name && set.value == added.value;
        });
        if (known != mLongerSets[shorter].end())
        {
            mSwitchSets.push_back(known->number);
            continue;
        }
        const uint32_t number = uint32_t(mLongerSets.size());
        mLongerSets[shorter].push_back({added.name, added.value, number});
        mLongerSets.emplace_back();
        mSwitchSets.push_back(number);
    }
}

bool PipelineState::HoldsVariable(Dictionary::Key name, ParamType type, const void* data, int count) const
{
    const auto place = mVariables.find(name);
    const size_t size = GetValueSize(type, data, count);
    return place != mVariables.end() && size > 0 && place->second.type == type &&
           place->second.bytes.size() == size && std::memcmp(place->second.bytes.data(), data, size) == 0;
}

void PipelineState::SetVariable(Dictionary::Key name, ParamType type, const void* data, int count)
{
    Variable& variable = mVariables[name];
    const uint8_t* bytes = static_cast<const uint8_t*>(data);
    const size_t size = GetValueSize(type, data, count);
    variable.type = type;
    variable.count = size > 0 ? count : 0;
    variable.bytes.assign(bytes, bytes + size);
    ++variable.version;
}
}
