#include "nis/clips/NISRecorder.h"

#include <algorithm>

#include "dca/Data.h"
#include "dca/KeyText.h"
#include "kits/calc/Text.h"
#include "kits/calc/Vector.h"
#include "kits/core/DebugRender.h"
#include "kits/core/LogFile.h"
#include "kits/fault/Fault.h"
#include "kits/world/Entity.h"
#include "kits/world/Squad.h"
#include "simvis/AnimatorVisual.h"
#include "simvis/dispatch/AnimatorDispatch.h"
#include "simvis/dispatch/AnimatorImp.h"

namespace
{
bool IsNamed(dca::Key key)
{
    return !dca::GetText(key).empty();
}

bool HasUIActionPrefix(std::string_view text)
{
    constexpr std::string_view prefix = "ui\\";
    return StrEqualNoCase(text.substr(0, prefix.size()), prefix);
}
}

bool NIS::UIActionFilter::Filter(dca::Key action) const
{
    return HasUIActionPrefix(dca::GetText(action));
}

bool NIS::ObjectCollisionFilter::Filter(dca::Key action) const
{
    return dca::GetText(action) == "object_collision";
}

void NISRecorder::Install(uint32_t framesPerSecond)
{
    if (AnimatorDispatch* dispatch = AnimatorDispatch::Get())
    {
        auto recorder = std::make_unique<NISRecorder>(framesPerSecond);
        recorder->AddFilter(std::make_unique<NIS::UIActionFilter>());
        recorder->AddFilter(std::make_unique<NIS::ObjectCollisionFilter>());
        dispatch->AddListener("NIS", std::move(recorder));
    }
}

void NISRecorder::Remove()
{
    if (AnimatorDispatch* dispatch = AnimatorDispatch::Get())
    {
        dispatch->RemoveNISListener();
    }
}

NISRecorder* NISRecorder::Find()
{
    const AnimatorDispatch* dispatch = AnimatorDispatch::Get();
    return dispatch ? dynamic_cast<NISRecorder*>(dispatch->GetNISListener()) : nullptr;
}

// Tracks ----------------------------------------------------------------------------------------------------

Clip& NISRecorder::NeedClip()
{
    if (!mClip)
    {
        mClip = std::make_unique<Clip>();
        mClip->framesPerSecond = mFramesPerSecond;
    }
    return *mClip;
}

ClipTrack& NISRecorder::FindOrAddTrack(Visual& visual)
{
    ClipTrack*& track = mTracks[&visual];
    if (!track)
    {
        const char* name = visual.GetName();
        track = &NeedClip().AddTrack(mNextTrackNumber++, name && *name ? name : "<unknown>");
    }
    return *track;
}

void NISRecorder::AddEntities(std::span<Entity* const> entities)
{
    int count = 0;
    for (const Entity* entity : entities)
    {
        Visual* visual = AnimatorImp::GetVisual(entity->GetAnimator());
        if (!visual)
        {
            continue;
        }
        auto& notes = FindOrAddTrack(*visual).notes;
        notes = {{"ebpname", entity->GetBlueprintName()}}; // scripts may add it again and again
        if (const Squad* squad = entity->GetSquad())
        {
            notes.emplace_back("sbpname", squad->GetBlueprintName());
            notes.emplace_back("squadname", Fault::Format("%d_Squad", squad->GetID()));
        }
        ++count;
    }
    dbTimeStampedTracefAux("%d Objects added to recording\n", count);
}

void NISRecorder::StartRecording()
{
    if (std::exchange(mIsRecording, true))
    {
        return;
    }
    mTime = 0;
    AddMessage("Recording Started");
    NeedClip();
    for (const auto& [visual, track] : mTracks)
    {
        track->Clear();
        track->transforms.SetKey(0, visual->GetTransform(), false);
        RecordPresentValues(*visual);
    }
}

void NISRecorder::RecordPresentValues(Visual& visual)
{
    const auto* animated = dynamic_cast<const AnimatorVisual*>(&visual);
    if (!animated)
    {
        return;
    }
    const dca::Data& data = animated->GetData();
    for (const dca::DataBP::Machine& machine : data.GetDefinition().GetMachines())
    {
        Record<raclip::SetStateCmd>(&visual, machine.name, data.GetState(machine.name));
    }
    for (const dca::DataBP::Variable& variable : data.GetDefinition().GetVariables())
    {
        Record<raclip::SetVariableCmd>(&visual, variable.name, data.GetVariable(variable.name), true);
    }
}

void NISRecorder::AutoSave()
{
    if (!std::exchange(mIsRecording, false))
    {
        return;
    }
    AddMessage("Recording Stopped");
    const std::string path = LogFile::MakeFilename("autosave", "clip");
    const std::string text = Fault::Format(
        ClipFile::Save(path, *mClip) ? "Clip '%s' auto-saved" : "Tried to autosave clip '%s' but FAILED!",
        path);
    dbTimeStampedTracefAux("%s", text);
    AddMessage(text);
}

