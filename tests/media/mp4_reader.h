// Takes an MP4 file apart, box by box.
#pragma once

#include <cstdint>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>
#include <stdexcept>
#include <string>
#include <vector>

#include "runtime/byte_reader.h"
#include "simulator/media_frames.h"
#include "simulator/test_files.h"

namespace media_test {

inline std::string Hex(std::span<const uint8_t> bytes) {
    std::string strHex;
    for (const uint8_t nByte : bytes) {
        for (const int nDigit : {nByte >> 4, nByte & 15})
            strHex += "0123456789abcdef"[nDigit];
    }
    return strHex;
}

// The contents of every box that holds no others, by names like "moov/trak2/mdia/mdhd"; a box that comes again has its
// number behind it. Of boxes that begin with fields of their own, those are found under the box's own name.
class Mp4File {
  public:
    explicit Mp4File(const std::filesystem::path& path) : Mp4File(ReadFile(path)) {}
    explicit Mp4File(Bytes data) : m_data(std::move(data)) { ReadBoxes("", 0, m_data.size()); }

    bool Has(const std::string& strBox) const { return m_boxes.contains(strBox); }
    Bytes operator[](const std::string& strBox) const {
        const auto box = m_boxes.find(strBox);
        if (box == m_boxes.end()) throw std::runtime_error("no box " + strBox);
        return box->second;
    }
    uint32_t Number(const std::string& strBox, size_t nOffset) const {
        const Bytes box = (*this)[strBox];
        CByteReader reader(box);
        reader.Seek(nOffset);
        const uint32_t nValue = reader.U32BE();
        if (reader.HasFailed()) throw std::runtime_error("box too short: " + strBox);
        return nValue;
    }
    const std::vector<std::string>& GetOrder() const { return m_order; }

    // What the tables of a track say its samples are.
    std::vector<Bytes> Samples(const std::string& strTrack) const {
        const std::string strTable = strTrack + "/mdia/minf/stbl/";
        std::vector<Bytes> samples;
        for (uint32_t i = 0; i < Number(strTable + "stsz", 8); ++i) {
            const uint32_t nOffset = Number(strTable + "stco", 8 + 4 * i);
            const uint32_t nSize = Number(strTable + "stsz", 12 + 4 * i);
            const auto bytes = CByteReader(m_data).BytesAt(nOffset, nSize);
            samples.emplace_back(bytes.begin(), bytes.end());
        }
        return samples;
    }

  private:
    // The bytes before the inner boxes; none for boxes without inner ones.
    static size_t FieldsBefore(const std::string& strType) {
        static const std::map<std::string, size_t> s_fields{{"moov", 0}, {"trak", 0},  {"edts", 0},  {"mdia", 0},
                                                            {"minf", 0}, {"dinf", 0},  {"stbl", 0},  {"dref", 8},
                                                            {"stsd", 8}, {"avc1", 78}, {"hev1", 78}, {"mp4a", 28}};
        const auto fields = s_fields.find(strType);
        return fields == s_fields.end() ? SIZE_MAX : fields->second;
    }

    // The boxes must fill their room exactly.
    void ReadBoxes(const std::string& strParent, size_t nAt, size_t nEnd) {
        while (nAt < nEnd) {
            CByteReader reader(m_data.data() + nAt, nEnd - nAt);
            const uint32_t nSize = reader.U32BE();
            const std::string strType(reader.Text(4));
            if (reader.HasFailed() || nSize < 8 || nSize > nEnd - nAt) throw std::runtime_error("bad box " + strType);
            std::string strName = strParent + strType;
            for (int n = 2; m_boxes.contains(strName); ++n)
                strName = strParent + strType + std::to_string(n);
            const size_t nFields = std::min<size_t>(FieldsBefore(strType), nSize - 8);
            const auto nBody = m_data.begin() + static_cast<ptrdiff_t>(nAt + 8);
            m_boxes[strName] = Bytes(nBody, nBody + static_cast<ptrdiff_t>(nFields));
            m_order.push_back(strName);
            ReadBoxes(strName + "/", nAt + 8 + nFields, nAt + nSize);
            nAt += nSize;
        }
    }

    Bytes m_data;
    std::map<std::string, Bytes> m_boxes;
    std::vector<std::string> m_order;
};

}  // namespace media_test
