#pragma once

/// Assert(condition) states what must hold inside the program; what comes from outside is answered instead.
/// A condition that is false is a fatal error. With NDEBUG it is compiled, but not evaluated.
/// AssertMainThread() is the first line of what belongs to the main thread; its failure names the caller's
/// thread.
#ifdef NDEBUG
#define Assert(...) static_cast<void>(sizeof(bool(__VA_ARGS__)))
#define AssertMainThread() static_cast<void>(0)
#else
#define Assert(...) ((__VA_ARGS__) ? void() : ::Fault::AssertFailed(__FILE_NAME__, __LINE__, #__VA_ARGS__))
#define AssertMainThread()                                                                                   \
    (::Fault::IsMainThread() ? void() : ::Fault::CalledOnOtherThread(__FILE_NAME__, __LINE__, __func__))
#endif

namespace Fault
{
/// Whether the caller runs on the thread of main().
bool IsMainThread();

[[noreturn]] void AssertFailed(const char* sourceFile, int line, const char* condition);
[[noreturn]] void CalledOnOtherThread(const char* sourceFile, int line, const char* function);
}
