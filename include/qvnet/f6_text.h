/*
 * The configuration tables of a device that speaks F6, the newer of the two JSON protocols, as they travel.
 *
 * Other devices fail with QVNET_ERROR_NO_F6.
 */
#ifndef QVNET_F6_TEXT_H
#define QVNET_F6_TEXT_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

enum {
    QVNET_F6_ANALYSE_GLOBAL = 0, /* "VideoAnalyseGlobal" */
    QVNET_F6_ANALYSE_MODULE = 1, /* "VideoAnalyseModule" */
    QVNET_F6_ANALYSE_RULE = 2,   /* "VideoAnalyseRuleV2": one kind of rule of a channel */
    QVNET_F6_ALARM = 3,          /* "Alarm" */
    QVNET_F6_ENCODE = 4          /* "Encode" */
};

/*
 * The kinds of rule, each named after the device's word for it. The types of f6_rules.h have other numbers, and here
 * one like 101 means all kinds.
 */
enum {
    QVNET_F6_RULE_TRAFFIC_TOLL_GATE = 0,
    QVNET_F6_RULE_TRAFFIC_RUN_RED_LIGHT = 1,
    QVNET_F6_RULE_TRAFFIC_RUN_YELLOW_LIGHT = 2,
    QVNET_F6_RULE_TRAFFIC_OVER_LINE = 3,
    QVNET_F6_RULE_TRAFFIC_OVER_YELLOW_LINE = 4,
    QVNET_F6_RULE_TRAFFIC_RETROGRADE = 5,
    QVNET_F6_RULE_TRAFFIC_TURN_LEFT = 6,
    QVNET_F6_RULE_TRAFFIC_TURN_RIGHT = 7,
    QVNET_F6_RULE_TRAFFIC_U_TURN = 8,
    QVNET_F6_RULE_TRAFFIC_CROSS_LANE = 9,
    QVNET_F6_RULE_TRAFFIC_PARKING = 10,
    QVNET_F6_RULE_TRAFFIC_JAM = 11,
    QVNET_F6_RULE_TRAFFIC_IDLE = 12,
    QVNET_F6_RULE_TRAFFIC_WAITING_AREA = 13,
    QVNET_F6_RULE_TRAFFIC_UNDER_SPEED = 14,
    QVNET_F6_RULE_TRAFFIC_OVER_SPEED = 15,
    QVNET_F6_RULE_TRAFFIC_WRONG_ROUTE = 16,
    QVNET_F6_RULE_TRAFFIC_YELLOW_IN_ROUTE = 17,
    QVNET_F6_RULE_TRAFFIC_VEHICLE_IN_ROUTE = 18,
    QVNET_F6_RULE_TRAFFIC_CONTROL = 19,
    QVNET_F6_RULE_TRAFFIC_OBJECT_ALARM = 20,
    QVNET_F6_RULE_TRAFFIC_ACCIDENT = 21,
    QVNET_F6_RULE_TRAFFIC_STAY = 22,
    QVNET_F6_RULE_TRAFFIC_PEDESTRAIN_PRIORITY = 23,
    QVNET_F6_RULE_TRAFFIC_PEDESTRAIN = 24,
    QVNET_F6_RULE_TRAFFIC_THROW = 25,
    QVNET_F6_RULE_TRAFFIC_VEHICLE_IN_BUS_ROUTE = 26,
    QVNET_F6_RULE_TRAFFIC_BACKING = 27,
    QVNET_F6_RULE_TRAFFIC_OVER_STOP_LINE = 28,
    QVNET_F6_RULE_TRAFFIC_PARKING_ON_YELLOW_BOX = 29,
    QVNET_F6_RULE_CROSS_LINE_DETECTION = 30,
    QVNET_F6_RULE_CROSS_FENCE_DETECTION = 31,
    QVNET_F6_RULE_CROSS_REGION_DETECTION = 32,
    QVNET_F6_RULE_PASTE_DETECTION = 33,
    QVNET_F6_RULE_LEFT_DETECTION = 34,
    QVNET_F6_RULE_PRESERVATION = 35,
    QVNET_F6_RULE_TAKEN_AWAY_DETECTION = 36,
    QVNET_F6_RULE_STAY_DETECTION = 37,
    QVNET_F6_RULE_PARKING_DETECTION = 38,
    QVNET_F6_RULE_WANDER_DETECTION = 39,
    QVNET_F6_RULE_MOVE_DETECTION = 40,
    QVNET_F6_RULE_TAIL_DETECTION = 41,
    QVNET_F6_RULE_RIOTER_DETECTION = 42,
    QVNET_F6_RULE_FIGHT_DETECTION = 43,
    QVNET_F6_RULE_RETROGRADE_DETECTION = 44,
    QVNET_F6_RULE_FIRE_DETECTION = 45,
    QVNET_F6_RULE_SMOKE_DETECTION = 46,
    QVNET_F6_RULE_NUMBER_STAT = 47,
    QVNET_F6_RULE_VIDEO_ABNORMAL_DETECTION = 48,
    QVNET_F6_RULE_PRISONER_RISE_DETECTION = 49,
    QVNET_F6_RULE_FACE_DETECTION = 50,
    QVNET_F6_RULE_FACE_RECOGNITION = 51,
    QVNET_F6_RULE_DENSITY_DETECTION = 52,
    QVNET_F6_RULE_QUEUE_DETECTION = 53,
    QVNET_F6_RULE_CLIMB_DETECTION = 54,
    QVNET_F6_RULE_LEAVE_DETECTION = 55,
    QVNET_F6_RULE_TRAFFIC_PARKING_SPACE_PARKING = 56,
    QVNET_F6_RULE_TRAFFIC_PARKING_SPACE_NO_PARKING = 57,
    QVNET_F6_RULE_BLUR_DETECTION = 58,
    QVNET_F6_RULE_UNBALANCE_DETECTION = 59,
    QVNET_F6_RULE_COVER_DETECTION = 60,
    QVNET_F6_RULE_CAMERA_MOVED_DETECTION = 61,
    QVNET_F6_RULE_VIDEO_LOSS_DETECTION = 62,
    QVNET_F6_RULE_FLOW_STAT = 63
};

