#include "terrain/cover/DecalCommandFunction.h"

#include "dca/CommandGroup.h"
#include "dca/Context.h"
#include "dca/KeyText.h"
#include "terrain/cover/DecalManager.h"
#include "terrain/paint/MarkPlacement.h"

namespace Dirt
{
namespace
{
enum DecalParameter : unsigned
{
    DecalWidth = TT::MarkParameterCount,
    DecalHeight,
    DecalParameterCount
};

/// Keeps a decal for a time, or while its action runs.
class DecalHolderUpdate : public dca::Context::UpdateBinding
{
public:
    DecalHolderUpdate(const DecalHandle& decal, float seconds) : mDecal(decal), mSecondsLeft(seconds) {}
    ~DecalHolderUpdate() override { DecalHolderUpdate::Stop(); }

    bool Update(dca::Context&, float seconds) override
    {
        if (mSecondsLeft != 0 && (mSecondsLeft -= seconds) <= 0)
        {
            Stop();
        }
        return GetManager() != nullptr;
    }
    void Notify(uint8_t) override {}
    void Stop() override
    {
        if (DecalManager* manager = GetManager())
        {
            manager->DestroyDecal(mDecal);
        }
        mManager.reset();
    }

protected:
    /// Null once the decal or its manager is gone.
    DecalManager* GetManager() const { return mManager.lock().get(); }

    const DecalHandle mDecal;

private:
    std::weak_ptr<DecalManager> mManager = DecalManager::GetCurrent()->GetLink();
    float mSecondsLeft; // 0: no end
};

/// Also keeps it under the markers of its object, and hides it with that.
class DecalMarkerUpdate final : public DecalHolderUpdate
{
public:
    DecalMarkerUpdate(const DecalHandle& decal, float seconds, const TT::MarkPlacement& placement)
        : DecalHolderUpdate(decal, seconds), mPlacement(placement)
    {}

    bool Update(dca::Context& context, float seconds) override
    {
        const bool goesOn = DecalHolderUpdate::Update(context, seconds);
        if (goesOn && mIsVisible)
        {
            Math::Vector2f position;
            float angle;
            mPlacement.Locate(context, TT::MarkPlacement::AxisZ, position, angle);
            GetManager()->SetPosition(mDecal, position);
            GetManager()->SetAngle(mDecal, angle);
            GetManager()->RemoveFlags(mDecal, TT::MarkHidden);
        }
        return goesOn;
    }

    void Notify(uint8_t isVisible) override
    {
        mIsVisible = isVisible;
        if (!isVisible && GetManager())
        {
            GetManager()->AddFlags(mDecal, TT::MarkHidden);
        }
    }

private:
    TT::MarkPlacement mPlacement;
    bool mIsVisible = true;
};

class DecalCommand final : public dca::CommandFunction
{
public:
    explicit DecalCommand(bool attaches) : mAttaches(attaches) {}

    unsigned GetParameterCount() const override { return DecalParameterCount; }

    const char* GetParameterName(unsigned index) const override
    {
        if (index >= DecalParameterCount)
        {
            dbFatal(__FILE__, __LINE__, "Invalid parameter index [%d] for 'decal_attach'", index);
        }
        if (index == TT::MarkName)
        {
            return "decal";
        }
        if (index == DecalWidth)
        {
            return "width";
        }
        if (index == DecalHeight)
        {
            return "height";
        }
        return TT::MarkParameterNames[index];
    }

    void Execute(const dca::CommandParameters& parameters, float, dca::Context* context, dca::Data*) override
    {
        DecalManager* manager = DecalManager::GetCurrent();
        if (!manager || !context || (!context->IsValid() && !mAttaches))
        {
            return;
        }
        const char* name = dca::GetText(parameters.GetKey(TT::MarkName)).data();
        const float seconds = parameters.GetNumber(TT::MarkDuration);
        if (seconds == 0 && !mAttaches)
        {
            dbWarningfAux(ArtChannel, "Decal [%s] orphaned with '0' duration (infinity).  Killing it.", name);
            return;
        }
        const TT::MarkPlacement placement(parameters, *context);
        Math::Vector2f position;
        float angle;
        placement.Locate(*context, TT::MarkPlacement::AxisZ, position, angle);
        const float size = TT::DrawMarkSize(parameters, *context);
        const auto getSide = [&](unsigned index) {
            const dca::Key key = parameters.GetKey(index);
            return key == dca::Key::INVALID || dca::GetText(key) == "default" ? size
                                                                              : parameters.GetNumber(index);
        };
        const TT::MarkFlips flips = TT::DrawMarkFlips(parameters);
        const DecalHandle decal = manager->CreateDecal(
            name, position, {getSide(DecalWidth), getSide(DecalHeight)}, angle, flips.x, flips.y, 0xFFFFFFFF);
        if (!decal)
        {
            return;
        }
        std::unique_ptr<DecalHolderUpdate> binding =
            mAttaches ? std::make_unique<DecalMarkerUpdate>(decal, seconds, placement)
                      : std::make_unique<DecalHolderUpdate>(decal, seconds);
        binding->Notify(context->IsValid());
        if (!context->AddUpdateBinding(std::move(binding), seconds == 0))
        {
            dbTimeStampedTracefAux(
                "Unable to bind updater for decal [%s].  It could be infinite on a fire-n-forget action.",
                name);
        }
    }

    bool Precache(const dca::Command& command, const char* source) override
    {
        const char* name =
            dca::GetText(command.values.empty() ? dca::Key::INVALID : command.values.front().literal).data();
        DecalManager* manager = DecalManager::GetCurrent();
        if (manager && !manager->PrecacheTexture(name))
        {
            dbWarningfAux(ArtChannel,
                          "PRECACHE ERROR -- decal_attach : Unable to precache decal[%s] from source[%s]",
                          name, source);
            return false;
        }
        return true;
    }

private:
    bool mAttaches;
};
}

void RegisterDecalCommands(dca::CommandGroup& group)
{
    if (dca::CommandBPDatabase::Instance())
    {
        group.Add("decal_attach", std::make_unique<DecalCommand>(true));
        group.Add("decal_orphan", std::make_unique<DecalCommand>(false));
    }
}
}
