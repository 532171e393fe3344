#include "nis/streams/StreamKinds.h"

#include "nis/playback/Cinematic.h"
#include "nis/streams/CameraCutStream.h"
#include "nis/streams/CameraFadeStream.h"
#include "nis/streams/CameraStream.h"

void NIS::RegisterStreamKinds(StreamManager& factories, ScreenFadeHolder* screen)
{
    factories.Register(std::make_unique<CameraStreamFactory>());
    factories.Register(std::make_unique<CameraCutStreamFactory>());
    factories.Register(std::make_unique<CameraFadeStreamFactory>(screen));
}
