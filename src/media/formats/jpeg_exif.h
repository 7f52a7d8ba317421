// Reads what stands in a JPEG picture before its image data: size, comment and Exif tags.
//
// Devices put the analytics metadata of a snapshot into the Exif user comment.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <functional>
#include <span>
#include <vector>

// What a picture doesn't tell stays 0 or empty.
struct JPEG_IMAGE_INFO {
    static constexpr size_t kMaxComment = UINT16_MAX;  // no section is longer

    char szExifVersion[5] = {};
    char szCameraMake[32] = {};
    char szCameraModel[40] = {};
    char szDateTime[20] = {};  // "2024:05:06 07:08:09"
    int32_t nHeight = 0;
    int32_t nWidth = 0;
    int32_t nOrientation = 0;  // 1 to 8
    int32_t nIsColor = 0;
    int32_t nProcess = 0;  // the marker of the start of frame
    int32_t nFlashUsed = 0;
    float fFocalLength = 0;
    float fExposureTime = 0;  // seconds
    float fApertureFNumber = 0;
    float fDistance = 0;  // metres to the subject
    float fCCDWidth = 0;
    float fExposureBias = 0;
    int32_t nLightSource = 0;
    int32_t nMeteringMode = 0;
    int32_t nExposureProgram = 0;
    int32_t nISOequivalent = 0;
    int32_t nCompressionLevel = 0;
    float fFocalplaneXRes = 0;
    float fFocalplaneYRes = 0;
    float fFocalplaneUnits = 0;  // inches
    float fXResolution = 0;
    float fYResolution = 0;
    float fResolutionUnit = 0;  // inches
    float fBrightness = 0;
    // The Exif user comment, which may be binary, or the text of the first comment section, which has no length here.
    char szComment[kMaxComment + 1] = {};
    uint32_t nCommentLength = 0;
    std::span<const uint8_t> thumbnail;  // valid as long as the reader
    bool bExif = false;                  // the Exif section was read to its end
};

class CJpegExif {
  public:
    CJpegExif() = default;
    CJpegExif(const CJpegExif&) = delete;
    CJpegExif& operator=(const CJpegExif&) = delete;

    // Read up to the start of the image data. False when it isn't reached; what was found before stays. Damaged Exif
    // data alone is no reason to fail.
    bool ReadJpegFile(std::FILE* pFile);
    bool ReadJpegBuffer(const void* pData, size_t nLength);

    // Reads the data of an Exif section, from "Exif" on.
    bool ProcessExif(std::span<const uint8_t> data);

    const JPEG_IMAGE_INFO& GetInfo() const { return m_info; }
    const char* GetErrorText() const { return m_szLastError; }

  private:
    // Reads up to n bytes and returns how many came.
    using ReadBytes = std::function<size_t(uint8_t* pBuffer, size_t n)>;
    struct Section {
        uint8_t nMarker = 0;
        std::vector<uint8_t> data;  // with its two length bytes
    };
    // The part of an Exif section that its offsets count from.
    class TiffData;
    struct Entry;

    bool ReadSections(const ReadBytes& read);
    bool ReadMarker(const ReadBytes& read, uint8_t& nMarker);
    bool ReadSection(const ReadBytes& read, Section& section);
    bool ProcessSection(const Section& section);
    void ProcessStartOfFrame(const Section& section);
    void ProcessCOM(std::span<const uint8_t> text);
    bool ProcessExifDir(const TiffData& tiff, uint64_t nOffset);
    bool ProcessEntry(const TiffData& tiff, const Entry& entry);
    bool StoreText(const Entry& entry);
    bool StoreNumber(uint16_t nTag, double fValue);
    void StoreSpecial(uint16_t nTag, double fValue);
    void StoreUserComment(std::span<const uint8_t> value);
    static double ConvertAnyFormat(const TiffData& tiff, const Entry& entry);
    bool Fail(const char* szText);

    JPEG_IMAGE_INFO m_info;
    char m_szLastError[256] = {};
    double m_fMaxPixels = 0;  // the larger side of the picture, as Exif tells it
    int32_t m_nDirectories = 0;
    bool m_bCommentSeen = false;
    std::vector<Section> m_sections;
};
