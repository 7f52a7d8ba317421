/*
 * The decoders that make up a video wall: one is the master, the others are its nodes.
 *
 * The functions return 1 or 0; a refusal of the device leaves QVNET_ERROR_FAILED. Those without a wait of their own
 * wait three seconds.
 */
#ifndef QVNET_DECODER_NODES_H
#define QVNET_DECODER_NODES_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct NVD_NODE_SEARCH_INFO {
    char szMAC[40];
    char szDeviceIP[256];
    int32_t nDevicePort;
    int32_t nWebPort;
    char szDeviceType[32];
    uint8_t byReserved[64];
} NVD_NODE_SEARCH_INFO;

typedef struct NVD_NODE_ADDR {
    char szDeviceIP[256];
    int32_t nDevicePort;
    int32_t nWebPort;
    char szUserName[16];
    char szPassword[16];
    uint8_t byReserved[64];
} NVD_NODE_ADDR;

/* The state of a node, and the reason why one wasn't added or changed. */
enum {
    QVNET_NODE_OK = 0,
    QVNET_NODE_FAILED = 1, /* offline, or refused without a reason */
    QVNET_NODE_NOT_CONNECTED = 2,
    QVNET_NODE_WRONG_PASSWORD = 3,
    QVNET_NODE_NO_DECODER = 4,
    QVNET_NODE_ADDRESS_EXISTS = 5, /* this and the next of QVNET_NVD_AddNode only */
    QVNET_NODE_IN_OTHER_WALL = 6
};

typedef struct NVD_NODE_INFO {
    char szNodeID[48];
    int32_t nState; /* QVNET_NODE_...; QVNET_NODE_OK is online, or a node of which the master tells no state */
    char szDeviceIP[256];
    int32_t nDevicePort;
    int32_t nWebPort;
    uint8_t byReserved[16];
} NVD_NODE_INFO;

typedef struct NVD_NODE_LIST {
    int32_t nCount;
    NVD_NODE_INFO stNode[64];
} NVD_NODE_LIST;

typedef struct NVD_NODE_MASTER {
    char szDeviceIP[256];
    int32_t nDevicePort;
    int32_t nWebPort;
    uint8_t byReserved[64];
} NVD_NODE_MASTER;

/* Lets the decoder look for others on its network. pnCount gets the number of those stored, nCapacity at most. */
QVNET_API int32_t QVNET_NVD_SearchDev(int32_t lLoginID, NVD_NODE_SEARCH_INFO* pFound, int32_t nCapacity,
                                      int32_t* pnCount, uint32_t nWait);

/*
 * Gives a decoder that was found another address. The ports of the record aren't used.
 *
 * szMAC     names the decoder; ten characters or more
 * pnReason  may be null; gets QVNET_NODE_FAILED, ..._NOT_CONNECTED or ..._WRONG_PASSWORD, else 0. It only gives a
 *           reason, and can be 0 after a failure, too: go by the result.
 */
QVNET_API int32_t QVNET_NVD_SetDevIp(int32_t lLoginID, const char* szMAC, const NVD_NODE_ADDR* pAddress,
                                     int32_t* pnReason, uint32_t nWait);

/*
 * Adds a decoder to the wall.
 *
 * szNodeID  gets the id of the new node, cut to nSize bytes with its zero byte
 * pnReason  may be null; gets QVNET_NODE_... It can be 0 after a failure, too: go by the result.
 */
QVNET_API int32_t QVNET_NVD_AddNode(int32_t lLoginID, const NVD_NODE_ADDR* pAddress, char* szNodeID, int32_t nSize,
                                    int32_t* pnReason, uint32_t nWait);

/* Takes a node out of the wall. */
QVNET_API int32_t QVNET_NVD_DelNode(int32_t lLoginID, const char* szNodeID);

/* Changes where the master reaches a node, and how it logs in there. */
QVNET_API int32_t QVNET_NVD_ModifyNode(int32_t lLoginID, const char* szNodeID, const NVD_NODE_ADDR* pAddress);

/*
 * The nodes with their states. The wait must be above 0, and holds for each of two questions. When only the second
 * fails, the list has the nodes without their states.
 */
QVNET_API int32_t QVNET_NVD_GetNodeState(int32_t lLoginID, NVD_NODE_LIST* pList, int32_t nWait);

enum { QVNET_MASTER_GET = 0, QVNET_MASTER_SET = 1 };

/* Reads or sets the master of the decoder. It can be set to null, for none. */
QVNET_API int32_t QVNET_NVD_OperateParent(int32_t lLoginID, int32_t nOperation, NVD_NODE_MASTER* pMaster);

#ifdef __cplusplus
}
#endif

#endif
