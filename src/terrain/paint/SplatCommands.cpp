#include "terrain/paint/SplatCommands.h"

#include "dca/Action.h"
#include "dca/CommandDatabase.h"
#include "dca/Context.h"
#include "dca/KeyText.h"
#include "terrain/paint/MarkPlacement.h"
#include "terrain/paint/RenderCompositeSplats.h"

namespace Dirt::TT
{
namespace
{
using SplatLink = std::weak_ptr<RenderCompositeSplats>;

/// Keeps a splat until its time is up or its action ends, and hides it with its object.
class SplatHolderUpdate : public dca::Context::UpdateBinding
{
public:
    /// 0 seconds: no limit.
    SplatHolderUpdate(SplatLink compositor, SplatHandle splat, float seconds)
        : mCompositor(std::move(compositor)), mSplat(splat), mRemaining(seconds)
    {}
    ~SplatHolderUpdate() override { SplatHolderUpdate::Stop(); }

    bool Update(dca::Context&, float seconds) override
    {
        if (mRemaining != 0 && (mRemaining -= seconds) <= 0)
        {
            Stop();
        }
        return !mCompositor.expired();
    }

    void Notify(uint8_t isVisible) override
    {
        if (const auto compositor = mCompositor.lock())
        {
            if (isVisible)
            {
                compositor->RemoveFlags(mSplat, MarkHidden);
            }
            else
            {
                compositor->AddFlags(mSplat, MarkHidden);
            }
        }
    }

    void Stop() override
    {
        if (const auto compositor = std::exchange(mCompositor, {}).lock())
        {
            compositor->DestroySplat(mSplat);
        }
    }

protected:
    SplatLink mCompositor; // empty once the splat is gone
    SplatHandle mSplat;

private:
    float mRemaining;
};

/// Also keeps it under its markers.
class SplatMarkerUpdate : public SplatHolderUpdate
{
public:
    SplatMarkerUpdate(SplatLink compositor, SplatHandle splat, float seconds, const MarkPlacement& placement)
        : SplatHolderUpdate(std::move(compositor), splat, seconds), mPlacement(placement)
    {}

    bool Update(dca::Context& context, float seconds) override
    {
        if (!SplatHolderUpdate::Update(context, seconds))
        {
            return false;
        }
        const auto compositor = mCompositor.lock();
        SplatInfo old;
        if (!mIsVisible || !compositor->GetInfo(mSplat, old))
        {
            return true;
        }
        SplatInfo info = old;
        mPlacement.Locate(context, MarkPlacement::AxisX, info.position, info.angle);
        info.flags &= ~MarkHidden;
        if (info.position != old.position || info.angle != old.angle || info.flags != old.flags)
        {
            compositor->SetInfo(mSplat, info); // not for an object that stands: it repaints the ground
        }
        return true;
    }

    /// It shows again with the next update, which knows where.
    void Notify(uint8_t isVisible) override
    {
        mIsVisible = isVisible != 0;
        if (!mIsVisible)
        {
            SplatHolderUpdate::Notify(0);
        }
    }

private:
    MarkPlacement mPlacement;
    bool mIsVisible = true;
};

class SplatCommand : public dca::CommandFunction
{
public:
    SplatCommand(SplatLink compositor, bool attaches)
        : mCompositor(std::move(compositor)), mAttaches(attaches)
    {}

    unsigned GetParameterCount() const override { return MarkParameterCount; }

    const char* GetParameterName(unsigned index) const override
    {
        if (index >= GetParameterCount())
        {
            dbFatal(__FILE__, __LINE__, "Invalid parameter index [%d] for 'splat_attach'", index);
        }
        return MarkParameterNames[index];
    }

    void Execute(const dca::CommandParameters& parameters, float, dca::Context* context, dca::Data*) override
    {
        const auto compositor = mCompositor.lock();
        if (!compositor || !context)
        {
            return;
        }
        const MarkPlacement placement(parameters, *context);
        Math::Vector2f position;
        float angle;
        placement.Locate(*context, MarkPlacement::AxisX, position, angle);
        const float size = DrawMarkSize(parameters, *context), seconds = parameters.GetNumber(MarkDuration);
        const MarkFlips flips = DrawMarkFlips(parameters);
        const SplatHandle splat =
            compositor->CreateSplatAt(std::string(dca::GetText(parameters.GetKey(MarkName))), position,
                                      {size, size}, angle, 0xFFFFFFFF, flips.x, flips.y, true, true);
        if (!mAttaches && seconds == 0 && !context->GetCurrentAllowsLooping())
        {
            return; // no action that could end: it stays for the rest of the match
        }
        std::unique_ptr<SplatHolderUpdate> binding =
            mAttaches ? std::make_unique<SplatMarkerUpdate>(mCompositor, splat, seconds, placement)
                      : std::make_unique<SplatHolderUpdate>(mCompositor, splat, seconds);
        binding->Notify(context->IsValid());
        context->AddUpdateBinding(std::move(binding), seconds == 0);
    }

    bool Precache(const dca::Command& command, const char* source) override
    {
        const std::string name(dca::GetText(dca::CommandParameters(command, nullptr).GetKey(MarkName)));
        const auto compositor = mCompositor.lock();
        if (compositor && !compositor->PrecacheTexture(name))
        {
            dbWarningfAux(ArtChannel,
                          "PRECACHE ERROR -- splat_attach : Unable to precache splat[%s] from source[%s]",
                          name, source);
            return false;
        }
        return true;
    }

private:
    SplatLink mCompositor;
    bool mAttaches;
};
}

SplatCommands::SplatCommands(RenderCompositeSplats& compositor)
    : mCompositor(&compositor, [](RenderCompositeSplats*) {})
{
    if (dca::CommandBPDatabase::Instance())
    {
        mCommands.Add("splat_attach", std::make_unique<SplatCommand>(mCompositor, true));
        mCommands.Add("splat_orphan", std::make_unique<SplatCommand>(mCompositor, false));
    }
}

SplatCommands::~SplatCommands()
{
    mCommands.Unregister();
}
}
