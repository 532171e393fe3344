#pragma once

/// The services that all models share. The device and the database of commands come first and go last; all
/// models and their instances go before Shutdown. Main thread.
namespace ra::Init
{
/// The root is where models and textures are looked for, such as "Data:". False, with all undone that it did,
/// when a service can't start or they are running already.
bool Setup(const char* dataRoot);

/// Low: no model that has coarser levels shows its finest one, however near it is. At any time.
void SetModelQuality(bool isLow);

/// Leaves the data root empty.
void Shutdown();

/// Only the loaders, for tools that write models. Shutdown takes them away.
void RegisterLoaders();
}
