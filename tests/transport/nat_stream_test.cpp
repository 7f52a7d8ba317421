// The reliable stream, held against the bytes that it exchanges with a peer; and the datagram messages of older peers.
#include "transport/nat/fragments.h"
#include "transport/nat/stream.h"
#include "transport/nat_service.h"

namespace {

// A peer that says exactly what the test tells it to. Its packets are lists of big-endian words.
class WQStream : public testing::Test {
  protected:
    enum : uint16_t { kHandshake = 0x1000, kAnswer, kData, kAck, kStall, kSize, kSizeAnswer, kClose };

    WQStream() {
        CFileDescriptor socket = CNatService::Bind("127.0.0.2");
        m_local = GetSocketAddress(socket.Get());
        const CNetAddress peer = GetSocketAddress(m_peer.Get());
        m_stream = std::make_shared<CWQStream>(std::move(socket), peer, std::vector{peer.nAddress});
        m_engine.Add(m_stream);
    }

    static uint32_t At(const Bytes& packet, size_t nOffset, size_t nSize) {
        uint32_t n = 0;
        for (size_t i = 0; i < nSize; ++i)
            n = n << 8 | (nOffset + i < packet.size() ? packet[nOffset + i] : 0);
        return n;
    }
    static Bytes Packet(uint16_t nType, std::initializer_list<std::pair<uint32_t, int>> fields) {
        Bytes packet{0x12, 0x01, static_cast<uint8_t>(nType >> 8), static_cast<uint8_t>(nType)};
        for (const auto& [nValue, nSize] : fields) {
            for (int i = nSize - 1; i >= 0; --i)
                packet.push_back(static_cast<uint8_t>(nValue >> 8 * i));
        }
        return packet;
    }
    void Send(const Bytes& packet) { SendTo(m_peer.Get(), packet, &m_local); }
    void SendData(uint32_t nNumber, const Bytes& data, bool bLast, uint8_t nThreshold) {
        Bytes packet = Packet(
            kData,
            {{nNumber, 4}, {static_cast<uint32_t>(data.size()), 2}, {bLast, 1}, {0, 1}, {nThreshold, 1}, {0, 3}});
        packet.insert(packet.end(), data.begin(), data.end());
        Send(packet);
    }
    // The next packet of a type; others are passed over.
    Bytes Receive(uint16_t nType) {
        for (const auto end = CWQClock::now() + kPatience; CWQClock::now() < end;) {
            pollfd readable{m_peer.Get(), POLLIN, 0};
            if (!WaitReadable({&readable, 1}, 1s)) continue;
            Bytes packet(2048);
            const ssize_t n = ReceiveFrom(m_peer.Get(), packet, nullptr);
            packet.resize(static_cast<size_t>(std::max<ssize_t>(n, 0)));
            if (At(packet, 0, 4) == (0x12010000U | nType)) return packet;
        }
        ADD_FAILURE() << "no packet of type " << nType;
        return Bytes(2048);
    }
    // Brings the stream to where it can write.
    void Open(uint16_t nBlocks = 46) {
        Bytes handshake = Receive(kHandshake);
        EXPECT_EQ(handshake.size(), 20u);
        EXPECT_EQ(At(handshake, 16, 4), 46u << 16 | 46);
        EXPECT_EQ(m_stream->Write(Bytes(10)), 0);
        Send(Packet(kHandshake, {{1, 4}, {2, 4}, {3, 4}, {nBlocks, 2}, {nBlocks, 2}}));
        EXPECT_EQ(Receive(kAnswer), Packet(kAnswer, {{1, 4}, {2, 4}, {3, 4}, {nBlocks, 2}, {nBlocks, 2}}));
        handshake[3] = 1;
        Send(handshake);
        // The first size doesn't get through.
        EXPECT_EQ(Receive(kSize).size(), 1400u);
        Bytes probe = Receive(kSize);
        EXPECT_EQ(probe.size(), 1336u);
        EXPECT_EQ(At(probe, 12, 2), 1336u);
        probe.resize(16);
        probe[3] = 6;
        Send(probe);
        uint16_t nPayload = 0;
        EXPECT_TRUE(Await([&] { return m_stream->GetFreeSpace(nPayload) > 0; }));
        EXPECT_EQ(nPayload, 1320);
    }
    void Acknowledge(uint16_t nFree, uint32_t nHighest, std::initializer_list<uint32_t> missing = {}) {
        Bytes packet = Packet(kAck, {{nFree, 2}, {static_cast<uint32_t>(missing.size()), 2}, {nHighest, 4}, {0, 4}});
        for (const uint32_t n : missing) {
            const Bytes number = Packet(0, {{n, 4}});
            packet.insert(packet.end(), number.begin() + 4, number.end());
        }
        Send(packet);
    }

