#include "nis/streams/StreamKinds.h"

#include "nis/playback/Cinematic.h"
#include "nis/streams/ActorStream.h"
#include "nis/streams/AnimationStream.h"
#include "nis/streams/AtmosphereStream.h"
#include "nis/streams/CameraCutStream.h"
#include "nis/streams/CameraFadeStream.h"
#include "nis/streams/CameraStream.h"
#include "nis/streams/EffectStream.h"
#include "nis/streams/LightStream.h"
#include "nis/streams/LocatorStream.h"
#include "nis/streams/MovieStream.h"
#include "nis/streams/PostProcessStream.h"
#include "nis/streams/SimTriggerStream.h"
#include "nis/streams/SoundStream.h"

void NIS::RegisterStreamKinds(StreamManager& factories, ScreenFadeHolder* screen)
{
    factories.Register(std::make_unique<ActorStreamFactory>());
    factories.Register(std::make_unique<CameraStreamFactory>());
    factories.Register(std::make_unique<CameraCutStreamFactory>());
    factories.Register(std::make_unique<AnimationStreamFactory>());
    factories.Register(std::make_unique<CameraFadeStreamFactory>(screen));
    factories.Register(std::make_unique<EffectStreamFactory>());
    factories.Register(std::make_unique<LocatorStreamFactory>());
    factories.Register(std::make_unique<SoundStreamFactory>());
    factories.Register(std::make_unique<SimTriggerStreamFactory>());
    factories.Register(std::make_unique<PostProcessStreamFactory>());
    factories.Register(std::make_unique<LightStreamFactory>());
    factories.Register(std::make_unique<AtmosphereStreamFactory>());
    factories.Register(std::make_unique<MovieStreamFactory>());
}
