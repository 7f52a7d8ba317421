/*
 * Prepares two answers of command 0xA4: type 2, a disk state with one 48-byte entry for each
 * identifier, and type 33, a text that says whether disks can be divided and into how many parts.
 */
#include "simulator/device_disks.h"

#include <string>

#include "runtime/byte_writer.h"

void CDeviceDisks::List(CSimulatedDevice& device, const std::vector<uint32_t>& partitions, size_t nHead) {
    std::string strState(nHead + 48 * partitions.size(), '\0');
    CFieldWriter fields(strState.data(), strState.size());
    // The count opens the head, and each identifier fills the last four bytes of its entry: behind
    // a head of 144 bytes the first stands at 188, the second at 236.
    fields.U32At(0, static_cast<uint32_t>(partitions.size()));
    for (size_t i = 0; i < partitions.size(); ++i)
        fields.U32At(nHead + 48 * i + 44, partitions[i]);
    device.SetAnswer(0xA4, 2, strState);
}

void CDeviceDisks::AllowPartitions(CSimulatedDevice& device, int nMost) {
    const std::string strSupport = nMost > 0 ? "1" : "0";
    device.SetAnswer(0xA4, 33, "support_part:" + strSupport + "\r\nmax_partnum:" + std::to_string(nMost) + "\r\n");
}
