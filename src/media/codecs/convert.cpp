/*
 * Settles the two cases that need no conversion, equal formats and an impossible pair, before it
 * hands the sound to ConvertWave.
 */
#include "media/codecs/convert.h"

#include "runtime/diagnostics.h"

size_t CConvert::ConvertPcmToPcm(const WaveFormat& source, std::span<const uint8_t> data, const WaveFormat& target,
                                 std::vector<uint8_t>& out) {
    out.clear();
    // Equal formats come first, so such data is copied even where CanConvertWave would refuse the
    // pair.
    if (IsSameFormat(source, target)) {
        out.assign(data.begin(), data.end());
        return out.size();
    }
    if (!CanConvertWave(source, target)) {
        DebugLine("ACMERR_NOTPOSSIBLE\n");
        DebugLine("Failed to open a stream to do PCM to PCM conversion\n");
        return 0;
    }
    out = ConvertWave(source, data, target);
    DebugLine(out.empty() ? "Failed to do PCM to PCM conversion\n" : "Converted OK\n");
    return out.size();
}
