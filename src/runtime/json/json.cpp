/*
 * Wraps JsonCpp values in views that read, references that write and a document that owns the
 * root. Reading looks at the stored type first, so a missing member or a wrong type ends as a view
 * of nothing or a JsonRead code rather than in a JsonCpp exception. Writing builds the new value
 * completely and then swaps it into its place. Views and references are bare pointers into the
 * document's tree, so replacing a value invalidates those to anything below it.
 */
#include "runtime/json/json.h"

#include <json/value.h>
#include <json/writer.h>

#include <exception>
#include <utility>

#include "runtime/json/json_parser.h"

namespace {

// The range of a text as JsonCpp wants it: a null pointer would mean an index instead of a name.
std::pair<const char*, const char*> RangeOf(std::string_view strText) {
    if (strText.empty()) return {"", ""};
    return {strText.data(), strText.data() + strText.size()};
}

// Quicker than an assignment, which moves comments and offsets that are never there.
void Put(Json::Value* pPlace, Json::Value value) {
    // The old payload moves into the parameter and is destroyed on return; the address of the
    // place stays the same.
    pPlace->swapPayload(value);
}

// A cast from double to an integer that can't hold the value is undefined.
int64_t CutToInteger(double fValue) {
    if (fValue >= -0x1p63 && fValue < 0x1p63) return static_cast<int64_t>(fValue);
    // From 2^63 to below 2^64 the value wraps by way of uint64_t: 2^63 becomes the smallest
    // int64_t. NaN fails every comparison and gives 0, as do numbers beyond both ranges.
    if (fValue > 0 && fValue < 0x1p64) return static_cast<int64_t>(static_cast<uint64_t>(fValue));
    return 0;
}

// Compact, with UTF-8 as it is.
const Json::StreamWriterBuilder& GetWriterBuilder() {
    // Built at the first call and then shared; the initialisation of a local static is safe
    // between threads.
    static const auto* const pBuilder = [] {
        auto* const pNew = new Json::StreamWriterBuilder;
        (*pNew)["indentation"] = "";
        (*pNew)["commentStyle"] = "None";
        (*pNew)["emitUTF8"] = true;
        return pNew;
    }();
    return *pBuilder;
}

}  // namespace

// --- CJsonView

CJsonView CJsonView::operator[](std::string_view strName) const {
    if (!IsObject()) return {};
    const auto [pBegin, pEnd] = RangeOf(strName);
    // find gives a null pointer for a missing name, which keeps an absent member apart from one
    // that is null.
    return CJsonView(m_pValue->find(pBegin, pEnd));
}

CJsonView CJsonView::operator[](size_t nIndex) const {
    // The size is 0 for all but arrays, so this one test also covers an absent value and a wrong
    // type. An index of -1 from the int overload becomes a huge size_t and ends here too.
    if (nIndex >= GetSize()) return {};
    return CJsonView(&(*m_pValue)[static_cast<Json::ArrayIndex>(nIndex)]);
}

size_t CJsonView::GetSize() const {
    return IsArray() ? m_pValue->size() : 0;
}

std::vector<std::string> CJsonView::GetNames() const {
    return IsObject() ? m_pValue->getMemberNames() : std::vector<std::string>();
}

bool CJsonView::IsNull() const {
    return m_pValue && m_pValue->isNull();
}
bool CJsonView::IsObject() const {
    // JsonCpp's own isObject() and isArray() also accept null, so the type is compared directly.
    return m_pValue && m_pValue->type() == Json::objectValue;
}
bool CJsonView::IsArray() const {
    return m_pValue && m_pValue->type() == Json::arrayValue;
}
bool CJsonView::IsString() const {
    return m_pValue && m_pValue->isString();
}
bool CJsonView::IsNumber() const {
    return m_pValue && m_pValue->isNumeric();
}
bool CJsonView::IsInteger() const {
    return m_pValue && m_pValue->isIntegral();
}
bool CJsonView::IsBool() const {
    return m_pValue && m_pValue->isBool();
}

bool CJsonView::operator==(CJsonView other) const {
    // JsonCpp compares the types first, so 1 and 1.0 count as different.
    return m_pValue && other.m_pValue ? *m_pValue == *other.m_pValue : m_pValue == other.m_pValue;
}

JsonRead CJsonView::Get(int64_t& nValue) const {
    if (!m_pValue) return JsonRead::kAbsent;
    switch (m_pValue->type()) {
        case Json::intValue:
            nValue = m_pValue->asInt64();
            return JsonRead::kOk;
        case Json::uintValue:
            // asInt64() would throw above the signed range; this way the largest uint64_t reads as
            // -1.
            nValue = static_cast<int64_t>(m_pValue->asUInt64());
            return JsonRead::kOk;
        case Json::realValue:
            nValue = CutToInteger(m_pValue->asDouble());
            return JsonRead::kOk;
        case Json::booleanValue:
            nValue = m_pValue->asBool();
            return JsonRead::kOk;
        default:
            return JsonRead::kWrongType;
    }
}

JsonRead CJsonView::Get(double& fValue) const {
    if (!m_pValue) return JsonRead::kAbsent;
    // Needed before asDouble(), which turns null into 0 and throws for a string.
    if (!IsNumber() && !IsBool()) return JsonRead::kWrongType;
    fValue = m_pValue->asDouble();
    return JsonRead::kOk;
}

