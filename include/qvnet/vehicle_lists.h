/*
 * The vehicles that a gateway bars (the black list) or lets through (the red list).
 *
 * The functions return 1 or 0; a device that doesn't speak F6 gives QVNET_ERROR_NO_F6.
 */
#ifndef QVNET_VEHICLE_LISTS_H
#define QVNET_VEHICLE_LISTS_H

#include <stdint.h>

#include "qvnet/date_time.h"
#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

enum { QVNET_VEHICLE_BLACK_LIST = 0, QVNET_VEHICLE_RED_LIST = 1 };

typedef struct TRAFFIC_LIST_RECORD {
    int32_t nRecNo;          /* given by the device */
    DateTime stCreateTime;   /* likewise, in UTC */
    int32_t nControlledType; /* 0 inspection overdue, 1 stolen, 2 hit and run, 3 offence, 4 other */
    DateTime stBeginTime;    /* when the record holds */
    DateTime stCancelTime;
    char szMasterOfCar[32];
    char szPlateNumber[32];
    int32_t nPlateColor; /* 0 white on blue, 1 black on yellow, 2 white on black */
    int32_t nPlateType;  /* 0 private, 1 official, 2 military */
    /* 0 unknown, 1 white, 2 gray, 3 yellow, 4 pink, 5 red, 6 purple, 7 green, 8 blue, 9 brown, 10 black; 11, another
       colour, reads back as 0 */
    int32_t nVehicleColor;
    /* Cars: 1 large, 2 small, 3 of an embassy, 4 marginal, 5 from outside the area, 6 foreign. Motorcycles: 7 with two
       or three wheels, 8 light, 9 to 12 as 3 to 6. 13 farm transport, 14 tractor, 15 trailer. Car and motorcycle: 16
       and 17 of a driving school, 18 and 19 on trial, 20 and 21 admitted for a time. 22 a car licensed for a time.
       Other numbers are written as 1; other types read as 0. */
    int32_t nVehicleType;
    uint8_t byReserved[256];
} TRAFFIC_LIST_RECORD;

enum { QVNET_VEHICLE_INSERT = 0, QVNET_VEHICLE_UPDATE = 1, QVNET_VEHICLE_REMOVE = 2 };

enum { QVNET_VEHICLE_FIND_ALL = 0, QVNET_VEHICLE_FIND_BY_PLATE = 1, QVNET_VEHICLE_FIND_BY_NUMBER = 2 };

typedef struct TRAFFIC_LIST_CONDITION {
    int32_t nKind;          /* QVNET_VEHICLE_FIND_... */
    char szPlateNumber[32]; /* or a part of it */
    int32_t nRecNo;
    uint8_t byReserved[128];
} TRAFFIC_LIST_CONDITION;

/*
 * Inserts a record, or updates or removes the one with its nRecNo.
 *
 * Take care: QVNET_VEHICLE_REMOVE with a null record clears the whole list.
 */
QVNET_API int32_t QVNET_F6_OperateGatewayList(int32_t lLoginID, int32_t nList, int32_t nOperation,
                                              const TRAFFIC_LIST_RECORD* pRecord, uint32_t nWait);

/*
 * Finds records of a list.
 *
 * pRecords  gets at most nCapacity of them; one that the device sends without a number is all zeros
 * pnCount   gets their number; after a failure, that of the records which had come before it
 * nWait     for each question to the device; a search takes several
 */
QVNET_API int32_t QVNET_F6_QueryGatewayList(int32_t lLoginID, int32_t nList, const TRAFFIC_LIST_CONDITION* pCondition,
                                            TRAFFIC_LIST_RECORD* pRecords, int32_t nCapacity, int32_t* pnCount,
                                            uint32_t nWait);

#ifdef __cplusplus
}
#endif

#endif
