#include "runtime/json/json_changes.h"

#include <algorithm>
#include <string>

namespace {

// Whether an array goes on behind what the structure holds of it. Lines and regions are of one piece: one that has
// fewer points is another.
bool HasRest(CJsonView array, CJsonView before) {
    return before.IsArray() && array.GetSize() > before.GetSize() && !array[0][0].IsNumber();
}

void CarryMembers(CJsonRef object, CJsonView before, CJsonView after) {
    for (const std::string& strName : after.GetNames())
        if (after[strName] != before[strName]) CarryChanges(object[strName], before[strName], after[strName]);
    for (const std::string& strName : before.GetNames()) {
        if (!after[strName].IsAbsent()) continue;
        if (HasRest(object.View()[strName], before[strName])) {
            CarryChanges(object[strName], before[strName], after[strName]);
        } else {
            object.Remove(strName);
        }
    }
}

// Where the elements end that an array takes over. What a structure has behind the array's own is none of it as long as
// it doesn't change; but what begins with a number, such as a size, a colour or a line, is of one piece.
size_t GetEnd(CJsonView array, CJsonView before, CJsonView after) {
    size_t nEnd = after.GetSize();
    if (after[0].IsNumber() || after[0][0].IsNumber()) return nEnd;
    while (nEnd > array.GetSize() && after[nEnd - 1] == before[nEnd - 1])
        --nEnd;
    return nEnd;
}

void CarryElements(CJsonRef array, CJsonView before, CJsonView after) {
    CJson rest;
    if (after.GetSize() != before.GetSize()) {
        for (size_t i = before.GetSize(); HasRest(array.View(), before) && i < array.View().GetSize(); ++i)
            rest.Root().Append() = array.View()[i];
        array.Shorten(std::min(before.GetSize(), after.GetSize()));
    }
    const size_t nOld = array.View().GetSize();
    const size_t nEnd = GetEnd(array.View(), before, after);
    for (size_t i = 0; i < nEnd; ++i) {
        if (i >= nOld) {
            array.Append() = after[i];
        } else if (after[i] != before[i]) {
            CarryChanges(array.At(i), before[i], after[i]);
        }
    }
    for (size_t i = 0; i < rest.View().GetSize(); ++i)
        array.Append() = rest.View()[i];
}

}  // namespace

void CarryChanges(CJsonRef value, CJsonView before, CJsonView after) {
    if (before.IsObject() && after.IsObject()) {
        CarryMembers(value, before, after);
    } else if (before.IsArray() && value.View().IsArray() && (after.IsArray() || HasRest(value.View(), before))) {
        CarryElements(value, before, after);
    } else {
        value = after;
    }
}
