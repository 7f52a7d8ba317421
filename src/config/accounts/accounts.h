// Reading and changing the accounts of a device: see qvnet/accounts.h. All return 0 or the reason of their failure.
#pragma once

#include <cstdint>

#include "config/accounts/account_texts.h"

uint32_t QueryUserInfo(int32_t nLoginID, QVNET_ACCOUNT_INFO* pInfo, uint32_t nWaitMs);
uint32_t QueryUserInfoEx(int32_t nLoginID, QVNET_ACCOUNT_INFO_EX* pInfo, uint32_t nWaitMs);
// The lists alone, with names of either length, into a structure that was cleared. Asks nothing else.
uint32_t QueryAccounts(int32_t nLoginID, QVNET_ACCOUNT_INFO_EX& info, uint32_t nWaitMs);
uint32_t OperateUserInfo(int32_t nLoginID, const CAccountChange& change, uint32_t nWaitMs);
uint32_t OperateUserInfoEx(int32_t nLoginID, const CAccountChange& change, uint32_t nWaitMs);
