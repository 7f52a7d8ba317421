#include "runtime/settings.h"

#include <charconv>
#include <cstdlib>

#include "runtime/locked_map.h"

namespace {

CLockedMap<std::string, std::string>& Replaced() {
    static auto* const pMap = new CLockedMap<std::string, std::string>;
    return *pMap;
}

std::string EnvironmentName(std::string_view strName) {
    std::string strVariable = "QVNET_";
    for (const char c : strName) {
        strVariable += c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : (c == '.' ? '_' : c);
    }
    return strVariable;
}

}  // namespace

std::string GetSetting(std::string_view strName, std::string_view strDefault) {
    if (const auto strValue = Replaced().Find(std::string(strName))) return *strValue;
    const char* szValue = std::getenv(EnvironmentName(strName).c_str());
    return std::string(szValue ? std::string_view(szValue) : strDefault);
}

int64_t GetSettingNumber(std::string_view strName, int64_t nDefault) {
    const std::string strValue = GetSetting(strName, {});
    int64_t nValue = nDefault;
    const auto [pEnd, error] = std::from_chars(strValue.data(), strValue.data() + strValue.size(), nValue);
    return error == std::errc{} && pEnd == strValue.data() + strValue.size() ? nValue : nDefault;
}

void SetSetting(std::string_view strName, std::string_view strValue) {
    Replaced().Set(std::string(strName), std::string(strValue));
}

void ClearSetting(std::string_view strName) {
    Replaced().Take(std::string(strName));
}