JsonRead CJsonView::Get(float& fValue) const {
    // Read into a double of its own, so that fValue stays untouched on failure.
    double fWide = 0;
    const JsonRead result = Get(fWide);
    if (result == JsonRead::kOk) fValue = static_cast<float>(fWide);
    return result;
}

JsonRead CJsonView::Get(bool& bValue) const {
    if (!m_pValue) return JsonRead::kAbsent;
    if (!IsNumber() && !IsBool()) return JsonRead::kWrongType;
    bValue = m_pValue->asBool();
    return JsonRead::kOk;
}

JsonRead CJsonView::Get(std::string& strValue) const {
    if (!m_pValue) return JsonRead::kAbsent;
    const char* pBegin = nullptr;
    const char* pEnd = nullptr;
    if (!IsString() || !m_pValue->getString(&pBegin, &pEnd)) return JsonRead::kWrongType;
    // Taken by its two ends, so a zero byte inside the text doesn't cut it.
    strValue.assign(pBegin, pEnd);
    return JsonRead::kOk;
}

std::string CJsonView::ToText() const {
    // A view of nothing is written as null.
    return Json::writeString(GetWriterBuilder(), m_pValue ? *m_pValue : Json::Value::nullSingleton()) + '\n';
}

// --- CJsonRef

CJsonRef CJsonRef::operator[](std::string_view strName) const {
    if (!View().IsObject()) SetObject();
    const auto [pBegin, pEnd] = RangeOf(strName);
    // demand adds a null member when the name is missing.
    return CJsonRef(m_pValue->demand(pBegin, pEnd));
}

CJsonRef CJsonRef::At(size_t nIndex) const {
    if (!View().IsArray()) SetArray();
    // No holes: JsonCpp would count them and yet not have them.
    while (m_pValue->size() <= nIndex)
        Append();
    // At(2) on [7] has appended two nulls by now and returns the last of [7,null,null].
    return CJsonRef(&(*m_pValue)[static_cast<Json::ArrayIndex>(nIndex)]);
}

CJsonRef CJsonRef::Append() const {
    if (!View().IsArray()) SetArray();
    return CJsonRef(&m_pValue->append(Json::Value()));
}

void CJsonRef::Remove(std::string_view strName) const {
    // Unlike operator[], this leaves a value of another kind as it is.
    if (!View().IsObject()) return;
    const auto [pBegin, pEnd] = RangeOf(strName);
    m_pValue->removeMember(pBegin, pEnd, nullptr);
}

void CJsonRef::Shorten(size_t nSize) const {
    // The size of anything but an array is 0, so such a value is not touched.
    if (View().GetSize() > nSize) m_pValue->resize(static_cast<Json::ArrayIndex>(nSize));
}

void CJsonRef::SetObject() const {
    Put(m_pValue, Json::Value(Json::objectValue));
}
void CJsonRef::SetArray() const {
    Put(m_pValue, Json::Value(Json::arrayValue));
}
void CJsonRef::SetNull() const {
    Put(m_pValue, Json::Value());
}
void CJsonRef::SetBool(bool bValue) const {
    Put(m_pValue, Json::Value(bValue));
}
void CJsonRef::SetSigned(int64_t nValue) const {
    Put(m_pValue, Json::Value(Json::Int64{nValue}));
}
void CJsonRef::SetUnsigned(uint64_t nValue) const {
    Put(m_pValue, Json::Value(Json::UInt64{nValue}));
}

const CJsonRef& CJsonRef::operator=(std::string_view strValue) const {
    const auto [pBegin, pEnd] = RangeOf(strValue);
    Put(m_pValue, Json::Value(pBegin, pEnd));
    return *this;
}

const CJsonRef& CJsonRef::operator=(double fValue) const {
    Put(m_pValue, Json::Value(fValue));
    return *this;
}

const CJsonRef& CJsonRef::operator=(CJsonView value) const {
    // The copy is complete before the place changes, so a value may be replaced by a part of
    // itself.
    Put(m_pValue, value.m_pValue ? Json::Value(*value.m_pValue) : Json::Value());
    return *this;
}

// --- CJson

CJson::CJson() : m_pValue(std::make_unique<Json::Value>()) {}
CJson::CJson(const CJson& other) : CJson() {
    // The delegated constructor has already made the root; a source that was moved away is copied
    // as null.
    Root() = other.View();
}
CJson::CJson(CJson&& other) noexcept = default;
CJson::~CJson() = default;

CJson& CJson::operator=(CJson other) noexcept {
    // The parameter is already a copy or a moved document; it takes the old root along and
    // destroys it.
    m_pValue.swap(other.m_pValue);
    return *this;
}

bool CJson::Parse(std::string_view strText) {
    const CJsonRef root = Root();
    root.SetNull();
    try {
        if (ParseJson(strText, root)) return true;
    } catch (const std::exception&) {
        // A text too large to hold.
    }
    // Drops what was built before the failure.
    root.SetNull();
    return false;
}

CJsonRef CJson::Root() {
    if (!m_pValue) m_pValue = std::make_unique<Json::Value>();  // moved away
    return CJsonRef(m_pValue.get());
}

CJsonView CJson::View() const {
    // After a move this is a view of nothing, whereas Root() makes a new null value.
    return CJsonView(m_pValue.get());
}
