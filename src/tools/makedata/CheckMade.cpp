#include "kits/vault/FilePath.h"
#include "nis/playback/Cinematic.h"
#include "nis/streams/StreamKinds.h"
#include "renderanim/anim/Clip.h"
#include "renderanim/anim/MatrixAnim.h"
#include "renderanim/model/ModelFiles.h"
#include "renderanim/model/RenderModel.h"
#include "tools/makedata/Check.h"
#include "tools/makedata/Models.h"

namespace
{
void CheckModel(MissingList& missing, const ra::RenderModel& model, const std::string& path)
{
    const auto expectAction = [&](dca::Key name) {
        if (name != dca::Key::INVALID && !model.GetActions().FindAction(name))
        {
            missing.ExpectAction(dca::GetString(name), path);
        }
    };
    for (size_t i = 0; i < model.GetBehaviours().GetBehaviourCount(); ++i)
    {
        expectAction(model.GetBehaviours().GetBehaviour(i).startAction);
        expectAction(model.GetBehaviours().GetBehaviour(i).stopAction);
    }
    for (size_t i = 0; i < model.GetAnimEvents().GetAnimEventCount(); ++i)
    {
        expectAction(model.GetAnimEvents().GetAnimEvent(i).action);
    }
    for (uint32_t i = 0; i < model.GetBag().anims.GetCount(); ++i)
    {
        const auto* anim = dynamic_cast<const ra::MatrixAnim*>(model.GetBag().anims.Get(i));
        if (anim && model.GetData().FindVariableIndex(anim->GetDrive().variable) < 0)
        {
            missing.Add(std::string("variable ") + dca::GetString(anim->GetDrive().variable),
                        std::string("the animation ") + anim->GetName() + " of " + path);
        }
    }
}

void CheckEvent(MissingList& missing, const NIS::Event& event, const std::string& path)
{
    if (const auto* sound = event.As<NIS::EventSound>())
    {
        missing.ExpectSound(sound->soundName, path);
    }
    else if (const auto* animator = event.As<NIS::EventAnimCmd>())
    {
        if (const auto* start = dynamic_cast<const raclip::StartActionCmd*>(animator->command.get()))
        {
            missing.ExpectAction(dca::GetString(start->action), path);
        }
    }
}

void CheckStream(MissingList& missing, const NIS::StreamInfo& info, const std::string& path)
{
    if (std::string effect; info.GetParameter("fxname", effect))
    {
        missing.ExpectEffect(effect, path);
    }
    if (std::string model; info.GetParameter("blueprint", model))
    {
        constexpr std::string_view folder = "art\\models\\";
        missing.ExpectModel(model.substr(std::min(folder.size(), model.size())), path);
    }
    for (uint32_t i = 0; i < info.GetControllerCount(); ++i)
    {
        const NIS::Controller* controller = info.GetSlot(i);
        if (const NIS::Channel* channel = controller ? controller->GetChannel() : nullptr)
        {
            for (const std::unique_ptr<NIS::Event>& event : channel->GetKeys())
            {
                CheckEvent(missing, *event, path);
            }
        }
    }
}
}

void CheckModels(MissingList& missing)
{
    const ModelLibrary library;
    for (const std::string& path : FilePath::FindFiles("Data:Art/Models/*.mdq", true, 2))
    {
        if (const std::unique_ptr<ra::RenderModel> model = ra::RMLoad(path.c_str()))
        {
            CheckModel(missing, *model, path);
        }
        else
        {
            missing.AddFault(path + " can't be read");
        }
    }
}

void CheckCinematics(MissingList& missing)
{
    const ModelLibrary library;
    StreamManager factories;
    NIS::RegisterStreamKinds(factories, nullptr);
    for (const std::string& path : FilePath::FindFiles("Data:Scenarios/*.nis", true, 2))
    {
        const std::unique_ptr<NIS::Cinematic> cinematic = NIS::LoadCinematic(path, factories);
        if (!cinematic)
        {
            missing.AddFault(path + " can't be read");
            continue;
        }
        for (const NIS::Cinematic::KindGroup& group : cinematic->GetKindGroups())
        {
            for (const NIS::Stream* stream : group.streams)
            {
                CheckStream(missing, stream->GetInfo(), path);
            }
        }
    }
}
