#include "simvis/VisBehaviour.h"

#include <algorithm>
#include <cmath>

#include "dca/Data.h"
#include "dca/KeyText.h"
#include "kits/calc/Vector.h"
#include "kits/fault/Fault.h"
#include "kits/world/World.h"
#include "scene/weather/Atmosphere.h"
#include "simvis/AnimatorUpdateContext.h"
#include "simvis/AnimatorVisual.h"
#include "simvis/MaterialManager.h"
#include "terrain/ground/TerrainMaterial.h"
#include "viz/Manager.h"

namespace
{
struct BehaviourKeys
{
    static const BehaviourKeys& Get()
    {
        static const BehaviourKeys keys;
        return keys;
    }

    dca::Key velocity = dca::GetKey("Velocity"), direction = dca::GetKey("Direction"),
             turnRate = dca::GetKey("Turn_Rate");
    dca::Key inWater = dca::GetKey("InWater"), yes = dca::GetKey("True"), no = dca::GetKey("False");
    dca::Key inRain = dca::GetKey("InRain");
    dca::Key terrainMaterial = dca::GetKey("current_terrain_material"), water = dca::GetKey("water"),
             unknown = dca::GetKey("<unknown>");
};

const Dirt::TerrainMaterial* GetTerrainMaterials()
{
    return MaterialManager::Get() ? MaterialManager::Get()->GetTerrainSource() : nullptr;
}

Math::Vector2f Flatten(const Math::Vector3f& v)
{
    return {v.x, v.z};
}

/// Above -180 and up to 180; 0 when either has no length.
float GetDegreesBetween(const Math::Vector2f& from, const Math::Vector2f& to)
{
    constexpr Math::Vector2f zero{0, 0};
    if (from == zero || to == zero)
    {
        return 0;
    }
    const float cross = Math::Cross(from, to);
    const float degrees = std::atan2(std::fabs(cross), Math::Dot(from, to)) * (180 / Math::Pi);
    return cross >= 0 ? degrees : -degrees;
}
}

VisBehaviour::VisBehaviour(Visual& visual)
    : mVisual(visual), mAnimatorVisual(dynamic_cast<AnimatorVisual*>(&visual))
{
    // It stays where it is until the simulation says something else.
    std::ranges::fill(mTransforms, visual.GetTransform());
    visual.SetBehaviour(this);
    if (!mAnimatorVisual)
    {
        return;
    }
    mTargets.BindContext(&mAnimatorVisual->GetContext());
    const dca::Data& data = mAnimatorVisual->GetData();
    const dca::Key state = BehaviourKeys::Get().terrainMaterial;
    if (GetTerrainMaterials() && data.GetDefinition().FindMachineIndex(state) >= 0)
    {
        mHasTerrainMaterialState = true;
        mTerrainMaterial = data.GetState(state);
    }
}

VisBehaviour::~VisBehaviour()
{
    SetContext(nullptr);
    if (mVisual.GetBehaviour() == this)
    {
        mVisual.SetBehaviour(nullptr);
    }
}

void VisBehaviour::SetContext(AnimatorUpdateContext* context)
{
    if (mContext)
    {
        mContext->Remove(this);
    }
    mContext = context;
}

void VisBehaviour::ScheduleCommit()
{
    if (mContext)
    {
        mContext->Add(this);
    }
}

void VisBehaviour::UpdateActionReasons()
{
    if (mAnimatorVisual)
    {
        mAnimatorVisual->UpdateActionReasons();
    }
}

// Each drawn frame ------------------------------------------------------------------------------------------

bool VisBehaviour::Update(float seconds)
{
    mVisual.SetTransform(GetInterpolatedTransform());
    if (mAnimatorVisual)
    {
        CountDownStates(seconds);
        InterpolateVariables(mContext ? mContext->fraction : 0);
        UpdateActionReasons();
    }
    return true;
}

Math::Matrix43f VisBehaviour::GetInterpolatedTransform() const
{
    const Math::Matrix43f &from = mTransforms[mPrevious], &to = mTransforms[mCurrent];
    if (!mIsMoving)
    {
        return to;
    }
    const float fraction = mContext ? mContext->fraction : 0, duration = mDurations[mCurrent];
    const float share = duration > 0 ? std::min(fraction / duration, 1.0f) : 1;
    Math::Quaternionf turn =
        Quaternion::Slerp(MathPrim::QuaternionFromMatrix(from), MathPrim::QuaternionFromMatrix(to), share);
    Quaternion::Normalize(turn); // between nearly equal headings it is too far off to be saved as a rotation
    return Matrix43::FromQuaternionTranslation(turn, from.row[3] + (to.row[3] - from.row[3]) * share);
}

