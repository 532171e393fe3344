/*
 * Compares reading through Chunky with reading raw blocks. WriteFile makes the temporary file that
 * ReadPlain and ReadChunks both read; each writes it anew before its timed loop, so either can run
 * alone. ReadChunks removes the file when it is done. ReadValues needs no file: it reads one data
 * chunk from memory, value by value.
 */
#include "kits/vault/Chunky.h"
#include "kits/vault/FilePath.h"

#include <benchmark/benchmark.h>

#include <filesystem>

/// A chunk file of 100 MB against the same bytes read plain. Chunky must reach half the speed.
namespace
{
constexpr size_t FileSize = 100 << 20;
constexpr size_t Vertices = 2000;
constexpr size_t VertexSize = 32;

std::string FileName()
{
    return std::filesystem::temp_directory_path() / "bench.chunky";
}

/// Meshes as models hold them: a folder with a few values, a text and one block of vertices.
void WriteFile()
{
    // One mesh holds 2000 * 32 = 64,000 bytes of vertices, by far its largest part.
    std::vector<uint8_t> vertices(Vertices * VertexSize, 0x5A);
    Chunky out(FilePath::OpenStream(FileName(), StreamWrite));
    // The position is checked only between meshes, so the last one is whole and the file ends a
    // little past FileSize.
    while (out.GetStream().GetPosition() < FileSize)
    {
        out.WriteFolderChunkName(0x4D455348, 1, "hull");
        out.WriteDataChunk(0x494E464F, 1);
        for (uint32_t i = 0; i < 16; ++i)
        {
            out.WriteU32(i);
        }
        out.WriteString("art/materials/steel");
        out.PopChunk();
        out.WriteDataChunk(0x56455254, 1);
        out.WriteU32(Vertices);
        out.WriteArray(vertices.data(), vertices.size());
        out.PopChunk();
        out.PopChunk();
    }
}

void ReadPlain(benchmark::State& state)
{
    WriteFile();
    std::vector<uint8_t> block(Vertices * VertexSize);
    for (auto _ : state)
    {
        auto stream = FilePath::OpenStream(FileName(), StreamRead);
        // The blocks are as large as the vertices of one mesh, so both ways of reading ask for
        // pieces of similar size.
        while (stream->Read(block.data(), block.size()) > 0)
        {
            benchmark::DoNotOptimize(block.data());
        }
    }
    state.SetBytesProcessed(int64_t(state.iterations() * FileSize));
}

void ReadChunks(benchmark::State& state)
{
    WriteFile();
    std::vector<uint8_t> vertices;
    std::string material;
    for (auto _ : state)
    {
        Chunky in(FilePath::OpenStream(FileName(), StreamRead));
        for (Chunky::ChunkHeader next; in.PeekNextChunk(next);)
        {
            // From here to the last PopChunk the calls must follow WriteFile exactly: the same
            // ids, versions, values and order. The folder stays open around both data chunks.
            in.ReadFolderChunk(0x4D455348, 1);
            in.ReadDataChunk(0x494E464F, 1);
            for (int i = 0; i < 16; ++i)
            {
                benchmark::DoNotOptimize(in.ReadU32());
            }
            in.ReadString(material);
            in.PopChunk();
            in.ReadDataChunk(0x56455254, 1);
            // The count was written as 2000 vertices, not as bytes, so it is multiplied by 32 to
            // get the 64,000 bytes that follow.
            vertices.resize(in.ReadCount(VertexSize) * VertexSize);
            in.ReadArray(vertices.data(), vertices.size());
            benchmark::DoNotOptimize(vertices.data());
            in.PopChunk();
            in.PopChunk();
        }
    }
    state.SetBytesProcessed(int64_t(state.iterations() * FileSize));
    std::filesystem::remove(FileName());
}

/// Single values are what costs: all of the file, 4 bytes at a time.
void ReadValues(benchmark::State& state)
{
    std::vector<uint8_t> bytes;
    RamStream stream(bytes);
    Chunky out(stream);
    out.WriteDataChunk(0x494E464F, 1);
    std::vector<uint8_t> block(1 << 20);
    out.WriteArray(block.data(), block.size());
    out.PopChunk();
    for (auto _ : state)
    {
        // The pass before left the stream at its end, so each pass rewinds it and starts with a
        // new reader.
        stream.SetPosition(0);
        Chunky in(stream);
        in.ReadDataChunk(0x494E464F, 1);
        // One megabyte makes 262,144 reads in each pass.
        for (size_t i = 0; i < block.size() / 4; ++i)
        {
            benchmark::DoNotOptimize(in.ReadU32());
        }
    }
    state.SetBytesProcessed(int64_t(state.iterations() * block.size()));
}
}

BENCHMARK(ReadPlain)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadChunks)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadValues);
