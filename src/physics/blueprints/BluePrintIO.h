#pragma once

#include <cstdint>
#include <string>

class Chunky;

namespace Phy
{
class BluePrint;
class BluePrintNodeSerializer;

/// The files "*.phq": a folder RBAR of rigid bodies, CSTA of constraints, RIGA of rigs, and BPDT with the
/// name of the default rig. What is the engine's own about a node is left to its serializer.
namespace BluePrintIO
{
inline constexpr const char* Extension = "phq";
inline constexpr uint32_t ChunkVersion = 24;

/// False: there is no such file, or, with a warning, it is damaged. What was read until then stays.
bool LoadFile(BluePrint& blueprint, const char* path, BluePrintNodeSerializer& serializer);

// These throw std::runtime_error.
void Load(Chunky& in, BluePrint& blueprint, BluePrintNodeSerializer& serializer);
void Save(Chunky& out, const BluePrint& blueprint);

/// For serializers: warns, and throws the reason, or without one the warning.
[[noreturn]] void Fail(const std::string& warning, const char* reason = nullptr);
void CheckVersion(uint32_t version);
}
}
