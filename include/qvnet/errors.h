/*
 * What QVNET_GetLastError tells.
 *
 * The library's own codes have the top bit set. Smaller ones are a device's own, handed on as they came: those of live
 * views are named below.
 */
#ifndef QVNET_ERRORS_H
#define QVNET_ERRORS_H

/* --- Of any function ---------------------------------------------------------------------------------------------- */

#define QVNET_ERROR_NO_ANSWER 0x80000002U        /* the device hasn't answered in time */
#define QVNET_ERROR_BAD_DATA 0x80000003U         /* bad data: a log that is no XML, a picture without metadata */
#define QVNET_ERROR_INVALID_HANDLE 0x80000004U   /* no such login or handle */
#define QVNET_ERROR_LINK_FAILED 0x80000005U      /* a media connection has failed */
#define QVNET_ERROR_PARAMETER 0x80000007U        /* an argument is missing or wrong */
#define QVNET_ERROR_FILE 0x80000013U             /* a file can't be opened, read or written */
#define QVNET_ERROR_WRONG_ANSWER 0x80000015U     /* not the answer to this question, or a refusal without a reason */
#define QVNET_ERROR_BUFFER_TOO_SMALL 0x80000016U /* the answer doesn't fit into the buffer */
#define QVNET_ERROR_BUSY 0x80000017U          /* the library is doing that already, or can't from inside a callback */
#define QVNET_ERROR_NO_RIGHT 0x80000019U      /* the user has no right to do that */
#define QVNET_ERROR_NOT_NOW 0x8000001AU       /* the device can't do that now, or another transfer is running */
#define QVNET_ERROR_NO_LIST 0x8000001FU       /* the device has none of what was asked for */
#define QVNET_ERROR_NOT_SUPPORTED 0x8000004FU /* the device can't do that, or the player is missing */
#define QVNET_ERROR_F5_RESULT_5 0x80000193U   /* the device has refused an F5 request with its result 5 */
#define QVNET_ERROR_F5_RESULT_6 0x80000194U   /* the same with its result 6 */
#define QVNET_ERROR_NO_F6 0x8000019CU         /* the device doesn't speak F6, or lacks the group of methods */
#define QVNET_ERROR_NO_JSON 0x8000019EU       /* the text is no JSON object */
#define QVNET_ERROR_FAILED 0xFFFFFFFFU        /* refused by the device, or anything else */

#define QVNET_ERROR_VIEW_REFUSED 3U /* a live view hasn't come about: the device has refused it or didn't answer */
#define QVNET_ERROR_VIEW_NO_RESOURCES 80U /* the device has no resources for one more live view */

/* --- Starting, logging in, finding devices ------------------------------------------------------------------------ */

#define QVNET_ERROR_LOGIN_MODULE 0x8000001DU      /* the library can't set the login up */
#define QVNET_ERROR_LOGIN_PASSWORD 0x80000064U    /* the password is wrong */
#define QVNET_ERROR_LOGIN_USER 0x80000065U        /* no such user */
#define QVNET_ERROR_LOGIN_TIMEOUT 0x80000066U     /* the device hasn't answered the login */
#define QVNET_ERROR_LOGIN_AGAIN 0x80000067U       /* the user is logged in already */
#define QVNET_ERROR_LOGIN_LOCKED 0x80000068U      /* the account is locked */
#define QVNET_ERROR_LOGIN_BLACKLISTED 0x80000069U /* the device takes no logins from here */
#define QVNET_ERROR_DEVICE_BUSY 0x8000006AU       /* the device has no room for one more login or subscription */
#define QVNET_ERROR_LOGIN_CONNECT 0x8000006CU     /* nobody is there */
#define QVNET_ERROR_LOGIN_SUBCONNECT 0x8000006DU  /* a further connection to the device has failed */
#define QVNET_ERROR_NAT_SERVICE 0x80000190U       /* the NAT-traversal service can't be reached */
#define QVNET_ERROR_NAT_NO_DEVICE 0x80000192U     /* that service doesn't know the device */

