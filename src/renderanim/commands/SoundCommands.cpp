/*
 * Plays a sound from an action and steers it while it lasts. The command starts the sound at a
 * marker, notes the current contact and wraps both in a binding, which it hands to the context. On
 * its updates the binding moves the sound with the marker, fades a value in or out with the
 * object's visibility and feeds the sound's control channels. When the sound has ended, the update
 * frees it and returns false.
 */
#include "renderanim/commands/SoundCommands.h"

#include <algorithm>

#include "dca/CommandDatabase.h"
#include "dca/KeyText.h"
#include "kits/calc/Vector.h"
#include "kits/fault/Fault.h"
#include "kits/tone/Tone.h"
#include "renderanim/model/RenderModelInstance.h"

namespace
{
constexpr float FogFadeSeconds = 5;

/// Steers a sound for as long as it plays.
class SoundUpdate : public dca::Context::UpdateBinding
{
public:
    // The blueprint is taken from mSound, as the argument has been moved from by then. Members are
    // initialised in the order of their declaration, so mSound must stay declared before
    // mBlueprint.
    SoundUpdate(tonekit::ContainerRef sound, int marker, const Math::Vector3f& position, uint32_t contact)
        : mSound(std::move(sound)), mBlueprint(mSound->blueprint()), mMarker(marker), mLastPosition(position),
          mContact(contact)
    {}
    // Covers a binding dropped while its sound still plays: the sound is released rather than cut
    // off.
    ~SoundUpdate() override { tonekit::free(mSound, tonekit::Stop::Release); }

    bool Update(dca::Context& context, float seconds) override
    {
        ra::RenderModelInstance* instance = ra::DCAContext::FindInstance(&context);
        // Without an instance there is no marker to follow, so the sound plays on where it started
        // until it ends.
        if (!(instance ? FollowMarker(context, instance->GetData()) : mSound->active()))
        {
            tonekit::free(mSound, tonekit::Stop::Now);
            return false;
        }
        if (instance)
        {
            // Half a second out of sight adds 0.1, so the full way takes five seconds. The clamp
            // lets the fade turn round at once when visibility changes.
            mFade = std::clamp(mFade + (context.IsValid() ? -seconds : seconds) / FogFadeSeconds, 0.0f, 1.0f);
            FeedChannels(instance->GetContext(), instance->GetData());
        }
        return true;
    }

    void Notify(uint8_t) override {}

    // Only begins the release. The sound is freed by a later update that finds it ended, or by the
    // destructor.
    void Stop() override { mSound->stop(tonekit::Stop::Release); }

private:
    /// False when the sound has ended. The way from the last place gives only the direction: frames differ
    /// too much in length for a speed.
    bool FollowMarker(dca::Context& context, const dca::Data& data)
    {
        static const dca::Key velocity = dca::GetKey("Velocity");
        Math::Matrix43f place = Math::Identity43;
        if (!context.GetMarkerTransform(mMarker, place))
        {
            // The marker has no place now: the sound keeps its last one and is merely asked
            // whether it still plays.
            return mSound->active();
        }
        float speed = 0;
        data.GetVariable(velocity, speed);
        // The exchange returns the old place and stores the new one in the same step. A way of (0,
        // 0, 2) at speed 10 gives a velocity of about (0, 0, 10).
        const Math::Vector3f way = place.row[3] - std::exchange(mLastPosition, place.row[3]);
        mSound->setOrientation(place.row[1], place.row[2]);
        return mSound->move(place.row[3], way * Math::FastInvSqrt(Math::LengthSquared(way)) * speed);
    }

    /// False when the channel is to stay as it is.
    bool FindValue(dca::Key name, const ra::DCAContext& context, const dca::Data& data, float& value) const
    {
        static const dca::Key fog = dca::GetKey("sound_fow");
        if (name == fog)
        {
            value = mFade;
            return true;
        }
        // The contact may be over before the sound is, so it is asked for anew.
        const bool hasContact = mContact != 0 && context.HasContact(mContact);
        for (unsigned column = 0; hasContact && column < ra::DCAContext::ContactColumnCount; ++column)
        {
            if (name == ra::DCAContext::GetContactKey(column))
            {
                value = context.GetContactValue(mContact, column);
                return true;
            }
        }
        // Set first, because the caller passes an uninitialised float. While the contact lasts, an
        // unknown name still counts as found; without one, the channel is left alone.
        value = 0;
        return data.GetVariable(name, value) || hasContact;
    }

    void FeedChannels(const ra::DCAContext& context, const dca::Data& data)
    {
        for (int channel = 0; const dca::Key name : mBlueprint->inniMap())
        {
            if (float value; FindValue(name, context, data, value))
            {
                mSound->controlSource().setData(channel, value);
            }
            // Counts skipped names too, since a channel is the position of its name in the map. If
            // the first name has no value, the second still feeds channel 1.
            ++channel;
        }
    }

    tonekit::ContainerRef mSound; // null: it has ended
    std::shared_ptr<const tonekit::ContainerBP> mBlueprint;
    float mFade = 0; // 1: long out of sight
    int mMarker;
    Math::Vector3f mLastPosition;
    uint32_t mContact; // 0: none
};

class SoundPlayCommand : public dca::CommandFunction
{
public:
    unsigned GetParameterCount() const override { return 2; }

    const char* GetParameterName(unsigned index) const override
    {
        if (index >= GetParameterCount())
        {
            dbFatal(__FILE__, __LINE__, "Invalid parameter index [%d] for 'sound_play'", index);
        }
        return index == 0 ? "patch" : "marker";
    }

    bool Precache(const dca::Command& command, const char*) override
    {
        // "%name" is no sound until an object says what it stands for
        if (!command.values.empty() && command.values[0].reference == dca::Key::INVALID)
        {
            tonekit::precache(command.values[0].literal);
        }
        return true;
    }

    void SetSuppressed(bool isSuppressed) override { mIsSuppressed = isSuppressed; }

    void Execute(const dca::CommandParameters& parameters, float, dca::Context* context, dca::Data*) override
    {
        // A sound asked for during a pause is dropped, not played later.
        if (mIsSuppressed || !context || tonekit::soundsPaused())
        {
            return;
        }
        const int marker = context->GetMarkerIndex(dca::GetText(parameters.GetKey(1)).data());
        Math::Matrix43f place = Math::Identity43;
        context->GetMarkerTransform(marker, place);

        tonekit::ContainerRef sound;
        if (!tonekit::play(dca::GetText(parameters.GetKey(0)).data(), place.row[3], sound, 1))
        {
            return;
        }
        sound->setOrientation(place.row[1], place.row[2]);
        // Asked now, because the move into the binding below leaves this reference empty.
        const bool loops = sound->blueprint()->isLooping();

        uint32_t contact = 0;
        const ra::RenderModelInstance* instance = ra::DCAContext::FindInstance(context);
        if (instance && !instance->GetContext().GetCurrentContact(contact))
        {
            contact = 0;
        }
        auto binding = std::make_unique<SoundUpdate>(std::move(sound), marker, place.row[3], contact);
        // An update of no length sets direction, velocity and channels at once, without changing
        // the fade. If the sound is already over, the binding is dropped here.
        if (binding->Update(*context, 0))
        {
            context->AddUpdateBinding(std::move(binding), loops);
        }
    }

private:
    bool mIsSuppressed = false;
};
}

bool SoundCommandFunction_Register()
{
    dca::CommandBPDatabase* database = dca::CommandBPDatabase::Instance();
    if (database)
    {
        database->RegisterFunction("sound_attach", std::make_unique<SoundPlayCommand>());
    }
    return database != nullptr;
}
