#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "kits/calc/Types.h"
#include "kits/core/Dictionary.h"
#include "kits/draw/Types.h"

namespace sp
{
/// What holds for the draws between its being set and taken back: matrices, techniques, options and the
/// variables that all shaders see. Knows nothing of the card, so the null device keeps the same books.
class PipelineState
{
public:
    /// A technique counts as an option with the value "on".
    struct Switch
    {
        enum Origin : uint8_t
        {
            SetTechnique,
            SetOption,
            Pushed,
            PushedTechnique
        };
        Dictionary::Key name, value;
        Origin origin;
    };

    struct Variable
    {
        ParamType type = ParamFloat;
        int count = 0; // 0: never set
        std::vector<uint8_t> bytes;
        uint32_t version = 0;
    };

    PipelineState();

    void PushTransform(int);
    void PopTransform(int);
    void SetTransform(int, const Math::Matrix4f&);
    const Math::Matrix4f& GetTransform(int) const;
    uint32_t GetViewVersion() const { return mViewVersion; } // grows with each change of view or projection

    void PushTechnique(Dictionary::Key);
    void PopTechnique();
    void SetTechnique(Dictionary::Key); // INVALID: none
    void SetOption(Dictionary::Key, Dictionary::Key value);
    void ClearOption(Dictionary::Key);
    void PushOption(Dictionary::Key, Dictionary::Key value);
    void PopOption(Dictionary::Key);
    const std::vector<Switch>& GetSwitches() const { return mSwitches; } // later ones win
    /// Matrices, techniques and options that wait to be popped.
    size_t CountPushes() const;
    /// Numbers the names and values in force: small, and the same whenever they are the same.
    uint32_t GetSwitchSet() const { return mSwitchSets.back(); }

    /// Stays where it is for ever.
    Variable& GetVariable(Dictionary::Key name) { return mVariables[name]; }
    void SetVariable(Dictionary::Key, ParamType, const void* data, int count);
    /// Whether it has that value already.
    bool HoldsVariable(Dictionary::Key, ParamType, const void* data, int count) const;

private:
    struct TransformStack
    {
        Math::Matrix4f top;
        std::vector<Math::Matrix4f> below;
    };

    /// One switch more than in another set.
    struct SwitchSet
    {
        Dictionary::Key name, value;
        uint32_t number;
    };

    TransformStack& GetStack(int transform);
    void CountChange(int transform);
    bool RemoveLast(Dictionary::Key name, Switch::Origin); // false: there is none
    void NumberSwitches(size_t firstChanged);

    TransformStack mTransforms[TransformCount];
    uint32_t mViewVersion = 1;
    std::vector<Switch> mSwitches;                   // what was set, then what was pushed
    std::vector<uint32_t> mSwitchSets{0};            // of no switch, of the first, of the first two ...
    std::vector<std::vector<SwitchSet>> mLongerSets; // for each set
    std::unordered_map<Dictionary::Key, Variable> mVariables;
};

/// a first, then b.
Math::Matrix4f Multiply(const Math::Matrix4f& a, const Math::Matrix4f& b);
}
