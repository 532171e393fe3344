#pragma once

#include "net/online/Services.h"

namespace Net
{

/// Looks up the ids, names and states of other users, a whole batch with one call.
class QuazalAccountService : public AccountService
{
public:
    Job CreateGetUserIDAsync(UserIDCache& cache, Cache::Batch batch) override;
    Job CreateGetUserNameAsync(UserNameCache& cache, Cache::Batch batch) override;
    Job CreateGetUserStatusAsync(UserStatusCache& cache, Cache::Batch batch) override;
};

}
