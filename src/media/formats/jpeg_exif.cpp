#include "media/formats/jpeg_exif.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <string_view>
#include <utility>

#include "runtime/byte_reader.h"
#include "runtime/diagnostics.h"
#include "runtime/text.h"

namespace {

constexpr size_t kMaxSections = 20;
constexpr int32_t kMaxPadding = 6;
// A camera writes four at most; directories that link to each other would never end.
constexpr int32_t kMaxDirectories = 16;
constexpr size_t kEntrySize = 12;
constexpr size_t kTiffStart = 6;  // after "Exif" and two zero bytes

enum Marker : uint8_t {
    kStartOfImage = 0xD8,
    kEndOfImage = 0xD9,
    kStartOfScan = 0xDA,
    kJfif = 0xE0,
    kExif = 0xE1,
    kComment = 0xFE,
};

enum Tag : uint16_t {
    kThumbnailOffset = 513,
    kThumbnailSize = 514,
    kExifDirectory = 34665,
    kInteroperability = 40965,
    kUserComment = 37510,
};

enum Format : uint16_t {
    kUnsigned8 = 1,
    kUnsigned16 = 3,
    kUnsigned32 = 4,
    kRational = 5,
    kSigned8 = 6,
    kSigned16 = 8,
    kSigned32 = 9,
    kSignedRational = 10,
    kFloat = 11,
    kDouble = 12,
};
constexpr uint8_t kBytesPerComponent[] = {0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8};

struct FloatTag {
    uint16_t nTag;
    float JPEG_IMAGE_INFO::*pField;
};
constexpr FloatTag kFloatTags[] = {
    {282, &JPEG_IMAGE_INFO::fXResolution},      {283, &JPEG_IMAGE_INFO::fYResolution},
    {33434, &JPEG_IMAGE_INFO::fExposureTime},   {33437, &JPEG_IMAGE_INFO::fApertureFNumber},
    {37379, &JPEG_IMAGE_INFO::fBrightness},     {37380, &JPEG_IMAGE_INFO::fExposureBias},
    {37382, &JPEG_IMAGE_INFO::fDistance},       {37386, &JPEG_IMAGE_INFO::fFocalLength},
    {41486, &JPEG_IMAGE_INFO::fFocalplaneXRes}, {41487, &JPEG_IMAGE_INFO::fFocalplaneYRes},
};

struct IntTag {
    uint16_t nTag;
    int32_t JPEG_IMAGE_INFO::*pField;
};
constexpr IntTag kIntTags[] = {
    {34850, &JPEG_IMAGE_INFO::nExposureProgram},
    {37122, &JPEG_IMAGE_INFO::nCompressionLevel},
    {37383, &JPEG_IMAGE_INFO::nMeteringMode},
    {37384, &JPEG_IMAGE_INFO::nLightSource},
};

int32_t ToInt(double fValue) {
    if (std::isnan(fValue)) return 0;
    return static_cast<int32_t>(std::clamp(fValue, -2147483648.0, 2147483647.0));
}

// The unit of a resolution, in inches; other codes leave the field.
void SetUnit(float& fField, int32_t nCode) {
    constexpr float kInches[] = {1.0F, 1.0F, 0.3937008F, 0.03937008F, 0.00003937008F};
    if (nCode >= 1 && nCode <= 5) fField = kInches[nCode - 1];
}

bool IsStartOfFrame(uint8_t nMarker) {
    return nMarker >= 0xC0 && nMarker <= 0xCF && nMarker != 0xC4 && nMarker != 0xC8 && nMarker != 0xCC;
}

bool StartsWith(std::span<const uint8_t> data, std::string_view strText) {
    return data.size() >= strText.size() && std::memcmp(data.data(), strText.data(), strText.size()) == 0;
}

}  // namespace

// Reads in the byte order that the data itself names; what lies beyond the data reads as 0.
class CJpegExif::TiffData {
  public:
    TiffData(std::span<const uint8_t> data, bool bBigEndian) : m_data(data), m_bBigEndian(bBigEndian) {}

    uint64_t GetSize() const { return m_data.size(); }
    bool Has(uint64_t nOffset, uint64_t n) const { return nOffset <= GetSize() && n <= GetSize() - nOffset; }
    std::span<const uint8_t> Bytes(uint64_t nOffset, uint64_t n) const { return m_data.subspan(nOffset, n); }

