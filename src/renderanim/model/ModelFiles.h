#pragma once

#include <memory>
#include <string>

#include "kits/core/Inv.h"

class ByteStream;

/// A model lies in up to three files of one name, which are read in the order of ModelFileKind. Main thread.
namespace ra
{
class RenderModel;

enum ModelFileKind : int
{
    MainFile = 0,      // .mdq
    AnimationFile = 1, // .anq
    ObjectFile = 2     // .obq
};

inline constexpr const char* ModelFileExtensions[] = {".mdq", ".anq", ".obq"};
inline constexpr const char* PlaceholderModelName = "Art/Models/MissingMDQ";

/// Below the data root unless the name has an alias. False when the path would be too long.
bool MakeModelPath(const char* name, std::string& out, const char* extension);

/// Null when there is no such file.
std::unique_ptr<ByteStream> OpenModelFile(const char* extension, const char* name);

/// Reads the files and finishes the model. Null when there are none, and, with the reason in the log, when
/// one is damaged.
std::unique_ptr<RenderModel> RMLoad(const char* name);

/// The resource type "Render Model". Its models carry the name that they were asked for by. One that can't be
/// loaded is a placeholder until its files are mended.
Inv::ResourceTypeInfo& RenderModelTypeInfo();

/// The everyday way to a model. False, and `out` is empty, when even the placeholder is missing.
bool FetchRenderModel(const char* name, Inv::ResourceRef& out);

/// While on, models whose files change on the disk are loaded anew.
void WatchModelFiles(bool on);
}