    const CFileDescriptor m_peer = CNatService::Bind("127.0.0.3");
    CNetAddress m_local;
    CWQStreamEngine m_engine;
    std::shared_ptr<CWQStream> m_stream;
};

TEST_F(WQStream, SendsWhatTheWindowAllowsAndWhatIsMissingAgain) {
    Open();
    const Bytes data = MakeBytes(1320 * 6 + 1);
    EXPECT_EQ(m_stream->Write(data), static_cast<int32_t>(data.size()));
    for (uint32_t i = 1; i <= 5; ++i) {
        const Bytes packet = Receive(kData);
        EXPECT_EQ(At(packet, 4, 4), i);
        EXPECT_EQ(At(packet, 8, 2), 1320u);
        EXPECT_EQ(At(packet, 10, 3), 5u);  // not the last, sent once, and to be acknowledged after 5
        EXPECT_EQ(Bytes(packet.begin() + 16, packet.end()),
                  Bytes(data.begin() + (i - 1) * 1320, data.begin() + i * 1320));
    }
    // The window is full: after a while the peer is asked what it has.
    EXPECT_EQ(At(Receive(kStall), 4, 4), 5u);
    Acknowledge(40, 5, {2, 4});
    const Bytes second = Receive(kData);
    EXPECT_EQ(At(second, 4, 4), 2u);
    EXPECT_EQ(At(second, 11, 1), 1u);
    EXPECT_EQ(At(Receive(kData), 4, 4), 4u);
    EXPECT_EQ(At(Receive(kData), 4, 4), 6u);
    const Bytes last = Receive(kData);
    EXPECT_EQ(At(last, 4, 4), 7u);
    EXPECT_EQ(At(last, 8, 2), 1u);
    EXPECT_EQ(At(last, 10, 1), 1u);
    Acknowledge(46, 7);
    uint16_t nPayload = 0;
    EXPECT_TRUE(Await([&] { return m_stream->GetFreeSpace(nPayload) == 46 * 1320; }));
    // Only so much fits.
    EXPECT_EQ(m_stream->Write(Bytes(100000)), 46 * 1320);
}

TEST_F(WQStream, WaitsForCredit) {
    Open(2);
    EXPECT_EQ(m_stream->Write(Bytes(1320 * 4)), 1320 * 4);
    EXPECT_EQ(At(Receive(kData), 4, 4), 1u);
    EXPECT_EQ(At(Receive(kData), 4, 4), 2u);
    EXPECT_EQ(At(Receive(kStall), 4, 4), 2u);
    Acknowledge(0, 2);
    EXPECT_EQ(At(Receive(kStall), 4, 4), 2u);
    Acknowledge(1, 2);
    EXPECT_EQ(At(Receive(kData), 4, 4), 3u);
    // More free blocks than packets under way, as an old report may have it.
    Acknowledge(0, 2);
    Acknowledge(5, 3);
    EXPECT_EQ(At(Receive(kData), 4, 4), 4u);
}

TEST_F(WQStream, IgnoresTheAcknowledgementOfWhatWasNeverSent) {
    Open();
    EXPECT_EQ(m_stream->Write(Bytes(10)), 10);
    EXPECT_EQ(At(Receive(kData), 4, 4), 1u);
    for (const uint32_t nAhead : {1U, 0x7FFFFFFFU, 0x80000000U})
        Acknowledge(0, 1 + nAhead);
    EXPECT_EQ(m_stream->Write(Bytes(10)), 10);
    EXPECT_EQ(At(Receive(kData), 4, 4), 2u);
}

TEST_F(WQStream, ReadsInOrderAndListsWhatIsMissing) {
    Open();
    const Bytes data = MakeBytes(1000);
    // An acknowledgement comes at once when much has been passed over, else after so many packets.
    SendData(3, data, true, 3);
    Bytes ack = Receive(kAck);
    ASSERT_EQ(ack.size(), 24u);
    EXPECT_EQ(At(ack, 16, 4), 1u);
    EXPECT_EQ(At(ack, 20, 4), 2u);
    SendData(3, data, true, 3);
    SendData(1, data, false, 3);
    SendData(1, data, false, 3);
    ack = Receive(kAck);
    ASSERT_EQ(ack.size(), 20u);
    EXPECT_EQ(At(ack, 4, 4), 44u << 16 | 1);
    EXPECT_EQ(At(ack, 8, 4), 3u);
    EXPECT_EQ(At(ack, 16, 4), 2u);

    Bytes buffer(3000);
    EXPECT_EQ(m_stream->Read(std::span(buffer).first(100)), 100);
    EXPECT_EQ(m_stream->Read(buffer), 900);
    SendData(2, data, true, 20);
    for (int i = 0; i < 10; ++i)
        EXPECT_EQ(m_stream->Read(std::span(buffer).subspan(static_cast<size_t>(i) * 100, 100)), 100);
    EXPECT_EQ(Bytes(buffer.begin(), buffer.begin() + 1000), data);
    EXPECT_EQ(m_stream->Read(buffer), 1000);

    // The peer has sent more than has come.
    Send(Packet(kStall, {{5, 4}, {0, 4}, {0, 4}}));
    ack = Receive(kAck);
    ASSERT_EQ(ack.size(), 24u);
    EXPECT_EQ(At(ack, 4, 2), 46u);
    EXPECT_EQ(At(ack, 16, 4), 4u);
    EXPECT_EQ(At(ack, 20, 4), 5u);

    SendData(4, data, true, 1);
    Send(Packet(kClose, {{0, 4}, {0, 4}}));
    EXPECT_EQ(m_stream->Read(buffer), 1000);
    EXPECT_EQ(m_stream->Read(buffer), -1);
    EXPECT_EQ(m_stream->Write(data), -1);
}

TEST_F(WQStream, HasRoomForThePacketThatItWaitsFor) {
    Open();
    for (uint32_t i = 2; i <= 100; ++i)
        SendData(i, {static_cast<uint8_t>(i)}, true, 200);
    Send(Packet(kStall, {{100, 4}, {0, 4}, {0, 4}}));
    const Bytes ack = Receive(kAck);
    EXPECT_EQ(At(ack, 4, 4), 1u << 16 | 1);
    EXPECT_EQ(At(ack, 8, 4), 46u);
    SendData(1, {1}, true, 200);
    Bytes buffer(10);
    for (uint8_t i = 1; i <= 46; ++i) {
        ASSERT_EQ(m_stream->Read(buffer), 1);
        EXPECT_EQ(buffer[0], i);
    }
}

TEST_F(WQStream, GivesUpASilentPeer) {
    Open();
    const CNatSeconds seconds(50);
    const Bytes data(1);
    EXPECT_TRUE(Await([&] { return m_stream->Write(data) < 0; }));
    Bytes buffer(10);
    EXPECT_EQ(m_stream->Read(buffer), -1);
}

TEST_F(WQStream, SurvivesAnyPacket) {
    Open();
    std::mt19937 random(1);
    for (int i = 0; i < 10000; ++i) {
        Bytes packet = MakeBytes(random() % 60, random());
        const Bytes start = Packet(static_cast<uint16_t>(kHandshake + random() % 7), {});
        std::copy_n(start.begin(), std::min(start.size(), packet.size()), packet.begin());
        if (packet.size() > 8 && i % 2 == 0) {  // one that is waited for
            packet[4] = packet[5] = packet[6] = 0;
            packet[7] %= 32;
        }
        Send(packet);
        if (i % 100 == 0) m_stream->Write(packet);
    }
    Send(Packet(kClose, {{0, 4}, {0, 4}}));
    Bytes buffer(65536);
    while (m_stream->Read(buffer) >= 0) {
    }
}

// --- Datagram messages

class WQFragments : public testing::Test {
  protected:
    CWQOutbox::BlockRef Send(size_t nSize, bool bAcknowledge, bool bCipher = false) {
        const auto block =
            m_outbox->Add({.nType = 3, .bAcknowledge = bAcknowledge, .bCipher = bCipher}, MakeBytes(nSize));
        m_sender.Step(CWQClock::now());
        return block;
    }
    std::vector<size_t> GetSizes() const {
        std::vector<size_t> sizes;
        for (const Bytes& datagram : m_sent)
            sizes.push_back(datagram.size());
        return sizes;
    }
    // Hands a datagram to the receiving side, and its answer back.
    void Receive(const Bytes& datagram) {
        m_receiver.OnFragment(
            CWQPacket(datagram, {}),
            [this](const CWQBlockType& type, auto data) {
                EXPECT_EQ(type.nType, 3);
                m_delivered.emplace_back(data.begin(), data.end());
            },
            [this](const CWQMessage& answer) { m_sender.OnAcknowledgement(CWQPacket(answer.GetBytes(), {})); });
    }

