/*
 * Lets the variables of an object steer its animations: the factory turns play parameters into a
 * modifier, whose update then sets the time or the weight of a play state from the variable.
 */
#include "renderanim/anim/VariableModifier.h"

#include "dca/Data.h"
#include "kits/calc/Vector.h"

namespace ra
{
float MatrixAnimContext::GetVariable(dca::Key name) const
{
    return mData.GetVariable(name);
}

bool VariableCallbackModifier::Update(PlayState& state, float seconds)
{
    const float value = (mParams.offset + mData.GetVariable(mParams.variable)) * mParams.scale;
    switch (mParams.variableMode)
    {
    case VariableTime:
        state.SetTime(value);
        break;
    case VariableRate:
        // With no offset, scale 1 and rate 1, a variable of 2 moves the time on by 1 in half a
        // second.
        state.SetTime(state.time + value * mParams.rate * seconds);
        break;
    case VariableWeight:
        state.weight = MathPrim::ClampMinMax(value, 1, 0);
        state.SetTime(state.time + mParams.rate * seconds);
        break;
    }
    return true;
}

std::unique_ptr<PlayState::Modifier> VariableModifierFactory::Create(const PlayParams& params)
{
    if (params.variableMode < VariableTime || params.variableMode > VariableWeight)
    {
        return nullptr;
    }
    return std::make_unique<VariableCallbackModifier>(mData, params);
}
}
