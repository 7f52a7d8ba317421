// Modules of the tests' own, and a framework that runs.
#pragma once

#include <gtest/gtest.h>
#include <pthread.h>

#include <atomic>
#include <functional>
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <thread>
#include <vector>

#include "framework/core_manage.h"
#include "framework/sdk_data_center.h"
#include "protocol/login_messages.h"
#include "runtime/data_center_ex.h"
#include "runtime/intervals.h"
#include "simulator/await.h"

using AX_OS::CRefPtr;
using CoreFrame::CCommMdl;
using CoreFrame::CCommMdlRef;
using CoreFrame::CPduRef;

// Keeps what it gets, and answers requests when it is told to.
template <class Base = CCommMdl>
class CTestModule : public Base {
  public:
    using Base::Base;
    void Stop() override { m_bStopped = true; }
    void DealPdu(const CPduRef& pdu) override {
        {
            std::lock_guard lock(m_mutex);
            m_received.push_back(pdu);
        }
        if (const auto request = pdu.Cast<IDvripRequst>(); request && m_bAnswers) {
            this->PostPdu(request->CreateAck(0), pdu);
        }
    }
    std::vector<CPduRef> GetReceived() const {
        std::lock_guard lock(m_mutex);
        return m_received;
    }
    size_t GetCount() const { return GetReceived().size(); }

    std::atomic<bool> m_bAnswers{false};
    std::atomic<bool> m_bStopped{false};

  private:
    mutable std::mutex m_mutex;
    std::vector<CPduRef> m_received;
};

class CTestApiMdl : public CTestModule<IApiCommMdl> {
  public:
    explicit CTestApiMdl(int32_t nLoginID) : m_nLoginID(nLoginID) {}
    int32_t GetLoginID() const override { return m_nLoginID; }
    void RenewAlarms() override { ++m_nRenewals; }
    std::atomic<int32_t> m_nRenewals{0};

  private:
    const int32_t m_nLoginID;
};

class CTestRecord : public ILoginRecord {
  public:
    std::vector<int32_t> GetCommModules(int32_t nCategory) override {
        std::lock_guard lock(m_mutex);
        return {m_handles[nCategory].begin(), m_handles[nCategory].end()};
    }
    void AddCommModule(int32_t nCategory, int32_t nHandle) override {
        std::lock_guard lock(m_mutex);
        m_handles[nCategory].insert(nHandle);
    }
    void RemoveCommModule(int32_t nCategory, int32_t nHandle) override {
        std::lock_guard lock(m_mutex);
        m_handles[nCategory].erase(nHandle);
    }
    bool IsLoginFinished() const override { return m_bFinished; }
    std::string GetReverseSerial() const override { return m_strSerial; }

    std::atomic<bool> m_bFinished{true};
    std::string m_strSerial;

  private:
    std::mutex m_mutex;
    std::map<int32_t, std::set<int32_t>> m_handles;
};

// The framework as the library runs it.
class Framework : public ::testing::Test {
  protected:
    void SetUp() override { ASSERT_EQ(m_manage.Start(), 0); }
    void TearDown() override {
        m_manage.Stop();
        CSDKDataCenterEx::DestroyInstance();
    }

    struct Login {
        int32_t nId;
        CRefPtr<CTestRecord> record;
        CRefPtr<CTestApiMdl> api;
        CRefPtr<CTestModule<>> device;
    };
    // A login whose device answers.
    Login MakeLogin() {
        Login login{m_center.NewLoginID(), new CTestRecord, nullptr, new CTestModule<>};
        login.api = new CTestApiMdl(login.nId);
        login.device->m_bAnswers = true;
        CSDKDataCenterEx::GetInstance().AddDeviceInfo(login.nId, login.record);
        EXPECT_TRUE(m_center.RegisterCommMdl(login.api));
        EXPECT_TRUE(m_center.RegisterCommMdl(login.device, login.api->GetName()));
        EXPECT_TRUE(m_center.SetApiCommTag(login.nId, login.api->GetName()));
        EXPECT_TRUE(m_center.SetDeviceCommTag(login.nId, login.device->GetName()));
        return login;
    }

    CSDKManage m_manage;
    CSDKDataCenter& m_center = CSDKDataCenter::GetInstance();
};

// While it lives the process can make no more threads.
class CNoMoreThreads {
  public:
    CNoMoreThreads() {
        pthread_attr_t none;
        pthread_getattr_default_np(&m_before);
        pthread_attr_init(&none);
        pthread_attr_setstacksize(&none, size_t{1} << 47);  // more than there are addresses
        EXPECT_EQ(pthread_setattr_default_np(&none), 0);
        EXPECT_THROW(std::thread([] {}).join(), std::system_error);
    }
    ~CNoMoreThreads() { pthread_setattr_default_np(&m_before); }

  private:
    pthread_attr_t m_before;
};

inline CRefPtr<CDevStatus> MakeRequest(const std::string& strTarget, int32_t nTimeoutMs = 30000) {
    auto request = CDevStatus::Create();
    request->AddDstCommMdl(strTarget);
    request->SetTimeout(nTimeoutMs);
    return request;
}
