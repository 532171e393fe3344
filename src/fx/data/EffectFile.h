#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "fx/data/FXBase.h"
#include "kits/vault/ByteStream.h"

class FXTypeSource;

/// Effect files (".bfx"): a header, tables of the names that paths consist of, and one object with all that
/// it owns. Everything here throws fs::StreamException, with the reason, for a stream that can't be read or
/// written.
namespace fx
{
/// The stream that effect objects are read from and written to.
class ByteStreamAdapterExt : public fs::ByteStreamAdapterExt
{
public:
    static constexpr uint32_t Version = 1;

    /// types: where references to other files are found; null for writing.
    ByteStreamAdapterExt(ByteStream& stream, FXTypeSource* types);

    /// Effect objects are only ever given one of these.
    static ByteStreamAdapterExt& Of(fs::ByteStreamAdapterExt& stream);

    // The header. After one that is not ours the stream is not valid.
    void readInfo(unsigned) override;
    void writeInfo(unsigned) override;

    void WriteIndexedPath(const std::string& path);
    std::string ReadIndexedPath();

    /// Class key and members. Null is a key of 0.
    void WriteObject(const FXBase* object);

    /// Into `present` if there is one, else into a new object; that is completed and belongs to the object
    /// being read.
    FXPtr<FXBase> ReadObject(FXBase* present);
    FXBase* FindResource(const std::string& name);

    std::vector<std::vector<std::string>> pathTables; // one for each level of a path
    uint32_t version = Version;

private:
    FXTypeSource* mTypes;
    std::vector<FXBase*> mOpen; // being read, the innermost last
};

/// Never null.
FXPtr<FXBase> ReadRootObject(ByteStream& stream, FXTypeSource& types);
void WriteRootObject(ByteStream& stream, const FXBase& root);

// Single values. Their names are in the stream only when it has named fields, and are never compared.
void WriteNamedField8(fs::ByteStreamAdapterExt& stream, const char* name, uint8_t value);
void WriteNamedField32(fs::ByteStreamAdapterExt& stream, const char* name, uint32_t value);
uint8_t ReadNamedField8(fs::ByteStreamAdapterExt& stream);
uint32_t ReadNamedField32(fs::ByteStreamAdapterExt& stream);

// A member that is known by a path, such as a texture. False: the stream has none.
void WritePathReference(fs::ByteStreamAdapterExt& stream, const std::string& path);
bool ReadPathReference(fs::ByteStreamAdapterExt& stream, std::string& path);

/// What comes before a member that is no object. False: there is none, and nothing follows.
bool ReadResourceFlag(fs::ByteStreamAdapterExt& stream);

/// How a link is stored: the name of an object that has a file of its own, else the object itself.
struct FXPtrReflection
{
    static void Write(FXBase* object, const char* name, fs::ByteStreamAdapterExt& stream);
    static FXPtr<FXBase> Read(const char* name, fs::ByteStreamAdapterExt& stream, FXBase* present);
    static void WriteCount(uint32_t count, const char* name, fs::ByteStreamAdapterExt& stream);
    static uint32_t ReadCount(const char* name, fs::ByteStreamAdapterExt& stream);
};
}
