// The library's inside with a device at the other end: logins as the exported functions make them, without these.
#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "device/device_modules.h"
#include "device/endpoint/api_comm_mdl.h"
#include "device/endpoint/sdk_device_info.h"
#include "framework/core_manage.h"
#include "framework/sdk_data_center.h"
#include "message/inner_messages.h"
#include "protocol/config_messages.h"
#include "protocol/control_messages.h"
#include "protocol/query_messages.h"
#include "runtime/callback_slots.h"
#include "runtime/intervals.h"
#include "simulator/await.h"
#include "simulator/simulated_device.h"

using namespace std::chrono_literals;

// A login that ends with the object.
class CTestLogin {
  public:
    struct Options {
        uint32_t nKind = 0;
        int32_t nWaitMs = 20000;
        std::string strUser{};  // empty: the device's
        std::string strPassword{};
        std::string strSerial{};  // in place of the address
        uint8_t nCommand = 0;
        uint16_t nPort = 0;  // 0: the device's
    };

    explicit CTestLogin(const CSimulatedDevice& device) : CTestLogin(device, Options()) {}
    CTestLogin(const CSimulatedDevice& device, const Options& options) {
        CSDKDataCenter& center = CSDKDataCenter::GetInstance();
        const CDeviceSettings& settings = device.GetSettings();
        CLoginTarget target{options.nKind, options.strSerial.empty() ? "127.0.0.1" : options.strSerial,
                            options.nPort == 0 ? device.GetPort() : options.nPort,
                            options.strUser.empty() ? settings.strUser : options.strUser};
        m_nId = center.NewLoginID();
        m_record = AX_OS::MakeRef<CSDKDeviceInfo>(target);
        CSDKDataCenterEx::GetInstance().AddDeviceInfo(m_nId, m_record);
        m_api = AX_OS::MakeRef<CApiCommMdl>(m_nId);
        m_api->ChangeLoginParam([&](LoginParam& param) { param.strDeviceAddress = target.strAddress; });
        if (!center.RegisterCommMdl(m_api)) return;
        if (!center.SetApiCommTag(m_nId, m_api->GetName())) {
            center.UnregisterCommMdl(m_api->GetName());  // somebody has ended the login already
            return;
        }

        const auto request = CDvripLogin::Create();
        request->SetTimeout(options.nWaitMs);
        request->m_strAddress = target.strAddress;
        request->m_nPort = target.nPort;
        request->m_strUserName = target.strUserName;
        request->m_strPassword = options.strPassword.empty() ? settings.strPassword : options.strPassword;
        request->m_nLoginKind = options.nKind;
        request->m_nAuthMode = 2;
        request->m_nLoginId = m_nId;
        request->m_nLoginCommand = options.nCommand;
        m_reply = m_api->Request(request);
        m_answer = m_reply.Cast<CDvripLoginAck>();
        m_record->SetLoginFinished();
    }
    ~CTestLogin() { LogOut(); }

    void LogOut() {
        CSDKDataCenter::GetInstance().DelLogin(m_nId);
        CSDKDataCenterEx::GetInstance().ReleaseDeviceModules(m_nId);
    }
    bool IsAccepted() const { return m_answer && m_answer->GetSubId() == "0" && m_answer->m_nResult == 0; }
    // The result and its reason; -1 without an answer, -2 without a connection.
    int GetOutcome() const {
        if (!m_reply) return -1;
        return m_reply->GetSubId() == "-2" ? -2 : m_answer->m_nResult << 8 | m_answer->m_nReason;
    }

    // The body of a piece of system information; "-" without an answer.
    std::string AskInfo(uint8_t nType, int32_t nWaitMs = 20000) {
        const auto request = CDevSystemInfo::Create();
        request->m_nType = nType;
        return Ask(request, nWaitMs);
    }
    std::string AskConfig(int32_t nType, uint32_t nIndex, int32_t nWaitMs = 20000) {
        const auto request = CDevConfigInfo::Create();
        request->SetTarget(nType, nIndex);
        return Ask(request, nWaitMs);
    }
    std::string AskF5(const std::string& strName, int32_t nChannel, int32_t nWaitMs = 20000) {
        CJson json;
        json["Request"]["Name"] = strName;
        json["Request"]["OperateType"] = "GetConfig";
        json["Request"]["Channel"] = nChannel;
        const auto request = CJsonF5Config::Create();
        request->WriteBytes(0, json.ToText());
        json.Parse(Ask(request, nWaitMs));
        return json.View()["value"].Or("-");
    }
    std::string Ask(const CoreFrame::CPduRef& request, int32_t nWaitMs) {
        request->SetTimeout(nWaitMs);
        const auto answer = m_api->Request(request).Cast<CDvripPDU>();
        return answer ? answer->ReadExtText(0, answer->GetExtBuffer().size()) : "-";
    }
    // The result of an F6 call, whose answer and tail are added to the texts.
    int CallF6(const std::string& strText, std::string& strAnswer, const std::string& strTail = "") {
        const std::string strAll = strText + strTail;
        const auto request = CInterPdu::createF6PDU({reinterpret_cast<const uint8_t*>(strAll.data()), strAll.size()},
                                                    strText.size(), strTail.size(), false);
        request->SetTimeout(20000);
        const auto answer = m_api->Request(request).Cast<CInterPdu>();
        if (!answer) return INT32_MIN;
        const auto tail = answer->GetTailData();
        strAnswer = answer->GetJsonText() + std::string(tail.begin(), tail.end());
        return answer->m_nResult;
    }

    int32_t m_nId = 0;
    AX_OS::CRefPtr<CSDKDeviceInfo> m_record;
    AX_OS::CRefPtr<CApiCommMdl> m_api;
    CoreFrame::CPduRef m_reply;
    AX_OS::CRefPtr<CDvripLoginAck> m_answer;
};

class SessionFixture : public testing::Test {
  protected:
    SessionFixture() {
        Intervals().nOfflineHoldMs = 20;
        Intervals().nUnfinishedLoginMs = 10;
        Intervals().nReconnectMs = 50;
        Intervals().nPollMs = 20;
        RegisterDeviceModules();
        EXPECT_EQ(m_manage.Start(), 0);
        CSDKDataCenterEx::GetInstance().SetCallback<DisConnectCallBack>(kDisconnectCallback, Count, &m_nDisconnects);
    }
    ~SessionFixture() override {
        m_manage.Stop();
        CSDKDataCenterEx::DestroyInstance();
        Intervals().nOfflineHoldMs = 5000;
        Intervals().nUnfinishedLoginMs = 1000;
        Intervals().nReconnectMs = 10000;
        Intervals().nPollMs = 500;
    }
    void EnableReconnect() {
        CSDKDataCenterEx::GetInstance().SetCallback<ReconnectCallBack>(kReconnectCallback, Count, &m_nReconnects);
    }
    static void Count(int32_t, const char* szAddress, int32_t, void* pUser) {
        EXPECT_STREQ(szAddress, "127.0.0.1");
        ++*static_cast<std::atomic<int>*>(pUser);
    }

    CSDKManage m_manage;
    std::atomic<int> m_nDisconnects{0};
    std::atomic<int> m_nReconnects{0};
};
