#pragma once

#include <memory>
#include <string>

#include "kits/vault/FilePath.h"

/// Which files each step of the build has made, so that they go when the text is gone of which they were
/// made.
///
/// NAME.made in the tool's folder lists those of the step NAME. NAME.from stands beside it as long as the
/// build has that step.
namespace MadeFiles
{
/// The data folder. What is written into it from now on is noted.
std::unique_ptr<FilePathSource> OpenFolder(const char* folder);

/// The folder is that of the tool's own build. Of others it keeps no lists.
bool IsOwnFolder();

/// Lists what was noted as the whole work of the step. A step that the build doesn't know is left out: nobody
/// would make its files again.
void Record(const std::string& step);
}
