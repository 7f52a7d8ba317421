// Values that the library comes with and that an installation may replace: keys and accounts that devices or services
// share with it, and limits.
//
// A setting named "pnp.key" is replaced by the environment variable QVNET_PNP_KEY, or by SetSetting.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

std::string GetSetting(std::string_view strName, std::string_view strDefault);
int64_t GetSettingNumber(std::string_view strName, int64_t nDefault);
void SetSetting(std::string_view strName, std::string_view strValue);
void ClearSetting(std::string_view strName);
