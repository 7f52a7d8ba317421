#include "runtime/json/json_table.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "runtime/text.h"

namespace {

static_assert(__BYTE_ORDER__ == __ORDER_LITTLE_ENDIAN__);

int64_t LoadInteger(const char* pField, size_t nSize, bool bSigned) {
    uint64_t nValue = 0;
    std::memcpy(&nValue, pField, nSize);
    const size_t nFree = 64 - 8 * nSize;
    return bSigned ? static_cast<int64_t>(nValue << nFree) >> nFree : static_cast<int64_t>(nValue);
}

void StoreInteger(char* pField, size_t nSize, int64_t nValue) {
    std::memcpy(pField, &nValue, nSize);
}

int64_t InRange(const CJsonField& row, int64_t nValue) {
    return row.nMost > 0 ? std::clamp<int64_t>(nValue, 0, row.nMost) : nValue;
}

// The bytes from one element to the next.
size_t Stride(const CJsonField& row, size_t nDim) {
    size_t nSize = row.nSize;
    for (size_t i = nDim + 1; i < row.nDims; ++i)
        nSize *= row.dims[i];
    return nSize;
}

// The elements of the outermost array that may travel.
size_t Capacity(const CJsonField& row, const char* pStructure, bool bObeysCount) {
    const size_t nMost = row.nFirst > 0 ? row.nFirst : row.dims[0];
    if (row.nCountSize == 0 || !bObeysCount) return nMost;
    const int64_t nCount = LoadInteger(pStructure + row.nCountOffset, row.nCountSize, true);
    return std::min(nMost, static_cast<size_t>(std::max<int64_t>(nCount, 0)));
}

bool IsSwitchedOff(const CJsonField& row, const char* pStructure, size_t nElement) {
    return row.bUnless && LoadInteger(pStructure + row.nUnlessOffset + 4 * nElement, 4, true) != 0;
}

// --- Reading

const CJsonWord* FindWord(const CJsonField& row, std::string_view strWord) {
    const std::span words(row.pWords, row.nWords);
    const auto it = std::ranges::find(words, strWord, &CJsonWord::szWord);
    return it == words.end() ? nullptr : &*it;
}

// A value's integer for the field; nothing when the field is to keep what it has.
std::optional<int64_t> IntegerOf(const CJsonField& row, CJsonView value, JsonReading eReading) {
    if (row.pWords) {
        if (!value.IsString()) return std::nullopt;
        const CJsonWord* const pWord = FindWord(row, value.Or(""));
        if (pWord) return pWord->nCode;
        return row.bOtherCode ? std::optional<int64_t>(row.nValue) : std::nullopt;
    }
    if (row.eBool == CJsonField::kTrueIfNotZero) {
        bool bValue = false;
        return value.Get(bValue) == JsonRead::kOk ? std::optional<int64_t>(bValue) : std::nullopt;
    }
    if (eReading == JsonReading::kStrict && !value.IsInteger() && !value.IsBool()) return std::nullopt;
    int64_t nValue = 0;
    return value.Get(nValue) == JsonRead::kOk ? std::optional(nValue) : std::nullopt;
}

void ReadInteger(const CJsonField& row, CJsonView value, char* pField, JsonReading eReading) {
    const std::optional<int64_t> nValue = IntegerOf(row, value, eReading);
    if (nValue) StoreInteger(pField, row.nSize, InRange(row, *nValue));
}

void ReadReal(const CJsonField& row, CJsonView value, char* pField) {
    double fValue = 0;
    if (value.Get(fValue) != JsonRead::kOk) return;
    if (row.nSize == sizeof(fValue)) {
        std::memcpy(pField, &fValue, sizeof(fValue));
    } else {
        const auto fNarrow = static_cast<float>(fValue);
        std::memcpy(pField, &fNarrow, sizeof(fNarrow));
    }
}

void ReadText(const CJsonField& row, CJsonView value, char* szField, JsonReading eReading) {
    std::string strText;
    if (value.Get(strText) != JsonRead::kOk) {
        if (eReading == JsonReading::kStrict || (!value.IsNumber() && !value.IsBool())) return;
        strText = value.ToText();
        strText.pop_back();
    }
    if (row.eText == CJsonField::kFull) {
        AnsiToUtf8(strText.data(), strText.size(), szField, row.nSize);
    } else {
        const bool bLeftOut = row.eText == CJsonField::kWholeOrEmpty && strText.size() >= row.nSize;
        SafeStrCopy(szField, bLeftOut ? std::string_view() : strText, row.nSize);
    }
}

// False when a structure, or what has functions of its own, can't be read.
bool ReadValue(const CJsonField& row, CJsonView value, char* pField, JsonReading eReading) {
    const bool bNothing = value.IsAbsent() || value.IsNull();
    switch (row.eKind) {
        case CJsonField::kObject:
            return !bNothing && ReadRows(value, pField, row.inner, eReading);
        case CJsonField::kFunctions:
        case CJsonField::kCode:
            return !row.pRead || (!bNothing && row.pRead(value, pField));
        case CJsonField::kInteger:
            ReadInteger(row, value, pField, eReading);
            return true;
        case CJsonField::kReal:
            ReadReal(row, value, pField);
            return true;
        case CJsonField::kText:
            ReadText(row, value, pField, eReading);
            return true;
        default:
            return true;
    }
}

// An element, which may be an array itself.
bool ReadElement(const CJsonField& row, size_t nDim, CJsonView value, char* pField, JsonReading eReading) {
    if (nDim == row.nDims) return ReadValue(row, value, pField, eReading);
    const size_t nStride = Stride(row, nDim);
    for (size_t i = 0; i < std::min<size_t>(value.GetSize(), row.dims[nDim]); ++i)
        ReadElement(row, nDim + 1, value[i], pField + i * nStride, eReading);
    return true;
}

void ReadArray(const CJsonField& row, CJsonView value, char* pStructure, JsonReading eReading) {
    const bool bSingle = row.bOrSingle && !value.IsArray() && !value.IsAbsent() && !value.IsNull();
    if (!value.IsArray() && !bSingle) return;
    const size_t nSize = bSingle ? 1 : value.GetSize();
    if (row.bExact && nSize != row.dims[0]) return;

    const size_t nRoom = Capacity(row, pStructure, !row.bCounts);
    const size_t nElements = row.bUntilFull ? nSize : std::min(nSize, nRoom);
    const size_t nStride = Stride(row, 0);
    size_t nRead = 0;
    for (size_t i = 0; i < nElements && nRead < nRoom; ++i) {
        char* const pElement = pStructure + row.nOffset + nRead * nStride;
        const bool bDone =
            !IsSwitchedOff(row, pStructure, i) && ReadElement(row, 1, bSingle ? value : value[i], pElement, eReading);
        if (bDone || !row.bCounts || row.bKeepsPlaces) {
            ++nRead;
        } else {
            std::memset(pElement, 0, nStride);
        }
    }
    if (row.bCounts) StoreInteger(pStructure + row.nCountOffset, row.nCountSize, static_cast<int64_t>(nRead));
}

bool HasNeeded(const CJsonField& row, CJsonView value) {
    if (row.eNeed == CJsonField::kNeedObject) return value.IsObject();
    if (row.eNeed == CJsonField::kNeedArray) return value.IsArray();
    if (row.eNeed == CJsonField::kNeedTrue) return value.Or(false);
    return !value.IsAbsent() && !value.IsNull();
}

// --- Writing

const CJsonWord* FindCode(const CJsonField& row, int64_t nCode) {
    const std::span words(row.pWords, row.nWords);
    const auto it = std::ranges::find(words, nCode, &CJsonWord::nCode);
    return it == words.end() ? nullptr : &*it;
}

bool HoldsCondition(const CJsonField& row, const char* pField) {
    if (row.eCondition == CJsonField::kAlways) return true;
    if (row.eKind == CJsonField::kText) return *pField != '\0';
    return LoadInteger(pField, row.nSize, row.bSigned) >= (row.eCondition == CJsonField::kIfNotNegative ? 0 : 1);
}

bool HasEssentials(CJsonRows rows, const char* pStructure) {
    return std::ranges::all_of(std::span(rows.pFirst, rows.nCount), [&](const CJsonField& row) {
        return row.eCondition != CJsonField::kEssential || HoldsCondition(row, pStructure + row.nOffset);
    });
}

bool IsWritten(const CJsonField& row, const char* pField) {
    if (row.eKind == CJsonField::kObject) return HasEssentials(row.inner, pField);
    if (row.eKind == CJsonField::kFunctions || row.eKind == CJsonField::kCode) return row.pWrite != nullptr;
    if (row.pWords && !row.szOther && !FindCode(row, LoadInteger(pField, row.nSize, row.bSigned))) return false;
    return HoldsCondition(row, pField);
}

void WriteInteger(const CJsonField& row, const char* pField, CJsonRef place) {
    const int64_t nValue = InRange(row, LoadInteger(pField, row.nSize, row.bSigned));
    if (row.pWords) {
        const CJsonWord* const pWord = FindCode(row, nValue);
        const char* const szWord = pWord ? pWord->szWord : row.szOther;
        if (szWord) place = szWord;  // an inner array can't leave the place out: it stays null
    } else if (row.eBool != CJsonField::kNumber) {
        place = row.eBool == CJsonField::kTrueIfOne ? nValue == 1 : nValue != 0;
    } else if (row.bSigned) {
        place = nValue;
    } else {
        place = static_cast<uint64_t>(nValue);
    }
}

void WriteReal(const CJsonField& row, const char* pField, CJsonRef place) {
    double fValue = 0;
    if (row.nSize == sizeof(fValue)) {
        std::memcpy(&fValue, pField, sizeof(fValue));
    } else {
        float fNarrow = 0;
        std::memcpy(&fNarrow, pField, sizeof(fNarrow));
        fValue = fNarrow;
    }
    place = fValue;
}

void WriteConstant(const CJsonField& row, CJsonRef place) {
    switch (row.eConstant) {
        case CJsonField::kNull:
            place.SetNull();
            break;
        case CJsonField::kBool:
            place = row.nValue != 0;
            break;
        case CJsonField::kInt:
            place = row.nValue;
            break;
        case CJsonField::kWord:
            place = row.szOther;
            break;
    }
}

void WriteValue(const CJsonField& row, const char* pField, CJsonRef place) {
    switch (row.eKind) {
        case CJsonField::kInteger:
            WriteInteger(row, pField, place);
            break;
        case CJsonField::kReal:
            WriteReal(row, pField, place);
            break;
        case CJsonField::kText:
            place = FieldText(pField, row.nSize);
            break;
        case CJsonField::kEndlessText:
            place = std::string_view(pField);
            break;
        case CJsonField::kObject:
            if (!place.View().IsObject()) place.SetObject();
            WriteRows(place, pField, row.inner);
            break;
        case CJsonField::kFunctions:
        case CJsonField::kCode:
            row.pWrite(place, pField);
            break;
        default:
            break;
    }
}

void WriteElement(const CJsonField& row, size_t nDim, const char* pField, CJsonRef place) {
    if (nDim == row.nDims) {
        WriteValue(row, pField, place);
        return;
    }
    place.SetArray();
    const size_t nStride = Stride(row, nDim);
    for (size_t i = 0; i < row.dims[nDim]; ++i)
        WriteElement(row, nDim + 1, pField + i * nStride, place.Append());
}

void WriteArray(const CJsonField& row, const char* pStructure, CJsonRef object) {
    const size_t nStride = Stride(row, 0);
    std::optional<CJsonRef> array;  // made with its first element
    for (size_t i = 0; i < Capacity(row, pStructure, true); ++i) {
        const char* const pElement = pStructure + row.nOffset + i * nStride;
        if (IsSwitchedOff(row, pStructure, i) || (row.nDims == 1 && !IsWritten(row, pElement))) continue;
        if (!array) array.emplace(PlaceMember(object, row.szKey));
        const bool bClosesGaps = row.eKind == CJsonField::kObject && !row.bUnless;
        WriteElement(row, 1, pElement, bClosesGaps ? array->Append() : array->At(i));
    }
}

}  // namespace