    std::shared_ptr<CWQOutbox> m_outbox = std::make_shared<CWQOutbox>();
    std::vector<Bytes> m_sent;
    CWQFragmentSender m_sender{m_outbox, [this](std::span<const uint8_t> datagram) {
                                   m_sent.emplace_back(datagram.begin(), datagram.end());
                                   return true;
                               }};
    CWQFragmentReceiver m_receiver;
    std::vector<Bytes> m_delivered;
};

TEST_F(WQFragments, CutBlocksIntoMessagesAndThoseIntoFragments) {
    Send(2600, false);
    Send(2601, false);
    Send(10401, false);
    const std::vector<size_t> expected{1320, 1320, 1320, 1320, 21, 1320, 1320, 1320, 1320, 1320, 1320, 1320, 1320, 21};
    EXPECT_EQ(GetSizes(), expected);
    EXPECT_EQ(Bytes(m_sent[1].begin(), m_sent[1].begin() + 20),
              (Bytes{0x12, 0x20, 0xD5, 0x07, 1, 0, 2, 1, 3, 0, 0, 0, 0, 1, 0, 0, 0x28, 0x0A, 0, 0}));
    std::reverse(m_sent.begin(), m_sent.begin() + 2);
    for (const Bytes& datagram : m_sent) {
        Receive(datagram);
        Receive(datagram);
    }
    Receive(m_sent[0]);  // late
    ASSERT_EQ(m_delivered.size(), 4u);
    EXPECT_EQ(m_delivered[0], MakeBytes(2600));
    EXPECT_EQ(m_delivered[2].size() + m_delivered[3].size(), 10401u);
}

TEST_F(WQFragments, AreSentAgainUntilThePeerHasThem) {
    const auto block = Send(10400, true, true);
    ASSERT_EQ(m_sent.size(), 9u);
    const std::vector<Bytes> first = std::exchange(m_sent, {});
    EXPECT_EQ(first[8].size(), 20u);
    EXPECT_NE(Bytes(first[0].begin() + 20, first[0].end()), MakeBytes(1300));
    for (size_t i = 0; i < first.size(); ++i) {
        if (i != 2 && i != 5) Receive(first[i]);
    }
    // The two that were missing, and another end marker.
    ASSERT_EQ(GetSizes(), (std::vector<size_t>{1320, 1320, 20}));
    EXPECT_EQ(m_sent[0][7], 2);
    EXPECT_EQ(m_sent[0][13], 2);
    EXPECT_EQ(m_sent[2][13], 2);
    for (const Bytes& datagram : std::exchange(m_sent, {}))
        Receive(datagram);
    ASSERT_EQ(m_delivered.size(), 1u);
    EXPECT_EQ(m_delivered[0], MakeBytes(10400));
    m_sender.Step(CWQClock::now());
    EXPECT_EQ(m_outbox->Await(block), 10400);
    EXPECT_EQ(m_sender.GetPacing().nPacketsSent, 12u);
    EXPECT_EQ(m_sender.GetPacing().nPacketsSentAgain, 2u);
}

TEST_F(WQFragments, FailWhenNobodyAnswers) {
    const auto block = Send(100, true);
    const auto later = m_outbox->Add({.bAcknowledge = false}, Bytes(5));
    m_sender.Step(CWQClock::now() + 2000ms);
    EXPECT_EQ(m_outbox->GetFront(), block);
    m_sender.Step(CWQClock::now() + 5001ms);
    EXPECT_EQ(m_outbox->Await(block), -3);
    EXPECT_EQ(m_outbox->Await(later), 5);
}

TEST(WQPacing, FollowsWhatTheAcknowledgementsShow) {
    CWQPacing pacing;
    pacing.nPacketsSent = 9;
    pacing.Update(80000, 8);
    EXPECT_EQ(pacing.nAveragePacketUs, 8888u);
    EXPECT_EQ(pacing.nFragmentUs, 9444u);
    EXPECT_EQ(pacing.nRate, 142u);
    EXPECT_EQ(pacing.nMaxMessage, 5200u);
    CWQPacing fast;
    fast.nPacketsSent = 1000000;
    fast.Update(0, 8);
    EXPECT_EQ(fast.nAveragePacketUs, 1u);
    EXPECT_EQ(fast.nMaxMessage, 7800u);
}

}  // namespace