void VisBehaviour::CountDownStates(float seconds)
{
    for (size_t i = 0; i < mDelayedStates.size();)
    {
        const DelayedState entry = mDelayedStates[i];
        if (entry.delay < seconds)
        {
            mDelayedStates[i] = mDelayedStates.back();
            mDelayedStates.pop_back();
            ApplyState(entry.state, entry.value);
        }
        else
        {
            mDelayedStates[i++].delay -= seconds;
        }
    }
}

void VisBehaviour::InterpolateVariables(float fraction)
{
    for (Variable& variable : mVariables)
    {
        ApplyVariable(variable, variable.values[mPrevious], variable.values[mCurrent], fraction);
    }
}

/// Angles take the shorter way round, and come out within their range.
void VisBehaviour::ApplyVariable(Variable& variable, float from, float to, float fraction)
{
    dca::Data& data = mAnimatorVisual->GetData();
    const std::span<const dca::DataBP::Variable> definitions = data.GetDefinition().GetVariables();
    const auto isKnown = [&] {
        return size_t(variable.definition) < definitions.size() &&
               definitions[size_t(variable.definition)].name == variable.name;
    };
    if (!isKnown()) // a model that was loaded anew may have other variables
    {
        variable.definition = data.GetDefinition().FindVariableIndex(variable.name);
        if (variable.definition < 0)
        {
            return;
        }
    }
    const dca::DataBP::Variable& definition = definitions[size_t(variable.definition)];
    const float range = definition.maximum - definition.minimum;
    float way = to - from;
    float value = from + way * fraction;
    if (definition.wraps && range > 0)
    {
        const float otherWay = way < 0 ? way + range : way - range;
        way = std::fabs(way) > std::fabs(otherWay) ? otherWay : way;
        value = from + way * fraction;
        value -= range * std::floor((value - definition.minimum) / range);
    }
    data.SetVariable(variable.name, value, &mAnimatorVisual->GetContext());
}

// Each frame of the simulation ------------------------------------------------------------------------------

bool VisBehaviour::Commit()
{
    mIsMoving = mTransforms[mCurrent] != mTransforms[mIncoming];
    bool isChanging = UpdateMotionVariables(mIsMoving);
    ApplyDueStates();
    for (DelayedState& entry : mDelayedStates)
    {
        entry.isDue = true;
    }

    mIncoming = std::exchange(mPrevious, std::exchange(mCurrent, mIncoming));
    if (mAnimatorVisual && !mAnimatorVisual->IsCarried())
    {
        mAnimatorVisual->UpdateBounds(mTransforms[mCurrent]);
    }
    mTransforms[mIncoming] = mTransforms[mCurrent];
    for (Variable& variable : mVariables)
    {
        variable.values[mIncoming] = variable.values[mCurrent];
        isChanging |= variable.values[mPrevious] != variable.values[mCurrent];
    }
    UpdateActionReasons();
    return isChanging;
}

void VisBehaviour::ApplyDueStates()
{
    for (size_t i = 0; i < mDelayedStates.size();)
    {
        const DelayedState entry = mDelayedStates[i];
        if (!entry.isDue)
        {
            ++i;
            continue;
        }
        mDelayedStates.erase(mDelayedStates.begin() + ptrdiff_t(i));
        ApplyState(entry.state, entry.value);
    }
}

/// From the way that has just been shown.
bool VisBehaviour::UpdateMotionVariables(bool isMoving)
{
    constexpr float leastVelocity = 0.01f;
    float velocity = 0, direction = 0, turnRate = 0;
    if (isMoving)
    {
        const Math::Matrix43f &from = mTransforms[mPrevious], &to = mTransforms[mCurrent];
        const Math::Vector3f way = to.row[3] - from.row[3];
        velocity = Math::Length(way) * mMotionScale;
        velocity = velocity < leastVelocity ? 0 : velocity;
        direction = GetDegreesBetween(Flatten(way), Flatten(to.row[2]));
        turnRate = GetDegreesBetween(Flatten(to.row[2]), Flatten(from.row[2])) * mMotionScale;
    }
    bool hasChanged = false;
    const auto send = [&](dca::Key name, float& sent, float value, bool interpolate) {
        if (std::exchange(sent, value) != value)
        {
            SetVariableValue(name, value, interpolate);
            hasChanged = true;
        }
    };
    const BehaviourKeys& keys = BehaviourKeys::Get();
    send(keys.velocity, mVelocity, velocity, isMoving);
    send(keys.direction, mDirection, direction, isMoving);
    send(keys.turnRate, mTurnRate, turnRate, true);
    return UpdateTerrainStates() || hasChanged;
}

