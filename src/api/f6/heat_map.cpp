#include "qvnet/heat_map.h"

#include "api/f6/f6_exports.h"
#include "f6/heat_map.h"

int32_t QVNET_HeatMapGetPicByTime(int32_t lLoginID, const DateTime* pStartTime, const DateTime* pEndTime,
                                  HEATMAP_PIC_INFO* pInfo, void* pPicture, int32_t nSize, uint32_t* pnLength,
                                  uint32_t nWait) {
    return WithF6(lLoginID, [&] {
        if (!pStartTime || !pEndTime || !pInfo || nSize < 0) return ToResult(QVNET_ERROR_PARAMETER);
        if (pnLength) *pnLength = 0;
        CF6GetHeatMapPic message(*pStartTime, *pEndTime);
        return CCommonF6ApiServer::CallF6MethodWithData(lLoginID, message, "HeatMap.getPicByTime",
                                                        {reinterpret_cast<uint8_t*>(pInfo), sizeof(*pInfo)},
                                                        {pPicture, nSize, pnLength}, -1, nWait);
    });
}
