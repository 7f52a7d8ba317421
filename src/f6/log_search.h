// The search in a device's log. Tokens are wide so that each goes back to the device as it came.
#pragma once

#include "f6/f6_message.h"
#include "qvnet/f6_log.h"

// "log.startFind"; the output is the token.
class CF6GetLogStart : public CF6Message<LOG_FIND_CONDITION, int64_t> {
  public:
    CF6GetLogStart();
};

// "log.doFind". It asks for no more records than its output holds: the device would move on past the others.
class CF6GetLogNext : public CF6Message<CF6None, LOG_FIND_RESULT> {
  public:
    CF6GetLogNext(int64_t nToken, int32_t nCount);
};

// "log.stopFind"
class CF6GetLogStop : public CF6Message<CF6None, CF6None> {
  public:
    explicit CF6GetLogStop(int64_t nToken);
};