/// True when it has come onto another material.
bool VisBehaviour::UpdateTerrainStates()
{
    const Dirt::TerrainMaterial* materials = mHasTerrainMaterialState ? GetTerrainMaterials() : nullptr;
    const CollisionSystem* collision =
        materials && World::Current() ? World::Current()->GetCollisionSystem() : nullptr;
    if (!collision)
    {
        return false;
    }
    const BehaviourKeys& keys = BehaviourKeys::Get();
    const Math::Vector3f& place = mTransforms[mCurrent].row[3];
    int surface = 0;
    const float height =
        collision->QueryTerrainHeight(place.x, place.z, CollisionSystem::GroundAndWater, &surface);
    const bool isOnWater = surface == CollisionSystem::WaterSurface;
    dca::Key material = keys.water;
    if (!isOnWater)
    {
        const uint8_t index = materials->GetMaterialAt(place.x, place.z);
        material = index == Dirt::TerrainMaterial::None ? keys.unknown : materials->GetMaterialKey(index);
    }
    ApplyState(keys.inWater, isOnWater && height >= place.y ? keys.yes : keys.no);
    const ra::Atmosphere* weather = MaterialManager::Get()->weather;
    ApplyState(keys.inRain, weather && weather->GetRain() > 0 ? keys.yes : keys.no);
    if (std::exchange(mTerrainMaterial, material) == material)
    {
        return false;
    }
    ApplyState(keys.terrainMaterial, material);
    return true;
}

// What the simulation says ----------------------------------------------------------------------------------

void VisBehaviour::SetTransform(const Math::Matrix43f& transform, bool interpolate, float duration)
{
    if (interpolate)
    {
        mTransforms[mIncoming] = transform;
        mDurations[mIncoming] = duration;
        ScheduleCommit();
        return;
    }
    std::ranges::fill(mTransforms, transform);
    std::ranges::fill(mDurations, duration);
    mVisual.SetTransform(transform);
    UpdateMotionVariables(false);
}

void VisBehaviour::SetVariable(dca::Key variable, float value, bool interpolate)
{
    if (!mAnimatorVisual)
    {
        return;
    }
    if (value != 0 && !std::isnormal(value))
    {
        dbTimeStampedTracefAux("Invalid value for VisBehaviour::SetVariable [%s].", dca::GetText(variable));
    }
    if (SetVariableValue(variable, value, interpolate) && interpolate)
    {
        ScheduleCommit();
    }
    UpdateActionReasons();
}

/// True when there is something to commit.
bool VisBehaviour::SetVariableValue(dca::Key name, float value, bool interpolate)
{
    if (!mAnimatorVisual)
    {
        return false;
    }
    auto variable = std::ranges::find(mVariables, name, &Variable::name);
    const bool isNew = variable == mVariables.end();
    if (isNew)
    {
        variable = mVariables.insert(variable, {name, -1, {}});
    }
    else if (interpolate)
    {
        return std::exchange(variable->values[mIncoming], value) != value;
    }
    std::ranges::fill(variable->values, value);
    ApplyVariable(*variable, value, value, 0);
    return isNew;
}

void VisBehaviour::SetState(dca::Key state, dca::Key value, float delay)
{
    if (delay > 0)
    {
        mDelayedStates.push_back({state, value, delay, false});
        ScheduleCommit();
        return;
    }
    // What was asked for earlier must not overwrite this later.
    while (!mDelayedStates.empty() && mDelayedStates.front().isDue)
    {
        const DelayedState entry = mDelayedStates.front();
        mDelayedStates.erase(mDelayedStates.begin());
        ApplyState(entry.state, entry.value);
    }
    ApplyState(state, value);
    UpdateActionReasons();
}

void VisBehaviour::ApplyState(dca::Key state, dca::Key value)
{
    if (mAnimatorVisual)
    {
        mAnimatorVisual->GetData().SetState(state, value, &mAnimatorVisual->GetContext());
    }
}

void VisBehaviour::SetEvent(dca::Key event)
{
    if (mAnimatorVisual)
    {
        mAnimatorVisual->GetData().SetEvent(event, &mAnimatorVisual->GetContext());
        UpdateActionReasons();
    }
}

void VisBehaviour::SetVisible(bool isVisible)
{
    if (std::exchange(mIsVisible, isVisible) == isVisible)
    {
        return;
    }
    Viz::Manager::Get()->SetObjectVisible(&mVisual, isVisible);
    if (mAnimatorVisual)
    {
        mAnimatorVisual->SetPhysicsEnabled(isVisible);
    }
}

void VisBehaviour::SetMotionScale(float scale)
{
    mMotionScale = scale;
    Viz::Manager::Get()->SetObjectVisible(&mVisual, mIsVisible);
}
