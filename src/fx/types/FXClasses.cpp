#include "fx/types/FXClasses.h"

#include "fx/types/FXBeamType.h"
#include "fx/types/FXComboType.h"
#include "fx/types/FXDisplacementType.h"
#include "fx/types/FXExperimentalRingType.h"
#include "fx/types/FXLensFlareType.h"
#include "fx/types/FXLightType.h"
#include "fx/types/FXMeshType.h"
#include "fx/types/FXPhyWorldEnv.h"
#include "fx/types/FXRingType.h"
#include "fx/types/FXSimpleEnvironment.h"
#include "fx/types/FXSprayType.h"
#include "fx/types/FXStreamerType.h"
#include "fx/types/FXTrailType.h"

void RegisterEffectClasses()
{
    FXBeamType::Register();
    FXComboType::Register();
    FXDisplacementType::Register();
    FXExperimentalRingType::Register();
    FXLensFlareType::Register();
    FXLightType::Register();
    FXMeshType::Register();
    FXRingType::Register();
    FXSprayType::Register();
    FXStreamerType::Register();
    FXTrailType::Register();

    FXShader::Register();
    FXDisplacementShader::Register();
    FXSimpleEnvironment::Register();
    FXPhyWorldEnv::Register();
    FXLensFlareComponent::Register();
}
