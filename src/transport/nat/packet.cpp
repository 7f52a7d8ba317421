#include "transport/nat/packet.h"

#include <algorithm>

#include "runtime/text.h"

namespace {

constexpr uint32_t kTeaDelta = 0x9E3779B9;
constexpr int kTeaRounds = 32;
constexpr size_t kTeaBlock = 8;

// Calls round(first word, second word, key words) for every whole block and writes the words back.
template <class Function>
void ForEachBlock(std::span<uint8_t> data, const CWQKey& key, Function cipher) {
    uint32_t k[4];
    std::memcpy(k, key.data(), sizeof(k));
    for (size_t i = 0; i + kTeaBlock <= data.size(); i += kTeaBlock) {
        uint32_t v[2];
        std::memcpy(v, data.data() + i, sizeof(v));
        cipher(v[0], v[1], k);
        std::memcpy(data.data() + i, v, sizeof(v));
    }
}

}  // namespace

void Encipher(std::span<uint8_t> data, const CWQKey& key) {
    ForEachBlock(data, key, [](uint32_t& a, uint32_t& b, const uint32_t* k) {
        uint32_t nSum = 0;
        for (int i = 0; i < kTeaRounds; ++i) {
            nSum += kTeaDelta;
            a += ((b << 4) + k[0]) ^ (b + nSum) ^ ((b >> 5) + k[1]);
            b += ((a << 4) + k[2]) ^ (a + nSum) ^ ((a >> 5) + k[3]);
        }
    });
}

void Decipher(std::span<uint8_t> data, const CWQKey& key) {
    ForEachBlock(data, key, [](uint32_t& a, uint32_t& b, const uint32_t* k) {
        uint32_t nSum = kTeaDelta * kTeaRounds;
        for (int i = 0; i < kTeaRounds; ++i) {
            b -= ((a << 4) + k[2]) ^ (a + nSum) ^ ((a >> 5) + k[3]);
            a -= ((b << 4) + k[0]) ^ (b + nSum) ^ ((b >> 5) + k[1]);
            nSum -= kTeaDelta;
        }
    });
}

CWQMessage::CWQMessage(EWQType eType, size_t nSize) : m_data(nSize) {
    U16At(0, kWQMagic);
    U16At(2, eType);
}

void CWQMessage::TextAt(size_t nOffset, size_t n, std::string_view strText) {
    Fields().TextAt(nOffset, n, strText.substr(0, n - 1));
}

void CWQMessage::CipherTextAt(size_t nOffset, size_t n, std::string_view strText) {
    TextAt(nOffset, n, strText);
    const size_t nLength = std::min(GetCipherLength(strText), n);
    CWQKey key;
    std::copy_n(m_data.begin(), key.size(), key.begin());
    Encipher(std::span(m_data).subspan(nOffset, nLength), key);
}

std::span<const uint8_t> CWQPacket::BytesAt(size_t nOffset, size_t n) const {
    const size_t nStart = std::min(nOffset, m_data.size());
    return m_data.subspan(nStart, std::min(n, m_data.size() - nStart));
}

std::string CWQPacket::TextAt(size_t nOffset, size_t n) const {
    const auto bytes = BytesAt(nOffset, n - 1);
    return std::string(FieldText(reinterpret_cast<const char*>(bytes.data()), bytes.size()));
}

std::string CWQPacket::CipherTextAt(size_t nOffset, size_t n) const {
    const auto bytes = BytesAt(nOffset, n);
    std::vector<uint8_t> plain(bytes.begin(), bytes.end());
    Decipher(plain, GetKey());
    return std::string(FieldText(reinterpret_cast<const char*>(plain.data()), plain.size()));
}

CWQKey CWQPacket::GetKey() const {
    CWQKey key{};
    const auto bytes = BytesAt(0, key.size());
    std::copy(bytes.begin(), bytes.end(), key.begin());
    return key;
}