    uint16_t U16(uint64_t nOffset) const {
        const uint16_t nValue = CByteReader(m_data).U16At(nOffset);
        return m_bBigEndian ? __builtin_bswap16(nValue) : nValue;
    }
    uint32_t U32(uint64_t nOffset) const {
        const uint32_t nValue = CByteReader(m_data).U32At(nOffset);
        return m_bBigEndian ? __builtin_bswap32(nValue) : nValue;
    }
    uint64_t U64(uint64_t nOffset) const {
        const uint64_t nValue = CByteReader(m_data).U64At(nOffset);
        return m_bBigEndian ? __builtin_bswap64(nValue) : nValue;
    }

  private:
    std::span<const uint8_t> m_data;
    bool m_bBigEndian;
};

struct CJpegExif::Entry {
    uint16_t nTag;
    uint16_t nFormat;
    uint64_t nOffset;  // of the value
    std::span<const uint8_t> value;
};

bool CJpegExif::ReadJpegFile(std::FILE* pFile) {
    return ReadSections([pFile](uint8_t* pBuffer, size_t n) { return std::fread(pBuffer, 1, n, pFile); });
}

bool CJpegExif::ReadJpegBuffer(const void* pData, size_t nLength) {
    std::span left(static_cast<const uint8_t*>(pData), nLength);
    return ReadSections([&left](uint8_t* pBuffer, size_t n) {
        n = std::min(n, left.size());
        std::copy_n(left.begin(), n, pBuffer);
        left = left.subspan(n);
        return n;
    });
}

bool CJpegExif::ReadSections(const ReadBytes& read) {
    m_info = {};
    m_szLastError[0] = 0;
    m_bCommentSeen = false;
    m_sections.clear();

    uint8_t start[2] = {};
    if (read(start, 2) != 2 || start[0] != 0xFF || start[1] != kStartOfImage) return false;
    for (;;) {
        Section section;
        if (!ReadMarker(read, section.nMarker)) return false;
        if (section.nMarker == kEndOfImage) {
            DebugLine("No image in jpeg!\n");
            return false;
        }
        if (!ReadSection(read, section)) return false;
        if (section.nMarker == kStartOfScan) return true;
        if (m_sections.size() == kMaxSections) return Fail("Too many sections in jpg file");
        if (ProcessSection(section)) m_sections.push_back(std::move(section));
    }
}

bool CJpegExif::ReadMarker(const ReadBytes& read, uint8_t& nMarker) {
    for (int32_t nPadding = 0; nPadding <= kMaxPadding; ++nPadding) {
        if (read(&nMarker, 1) != 1) return Fail("Premature end of file?");
        if (nMarker != 0xFF) return true;
    }
    DebugLine("too many padding unsigned chars\n");
    return false;
}

bool CJpegExif::ReadSection(const ReadBytes& read, Section& section) {
    uint8_t length[2] = {};
    if (read(length, 2) != 2) return Fail("Premature end of file?");
    const size_t nLength = length[0] << 8 | length[1];
    if (nLength < 2) return Fail("invalid marker");
    section.data.resize(nLength);
    std::copy_n(length, 2, section.data.begin());
    if (read(section.data.data() + 2, nLength - 2) != nLength - 2) return Fail("Premature end of file?");
    return true;
}

// Returns whether the section is kept: the thumbnail stays in it.
bool CJpegExif::ProcessSection(const Section& section) {
    const auto data = std::span(section.data).subspan(2);
    if (IsStartOfFrame(section.nMarker)) {
        ProcessStartOfFrame(section);
    } else if (section.nMarker == kJfif) {
        return false;
    } else if (section.nMarker == kExif) {
        if (!StartsWith(data, "Exif")) return false;
        m_info.bExif = ProcessExif(data);
    } else if (section.nMarker == kComment) {
        if (std::exchange(m_bCommentSeen, true)) return false;
        ProcessCOM(data);
    }
    return true;
}

void CJpegExif::ProcessStartOfFrame(const Section& section) {
    CByteReader reader(section.data);
    m_info.nHeight = __builtin_bswap16(reader.U16At(3));
    m_info.nWidth = __builtin_bswap16(reader.U16At(5));
    m_info.nIsColor = reader.U8At(7) == 3;
    m_info.nProcess = section.nMarker;
}

void CJpegExif::ProcessCOM(std::span<const uint8_t> text) {
    // A user comment of the device is worth more than a text.
    if (m_info.nCommentLength > 0) return;
    text = text.first(std::min(text.size(), JPEG_IMAGE_INFO::kMaxComment));
    char* pOut = m_info.szComment;
    for (size_t i = 0; i < text.size(); ++i) {
        const uint8_t ch = text[i];
        if (ch == '\r' && i + 1 < text.size() && text[i + 1] == '\n') continue;
        *pOut++ = ch < 0x20 && ch != '\t' && ch != '\n' ? '?' : static_cast<char>(ch);
    }
    *pOut = 0;
}

