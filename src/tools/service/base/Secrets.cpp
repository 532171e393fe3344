#include "tools/service/base/Secrets.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/sha.h>
#include <sys/eventfd.h>

#include <algorithm>
#include <cstdlib>

#include "kits/fault/Format.h"
#include "kits/fault/Rand.h"

namespace Ostra
{

namespace
{
constexpr int HashWorkers = 2;
constexpr char NewHashMark = 'n', CheckMark = 'c';

/// Empty when the library fails, which matches nothing.
std::string SlowHash(const std::string& secret, const std::string& salt, int rounds)
{
    unsigned char key[32];
    if (!PKCS5_PBKDF2_HMAC(secret.data(), int(secret.size()),
                           reinterpret_cast<const unsigned char*>(salt.data()), int(salt.size()), rounds,
                           EVP_sha256(), sizeof key, key))
    {
        return {};
    }
    std::string stored = Fault::Format("%d:%s:", rounds, salt);
    for (const unsigned byte : key)
    {
        stored += Fault::Format("%02x", byte);
    }
    return stored;
}
}

std::string FastHash(const std::string& text)
{
    std::string hash(SHA256_DIGEST_LENGTH, 0);
    SHA256(reinterpret_cast<const unsigned char*>(text.data()), text.size(),
           reinterpret_cast<unsigned char*>(hash.data()));
    return hash;
}

bool AreSecretsEqual(std::string_view first, std::string_view second)
{
    return first.size() == second.size() && CRYPTO_memcmp(first.data(), second.data(), first.size()) == 0;
}

Secrets::Secrets(Poller& poller, int rounds)
    : mPoller(poller), mRounds(rounds), mSignal(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC))
{
    mPoller.Add(mSignal.Get(), [this] { HandOut(); });
    for (int i = 0; i < HashWorkers; ++i)
    {
        mWorkers.emplace_back([this](std::stop_token stop) { Work(stop); });
    }
}

Secrets::~Secrets()
{
    mPoller.Remove(mSignal.Get());
}

std::string Secrets::Hash(const std::shared_ptr<Memo>& memo, const std::string& secret)
{
    using Crt::RandStrong;
    const std::string salt =
        Fault::Format("%08x%08x%08x%08x", RandStrong(), RandStrong(), RandStrong(), RandStrong());
    const std::string& hash = Recall({memo, NewHashMark + FastHash(secret), secret, salt, mRounds});
    if (hash.empty()) // stored, it would lock the account for good
    {
        throw std::runtime_error("a hash could not be computed");
    }
    return hash;
}

bool Secrets::Matches(const std::shared_ptr<Memo>& memo, const std::string& secret, const std::string& stored)
{
    const size_t first = stored.find(':'), second = stored.rfind(':');
    const int rounds = std::atoi(stored.c_str());
    if (first == second || rounds <= 0)
    {
        return false;
    }
    const std::string salt = stored.substr(first + 1, second - first - 1);
    return AreSecretsEqual(Recall({memo, CheckMark + FastHash(stored + secret), secret, salt, rounds}),
                           stored);
}

void Secrets::EndCall(Memo& memo)
{
    constexpr size_t most = 4; // a login checks the same digest three times
    const bool isFull = memo.hashes.size() > most;
    std::erase_if(memo.hashes, [&](const auto& entry) { return isFull || entry.first[0] == NewHashMark; });
}

const std::string& Secrets::Recall(Job job)
{
    const std::shared_ptr<Memo> memo = job.memo.lock();
    if (const auto known = memo->hashes.find(job.name); known != memo->hashes.end())
    {
        return known->second;
    }
    const std::lock_guard lock(mMutex);
    mOutstanding -= std::erase_if(mWaiting, [](const Job& waiting) { return waiting.memo.expired(); });
    job.origin = memo->origin;
    mWaiting.push_back(std::move(job));
    ++mOutstanding;
    mHasWork.notify_one();
    throw Postponed();
}

void Secrets::Work(std::stop_token stop)
{
    std::unique_lock lock(mMutex);
    while (mHasWork.wait(lock, stop, [this] { return !mWaiting.empty(); }) && !stop.stop_requested())
    {
        // The oldest job of the next address, going round.
        const auto next = std::ranges::min_element(
            mWaiting, {}, [this](const Job& each) { return each.origin - mLastOrigin - 1; });
        Job job = std::move(*next);
        mWaiting.erase(next);
        mLastOrigin = job.origin;
        lock.unlock();
        if (!job.memo.expired())
        {
            job.result = SlowHash(job.secret, job.salt, job.rounds);
        }
        OPENSSL_cleanse(job.secret.data(), job.secret.size());
        lock.lock();
        mDone.push_back(std::move(job));
        eventfd_write(mSignal.Get(), 1);
    }
}

void Secrets::HandOut()
{
    eventfd_t count = 0;
    eventfd_read(mSignal.Get(), &count);
    std::unique_lock lock(mMutex);
    const std::deque<Job> done = std::exchange(mDone, {});
    lock.unlock();
    mOutstanding -= done.size();
    for (const Job& job : done)
    {
        if (const std::shared_ptr<Memo> memo = job.memo.lock())
        {
            memo->hashes[job.name] = job.result;
            memo->onReady();
        }
    }
}

}