CJsonView FindMember(CJsonView object, std::string_view strKey) {
    while (!strKey.empty()) {
        const size_t nDot = std::min(strKey.find('.'), strKey.size());
        object = object[strKey.substr(0, nDot)];
        strKey.remove_prefix(std::min(nDot + 1, strKey.size()));
    }
    return object;
}

CJsonRef PlaceMember(CJsonRef object, std::string_view strKey) {
    if (strKey.empty()) return object;
    const size_t nDot = std::min(strKey.find('.'), strKey.size());
    return PlaceMember(object[strKey.substr(0, nDot)], strKey.substr(std::min(nDot + 1, strKey.size())));
}

bool ReadRows(CJsonView object, void* pStructure, CJsonRows rows, JsonReading eReading) {
    auto* const pBytes = static_cast<char*>(pStructure);
    for (const CJsonField& row : std::span(rows.pFirst, rows.nCount)) {
        if (!row.bRead) continue;
        CJsonView value = FindMember(object, row.szKey);
        if (row.bOrFirst && value.IsArray()) value = value[0];
        if (row.eKind == CJsonField::kNeed) {
            if (!HasNeeded(row, value)) return false;
        } else if (row.eKind == CJsonField::kPreset) {
            StoreInteger(pBytes + row.nOffset, row.nSize, row.nValue);
        } else if (row.nDims > 0) {
            ReadArray(row, value, pBytes, eReading);
        } else if (!ReadValue(row, value, pBytes + row.nOffset, eReading) && row.eKind == CJsonField::kCode) {
            return false;
        }
    }
    return true;
}

bool WriteRows(CJsonRef object, const void* pStructure, CJsonRows rows) {
    const auto* const pBytes = static_cast<const char*>(pStructure);
    if (!HasEssentials(rows, pBytes)) return false;
    for (const CJsonField& row : std::span(rows.pFirst, rows.nCount)) {
        if (!row.bWritten || row.eKind == CJsonField::kNeed || row.eKind == CJsonField::kPreset) continue;
        if (row.eKind == CJsonField::kConstant) {
            WriteConstant(row, PlaceMember(object, row.szKey));
        } else if (row.nDims > 0) {
            WriteArray(row, pBytes, object);
        } else if (IsWritten(row, pBytes + row.nOffset)) {
            WriteValue(row, pBytes + row.nOffset, PlaceMember(object, row.szKey));
        }
    }
    return true;
}
