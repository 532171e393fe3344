#include "kits/host/System.h"

#include <openssl/evp.h>

namespace Plat
{

namespace
{
EVP_MD_CTX* Context(void* context)
{
    return static_cast<EVP_MD_CTX*>(context);
}
}

Md5Stream::Md5Stream() : mContext(EVP_MD_CTX_new())
{
    EVP_DigestInit_ex(Context(mContext), EVP_md5(), nullptr);
}

Md5Stream::~Md5Stream()
{
    EVP_MD_CTX_free(Context(mContext));
}

void Md5Stream::Add(const void* data, size_t size)
{
    EVP_DigestUpdate(Context(mContext), data, size);
}

std::array<uint8_t, 16> Md5Stream::Finish()
{
    std::array<uint8_t, 16> digest{};
    EVP_DigestFinal_ex(Context(mContext), digest.data(), nullptr);
    EVP_DigestInit_ex(Context(mContext), EVP_md5(), nullptr);
    return digest;
}

std::array<uint8_t, 16> Md5(const void* data, size_t size)
{
    Md5Stream stream;
    stream.Add(data, size);
    return stream.Finish();
}

}
