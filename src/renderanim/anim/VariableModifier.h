#pragma once

#include "renderanim/anim/PlayList.h"

namespace dca
{
class Data;
}

/// How the variables of an object steer its animations. The data must outlive all of these.
namespace ra
{
class MatrixAnimContext : public AnimContext
{
public:
    explicit MatrixAnimContext(const dca::Data& data) : mData(data) {}
    float GetVariable(dca::Key name) const override;

private:
    const dca::Data& mData;
};

/// Lets a variable drive the time, the speed or the weight of a play state: see VariableMode.
class VariableCallbackModifier : public PlayState::Modifier
{
public:
    VariableCallbackModifier(const dca::Data& data, const PlayParams& params) : mData(data), mParams(params)
    {}
    bool Update(PlayState& state, float seconds) override;

private:
    const dca::Data& mData;
    const PlayParams mParams;
};

class VariableModifierFactory : public PlayList::ModifierFactory
{
public:
    explicit VariableModifierFactory(const dca::Data& data) : mData(data) {}
    std::unique_ptr<PlayState::Modifier> Create(const PlayParams& params) override;

private:
    const dca::Data& mData;
};
}
