#pragma once

/// Makes all classes of effect data known to effect files and texts. Again changes nothing.
void RegisterEffectClasses();
