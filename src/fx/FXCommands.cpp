#include "fx/FXCommands.h"

#include "dca/Context.h"
#include "fx/FXManager.h"
#include "fx/FXTransformer.h"
#include "fx/data/FXObject.h"
#include "kits/calc/Vector.h"
#include "kits/fault/Fault.h"

namespace
{
/// What a binding is made from.
struct StartedEffect
{
    FXHandle effect;
    const FX_Transformer& transformer;
    bool isVisible, stopsWithMarker;
};

/// Ties an effect to the action that started it, for as long as the effect lives.
class FXBinding : public dca::Context::UpdateBinding
{
public:
    explicit FXBinding(const FXHandle& effect) : mEffect(effect) {}

    /// An object that vanishes deletes its bindings without a word; a loop would go on for ever.
    ~FXBinding() override
    {
        if (mEffect.IsLooping())
        {
            Kill();
        }
    }

protected:
    /// There is one while the effect lives.
    static FXObjectManagerInterface& GetObjects() { return FXManager::Instance()->GetObjectManager(); }

    void Kill() const
    {
        if (!mEffect.IsNull())
        {
            mEffect.Kill(GetObjects());
        }
    }

    void SetVisible(bool isVisible) const
    {
        if (mEffect.IsNull())
        {
            return;
        }
        mEffect.SetVisible(isVisible);
        mEffect.Refresh(GetObjects());
    }

    void Place(const FX_Transformer::Placement& placement) const
    {
        mEffect.SetTransform(placement.transform);
        mEffect.SetLength(placement.length);
        mEffect.SetScale(placement.scale);
    }

    void KillIfLooping(const char* warning) const
    {
        if (mEffect.IsLooping() && !mEffect.object->IsStopRequested())
        {
            dbWarningfAux(ArtChannel, "%s", warning);
            Kill();
        }
    }

    const FXHandle mEffect;
};

class FXMarkerUpdate : public FXBinding
{
public:
    explicit FXMarkerUpdate(const StartedEffect& start)
        : FXBinding(start.effect), mTransformer(start.transformer), mIsVisible(start.isVisible),
          mStopsWithMarker(start.stopsWithMarker)
    {}

    ~FXMarkerUpdate() override
    {
        if (mStopsWithMarker)
        {
            Kill();
        }
    }

    bool Update(dca::Context& context, float seconds) override
    {
        if (mEffect.IsNull())
        {
            return false;
        }
        if (!mIsVisible)
        {
            return true;
        }
        if (FX_Transformer::Placement placement; mTransformer.GetTransform(context, placement))
        {
            if (seconds > 0)
            {
                const Math::Vector3f way = placement.transform.row[3] - mEffect.GetPosition();
                mEffect.SetVelocity(mShowsAfterMove ? Math::Vector3f{0, 0, 0} : way / seconds);
            }
            Place(placement);
        }
        if (std::exchange(mShowsAfterMove, false))
        {
            mEffect.SetVisible(true);
        }
        mEffect.Refresh(GetObjects());
        mEffect.AddToEveryView(GetObjects());
        return true;
    }

    void Notify(uint8_t value) override
    {
        const bool isVisible = value != 0;
        if (isVisible == mIsVisible || (!isVisible && !mStopsWithMarker))
        {
            return;
        }
        mIsVisible = isVisible;
        mShowsAfterMove = isVisible && mStopsWithMarker;
        if (!mShowsAfterMove)
        {
            SetVisible(isVisible);
        }
    }

    void Stop() override
    {
        if (mStopsWithMarker)
        {
            Kill();
        }
        else
        {
            KillIfLooping("Nonstopping FX should NOT be looping.");
        }
    }

private:
    const FX_Transformer mTransformer;
    bool mIsVisible;
    bool mShowsAfterMove = false; // it has not followed while it was hidden
    const bool mStopsWithMarker;
};

class FXHolderUpdate : public FXBinding
{
public:
    explicit FXHolderUpdate(const StartedEffect& start) : FXBinding(start.effect), mIsVisible(start.isVisible)
    {}

    bool Update(dca::Context&, float) override { return !mEffect.IsNull(); }

    void Notify(uint8_t value) override
    {
        if (value && !std::exchange(mIsVisible, true))
        {
            SetVisible(true);
        }
    }

    void Stop() override { KillIfLooping("Orphaned FX should NOT be looping."); }

private:
    bool mIsVisible;
};

class FXInheritUpdate : public FXBinding
{
public:
    explicit FXInheritUpdate(const StartedEffect& start)
        : FXBinding(start.effect), mTransformer(start.transformer)
    {}

    bool Update(dca::Context& context, float seconds) override
    {
        if (mEffect.IsNull())
        {
            return false;
        }
        if (FX_Transformer::Placement placement; mTransformer.GetTransform(context, placement))
        {
            const Math::Vector3f& position = placement.transform.row[3];
            if (seconds > 0 && mLastPosition)
            {
                mEffect.SetVelocity((position - *mLastPosition) / seconds);
            }
            if (seconds > 0)
            {
                mLastPosition = position;
            }
            Place(placement);
        }
        mEffect.Refresh(GetObjects());
        return true;
    }

