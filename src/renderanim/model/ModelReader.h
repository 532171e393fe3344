#pragma once

#include "renderanim/model/ModelFiles.h"

namespace ra
{
/// Adds what one file holds to a model that is not finished yet. Only the main file names it. Throws
/// std::runtime_error for a damaged file, and the model is then of no use.
void LoadModelFile(ByteStream& file, RenderModel& model, ModelFileKind kind);
}
