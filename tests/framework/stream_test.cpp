// Playback data on its way into the stream queues and out of them.
#include <gtest/gtest.h>

#include <future>

#include "protocol/playback_messages.h"
#include "runtime/settings.h"
#include "test_modules.h"

namespace {

class StreamModule : public CTestModule<> {
  public:
    StreamModule() : CTestModule(false, 1) { SetStreamKey("187", 0); }
    using CCommMdl::ClearStreamQueue;
    using CCommMdl::HoldStream;
    using CCommMdl::PauseStream;
    using CCommMdl::ReleaseStream;
    using CCommMdl::ResumeStream;

    void DealPdu(const CPduRef& pdu) override {
        if (++m_nInside > 1) m_bOverlap = true;
        if (m_onPdu) m_onPdu();
        CTestModule::DealPdu(pdu);
        --m_nInside;
    }
    void OnStreamPushed(int32_t, int32_t nLevel) override {
        m_nPushed = nLevel;
        if (m_onPushed) m_onPushed();
    }
    void OnStreamPopped(int32_t, int32_t nLevel) override { m_nPopped = nLevel; }
    void OnStreamOverflow(int32_t) override { ++m_nOverflows; }

    std::atomic<int> m_nInside{0}, m_nPushed{0}, m_nPopped{-1}, m_nOverflows{0};
    std::atomic<bool> m_bOverlap{false};
    std::function<void()> m_onPushed, m_onPdu;
};

class Stream : public Framework {
  protected:
    void SetUp() override {
        Framework::SetUp();
        m_module = new StreamModule;
        m_center.RegisterCommMdl(m_source);
        m_center.RegisterCommMdl(m_module, m_source->GetName());
    }
    CPduRef Send(size_t nBytes = 1) {
        const auto data = CPlaybackData::Create();
        data->WriteBytes(0, std::string(nBytes, 'x'));
        data->SetStream(true);
        data->AddDstCommMdl(m_module->GetName());
        m_source->PostPdu(data);
        return data;
    }

    const CCommMdlRef m_source{new CTestModule<>};
    CRefPtr<StreamModule> m_module;
};

TEST_F(Stream, ArrivesInOrderWhileItIsHeldAndReleased) {
    std::atomic<bool> bDone{false};
    std::thread user([&] {
        while (!bDone) {
            m_module->HoldStream(0);
            m_module->ReleaseStream(0);
        }
    });
    std::vector<CPduRef> sent;
    for (int i = 0; i < 3000; ++i)
        sent.push_back(Send());
    bDone = true;
    user.join();
    EXPECT_TRUE(Await([&] { return m_module->GetCount() == sent.size(); }));
    EXPECT_EQ(m_module->GetReceived(), sent);
    EXPECT_FALSE(m_module->m_bOverlap);
    EXPECT_LE(m_module->m_nPopped, 1);  // that of the last message, when the queue was held behind it
}

TEST_F(Stream, CanBeHeldPausedAndCleared) {
    m_module->HoldStream(0);
    Send();
    Send();
    EXPECT_EQ(m_module->m_nPushed, 2);
    m_module->ClearStreamQueue(0);
    m_module->PauseStream(0);
    Send();
    m_module->ResumeStream(0);
    const CPduRef last = Send();
    EXPECT_EQ(m_module->m_nPushed, 1);
    EXPECT_EQ(m_module->GetCount(), 0u);
    m_module->ReleaseStream(0);
    ASSERT_TRUE(Await([&] { return m_module->GetCount() > 0; }));
    EXPECT_EQ(m_module->GetReceived(), std::vector<CPduRef>{last});

    EXPECT_EQ(m_source->PushStreamPdu(last), -1);  // has no queue
}

// A module that slows the device down at a high level must hear of the low one, also when the queue is emptied while it
// is being told.
TEST_F(Stream, TellsTheLevelAgainAfterEachPush) {
    m_module->HoldStream(0);
    Send();
    m_module->m_onPushed = [this] {
        m_module->ReleaseStream(0);
        EXPECT_TRUE(Await([this] { return m_module->GetCount() == 2 && m_module->m_nPopped == 0; }));
        m_module->m_nPopped = -1;
    };
    Send();
    EXPECT_TRUE(Await([this] { return m_module->m_nPopped == 0; }));
}

TEST_F(Stream, OthersThatBlockDoNotHoldItUp) {
    std::promise<void> open;
    const auto gate = open.get_future().share();
    const CRefPtr<StreamModule> reader = m_module;
    for (int i = 0; i < 10; ++i) {
        m_module = new StreamModule;
        m_module->m_onPdu = [gate] { gate.wait(); };
        m_center.RegisterCommMdl(m_module, m_source->GetName());
        Send();
    }
    m_module = reader;
    Send();
    EXPECT_TRUE(Await([&] { return reader->GetCount() == 1; }));
    open.set_value();
}

TEST_F(Stream, ArrivesWhenTheProcessCanMakeNoMoreThreads) {
    const CNoMoreThreads noMoreThreads;
    Send();
    EXPECT_TRUE(Await([this] { return m_module->GetCount() == 1; }));
}

TEST_F(Stream, ThatNobodyReadsEndsAtItsLimit) {
    SetSetting("stream.limit", "100000");
    const CRefPtr<StreamModule> reader(new StreamModule);
    ClearSetting("stream.limit");
    m_center.RegisterCommMdl(reader, m_source->GetName());
    m_module = reader;
    m_module->HoldStream(0);
    for (int i = 0; i < 20; ++i)
        Send(10000);
    EXPECT_EQ(m_module->m_nOverflows, 1);
    EXPECT_EQ(m_module->m_nPushed, 9);
    m_module->ClearStreamQueue(0);
    Send();
    EXPECT_EQ(m_module->m_nPushed, 1);
}

}  // namespace