// What it hears ---------------------------------------------------------------------------------------------

ClipTrack* NISRecorder::FindRecordedTrack(Visual* visual) const
{
    const auto found = mIsRecording ? mTracks.find(visual) : mTracks.end();
    return found == mTracks.end() ? nullptr : found->second;
}

template<class Command, class... A> void NISRecorder::Record(Visual* visual, const A&... fields)
{
    if (ClipTrack* track = FindRecordedTrack(visual))
    {
        track->commands.push_back(std::make_unique<Command>(mTime, fields...));
    }
}

void NISRecorder::Update(float seconds)
{
    mTime += mIsRecording ? seconds : 0;
}

void NISRecorder::SetTransform(VisualId, Visual* visual, const Math::Matrix43f* transform, bool interpolate,
                               float)
{
    if (ClipTrack* track = FindRecordedTrack(visual); track && transform)
    {
        track->transforms.SetKey(mTime, *transform, interpolate);
    }
}

void NISRecorder::SetEvent(VisualId, Visual* visual, dca::Key event)
{
    Record<raclip::SetEventCmd>(visual, event);
}

void NISRecorder::SetState(VisualId, Visual* visual, dca::Key state, dca::Key value, float)
{
    if (mIsRecording && IsNamed(state) && IsNamed(value))
    {
        Record<raclip::SetStateCmd>(visual, state, value);
    }
}

void NISRecorder::SetVariable(VisualId, Visual* visual, dca::Key variable, float value, bool interpolate)
{
    if (mIsRecording && IsNamed(variable))
    {
        Record<raclip::SetVariableCmd>(visual, variable, value, interpolate);
    }
}

void NISRecorder::ActionStarted(VisualId id, Visual* visual, dca::Key action, uint8_t option, int actionId)
{
    if (!FindRecordedTrack(visual) || !IsNamed(action) ||
        std::ranges::any_of(mFilters, [action](const auto& filter) { return filter->Filter(action); }))
    {
        return;
    }
    const auto entry = mActionIndexes.try_emplace({id, actionId}, int32_t(mActionIndexes.size())).first;
    Record<raclip::StartActionCmd>(visual, action, option, entry->second);
}

void NISRecorder::StopAction(VisualId id, Visual* visual, int actionId)
{
    if (const auto entry = mActionIndexes.find({id, actionId});
        actionId != 0 && entry != mActionIndexes.end())
    {
        Record<raclip::StopActionCmd>(visual, entry->second);
    }
}

void NISRecorder::SetActionParameter(VisualId, Visual* visual, dca::Key parameter, dca::Key value)
{
    if (mIsRecording && IsNamed(parameter) && IsNamed(value))
    {
        Record<raclip::SetActionParameterCmd>(visual, parameter, value);
    }
}

void NISRecorder::SetTargetVisual(VisualId id, Visual* visual, dca::Key target, VisualId,
                                  Visual* targetVisual)
{
    const ClipTrack* targetTrack = FindRecordedTrack(targetVisual);
    if (!targetTrack)
    {
        SetTargetTransform(id, visual, target, &targetVisual->GetTransform());
    }
    else if (IsNamed(target))
    {
        Record<raclip::SetTargetVisual>(visual, target, targetTrack->id);
    }
}

void NISRecorder::SetTargetTransform(VisualId, Visual* visual, dca::Key target,
                                     const Math::Matrix43f* transform)
{
    if (mIsRecording && transform && IsNamed(target))
    {
        Record<raclip::SetTargetTransform>(visual, target, *transform);
    }
}

// On the screen ---------------------------------------------------------------------------------------------

void NISRecorder::AddMessage(std::string text)
{
    constexpr size_t mostLines = 4;
    mMessages.push_back(std::move(text));
    if (mMessages.size() > mostLines)
    {
        mMessages.pop_front();
    }
}

void NISRecorder::DrawStatus() const
{
    using namespace DebugRender;
    constexpr Colour white = 0xFFFFFFFF;
    constexpr float top = 0.8f, lineHeight = 0.035f;
    if (mTracks.empty())
    {
        return;
    }
    const char* status = mIsRecording ? "Recording" : "Waiting to Record";
    for (const auto& [visual, track] : mTracks)
    {
        Draw(Text3D{visual->GetTransform().row[3] + V3{0, visual->height, 0}, status, white}, GlobalFrame);
    }
    const std::string summary = Fault::Format("%d Total Entities in Clip.  %s.", int(mTracks.size()), status);
    Draw(Text2D{0, top, summary.c_str(), white}, GlobalFrame);
    for (float line = 1; const std::string& message : mMessages)
    {
        Draw(Text2D{0, top + lineHeight * line++, message.c_str(), white}, GlobalFrame);
    }
}