bool CJpegExif::ProcessExif(std::span<const uint8_t> data) {
    m_info.nFlashUsed = 0;
    m_info.szComment[0] = 0;
    m_info.nCommentLength = 0;
    m_fMaxPixels = 0;
    m_nDirectories = 0;

    if (!StartsWith(data, {"Exif\0\0", kTiffStart})) return Fail("Incorrect Exif header");
    data = data.subspan(kTiffStart);
    const bool bBigEndian = StartsWith(data, "MM");
    if (!bBigEndian && !StartsWith(data, "II")) return Fail("Invalid Exif alignment marker.");
    const TiffData tiff(data, bBigEndian);
    if (tiff.U16(2) != 42) return Fail("Invalid Exif start (1)");
    const uint32_t nFirst = tiff.U32(4);
    if (nFirst < 8 || nFirst > 16) return Fail("Suspicious offset of first IFD value");
    if (!ProcessExifDir(tiff, nFirst)) return false;

    if (m_info.fFocalplaneXRes != 0) {
        m_info.fCCDWidth = static_cast<float>(m_fMaxPixels * m_info.fFocalplaneUnits / m_info.fFocalplaneXRes);
    }
    return true;
}

bool CJpegExif::ProcessExifDir(const TiffData& tiff, uint64_t nOffset) {
    if (++m_nDirectories > kMaxDirectories) return Fail("Too many directories in EXIF.");
    const uint64_t nEnd = nOffset + 2 + kEntrySize * tiff.U16(nOffset);
    if (!tiff.Has(nEnd, 0)) return Fail("Illegally sized directory");

    uint64_t nThumbnailOffset = 0;
    uint64_t nThumbnailSize = 0;
    for (uint64_t nEntry = nOffset + 2; nEntry < nEnd; nEntry += kEntrySize) {
        Entry entry{tiff.U16(nEntry), tiff.U16(nEntry + 2), nEntry + 8, {}};
        if (entry.nFormat < 1 || entry.nFormat > kDouble) return Fail("Illegal format code in EXIF dir");
        const uint64_t nSize = uint64_t{tiff.U32(nEntry + 4)} * kBytesPerComponent[entry.nFormat];
        if (nSize > 4) entry.nOffset = tiff.U32(nEntry + 8);
        if (!tiff.Has(entry.nOffset, nSize)) return Fail("Illegal pointer offset value in EXIF.");
        entry.value = tiff.Bytes(entry.nOffset, nSize);

        if (entry.nTag == kThumbnailOffset) {
            nThumbnailOffset = static_cast<uint32_t>(ToInt(ConvertAnyFormat(tiff, entry)));
        } else if (entry.nTag == kThumbnailSize) {
            nThumbnailSize = static_cast<uint32_t>(ToInt(ConvertAnyFormat(tiff, entry)));
        } else if (!ProcessEntry(tiff, entry)) {
            return false;
        }
    }
    if (nThumbnailOffset > 0 && nThumbnailSize > 0 && tiff.Has(nThumbnailOffset, nThumbnailSize)) {
        m_info.thumbnail = tiff.Bytes(nThumbnailOffset, nThumbnailSize);
    }

    const uint32_t nNext = tiff.U32(nEnd);
    if (nNext == 0) return true;
    return tiff.Has(nNext, 1) ? ProcessExifDir(tiff, nNext) : Fail("Illegal subdirectory link");
}

bool CJpegExif::ProcessEntry(const TiffData& tiff, const Entry& entry) {
    if (entry.nTag == kExifDirectory || entry.nTag == kInteroperability) {
        const uint32_t nDirectory = tiff.U32(entry.nOffset);
        return tiff.Has(nDirectory, 1) ? ProcessExifDir(tiff, nDirectory) : Fail("Illegal subdirectory link");
    }
    if (StoreText(entry)) return true;
    const double fValue = ConvertAnyFormat(tiff, entry);
    if (!StoreNumber(entry.nTag, fValue)) StoreSpecial(entry.nTag, fValue);
    return true;
}

