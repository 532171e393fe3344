#pragma once

#include <string>
#include <vector>

#include "kits/calc/Types.h"
#include "kits/core/Dictionary.h"
#include "kits/core/Inv.h"

class Chunky;

namespace ra
{
class Anim;
}

/// The model of that name below "data:"; empty when only its placeholder can be had.
Inv::ResourceRef FetchAnimationFile(std::string name);

/// One channel of one animation in a model file.
class ANQData
{
public:
    /// Warns of what isn't found. The file is below "data:".
    void SetAnimation(const std::string& animation, const std::string& channel, const std::string& file);

    void Save(Chunky& out) const;
    void Load(Chunky& in);

    // False, and nothing is written, while animation or channel aren't found.
    bool EvaluateFloat(float time, float& value) const;
    bool EvaluateTransform(float time, Math::Quaternionf& rotation, Math::Vector3f& position) const;

private:
    const ra::Anim* GetAnim() const;

    std::string mFileName;
    Inv::ResourceRef mResource;
    Dictionary::Key mAnimationKey, mChannelKey;
    int mAnimationIndex = -1, mChannelIndex = -1;
};
