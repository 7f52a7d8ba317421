// Logs that devices send as XML:
//
//     <result time="2023-05-06 07:08:09" type="3" data="1" username="admin">0a0b</result>
//
// The text are bytes, written in hexadecimal digits.
#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "qvnet/device_log.h"

// Fills as many records as there is room for, and counts them. When that isn't enough for all, the last error is set to
// QVNET_ERROR_BUFFER_TOO_SMALL. Returns 0, or QVNET_ERROR_WRONG_ANSWER for a text that is nested too deep to be read.
uint32_t ParseXmlLog(const std::string& strXml, std::span<XmlLogRecord> records, uint32_t& nCount);
