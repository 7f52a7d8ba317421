// A command without a structure. Its user names it with SetHeader and adds its values with AddIntParam and
// AddStringParam; GetJsonStrCmd writes the request, also one that sets.
#pragma once

#include "f5/f5_message.h"

class CJsonCommon : public CJosnParser {};
