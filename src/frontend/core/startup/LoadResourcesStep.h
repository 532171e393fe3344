#pragma once

#include "kits/core/InitList.h"

/// Loads the queued resources, some in each frame, so that the progress bar moves.
class LoadResourcesStep final : public InitList::Entry
{
public:
    InitList::LoadResult Load() override;
    InitList::LoadResult LoadNow() override;
    void Unload() override {}
};
