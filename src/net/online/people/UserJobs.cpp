#include "net/online/people/UserJobs.h"

#include "net/cache/UserCaches.h"
#include "net/online/session/CallJob.h"

namespace Net
{

namespace
{

std::vector<uint32_t> GetPrincipalIds(const Cache::Batch& batch)
{
    std::vector<uint32_t> ids;
    for (const auto& [key, entry] : batch)
    {
        ids.push_back(uint32_t(key));
    }
    return ids;
}

// The answers come in the order of the batch.

class QuazalGetUserIDAsync : public BatchJob
{
public:
    QuazalGetUserIDAsync(UserIDCache& cache, Cache::Batch batch)
        : BatchJob("GetUserIDAsync", "Net::QuazalGetUserIDAsync - CallQueryProfile() failed", cache,
                   std::move(batch))
    {}

private:
    void StartCall() override
    {
        for (const auto& [key, entry] : mBatch)
        {
            mNames.push_back(static_cast<UserIDEntry*>(entry)->user.name);
        }
        Quazal::CallQueryProfile(Begin(), Session().GetProfileProtocol(), mNames, {}, &mIds, nullptr);
    }

    void StoreResults() override
    {
        for (size_t i = 0; i < mIds.size() && !mBatch.empty(); ++i)
        {
            auto& entry = TakeFirst<UserIDEntry>();
            if (entry.user.name != mNames[i].GetText())
            {
                continue; // another name with the same key has taken the entry, which stays queued
            }
            entry.user.id = UserId(mIds[i]);
            Complete(entry, mIds[i] != 0);
        }
    }

    std::vector<Quazal::String> mNames;
    std::vector<uint32_t> mIds;
};

class QuazalGetUserNameAsync : public BatchJob
{
public:
    QuazalGetUserNameAsync(UserNameCache& cache, Cache::Batch batch)
        : BatchJob("GetUserNameAsync", "Net::QuazalGetUserNameAsync - CallQueryProfile() failed", cache,
                   std::move(batch))
    {}

private:
    void StartCall() override
    {
        Quazal::CallQueryProfile(Begin(), Session().GetProfileProtocol(), {}, GetPrincipalIds(mBatch),
                                 nullptr, &mNames);
    }

    void StoreResults() override
    {
        for (size_t i = 0; i < mNames.size() && !mBatch.empty(); ++i)
        {
            auto& entry = TakeFirst<UserNameEntry>();
            entry.name = mNames[i].GetText();
            Complete(entry, !entry.name.empty());
        }
    }

    std::vector<Quazal::String> mNames;
};

class QuazalGetUserStatusAsync : public BatchJob
{
public:
    QuazalGetUserStatusAsync(UserStatusCache& cache, Cache::Batch batch)
        : BatchJob("GetUserStatusAsync", "Net::QuazalGetUserStatus - CallQueryStatus() failed", cache,
                   std::move(batch))
    {}

private:
    void StartCall() override
    {
        Quazal::CallQueryStatus(Begin(), Session().GetProfileProtocol(), GetPrincipalIds(mBatch), &mStatuses);
    }

    void StoreResults() override
    {
        constexpr int32_t NoSuchUser = -1;
        for (size_t i = 0; i < mStatuses.size() && !mBatch.empty(); ++i)
        {
            auto& entry = TakeFirst<UserStatusEntry>();
            const auto status = int32_t(mStatuses[i]);
            entry.status = status == NoSuchUser ? UserStatusEntry::Offline : status;
            Complete(entry, status != NoSuchUser);
        }
    }

    std::vector<uint32_t> mStatuses;
};

}

AccountService::Job QuazalAccountService::CreateGetUserIDAsync(UserIDCache& cache, Cache::Batch batch)
{
    return std::make_unique<QuazalGetUserIDAsync>(cache, std::move(batch));
}

AccountService::Job QuazalAccountService::CreateGetUserNameAsync(UserNameCache& cache, Cache::Batch batch)
{
    return std::make_unique<QuazalGetUserNameAsync>(cache, std::move(batch));
}

AccountService::Job QuazalAccountService::CreateGetUserStatusAsync(UserStatusCache& cache, Cache::Batch batch)
{
    return std::make_unique<QuazalGetUserStatusAsync>(cache, std::move(batch));
}

}
