#include "media/jobs/config_block.h"

#include "runtime/byte_reader.h"
#include "runtime/byte_writer.h"
#include "runtime/text.h"

namespace {

constexpr size_t kNameSize = 32;

}  // namespace

std::vector<uint8_t> CConfigFileBlock::Write() const {
    char szName[kNameSize] = {};
    SafeStrCopy(szName, strFileName);
    CByteWriter out;
    out.U32(nTotalSize);
    out.U16(1);  // files
    out.U16(0);  // the index of this one
    out.Text({szName, kNameSize});
    out.U32(nTotalSize);  // its size
    out.U32(nNumber);
    out.U32(static_cast<uint32_t>(data.size()));
    out.Bytes(data);
    out.Zeros(kMaxData - data.size());
    return out.Take();
}

std::optional<CConfigFileBlock> CConfigFileBlock::Read(std::span<const uint8_t> bytes) {
    CByteReader in(bytes);
    CConfigFileBlock block;
    block.nTotalSize = in.U32();
    in.Skip(4);  // the count of files and the index
    block.strFileName = in.Text(kNameSize);
    in.Skip(4);  // the size of this file
    block.nNumber = in.U32();
    block.data = in.Bytes(in.U32());
    if (in.HasFailed()) return {};
    return block;
}