/* --- Pictures, sound and recordings ------------------------------------------------------------------------------- */

#define QVNET_ERROR_NO_RECORDING 0x80000018U         /* there is no recording in that time */
#define QVNET_ERROR_SOUND_TOO_LONG 0x8000004EU       /* more sound than the player takes at a time */
#define QVNET_ERROR_DEVICE_IN_USE 0x80000050U        /* the device plays no further recording now */
#define QVNET_ERROR_NO_STREAM_PARAMETERS 0x80000172U /* devices don't tell the parameters of their streams */
#define QVNET_ERROR_TALK_REFUSED 0x80000173U         /* the device has refused the talk (its result 0) */
#define QVNET_ERROR_TALK_REFUSED_2 0x80000174U       /* the same with its result 2 */
#define QVNET_ERROR_TALK_REFUSED_3 0x80000175U       /* the same with its result 3 */
#define QVNET_ERROR_NO_PLAYBACK_SLOT 0x800001A0U /* the device plays no further recording of that channel at a time */

/* --- Disks -------------------------------------------------------------------------------------------------------- */

#define QVNET_ERROR_NO_PARTITION 0x80000054U /* no such disk or partition */
#define QVNET_ERROR_NO_DISK 0x80000143U      /* the device has no disk */

/* --- Decoder walls ------------------------------------------------------------------------------------------------ */

#define QVNET_ERROR_WALL_PIXELS 0x800001A1U  /* a scene has more pixels than the decoder can decode */
#define QVNET_ERROR_WALL_SCALING 0x800001A2U /* a window can't be scaled so */
#define QVNET_ERROR_WALL_WINDOWS 0x800001A3U /* a scene has too many windows */

/* --- Users and groups --------------------------------------------------------------------------------------------- */

#define QVNET_ERROR_GROUP_EXISTS 0x8000008CU        /* a group of that name exists */
#define QVNET_ERROR_NO_SUCH_GROUP 0x8000008DU       /* no such group */
#define QVNET_ERROR_TOO_MANY_GROUPS 0x8000008EU     /* the device takes no further group */
#define QVNET_ERROR_GROUP_NOT_DELETED 0x8000008FU   /* the device keeps the group */
#define QVNET_ERROR_GROUP_NOT_CHANGED 0x80000090U   /* the device keeps the group as it is */
#define QVNET_ERROR_GROUP_NAME_TAKEN 0x80000091U    /* another group has the new name */
#define QVNET_ERROR_GROUP_REFUSED 0x80000166U       /* the device doesn't take the new group, for another reason */
#define QVNET_ERROR_USER_EXISTS 0x80000092U         /* a user of that name exists */
#define QVNET_ERROR_NO_SUCH_USER 0x80000093U        /* no such user */
#define QVNET_ERROR_USER_RIGHTS 0x80000094U         /* the user can't be given these rights */
#define QVNET_ERROR_USER_REFUSED 0x80000167U        /* the device doesn't take the new user, for another reason */
#define QVNET_ERROR_PASSWORD_REFUSED_8 0x80000096U  /* the device has refused to change a password with its result 8 */
#define QVNET_ERROR_PASSWORD_REFUSED_9 0x80000097U  /* with its result 9 */
#define QVNET_ERROR_PASSWORD_REFUSED_10 0x80000095U /* with its result 10 */
#define QVNET_ERROR_PASSWORD_REFUSED_11 0x80000056U /* with its result 11 */

/* --- Configuration: the part that couldn't be read ---------------------------------------------------------------- */

