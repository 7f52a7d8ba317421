// A device tests its own hardware.
#pragma once

#include "f6/f6_message.h"
#include "qvnet/f6_self_test.h"

// What devices call an item (QVNET_TEST_...); empty for any other number.
const char* TestItemName(int32_t nItem);

// "deviceTest.getCaps"
class CF6GetTestCaps : public CF6Message<CF6None, DEVICE_TEST_ITEMS> {
  public:
    CF6GetTestCaps();
};

// "deviceTest.start"
class CF6TestStart : public CF6Message<DEVICE_TEST_ITEMS, DEVICE_TEST_ITEMS> {
  public:
    CF6TestStart();
};

// "deviceTest.getResult"
class CF6GetTestResult : public CF6Message<DEVICE_TEST_ITEMS, DEVICE_TEST_RESULT> {
  public:
    CF6GetTestResult();
};
