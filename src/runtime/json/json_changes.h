// Changes of a value by structures that hold only a part of it.
//
// A structure that was read from a value is written to a text before and after its change. What differs between the two
// is the change, and everything else of the value stays: members that the structure doesn't know, numbers that it has
// rounded, texts that it has cut, elements that it has no room for.
#pragma once

#include "runtime/json/json.h"

// Carries over, member by member and element by element, what `after` has other than `before`. What the value lacks of
// an array is completed from `after` up to the last change, or wholly where the array is of one piece.
void CarryChanges(CJsonRef value, CJsonView before, CJsonView after);
