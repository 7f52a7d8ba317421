// The callbacks that an application sets for one login. Each stands before the one of its slot that all logins share.
//
//   SetLoginCallback(*apiMdl, kSensorCallback, cbData, pUser);
//   if (const auto callback = FindCallback(*apiMdl, kSensorCallback)) callback(nLoginID, ...);
#pragma once

#include <type_traits>
#include <utility>

#include "device/endpoint/api_comm_mdl.h"
#include "runtime/callback_slots.h"
#include "runtime/error_codes.h"

// A null function removes it. Whoever promises that it isn't called any more goes on with CApiCommMdl::AwaitEvent.
template <class Function>
void SetLoginCallback(CApiCommMdl& endpoint, CCallbackSlot<Function> slot, std::type_identity_t<Function> pFunction,
                      void* pUser) {
    endpoint.ChangeLoginParam([&](LoginParam& param) {
        param.callbacks.at(static_cast<size_t>(slot.nPair)) = {reinterpret_cast<void (*)()>(pFunction), pUser};
    });
}

// Sets the callback of a login, or for a login of 0 or less the shared one. Fails for a login that doesn't exist.
template <class Function>
uint32_t SetLoginOrSharedCallback(int32_t nLoginID, CCallbackSlot<Function> slot, Function pFunction, void* pUser) {
    if (nLoginID <= 0) {
        CSDKDataCenterEx::GetInstance().SetCallback(slot, pFunction, pUser);
        return kSuccess;
    }
    const auto endpoint = pFunction ? CApiCommMdl::Find(nLoginID) : CApiCommMdl::FindToStop(nLoginID);
    if (!endpoint) return QVNET_ERROR_INVALID_HANDLE;
    SetLoginCallback(*endpoint, slot, pFunction, pUser);
    if (!pFunction) endpoint->AwaitEvent();
    return kSuccess;
}

// The login's own, else the shared one, else none.
template <class Function>
CCallbackPair<Function> FindCallback(CApiCommMdl& endpoint, CCallbackSlot<Function> slot) {
    const auto own = endpoint.ChangeLoginParam(
        [slot](const LoginParam& param) { return param.callbacks.at(static_cast<size_t>(slot.nPair)); });
    if (own) return {reinterpret_cast<Function>(own.pFunction), own.pUser};
    if (slot.nPair > CSDKDataCenterEx::kCallbacks) return {};
    return CSDKDataCenterEx::GetInstance().GetCallback(slot);
}

// Calls it, if there is one, with the login before the arguments. For the events of CApiCommMdl::Tell.
template <class Function, class... Args>
void CallApplication(CApiCommMdl& endpoint, CCallbackSlot<Function> slot, const Args&... args) {
    if (const auto callback = FindCallback(endpoint, slot)) callback(endpoint.GetLoginID(), args...);
}

// Gives a parameter the value that lets the callbacks of a subscription through, and its former one when the request,
// which returns 0 or an error, fails.
template <class T, class Request>
uint32_t TryWithParam(CApiCommMdl& endpoint, T LoginParam::*pMember, T value, Request request) {
    const auto exchange = [&](T other) {
        return endpoint.ChangeLoginParam([&](LoginParam& param) { return std::exchange(param.*pMember, other); });
    };
    const T former = exchange(value);
    const uint32_t nError = request();
    if (nError != kSuccess && former != value) exchange(former);
    return nError;
}