    void Notify(uint8_t) override {}
    void Stop() override { Kill(); }

private:
    const FX_Transformer mTransformer;
    std::optional<Math::Vector3f> mLastPosition;
};

/// All three commands start an effect like this; the binding decides what becomes of it.
template<class Binding> class fx_attach : public dca::CommandFunction
{
public:
    unsigned GetParameterCount() const override { return FXParameterCount; }
    const char* GetParameterName(unsigned index) const override { return FXGetParameterName(index); }
    void SetSuppressed(bool isSuppressed) override { mStartsOnlyLoops = isSuppressed; }

    bool Precache(const dca::Command& command, const char*) override
    {
        const auto& parameters = command.blueprint->parameters;
        const auto found = std::ranges::find(parameters, "fx", &dca::CommandParameterBP::name);
        if (found != parameters.end())
        {
            const dca::CommandParameters values(command, nullptr);
            FXManager::Preload(dca::GetString(values.GetKey(unsigned(found - parameters.begin()))));
        }
        return true;
    }

    void Execute(const dca::CommandParameters& parameters, float lateness, dca::Context* context,
                 dca::Data*) override
    {
        FXManager* manager = FXManager::Instance();
        const char* name = dca::GetString(parameters.GetKey(FXParameterEffect));
        const FXType* type =
            manager && context && name && *name ? FindType(*manager, name, lateness) : nullptr;
        if (!type)
        {
            return;
        }
        const auto isSet = [&](FXParameter parameter) {
            return parameters.GetKey(parameter) == dca::GetKey("true");
        };

        const FX_Transformer transformer(parameters, *context);
        FX_Transformer::Placement placement;
        if (!transformer.GetTransform(*context, placement))
        {
            dbTimeStampedTracefAux("fx_attach::Execute: Object transform not set correctly.");
        }

        FXObjectManagerInterface& objects = manager->GetObjectManager();
        auto* filter = isSet(FXParameterSpawnOffscreen) || manager->AreTerrainActionsRunning()
                           ? nullptr
                           : objects.GetSpawnFilter();
        if (filter && !filter->Test(*type, placement.transform, placement.scale, placement.length))
        {
            return;
        }
        const FXHandle effect = manager->Spawn(name, placement.transform);
        if (effect.IsNull())
        {
            return;
        }
        effect.SetLength(placement.length);
        effect.SetScale(placement.scale);
        effect.SetVisible(context->IsValid());
        effect.Start(objects);

        const StartedEffect started{effect, transformer, context->IsValid(),
                                    isSet(FXParameterStopWithMarker)};
        if (!context->AddUpdateBinding(std::make_unique<Binding>(started), type->IsLooping()))
        {
            ReportRefusal(name);
        }
    }

private:
    /// Null when the effect is not to be started.
    const FXType* FindType(FXManager& manager, const char* name, float lateness) const
    {
        if (!manager.IsSpawningEnabled() || (manager.AreTerrainActionsRunning() && manager.GetDensity() <= 1))
        {
            return nullptr;
        }
        const auto* type = dynamic_cast<const FXType*>(manager.TypeGetPrepared(name));
        if (!type)
        {
            dbTimeStampedTracefAux("FXCommandFunction::Execute - '%s' pFXType is initially NULL", name);
            return nullptr;
        }
        const bool isOverAlready = lateness > 0 && type->GetLifetime() <= lateness;
        return type->IsLooping() || !(mStartsOnlyLoops || isOverAlready) ? type : nullptr;
    }

    void ReportRefusal(const char* name)
    {
        constexpr int most = 10;
        if (mRefusals == most)
        {
            return;
        }
        dbTimeStampedTracefAux(
            "Unable to bind updater for fx [%s].  It could be looping in a fire-n-forget action.", name);
        if (++mRefusals == most)
        {
            dbTimeStampedTracefAux("Muting spew of bind updater.  Fix art and re-test.");
        }
    }

    bool mStartsOnlyLoops = false;
    int mRefusals = 0;
};

constexpr const char* EffectCommandNames[] = {"fx_attach", "fx_orphan", "fx_inherit"};
int effectCommandIds[std::size(EffectCommandNames)];
}

void FXCommands::Register()
{
    dca::CommandBPDatabase* database = dca::CommandBPDatabase::Instance();
    if (!database)
    {
        return;
    }
    std::unique_ptr<dca::CommandFunction> functions[] = {std::make_unique<fx_attach<FXMarkerUpdate>>(),
                                                         std::make_unique<fx_attach<FXHolderUpdate>>(),
                                                         std::make_unique<fx_attach<FXInheritUpdate>>()};
    for (size_t i = 0; i < std::size(functions); ++i)
    {
        effectCommandIds[i] = database->RegisterFunction(EffectCommandNames[i], std::move(functions[i]));
    }
}

void FXCommands::Unregister()
{
    dca::CommandBPDatabase* database = dca::CommandBPDatabase::Instance();
    for (size_t i = 0; database && i < std::size(EffectCommandNames); ++i)
    {
        database->UnregisterFunction(EffectCommandNames[i], std::exchange(effectCommandIds[i], 0));
    }
}
