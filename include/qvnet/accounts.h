/*
 * The accounts of a device: the rights that it knows, groups with a set of them, and users who belong to a group and
 * have rights of their own.
 *
 * There are two forms. The basic one has names and passwords of 8 bytes, and can't read a device that has a longer one.
 * The extended one has 16 bytes where the device allows them.
 *
 * Unlike other texts, names, passwords and memos are read to the last byte of their fields: one that fills its field
 * has no zero byte behind it.
 */
#ifndef QVNET_ACCOUNTS_H
#define QVNET_ACCOUNTS_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

#define QVNET_MAX_RIGHTS 500
#define QVNET_MAX_GROUPS 20
#define QVNET_MAX_USERS 200

typedef struct QVNET_ACCOUNT_RIGHT {
    uint32_t dwId;
    char szName[32];
    char szMemo[32];
} QVNET_ACCOUNT_RIGHT;

/* --- The basic form --------------------------------------------------------------------------------------------- */

typedef struct QVNET_ACCOUNT_GROUP {
    uint32_t dwId;
    char szName[8];
    uint32_t dwRightCount;
    uint32_t dwRights[QVNET_MAX_RIGHTS]; /* their ids */
    char szMemo[32];
} QVNET_ACCOUNT_GROUP;

typedef struct QVNET_ACCOUNT_USER {
    uint32_t dwId;
    uint32_t dwGroupId;
    char szName[8];
    char szPassword[8];
    uint32_t dwRightCount;
    uint32_t dwRights[QVNET_MAX_RIGHTS];
    char szMemo[32];
    uint32_t dwExtFlag; /* 0 or 1; only some devices have it */
} QVNET_ACCOUNT_USER;

/* Almost half a megabyte: too large for some stacks. */
typedef struct QVNET_ACCOUNT_INFO {
    uint32_t dwRightCount;
    QVNET_ACCOUNT_RIGHT stRights[QVNET_MAX_RIGHTS];
    uint32_t dwGroupCount;
    QVNET_ACCOUNT_GROUP stGroups[QVNET_MAX_GROUPS];
    uint32_t dwUserCount;
    QVNET_ACCOUNT_USER stUsers[QVNET_MAX_USERS];
    uint32_t dwUserFlag; /* 1 when the device's users have dwExtFlag */
} QVNET_ACCOUNT_INFO;

/* --- The extended form ------------------------------------------------------------------------------------------ */

typedef struct QVNET_ACCOUNT_GROUP_EX {
    uint32_t dwId;
    char szName[16];
    uint32_t dwRightCount;
    uint32_t dwRights[QVNET_MAX_RIGHTS];
    char szMemo[32];
} QVNET_ACCOUNT_GROUP_EX;

typedef struct QVNET_ACCOUNT_USER_EX {
    uint32_t dwId;
    uint32_t dwGroupId;
    char szName[16];
    char szPassword[16];
    uint32_t dwRightCount;
    uint32_t dwRights[QVNET_MAX_RIGHTS];
    char szMemo[32];
    uint32_t dwExtFlag;
    uint8_t byReserved[32];
} QVNET_ACCOUNT_USER_EX;

enum {
    QVNET_ACCOUNTS_BASIC = 0,
    QVNET_ACCOUNTS_WITH_FLAG = 1, /* the device's users have dwExtFlag; its names may be long, too */
    QVNET_ACCOUNTS_LONG_NAMES = 2,
};

typedef struct QVNET_ACCOUNT_INFO_EX {
    uint32_t dwRightCount;
    QVNET_ACCOUNT_RIGHT stRights[QVNET_MAX_RIGHTS]; /* here their names always end with a zero byte */
    uint32_t dwGroupCount;
    QVNET_ACCOUNT_GROUP_EX stGroups[QVNET_MAX_GROUPS];
    uint32_t dwUserCount;
    QVNET_ACCOUNT_USER_EX stUsers[QVNET_MAX_USERS];
    uint32_t dwAccountMode; /* QVNET_ACCOUNTS_... */
    uint8_t byNameLen;      /* what the device takes: 8 or 16 */
    uint8_t byPasswordLen;
    uint8_t byReserved[254];
} QVNET_ACCOUNT_INFO_EX;

/* --- Reading and changing. These functions set the last error after a success, too. ----------------------------- */

/*
 * Read the rights, the groups and the users, in that order. Of a list that is longer than its array the extended form
 * keeps the first entries; the basic one fails. After a failure the lists that were read before it are there.
 *
 * Return 1 or 0.
 */
QVNET_API int32_t QVNET_QueryUserInfo(int32_t lLoginID, QVNET_ACCOUNT_INFO* pInfo, uint32_t nWait);
QVNET_API int32_t QVNET_QueryUserInfoEx(int32_t lLoginID, QVNET_ACCOUNT_INFO_EX* pInfo, uint32_t nWait);

/* Each with what is taken from the record, and from the old record. */
enum {
    QVNET_ACCOUNT_ADD_GROUP = 0,      /* all; none */
    QVNET_ACCOUNT_DELETE_GROUP = 1,   /* the name; none */
    QVNET_ACCOUNT_MODIFY_GROUP = 2,   /* all but the id; the name and the id */
    QVNET_ACCOUNT_ADD_USER = 3,       /* all; none */
    QVNET_ACCOUNT_DELETE_USER = 4,    /* the name; none */
    QVNET_ACCOUNT_MODIFY_USER = 5,    /* all but the id and the password; the name, the id and the password */
    QVNET_ACCOUNT_CHANGE_PASSWORD = 6 /* the password; the name and the password */
};

/*
 * Change the accounts.
 *
 * nOperation  QVNET_ACCOUNT_...
 * pRecord     a group or a user in the function's form
 * pOldRecord  the same as it is now; may be null where the operation takes none
 *
 * Return 1 or 0; errors.h names the device's refusals. QVNET_ERROR_PARAMETER also stands for what a device can't be
 * told: a text with ":" or "&&" in it, a name or password that is too long for the device, or so many rights that the
 * request would have 800 bytes (1024 in the extended form).
 *
 * After QVNET_ERROR_NO_ANSWER the change may still happen, even when a new login has succeeded with the old password:
 * keep both.
 *
 * A new group or user brings its dwId with it: choose one that is free.
 *
 * The extended form sends dwExtFlag only after the accounts have been read on this login.
 */
QVNET_API int32_t QVNET_OperateUserInfo(int32_t lLoginID, int32_t nOperation, const void* pRecord,
                                        const void* pOldRecord, uint32_t nWait);
QVNET_API int32_t QVNET_OperateUserInfoEx(int32_t lLoginID, int32_t nOperation, const void* pRecord,
                                          const void* pOldRecord, uint32_t nWait);

#ifdef __cplusplus
}
#endif

#endif
