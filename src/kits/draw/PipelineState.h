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
    void MultiplyTransform(int, const Math::Matrix4f&);
    const Math::Matrix4f& GetTransform(int) const;
    uint32_t GetTransformVersion() const { return mTransformVersion; }

    void PushTechnique(Dictionary::Key);
    void PopTechnique();
    void SetTechnique(Dictionary::Key); // INVALID: none
    void SetOption(Dictionary::Key, Dictionary::Key value);
    void ClearOption(Dictionary::Key);
    void PushOption(Dictionary::Key, Dictionary::Key value);
    void PopOption(Dictionary::Key);
    const std::vector<Switch>& GetSwitches() const { return mSwitches; } // later ones win
    uint32_t GetSwitchVersion() const { return mSwitchVersion; }

    /// Stays where it is for ever.
    Variable& GetVariable(Dictionary::Key name) { return mVariables[name]; }
    void SetVariable(Dictionary::Key, ParamType, const void* data, int count);

private:
    struct TransformStack
    {
        Math::Matrix4f top;
        std::vector<Math::Matrix4f> below;
    };

    void RemoveLast(Dictionary::Key name, Switch::Origin);

    TransformStack mTransforms[3];
    uint32_t mTransformVersion = 1;
    std::vector<Switch> mSwitches; // what was set, then what was pushed
    uint32_t mSwitchVersion = 1;
    std::unordered_map<Dictionary::Key, Variable> mVariables;
};

/// a first, then b.
Math::Matrix4f Multiply(const Math::Matrix4f& a, const Math::Matrix4f& b);
}