/*
 * Reads a table.
 *
 * nType      QVNET_F6_...
 * nRule      for QVNET_F6_ANALYSE_RULE the kind of rule, QVNET_F6_RULE_...; with any other number all
 *            kinds. Not read for other types.
 * nChannel   0 to 31, or a higher one that the device has; any other number means all channels
 * szReply    gets the whole answer, with the table in params.table, and a zero byte at its end. Stays as it is when the
 *            answer and the zero byte don't fit; empty when the device gives none.
 * nSize      the size of that buffer
 * pnLength   gets the length of the answer without the zero byte; 0 when it hasn't been copied
 *
 * Returns 1 or 0; 1 also when the answer doesn't fit.
 */
QVNET_API int32_t QVNET_GetF6DevConfig(int32_t lLoginID, int32_t nType, int32_t nRule, int32_t nChannel, char* szReply,
                                       uint32_t nSize, uint32_t* pnLength, uint32_t nWait);

/*
 * Writes a table: the whole of it, so that what the text leaves out is gone. With a channel that the device doesn't
 * have it is the table of all channels.
 *
 * szRequest  a JSON object with the table in params.table, of nLength bytes. The library adds what names the table.
 *
 * Returns 1 or 0. What is no JSON object fails with QVNET_ERROR_NO_JSON.
 */
QVNET_API int32_t QVNET_SetF6DevConfig(int32_t lLoginID, int32_t nType, int32_t nRule, int32_t nChannel,
                                       const char* szRequest, uint32_t nLength, uint32_t nWait);

#ifdef __cplusplus
}
#endif

#endif
