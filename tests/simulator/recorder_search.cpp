/*
 * Answers command 0x90 with one frame for each result, in order; a request whose Get8(8) isn't 1
 * gets none.
 */
#include "simulator/recorder_search.h"

#include <utility>

void CRecorderSearch::Teach(CSimulatedDevice& device, std::vector<std::string> results) {
    device.On(0x90, [results = std::move(results)](const CDeviceRequest& request) {
        CFrames frames;
        if (request.Get8(8) != 1) return frames;
        for (const std::string& strResult : results)
            frames.emplace_back(0x90, strResult);
        return frames;
    });
}
