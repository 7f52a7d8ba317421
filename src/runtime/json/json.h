// JSON texts, read and written without surprises.
//
// Nothing here throws, whatever a device sends: a member that is missing or of another type is reported as such, and
// values can be looked up in anything. The library's only door to JsonCpp.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

namespace Json {
class Value;
}

enum class JsonRead { kOk, kAbsent, kWrongType };

// A look at one value of a document, or at nothing. Valid as long as the document lives unchanged.
class CJsonView {
  public:
    CJsonView() = default;
    explicit CJsonView(const Json::Value* pValue) : m_pValue(pValue) {}

    // Looking into something that is no object or array, or has no such member, gives a view of nothing.
    CJsonView operator[](std::string_view strName) const;
    CJsonView operator[](size_t nIndex) const;
    CJsonView operator[](const char* szName) const { return (*this)[std::string_view(szName)]; }
    CJsonView operator[](int nIndex) const { return (*this)[static_cast<size_t>(nIndex)]; }

    size_t GetSize() const;                     // elements of an array; 0 for all else
    std::vector<std::string> GetNames() const;  // members of an object, in byte order

    bool IsAbsent() const { return m_pValue == nullptr; }
    bool IsNull() const;  // present, and null
    bool IsObject() const;
    bool IsArray() const;
    bool IsString() const;
    bool IsNumber() const;
    bool IsInteger() const;  // a number without a fraction that fits 64 bits
    bool IsBool() const;

    bool operator==(CJsonView other) const;  // the same content, or both nothing

    // Reads a value; the output keeps its content unless the result is kOk. Integers take numbers (a fraction is cut,
    // what doesn't fit the width wraps like a cast between integers) and true or false as 1 or 0, and so do fractions;
    // texts take strings.
    JsonRead Get(int64_t& nValue) const;
    JsonRead Get(double& fValue) const;
    JsonRead Get(float& fValue) const;
    JsonRead Get(bool& bValue) const;  // true, false, or a number
    JsonRead Get(std::string& strValue) const;
    template <class T, class = std::enable_if_t<std::is_integral_v<T> || std::is_enum_v<T>>>
    JsonRead Get(T& nValue) const {
        int64_t nWide = 0;
        const JsonRead result = Get(nWide);
        if (result == JsonRead::kOk) nValue = static_cast<T>(nWide);
        return result;
    }

    // The value, or a fallback when it is absent or of another type.
    template <class T>
    T Or(T fallback) const {
        Get(fallback);
        return fallback;
    }
    std::string Or(const char* szFallback) const { return Or(std::string(szFallback)); }

    // Compact text: members in byte order, UTF-8 as it is, a line feed at the end.
    std::string ToText() const;

  private:
    friend class CJsonRef;
    const Json::Value* m_pValue = nullptr;
};

// A place in a document that can be written.
class CJsonRef {
  public:
    explicit CJsonRef(Json::Value* pValue) : m_pValue(pValue) {}

    // The member or element, made when it doesn't exist yet. What stands here and is of another kind is replaced.
    CJsonRef operator[](std::string_view strName) const;
    CJsonRef operator[](const char* szName) const { return (*this)[std::string_view(szName)]; }
    CJsonRef At(size_t nIndex) const;
    CJsonRef Append() const;
    void Remove(std::string_view strName) const;
    void Shorten(size_t nSize) const;  // an array that is longer

    void SetObject() const;  // an empty one
    void SetArray() const;
    void SetNull() const;

    const CJsonRef& operator=(std::string_view strValue) const;
    const CJsonRef& operator=(const char* szValue) const { return *this = std::string_view(szValue); }
    const CJsonRef& operator=(const std::string& strValue) const { return *this = std::string_view(strValue); }
    const CJsonRef& operator=(double fValue) const;
    const CJsonRef& operator=(CJsonView value) const;  // a copy; null for a view of nothing
    const CJsonRef& operator=(const CJsonRef& other) const { return *this = other.View(); }
    template <class T, class = std::enable_if_t<std::is_integral_v<T> || std::is_enum_v<T>>>
    const CJsonRef& operator=(T value) const {
        if constexpr (std::is_enum_v<T>) {
            SetSigned(static_cast<int64_t>(value));
        } else if constexpr (std::is_same_v<T, bool>) {
            SetBool(value);
        } else if constexpr (std::is_signed_v<T>) {
            SetSigned(value);
        } else {
            SetUnsigned(value);
        }
        return *this;
    }
    CJsonRef(const CJsonRef&) = default;

    CJsonView View() const { return CJsonView(m_pValue); }

  private:
    void SetBool(bool bValue) const;
    void SetSigned(int64_t nValue) const;
    void SetUnsigned(uint64_t nValue) const;

    Json::Value* m_pValue;
};

// A document of its own.
class CJson {
  public:
    CJson();  // null
    CJson(const CJson& other);
    CJson(CJson&& other) noexcept;
    CJson& operator=(CJson other) noexcept;
    ~CJson();

    // False, and null, when the text is no JSON or is nested deeper than 128 levels.
    bool Parse(std::string_view strText);

    CJsonRef Root();
    CJsonView View() const;
    CJsonRef operator[](std::string_view strName) { return Root()[strName]; }
    CJsonRef operator[](const char* szName) { return Root()[szName]; }
    std::string ToText() const { return View().ToText(); }

  private:
    std::unique_ptr<Json::Value> m_pValue;
};
