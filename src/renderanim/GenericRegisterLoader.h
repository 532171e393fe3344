#pragma once

#include <cstdint>
#include <memory>
#include <stdexcept>
#include <vector>

#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"

/// Reads and writes the objects of one family, whose kinds are registered at start-up. In a file each object
/// is an envelope folder around its own chunk. The list must not change while objects are read or written.
template<class Object, class Context, uint32_t EnvelopeId> class GenericRegisterLoader
{
public:
    static constexpr uint32_t EnvelopeVersion = 3;

    /// Deals with one kind.
    class Loader
    {
    public:
        virtual ~Loader() = default;

        virtual uint32_t GetChunkId() const = 0;

        /// Whether the object is of exactly the class that this loader writes.
        virtual bool Handles(const Object& object) const = 0;

        /// Reads the next chunk. May answer null; throws std::runtime_error when the chunk is damaged.
        virtual std::unique_ptr<Object> Load(Chunky& file, Context& context) const = 0;
        virtual void Save(Chunky& file, const Object& object) const = 0;

        virtual const char* GetObjectName(const Object& object) const { return object.GetName(); }
    };

    static std::vector<std::unique_ptr<Loader>>& GetLoaders()
    {
        static std::vector<std::unique_ptr<Loader>> loaders;
        return loaders;
    }

    /// Replaces a loader of the same chunk id.
    static void RegisterLoader(std::unique_ptr<Loader> loader)
    {
        std::erase_if(GetLoaders(),
                      [&](const auto& old) { return old->GetChunkId() == loader->GetChunkId(); });
        GetLoaders().push_back(std::move(loader));
    }

    static void ClearLoaders() { GetLoaders().clear(); }

    /// Reads the next chunk, an envelope. Null when its loader gives nothing.
    static std::unique_ptr<Object> Load(Chunky& file, Context& context)
    {
        RequireLoaders();
        const NestingGuard nesting;
        file.ReadFolderChunk(EnvelopeId, EnvelopeVersion);
        Chunky::ChunkHeader child;
        if (!file.PeekNextChunk(child, true))
        {
            throw std::runtime_error("Ill formated mesh chunk!");
        }
        for (const auto& loader : GetLoaders())
        {
            if (loader->GetChunkId() == child.GetID())
            {
                std::unique_ptr<Object> object = loader->Load(file, context);
                file.PopChunk();
                return object;
            }
        }
        throw std::runtime_error("Unable to find chunk in generic loader!");
    }

    /// Writes nothing for an object that no loader handles.
    static void Save(const Object& object, Chunky& file)
    {
        RequireLoaders();
        for (const auto& loader : GetLoaders())
        {
            if (loader->Handles(object))
            {
                const char* name = loader->GetObjectName(object);
                file.WriteFolderChunkName(EnvelopeId, EnvelopeVersion, name ? name : "");
                loader->Save(file, object);
                file.PopChunk();
                return;
            }
        }
    }

private:
    /// Objects hold others of their family; a file must not decide how deep the stack grows.
    struct NestingGuard
    {
        static constexpr int MaxDepth = 32;
        static inline thread_local int depth = 0;

        NestingGuard()
        {
            if (depth == MaxDepth)
            {
                throw std::runtime_error("Chunks of the generic loader are nested too deeply.");
            }
            ++depth;
        }
        ~NestingGuard() { --depth; }
    };

    static void RequireLoaders()
    {
        if (GetLoaders().empty())
        {
            dbFatal(__FILE__, __LINE__, "GenericRegisterLoader<%s> has no loaders registered.",
                    dbDecode4Letters(EnvelopeId));
        }
    }
};
