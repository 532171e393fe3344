#pragma once
#include "kits/vault/Chunky.h"
#include <cstdint>
#include <memory>
#include <string>
namespace ra
{
class RenderModel;
bool MakeModelPath(
    const char* name, std::string& out,
    const char* ext); // default alias when it has none, then the extension; false above 259 characters
std::unique_ptr<ByteStream> OpenModelFile(const char* ext, const char* name); // empty when missing
void ModelTypeInfo_PrepareToLoad(const char* name);
void OnModelLoadWarning(uint32_t channel,
                        const char*); // sets the warned flag of the current load record, if any
bool ReadModelAnim(Chunky&, const char* section, RenderModel&,
                   int mode); // null: adds nothing; same name: the old one leaves the bag; records mode
void ReadModelStrings(Chunky&, RenderModel&); // STRT v1: u32 count, texts (80); appended as dca keys
}
