#include "gamevis/CameraShakeCommand.h"

#include "scene/camera/CameraMan.h"

void CameraShakeCommand::Execute(const dca::CommandParameters& parameters, float lateness, dca::Context*,
                                 dca::Data*)
{
    // What happened out of sight is carried out late, and shakes nothing any more.
    mCamera.Shake(parameters.GetNumber(0), parameters.GetNumber(1) - lateness);
}
