#include "qvnet/obsolete.h"

int32_t QVNET_ResponseDevReg(const char*, void*, void*, void*) {
    return 0;
}

int32_t QVNET_QueryConfig(int32_t, void*, void*, void*, void*, void*) {
    return 0;
}

int32_t QVNET_SetupConfig(int32_t, void*, void*, void*, void*) {
    return 0;
}

int32_t QVNET_Reset(int32_t, void*) {
    return 0;
}

int32_t QVNET_QueryComProtocol(int32_t, void*, void*, void*, void*, void*) {
    return 0;
}

int32_t QVNET_StartTalk(int32_t, void*) {
    return 0;
}

int32_t QVNET_StopTalk(int32_t) {
    return 0;
}

int32_t QVNET_SendTalkData_Custom(int32_t, void*, void*) {
    return 0;
}

int32_t QVNET_SetPlayerBufNumber(int32_t, void*) {
    return 0;
}

int32_t QVNET_GetFileByTime(int32_t, void*, void*, void*, void*) {
    return 0;
}

int32_t QVNET_PlayBackControl(int32_t, void*, void*, void*) {
    return 0;
}

int32_t QVNET_GetDEVWorkState(int32_t, void*, void*) {
    return 0;
}

int32_t QVNET_QueryLogCallback(int32_t, void*, void*) {
    return 0;
}

int32_t QVNET_FileTransmit(int32_t, void*, void*, void*, void*, void*, void*) {
    return 0;
}

int32_t QVNET_GetPlatFormInfo(int32_t, void*, void*, void*, void*, void*, void*, void*) {
    return 0;
}

int32_t QVNET_SetPlatFormInfo(int32_t, void*, void*, void*, void*, void*, void*) {
    return 0;
}
