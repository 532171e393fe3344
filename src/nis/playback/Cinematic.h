#pragma once

#include <map>
#include <span>

#include "nis/curves/ControllerTable.h"
#include "nis/playback/Stream.h"

/// The factories of the kinds of stream.
class StreamManager
{
public:
    /// False for null, and when the kind has one already, which stays.
    bool Register(std::unique_ptr<NIS::StreamFactory> factory);
    const NIS::StreamFactory* Find(NIS::StreamKind kind) const; // may be null

private:
    std::map<NIS::StreamKind, std::unique_ptr<NIS::StreamFactory>> mFactories;
};

namespace NIS
{
/// A squad that actors form when they remain at the end.
struct SquadRecord
{
    std::string name, squadType, sGroupName;
    uint32_t playerIndex = 0; // the index plus 1; 0 for none
};

class Cinematic final : public TransformSource
{
public:
    struct KindGroup
    {
        StreamKind kind;
        std::vector<Stream*> streams;
    };

    /// Null is ignored. Of two streams with one id, the id finds the later.
    void AddStream(std::unique_ptr<Stream> stream);

    /// In the order in which the kinds came.
    const std::vector<KindGroup>& GetKindGroups() const { return mKindGroups; }
    std::span<Stream* const> GetStreams(StreamKind kind) const;
    uint32_t GetNextStreamId() const { return mNextStreamId; }

    // May be null. Letter case doesn't count; the empty name finds nothing.
    const Stream* FindStream(uint32_t id) const;
    const Stream* FindStreamByName(StreamKind kind, std::string_view name) const;
    const TransformController* FindTransformController(uint32_t streamId) const override;

    /// Has every stream fetch what it needs.
    void PreloadStreams() const;

    std::vector<SquadRecord> squadRecords;
    uint32_t framesPerSecond = 8;
    float startTime = 0, endTime = 30; // seconds

    // Kept for tools.
    float rateValue = 30;
    bool soundAttachFlag = false;

private:
    std::vector<std::unique_ptr<Stream>> mStreams;
    std::vector<KindGroup> mKindGroups;
    std::map<uint32_t, Stream*> mStreamsById;
    uint32_t mNextStreamId = 1;
};

/// Kinds without a factory are passed over. Throws when the file is damaged or can't be played.
std::unique_ptr<Cinematic> ReadCinematic(Chunky& in, const StreamManager& factories);
void WriteCinematic(Chunky& out, const Cinematic& cinematic, const StreamManager& factories);

/// Null when it can't be opened, and, after one line with file and reason, when it can't be read.
std::unique_ptr<Cinematic> LoadCinematic(const std::string& path, const StreamManager& factories);
}
