#include "kits/image/Jpeg.h"

#include <csetjmp>
#include <cstdio>
#include <cstdlib>

#include <jpeglib.h>

namespace jpeg
{
namespace
{
std::atomic<bool> sAvailable = true;

/// The library reports errors by a function that must not return.
struct ErrorExit
{
    jpeg_error_mgr manager;
    std::jmp_buf jump;
};

void Leave(j_common_ptr info)
{
    std::longjmp(reinterpret_cast<ErrorExit*>(info->err)->jump, 1);
}
void Silence(j_common_ptr, int) {}
void SilenceText(j_common_ptr) {}

void InstallErrors(ErrorExit& errors, jpeg_error_mgr*& place)
{
    place = jpeg_std_error(&errors.manager);
    errors.manager.error_exit = Leave;
    errors.manager.emit_message = Silence;
    errors.manager.output_message = SilenceText;
}

J_COLOR_SPACE GetColourSpace(int channels)
{
    if (channels == 1)
    {
        return JCS_GRAYSCALE;
    }
    if (channels == 4)
    {
        return JCS_EXT_BGRA;
    }
    return JCS_RGB;
}

/// The functions with setjmp hold no object with a destructor: a jump would pass it by.
struct Header
{
    int width, height, channels;
};

bool ReadHeaderOnly(const void* data, size_t size, Header& header)
{
    jpeg_decompress_struct info;
    ErrorExit errors;
    InstallErrors(errors, info.err);
    if (setjmp(errors.jump))
    {
        jpeg_destroy_decompress(&info);
        return false;
    }
    jpeg_create_decompress(&info);
    jpeg_mem_src(&info, static_cast<const unsigned char*>(data), static_cast<unsigned long>(size));
    jpeg_read_header(&info, TRUE);
    header = {int(info.image_width), int(info.image_height), info.num_components == 1 ? 1 : 3};
    jpeg_destroy_decompress(&info);
    return true;
}

/// Gives how many rows were written: fewer than the height when the data is broken.
int ReadRows(const void* data, size_t size, int channels, uint8_t* pixels)
{
    jpeg_decompress_struct info;
    ErrorExit errors;
    volatile int rows = 0;
    InstallErrors(errors, info.err);
    if (setjmp(errors.jump))
    {
        jpeg_destroy_decompress(&info);
        return rows;
    }
    jpeg_create_decompress(&info);
    jpeg_mem_src(&info, static_cast<const unsigned char*>(data), static_cast<unsigned long>(size));
    jpeg_read_header(&info, TRUE);
    info.out_color_space = GetColourSpace(channels);
    jpeg_start_decompress(&info);
    const size_t pitch = size_t(info.output_width) * size_t(channels);
    while (info.output_scanline < info.output_height)
    {
        JSAMPROW row = pixels + pitch * info.output_scanline;
        jpeg_read_scanlines(&info, &row, 1);
        rows = int(info.output_scanline);
    }
    jpeg_finish_decompress(&info);
    jpeg_destroy_decompress(&info);
    return rows;
}

bool WriteRows(const Image& image, int quality, unsigned char** data, unsigned long* size)
{
    jpeg_compress_struct info;
    ErrorExit errors;
    InstallErrors(errors, info.err);
    if (setjmp(errors.jump))
    {
        jpeg_destroy_compress(&info);
        return false;
    }
    jpeg_create_compress(&info);
    jpeg_mem_dest(&info, data, size);
    info.image_width = JDIMENSION(image.width);
    info.image_height = JDIMENSION(image.height);
    info.input_components = image.channels;
    info.in_color_space = GetColourSpace(image.channels);
    jpeg_set_defaults(&info);
    jpeg_set_quality(&info, quality, TRUE);
    if (quality >= 100 && image.channels != 1)
    {
        info.comp_info[0].h_samp_factor = info.comp_info[0].v_samp_factor = 1; // colour as fine as brightness
    }
    jpeg_start_compress(&info, TRUE);
    const size_t pitch = size_t(image.width) * size_t(image.channels);
    while (info.next_scanline < info.image_height)
    {
        JSAMPROW row = const_cast<JSAMPROW>(image.pixels.data() + pitch * info.next_scanline);
        jpeg_write_scanlines(&info, &row, 1);
    }
    jpeg_finish_compress(&info);
    jpeg_destroy_compress(&info);
    return true;
}

bool IsChannelCount(int channels)
{
    return channels == 1 || channels == 3 || channels == 4;
}
}

bool Available()
{
    return sAvailable;
}

void SetAvailable(bool available)
{
    sAvailable = available;
}

bool ReadHeader(const void* data, size_t size, int& width, int& height, int& channels)
{
    Header header;
    if (!sAvailable || !data || size == 0 || !ReadHeaderOnly(data, size, header))
    {
        return false;
    }
    width = header.width;
    height = header.height;
    channels = header.channels;
    return true;
}

bool Decode(const void* data, size_t size, int channels, Image& out)
{
    int width, height, stored;
    if (!IsChannelCount(channels) || !ReadHeader(data, size, width, height, stored) || width > MaxSide ||
        height > MaxSide)
    {
        return false;
    }
    Image image{width, height, channels, {}};
    image.pixels.assign(size_t(width) * size_t(height) * size_t(channels), 128);
    if (ReadRows(data, size, channels, image.pixels.data()) == 0)
    {
        return false;
    }
    out = std::move(image);
    return true;
}

bool Encode(const Image& image, int quality, std::vector<uint8_t>& out)
{
    const size_t needed = size_t(std::max(image.width, 0)) * size_t(std::max(image.height, 0)) *
                          size_t(std::max(image.channels, 0));
    if (!sAvailable || !IsChannelCount(image.channels) || needed == 0 || image.pixels.size() < needed ||
        image.width > MaxSide || image.height > MaxSide)
    {
        return false;
    }
    unsigned char* data = nullptr;
    unsigned long size = 0;
    const bool written = WriteRows(image, std::clamp(quality, 1, 100), &data, &size);
    if (written)
    {
        out.assign(data, data + size);
        // after a failure it may be gone: the library tells of a longer buffer only at the end
        std::free(data);
    }
    return written;
}
}
