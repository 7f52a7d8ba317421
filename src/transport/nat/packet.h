// The datagrams that the NAT-traversal client exchanges with its service, with relays and with peers.
//
// All fields are little-endian. A datagram starts with a magic word and its type; texts stand in fields of fixed width,
// with a terminating zero. Some parts are enciphered: with TEA, in blocks of 8 bytes, and with the datagram's own first
// 16 bytes as the key, so that every datagram carries its key.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "runtime/byte_reader.h"
#include "runtime/byte_writer.h"
#include "transport/connection.h"

inline constexpr uint16_t kWQMagic = 0x2012;
inline constexpr uint32_t kWQVersion = 53;
inline constexpr size_t kWQMaxDatagram = 2048;
inline constexpr size_t kWQTextField = 100;  // the width of an id, and of a list of addresses

enum EWQType : uint16_t {
    // Between the client and its service.
    kWQPing = 1000,
    kWQPingAnswer = 1001,
    kWQConfirmation = 1003,
    kWQIntroduction = 1004,  // a party's request for a link, or its answer to one
    kWQLinkState = 1005,
    kWQLocalId = 1007,
    kWQQuery = 1010,
    kWQQueryAnswer = 1011,
    kWQKeyRegistration = 1012,
    kWQKeyRegistrationAnswer = 1013,
    kWQReport = 1014,
    kWQReportAnswer = 1015,
    kWQStatistics = 1016,
    kWQStatisticsSetting = 1017,
    kWQDetection = 1018,
    kWQRegistration = 1021,
    kWQRegistrationAnswer = 1022,
    kWQHello = 5001,
    kWQServerList = 5002,
    // Between the two ends of a link.
    kWQProbe = 2000,
    kWQProbeAnswer = 2001,
    kWQKeepalive = 2002,
    kWQPortData = 2003,
    kWQClose = 2004,
    kWQFragment = 2005,
    kWQFragmentAck = 2006,
    kWQRequest = 2007,
    kWQRequestAnswer = 2008,
    // Between the client and a relay.
    kWQRelayRequest = 3001,
    kWQRelayReady = 3002,
    kWQRelayRelease = 3003,
};

using CWQKey = std::array<uint8_t, 16>;

// TEA over the whole 8-byte blocks of the data; what is left at the end stays as it is.
void Encipher(std::span<uint8_t> data, const CWQKey& key);
void Decipher(std::span<uint8_t> data, const CWQKey& key);

// A datagram to be sent: zeros but for what is put into it.
class CWQMessage {
  public:
    CWQMessage(EWQType eType, size_t nSize);

    void U8At(size_t nOffset, uint8_t nValue) { Fields().U8At(nOffset, nValue); }
    void U16At(size_t nOffset, uint16_t nValue) { Fields().U16At(nOffset, nValue); }
    void U32At(size_t nOffset, uint32_t nValue) { Fields().U32At(nOffset, nValue); }
    void BytesAt(size_t nOffset, std::span<const uint8_t> bytes) { Fields().BytesAt(nOffset, bytes); }
    // A text in a field of n bytes, cut to leave room for its terminating zero.
    void TextAt(size_t nOffset, size_t n, std::string_view strText);
    // The same, enciphered together with its terminating zero. The first 16 bytes must be complete.
    void CipherTextAt(size_t nOffset, size_t n, std::string_view strText);
    // How long a text becomes when it is enciphered.
    static size_t GetCipherLength(std::string_view strText) { return (strText.size() + 8) / 8 * 8; }

    std::span<const uint8_t> GetBytes() const { return m_data; }

  private:
    CFieldWriter Fields() { return {m_data.data(), m_data.size()}; }

    std::vector<uint8_t> m_data;
};

// A datagram that was received. Older peers and services send shorter ones: what lies beyond the end reads as 0.
class CWQPacket {
  public:
    CWQPacket(std::span<const uint8_t> data, const CNetAddress& source) : m_data(data), m_source(source) {}

    bool IsValid() const { return m_data.size() >= 4 && U16At(0) == kWQMagic; }
    uint16_t GetType() const { return U16At(2); }
    const CNetAddress& GetSource() const { return m_source; }
    size_t GetSize() const { return m_data.size(); }
    std::span<const uint8_t> GetBytes() const { return m_data; }

    uint8_t U8At(size_t nOffset) const { return CByteReader(m_data).U8At(nOffset); }
    uint16_t U16At(size_t nOffset) const { return CByteReader(m_data).U16At(nOffset); }
    uint32_t U32At(size_t nOffset) const { return CByteReader(m_data).U32At(nOffset); }
    int32_t I32At(size_t nOffset) const { return static_cast<int32_t>(U32At(nOffset)); }
    // At most n bytes, and no more than there are.
    std::span<const uint8_t> BytesAt(size_t nOffset, size_t n) const;
    // The text in a field of n bytes, whose last one is its terminating zero.
    std::string TextAt(size_t nOffset, size_t n) const;
    // The same in an enciphered field of n bytes, which it may fill.
    std::string CipherTextAt(size_t nOffset, size_t n) const;
    CWQKey GetKey() const;

  private:
    std::span<const uint8_t> m_data;
    CNetAddress m_source;
};
