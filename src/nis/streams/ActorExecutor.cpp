#include "nis/streams/ActorExecutor.h"

#include <algorithm>

#include "dca/CommandDatabase.h"
#include "dca/Data.h"
#include "kits/calc/Text.h"
#include "kits/world/World.h"
#include "nis/playback/Player.h"
#include "renderanim/anim/Clip.h"
#include "renderanim/model/RenderModelInstance.h"
#include "simvis/AnimatorVisual.h"
#include "simvis/dispatch/AnimatorDispatch.h"
#include "simvis/vehicles/VehiclePhysics.h"
#include "viz/Manager.h"

namespace NIS
{
namespace
{
constexpr float PhysicsBlendSeconds = 0.2f;

/// While it lives, actions leave out what would not last: a jump in time must not fire every shot at once.
class NISAttachCommands
{
public:
    NISAttachCommands() { Notify(true); }
    ~NISAttachCommands() { Notify(false); }

private:
    static void Notify(bool isSuppressed)
    {
        const dca::CommandBPDatabase* commands = dca::CommandBPDatabase::Instance();
        for (const char* name :
             {"fx_attach", "fx_orphan", "splat_attach", "splat_orphan", "sound_attach", "sound_orphan"})
        {
            if (commands)
            {
                commands->SetFunctionSuppressed(name, isSuppressed);
            }
        }
    }
};

/// Takes an animation's time from the cinematic, and fades it in and out.
class ActorMotionModifier final : public ra::PlayState::Modifier
{
public:
    ActorMotionModifier(const Player& player, const EventAnimation& event)
        : mPlayer(player), mModel(event.resource.Get()), mStart(event.time), mBlendIn(event.blendIn),
          mBlendOut(event.blendOut)
    {}

    bool Update(ra::PlayState& state, float) override
    {
        const float time = mPlayer.GetCurrentTime() - mStart, length = ra::GetPlayStateDuration(state);
        if (mPlayer.GetState() == Player::Ended || (state.mode == ra::PlayOnce && time > length))
        {
            state.state = ra::PlayState::Done;
            return false;
        }
        state.weight = GetWeight(time, length);
        const bool isTimed = state.mode == ra::PlayOnce
                                 ? time < length
                                 : state.mode == ra::PlayClamp || state.mode == ra::PlayLoop;
        return time < 0 || !isTimed || state.SetTime(time);
    }

private:
    float GetWeight(float time, float length) const
    {
        const bool isComing = mBlendIn > 0 && time < mBlendIn,
                   isGoing = length - mBlendOut < time && time < length;
        const float in = isComing ? std::max(time, 0.0f) / mBlendIn : 1;
        const float out = isGoing ? (length - time) / mBlendOut : 1;
        return isComing && isGoing ? (in + out) / 2 : in * out;
    }