bool CJpegExif::StoreText(const Entry& entry) {
    const auto strText = FieldText(reinterpret_cast<const char*>(entry.value.data()), entry.value.size());
    switch (entry.nTag) {
        case 271:
            SafeStrCopy(m_info.szCameraMake, strText);
            return true;
        case 272:
            SafeStrCopy(m_info.szCameraModel, strText);
            return true;
        case 36864:
            SafeStrCopy(m_info.szExifVersion, strText);
            return true;
        case 36867:
            SafeStrCopy(m_info.szDateTime, strText);
            return true;
        case kUserComment:
            StoreUserComment(entry.value);
            return true;
        default:
            return false;
    }
}

// The value starts with the name of its character code, in 8 bytes. Only the ASCII one is taken off.
void CJpegExif::StoreUserComment(std::span<const uint8_t> value) {
    if (StartsWith(value, "ASCII")) {
        size_t nStart = 5;
        while (nStart < 10 && nStart < value.size() && (value[nStart] == 0 || value[nStart] == ' ')) {
            ++nStart;
        }
        value = value.subspan(nStart < 10 ? nStart : value.size());
    }
    value = value.first(std::min(value.size(), JPEG_IMAGE_INFO::kMaxComment));
    std::copy(value.begin(), value.end(), m_info.szComment);
    m_info.szComment[value.size()] = 0;
    m_info.nCommentLength = static_cast<uint32_t>(value.size());
}

bool CJpegExif::StoreNumber(uint16_t nTag, double fValue) {
    for (const FloatTag& tag : kFloatTags) {
        if (tag.nTag != nTag) continue;
        m_info.*tag.pField = static_cast<float>(fValue);
        return true;
    }
    for (const IntTag& tag : kIntTags) {
        if (tag.nTag != nTag) continue;
        m_info.*tag.pField = ToInt(fValue);
        return true;
    }
    return false;
}

void CJpegExif::StoreSpecial(uint16_t nTag, double fValue) {
    const int32_t nValue = ToInt(fValue);
    switch (nTag) {
        case 274:
            m_info.nOrientation = nValue >= 1 && nValue <= 8 ? nValue : 0;
            if (m_info.nOrientation == 0) Fail("Undefined rotation value");
            break;
        case 296:
            SetUnit(m_info.fResolutionUnit, nValue);
            break;
        case 34855:  // some cameras count from another base
            m_info.nISOequivalent = ToInt(fValue < 50 ? fValue * 200 : fValue);
            break;
        case 37377:  // logarithms of the exposure time and the aperture, when they aren't told plainly
            if (m_info.fExposureTime == 0) m_info.fExposureTime = static_cast<float>(std::exp2(-fValue));
            break;
        case 37378:
        case 37381:
            if (m_info.fApertureFNumber == 0) m_info.fApertureFNumber = static_cast<float>(std::exp2(fValue / 2));
            break;
        case 37385:
            m_info.nFlashUsed = (nValue & 7) != 0;
            break;
        case 40962:
        case 40963:
            m_fMaxPixels = std::max(m_fMaxPixels, fValue);
            break;
        case 41488:
            SetUnit(m_info.fFocalplaneUnits, nValue);
            break;
        default:
            break;
    }
}

double CJpegExif::ConvertAnyFormat(const TiffData& tiff, const Entry& entry) {
    const uint64_t nOffset = entry.nOffset;
    switch (entry.nFormat) {
        case kUnsigned8:
            return static_cast<uint8_t>(entry.value.empty() ? 0 : entry.value[0]);
        case kSigned8:
            return static_cast<int8_t>(entry.value.empty() ? 0 : entry.value[0]);
        case kUnsigned16:
            return tiff.U16(nOffset);
        case kSigned16:
            return static_cast<int16_t>(tiff.U16(nOffset));
        case kUnsigned32:
            return tiff.U32(nOffset);
        case kSigned32:
            return static_cast<int32_t>(tiff.U32(nOffset));
        case kRational: {
            const uint32_t nDenominator = tiff.U32(nOffset + 4);
            return nDenominator == 0 ? 0 : static_cast<double>(tiff.U32(nOffset)) / nDenominator;
        }
        case kSignedRational: {
            const auto nDenominator = static_cast<int32_t>(tiff.U32(nOffset + 4));
            return nDenominator == 0 ? 0 : static_cast<double>(static_cast<int32_t>(tiff.U32(nOffset))) / nDenominator;
        }
        case kFloat:
            return std::bit_cast<float>(tiff.U32(nOffset));
        case kDouble:
            return std::bit_cast<double>(tiff.U64(nOffset));
        default:
            return 0;
    }
}

bool CJpegExif::Fail(const char* szText) {
    SafeStrCopy(m_szLastError, szText);
    return false;
}