#define QVNET_ERROR_GET_ATTRIBUTES 0x80000020U     /* the device's attributes */
#define QVNET_ERROR_GET_GENERAL 0x80000022U        /* the general settings */
#define QVNET_ERROR_GET_DSP_CAPACITY 0x80000023U   /* what the encoders can do */
#define QVNET_ERROR_GET_NETWORK 0x80000024U        /* the network settings */
#define QVNET_ERROR_GET_CHANNEL_NAMES 0x80000025U  /* the names of the channels */
#define QVNET_ERROR_GET_RECORD 0x80000027U         /* the record settings */
#define QVNET_ERROR_GET_PTZ_PROTOCOLS 0x80000028U  /* the list of PTZ protocols */
#define QVNET_ERROR_GET_COM_PROTOCOLS 0x80000029U  /* the list of serial protocols */
#define QVNET_ERROR_GET_PTZ_PORTS 0x8000002AU      /* the PTZ ports */
#define QVNET_ERROR_GET_COM_PORT 0x8000002BU       /* the serial port */
#define QVNET_ERROR_GET_CONFIG_4 0x8000002FU       /* command 4 */
#define QVNET_ERROR_GET_CONFIG_10 0x80000030U      /* command 10 */
#define QVNET_ERROR_GET_CONFIG_11 0x80000031U      /* command 11 */
#define QVNET_ERROR_GET_CONFIG_17 0x80000032U      /* command 17 */
#define QVNET_ERROR_GET_CONFIG_20 0x80000033U      /* command 20 */
#define QVNET_ERROR_GET_CONFIG_21 0x8000012DU      /* command 21 */
#define QVNET_ERROR_GET_CONFIG_22 0x8000012EU      /* command 22 */
#define QVNET_ERROR_GET_AUTO_REGISTER 0x8000012FU  /* the servers at which the device registers */
#define QVNET_ERROR_GET_CONFIG_24 0x80000130U      /* command 24 */
#define QVNET_ERROR_GET_EVENTS 0x80000131U         /* the events */
#define QVNET_ERROR_GET_AUDIO_DETECT 0x80000132U   /* the audio detection */
#define QVNET_ERROR_GET_STORE_POSITION 0x80000133U /* the storage positions */
#define QVNET_ERROR_GET_CONFIG_33 0x80000137U      /* command 33 */
#define QVNET_ERROR_GET_DIAL 0x8000013BU           /* the dial-up settings */

/* --- Configuration: the part that couldn't be written ------------------------------------------------------------- */

#define QVNET_ERROR_SET_GENERAL 0x80000037U       /* the general settings, and commands 71 and 73 */
#define QVNET_ERROR_SET_NETWORK 0x80000038U       /* the network settings */
#define QVNET_ERROR_SET_CHANNEL 0x8000003AU       /* the channels and their streams */
#define QVNET_ERROR_SET_RECORD 0x8000003BU        /* the record settings */
#define QVNET_ERROR_SET_PORTS 0x8000003CU         /* the serial and PTZ ports */
#define QVNET_ERROR_SET_CONFIG_4_10 0x80000041U   /* commands 4 and 10 */
#define QVNET_ERROR_SET_CONFIG_17 0x80000044U     /* command 17 */
#define QVNET_ERROR_SET_TEXT_BLOCK 0x80000045U    /* command 20, and the sniffer */
#define QVNET_ERROR_SET_CONFIG_21 0x80000046U     /* command 21 */
#define QVNET_ERROR_SET_CONFIG_22 0x80000047U     /* command 22 */
#define QVNET_ERROR_SET_AUTO_REGISTER 0x80000048U /* the servers at which the device registers */
#define QVNET_ERROR_SET_CONFIG_24 0x80000049U     /* command 24 */
#define QVNET_ERROR_SET_EVENTS 0x8000004AU        /* the events */
#define QVNET_ERROR_SET_AUDIO_DETECT 0x8000004BU  /* the audio detection */
#define QVNET_ERROR_SET_CONFIG_27 0x80000134U     /* the server account */
#define QVNET_ERROR_SET_CONFIG_33 0x80000138U     /* command 33 */
#define QVNET_ERROR_SET_CONFIG_35 0x8000013AU     /* command 35 */
#define QVNET_ERROR_SET_DIAL 0x8000013CU          /* the dial-up settings */

#endif
