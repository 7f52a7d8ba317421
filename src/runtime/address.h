// IPv4 addresses as text and as the 32-bit value that lies in memory in network byte order.
#pragma once

#include <cstdint>
#include <string>

std::string Ipv4ToText(uint32_t nAddress);
uint32_t TextToIpv4(const char* szText);  // for texts of four numbers

// The first IPv4 address of a host name, or of a text that is one, as text. False when there is none.
bool ResolveHostName(const char* szHost, std::string& strAddress);
