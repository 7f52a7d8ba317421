/*
 * Raw bytes to and from what lies behind a device: its serial ports, and tunnels that it opens.
 *
 * A channel of either kind has a handle, which ends when it is closed, when the login ends, and when a lost
 * connection has been restored: the device has forgotten the channel by then.
 */
#ifndef QVNET_TRANS_CHANNELS_H
#define QVNET_TRANS_CHANNELS_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

/*
 * Gets what has come over a channel, in order and in turn with the other events of the login. The bytes are the
 * library's and last as long as the call. It may answer, or close the channel, from inside.
 *
 * The first call may come before the function that opens the channel has returned; none begins after the one that
 * closes it has. What comes while 32 MiB of the channel or 10,000 such events of the login are waiting is lost.
 */
typedef void (*TransDataCallBack)(int32_t lLoginID, int32_t lHandle, const uint8_t* pData, uint32_t dwSize,
                                  void* pUser);

/* --- Serial ports ----------------------------------------------------------------------------------------------- */

/*
 * Sets a serial port up and makes it transparent. The device doesn't confirm that.
 *
 * nPort      0 or 1; its data goes to the channel that was opened last
 * nBaudRate  1 to 8: 1200, 2400, 4800, 9600, 19200, 38400, 57600, 115200
 * nDataBits  their number
 * nStopBits  1 one, 2 one and a half, 3 two
 * nParity    1 odd, 2 even, 3 none
 *
 * Returns the handle of the channel, or 0.
 */
QVNET_API int32_t QVNET_CreateTransComChannel(int32_t lLoginID, int32_t nPort, uint32_t nBaudRate, uint32_t nDataBits,
                                              uint32_t nStopBits, uint32_t nParity, TransDataCallBack pCallBack,
                                              void* pUser);

/* A port and its line. The codes are those of COMM_PORT_ATTR in port_config.h. */
typedef struct TransComParamV30 {
    int32_t nPortIndex; /* its place in COMM_ATTR_CFG, for a device that has serial channels over F6; never below 0 */
    uint8_t byPortNo;   /* the port, 0 or 1, for all other devices */
    uint8_t byReserved[3];
    uint8_t byDataBits;
    uint8_t byStopBits;
    uint8_t byParity;
    uint8_t byBaudRate;
} TransComParamV30;

/*
 * The same for devices of both kinds. Over F6 the line is stored in the port's settings, with the protocol "Transcom",
 * and stays there; the other ports aren't changed. Without F6, rates below 1200 fail with QVNET_ERROR_NOT_SUPPORTED,
 * and mark and space parity become none.
 *
 * Returns the handle of the channel, or 0. The last error is 0 when an F6 device has taken the settings but doesn't
 * open the port.
 */
QVNET_API int32_t QVNET_CreateTransComChannelV30(int32_t lLoginID, const TransComParamV30* pParam,
                                                 TransDataCallBack pCallBack, void* pUser);

/*
 * Writes to the port. Returns 1 when the bytes are on their way, over F6 when the device has taken them; else 0, also
 * when it has taken them but answers too late. An unknown handle and a failure over F6 leave the last error as it is.
 */
QVNET_API int32_t QVNET_SendTransComData(int32_t lChannel, const void* pData, int32_t nSize);

/* Closes a channel, whatever the device says to it. Returns 1, or 0 without a last error for an unknown handle. */
QVNET_API int32_t QVNET_DestroyTransComChannel(int32_t lChannel);

#define QVNET_TRANS_COM_PARAMS_SIZE 52

/*
 * Reads the parameters of a port as the device describes them, into a buffer of QVNET_TRANS_COM_PARAMS_SIZE bytes.
 * Returns 1 or 0.
 */
QVNET_API int32_t QVNET_QueryTransComParams(int32_t lLoginID, int32_t nPort, void* pParams, uint32_t dwReserved);

/* --- Tunnels ---------------------------------------------------------------------------------------------------- */

/*
 * Opens a tunnel. A login can have 256 at a time.
 *
 * dwType  0 to 255; its meaning is the device's
 *
 * Returns its handle, or 0. Only a login below 1 sets the last error.
 */
QVNET_API int32_t QVNET_OpenTunnel(int32_t lLoginID, uint32_t dwType, TransDataCallBack pCallBack, void* pUser);

/*
 * Sends bytes, and waits until the device has taken them.
 *
 * lTunnel  a tunnel, or a login for the oldest of its tunnels
 *
 * Returns 1 or 0. When there is no such tunnel the last error stays as it is.
 */
QVNET_API int32_t QVNET_TunnelSend(int32_t lTunnel, const void* pData, int32_t nSize);

/* Closes a tunnel, whatever the device says to it. Returns 1, or 0 without a last error for an unknown handle. */
QVNET_API int32_t QVNET_CloseTunnel(int32_t lTunnel);

#ifdef __cplusplus
}
#endif

#endif