    const Player& mPlayer;
    const Inv::ResourceRef mModel; // which owns the animation
    const float mStart, mBlendIn, mBlendOut;
};

const raclip::SetVariableCmd* AsVariableCommand(const Event& event)
{
    const raclip::CmdBase* command = event.As<EventAnimCmd>()->command.get();
    return command && command->GetKind() == raclip::CmdBase::SetVariableKind
               ? static_cast<const raclip::SetVariableCmd*>(command)
               : nullptr;
}

/// The variable of this event heads for its next value among the later ones, if it has one.
void StartRamp(ActorInstance& actor, const Event& event, const raclip::SetVariableCmd& set,
               Channel::Keys later)
{
    std::erase_if(actor.ramps,
                  [&](const ActorInstance::Ramp& ramp) { return ramp.variable == set.variable; });
    for (const std::unique_ptr<Event>& other : later)
    {
        if (const auto* next = AsVariableCommand(*other); next && next->variable == set.variable)
        {
            if (other->time > event.time)
            {
                actor.ramps.push_back({set.variable, event.time, set.value, other->time, next->value});
            }
            return;
        }
    }
}

void ApplyExtraEvent(AnimatorVisual& visual, const EventKeyValue& event, float physicsBlend)
{
    Dictionary& names = GetKeyDictionary();
    if (event.key == names.GetKey("vehiclephysics") && visual.GetVehiclePhysics())
    {
        visual.GetVehiclePhysics()->SetEnabled(event.value != names.GetKey("false"), physicsBlend);
    }
    else if (event.key == names.GetKey("animatedbv"))
    {
        visual.SetBoundsTracking(event.value == names.GetKey("true"));
    }
}

void CaptureDcaState(const dca::Data& data, RemainInterface::EntityData& entity)
{
    for (const dca::DataBP::Machine& machine : data.GetDefinition().GetMachines())
    {
        entity.states.emplace_back(machine.name, data.GetState(machine.name));
    }
    for (const dca::DataBP::Variable& variable : data.GetDefinition().GetVariables())
    {
        entity.variables.emplace_back(variable.name, data.GetVariable(variable.name));
    }
}
}

ActorExecutor::ActorExecutor(const CollisionSystem* ground, AnimatorDispatch& dispatch, Player& player,
                             std::unique_ptr<RemainInterface> remain)
    : mGround(ground), mPlayer(player),
      mCommands(dispatch, [this](uint32_t streamId) { return FindActorVisual(streamId); }),
      mRemain(std::move(remain))
{}

VisualId ActorExecutor::FindActorVisual(uint32_t streamId) const
{
    const StreamInstance* actor = mPlayer.GetInstance(ActorStreamInfo::Kind(), streamId);
    return actor ? static_cast<const ActorInstance*>(actor)->visual : 0;
}

// Where they stand ------------------------------------------------------------------------------------------

std::optional<Math::Matrix43f> ActorExecutor::EvaluateTransform(const ActorInstance& actor, float time) const
{
    const TransformController* controller = actor.GetStream().GetTransformController();
    if (!controller)
    {
        return std::nullopt;
    }
    Math::Matrix43f transform = controller->Evaluate(time);
    if (Math::Vector3f& position = transform.row[3]; mGround && actor.GetInfo().snap)
    {
        position.y = mGround->QueryTerrainHeight(position.x, position.z, CollisionSystem::Ground);
    }
    return transform;
}

/// Makes the visual when it is missing. False when there is still none.
bool ActorExecutor::Place(ActorInstance& actor, float time, bool interpolate)
{
    const std::optional<Math::Matrix43f> transform = EvaluateTransform(actor, time);
    if (transform && actor.visual)
    {
        mCommands.GetDispatch().SetTransform(actor.visual, &*transform, interpolate, 1);
    }
    else if (transform)
    {
        actor.visual = mCommands.CreateVisual(actor.GetInfo().blueprint, *transform,
                                              mPlayer.GetInterpolation(), mPlayer.GetFrameRate());
    }
    return actor.visual != 0;
}

void ActorExecutor::Stop()
{
    mCommands.ForgetActions();
    mRemaining.clear(); // a cinematic that was dropped has handed no actor over
}

void ActorExecutor::Start(StreamInstance& instance)
{
    Place(static_cast<ActorInstance&>(instance), mPlayer.GetCurrentTime(), false);
}

// All actors are there before the first is directed: they may be each other's targets.
void ActorExecutor::UpdateTransform(float time, StreamInstance& instance, bool isAtOnce)
{
    Place(static_cast<ActorInstance&>(instance), time, !isAtOnce);
}

// What they do ----------------------------------------------------------------------------------------------

void ActorExecutor::Update(const Step& step, StreamInstance& instance)
{
    // The visual glides from the frame before to the one that it is given, by the step's fraction.
    auto& actor = static_cast<ActorInstance&>(instance);
    if (step.newFrame && Place(actor, step.frameTime, true))
    {
        // Rounding may leave the step a hair short of the frame that it has passed.
        const float to = std::max({step.toTime, step.previousFrameTime, actor.playedUntil});
        RunEvents(actor, to);
        RunSwitches(actor, to, PhysicsBlendSeconds);
    }
}

void ActorExecutor::SetTime(float time, StreamInstance& instance)
{
    if (auto& actor = static_cast<ActorInstance&>(instance); Place(actor, time, true))
    {
        Jump(actor, time, 0);
    }
}

// An actor's events lag behind the player's frames, so it goes on from where it is itself.
void ActorExecutor::SkipToEnd(float, float to, StreamInstance& instance)
{
    if (auto& actor = static_cast<ActorInstance&>(instance); Place(actor, to, false))
    {
        Jump(actor, to, PhysicsBlendSeconds);
    }
}

void ActorExecutor::Jump(ActorInstance& actor, float time, float physicsBlend)
{
    {
        const NISAttachCommands quiet;
        RunEvents(actor, time);
    }
    RunSwitches(actor, time, physicsBlend);
}

void ActorExecutor::RunEvents(ActorInstance& actor, float to)
{
    const Channel::Keys events = actor.GetInfo().GetEvents(ActorStreamInfo::Commands, EventKind::AnimCmd);
    for (; actor.nextCommand < events.size(); ++actor.nextCommand)
    {
        const EventAnimCmd& event = *events[actor.nextCommand]->As<EventAnimCmd>();
        const EventTiming timing =
            ClassifyEventTime(event.time, actor.playedUntil, to, mPlayer.GetFrameRate());
        if (timing == AfterWindow)
        {
            break;
        }
        if (const raclip::SetVariableCmd* set = AsVariableCommand(event))
        {
            StartRamp(actor, event, *set, events.subspan(actor.nextCommand + 1));
        }
        if (event.command && timing == InsideWindow)
        {
            mCommands.ApplyCommand(*event.command, actor.visual);
        }
    }
    for (const ActorInstance::Ramp& ramp : actor.ramps)
    {
        const float share = std::clamp((to - ramp.fromTime) / (ramp.toTime - ramp.fromTime), 0.0f, 1.0f);
        mCommands.GetDispatch().SetVariable(actor.visual, ramp.variable,
                                            (1 - share) * ramp.fromValue + share * ramp.toValue, true);
    }
}

/// The other three channels. With them the actor has been played up to that time.
void ActorExecutor::RunSwitches(ActorInstance& actor, float to, float physicsBlend)
{
    const ActorStreamInfo& info = actor.GetInfo();
    const float from = std::exchange(actor.playedUntil, to), rate = mPlayer.GetFrameRate();
    const EventBool* last = nullptr;
    info.ForEventsInWindow<EventBool>(info.Visibility, from, to, rate,
                                      [&](const EventBool& event) { last = &event; });
    if (last)
    {
        mCommands.GetDispatch().SetVisible(actor.visual, last->value);
    }
    if (AnimatorVisual* visual = mCommands.FindAnimatorVisual(actor.visual))
    {
        info.ForEventsInWindow<EventKeyValue>(info.Extra, from, to, rate, [&](const EventKeyValue& event) {
            ApplyExtraEvent(*visual, event, physicsBlend);
        });
        info.ForEventsInWindow<EventAnimation>(
            info.CustomAnimations, from, to, rate,
            [&](const EventAnimation& event) { PlayCustomAnimation(actor, *visual, event); });
    }
}

void ActorExecutor::PlayCustomAnimation(ActorInstance& actor, AnimatorVisual& visual,
                                        const EventAnimation& event) const
{
    if (!std::exchange(actor.hasCustomAnimations, true))
    {
        // Such an animation may carry the model anywhere, and is meant to be seen in full detail.
        visual.SetBoundsTracking(true);
        Viz::Manager::Get()->AddForcedUpdate(&visual);
        visual.lodDistanceOverride = 1;
    }
    auto* model = event.resource.Get().Data<ra::RenderModel>();
    if (!model)
    {
        return;
    }
    const char* name = Dictionary::Instance().GetString(event.animation);
    const ra::Anim* anim = model->GetBag().anims.Find(name);
    if (!anim)
    {
        dbWarningfAux(WarningChannel, "NIS unable to find %s animation in %s", name, model->GetName());
        return;
    }
    ra::PlayStateHandle handle;
    if (ra::PlayState* state =
            visual.GetInstance().GetPlayList().Play({.anim = anim, .mode = event.mode}, 1, handle))
    {
        auto modifier = std::make_unique<ActorMotionModifier>(mPlayer, event);
        modifier->Update(*state, 0);
        state->AddModifier(std::move(modifier));
        actor.customAnimations.push_back(handle);
    }
}

// Who stays -------------------------------------------------------------------------------------------------

void ActorExecutor::DoAtEnd(float time, StreamInstance& instance)
{
    auto& actor = static_cast<ActorInstance&>(instance);
    const ActorStreamInfo& info = actor.GetInfo();
    AnimatorVisual* visual = mCommands.FindAnimatorVisual(actor.visual);
    if (info.remain && actor.visual)
    {
        mRemaining.push_back({info.GetName(),
                              info.blueprint,
                              actor.visual,
                              actor.GetStream().GetTransformController()->Evaluate(time),
                              info.remainInfo,
                              {},
                              {}});
        if (visual)
        {
            CaptureDcaState(visual->GetData(), mRemaining.back());
        }
    }
    if (visual)
    {
        actor.StopCustomAnimations();
        visual->SetBoundsTracking(false);
        Viz::Manager::Get()->RemoveForcedUpdate(visual);
        visual->lodDistanceOverride = -1;
    }
}

void ActorExecutor::ProcessRemain(std::span<const SquadRecord> squads)
{
    const std::vector<RemainInterface::EntityData> entities = std::exchange(mRemaining, {});
    if (!mRemain || entities.empty())
    {
        return;
    }
    std::vector<SquadRecord> named;
    std::ranges::copy_if(squads, std::back_inserter(named), [&](const SquadRecord& squad) {
        return std::ranges::any_of(
            entities, [&](const auto& entity) { return StrEqualNoCase(entity.info.squadName, squad.name); });
    });
    std::vector<VisualId> adopted;
    mRemain->CreateRemainingActors(entities, named, adopted);

    std::vector<StreamInstance*> actors;
    mPlayer.CollectInstances(ActorStreamInfo::Kind(), actors);
    for (StreamInstance* actor : actors)
    {
        if (VisualId& visual = static_cast<ActorInstance*>(actor)->visual;
            std::ranges::count(adopted, visual) > 0)
        {
            visual = 0;
        }
    }
}
}
