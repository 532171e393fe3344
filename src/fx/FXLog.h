#pragma once

#include <map>

#include "fx/data/FXType.h"

/// Counts spawned effects by their type, for those who want to know what costs so much. Main thread.
class FXLog
{
public:
    struct Frame
    {
        int updated = 0, displayed = 0;
        int culled = 0; // updated, though no view saw them
        float largestRadius = 0;
    };

    void CountSpawn(const FXObject& object);

    // Of types that were spawned while it ran.
    void CountEnd(const FXObject& object);
    void CountUpdate(const FXObject& object, bool isInView);
    void CountDisplay(const FXObject& object);

    void BeginFrame();
    Frame GetTotals() const;

    /// Writes "log:fxdump.csv" and "log:fxtextures.txt".
    void Dump() const;

private:
    struct Record
    {
        FXPtr<FXType> type;
        int created = 0, active = 0;
        Frame frame;
    };

    Record* Find(const FXObject& object);

    std::map<std::string, Record, std::less<>> mRecords; // by the name of the effect's file
};
