// The states that a device tells of itself.
#pragma once

#include <cstdint>
#include <span>

class CDevStatusAck;
class CSDKDeviceInfo;

// Asks for a status and puts its record into the buffer, with its length. The records, little-endian:
//
//    0  104 bytes: numbers of channels and alarm inputs, then three times 32 flags
//    1  up to 32 flags, one for each channel
//    4   48 bytes: a state, when it began, and its values
//   11   12 bytes: three values
//   12  values by index, as many as the buffer takes; those that the device doesn't name stay as they are
//   13  280 bytes: how strong the mobile networks are, and which one is used
//   99  what the device sends for status 1, as it is
//
// Without a buffer, or with one too small for the record, the device is only asked. Returns as the functions in
// device_requests.h do.
uint32_t QueryDevStatus(int32_t nLoginID, int32_t nType, std::span<uint8_t> buffer, uint32_t& nLength,
                        uint32_t nWaitMs = 0);
uint32_t QueryDevStatus(int32_t nLoginID, int32_t nType, uint32_t nWaitMs = 0);

// The record of status 0, from an answer that the device has sent unasked.
void PutDeviceFlags(const CDevStatusAck& ack, const CSDKDeviceInfo& device, std::span<uint8_t> buffer);
