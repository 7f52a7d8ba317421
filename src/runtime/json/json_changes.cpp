#include "runtime/json/json_changes.h"

#include <string>

namespace {

void CarryMembers(CJsonRef object, CJsonView before, CJsonView after) {
    for (const std::string& strName : after.GetNames())
        if (after[strName] != before[strName]) CarryChanges(object[strName], before[strName], after[strName]);
    for (const std::string& strName : before.GetNames())
        if (after[strName].IsAbsent()) object.Remove(strName);
}

void CarryElements(CJsonRef array, CJsonView before, CJsonView after) {
    const size_t nOld = array.View().GetSize();
    for (size_t i = 0; i < after.GetSize(); ++i) {
        if (i >= nOld) {
            array.Append() = after[i];
        } else if (after[i] != before[i]) {
            CarryChanges(array.At(i), before[i], after[i]);
        }
    }
    if (after.GetSize() < before.GetSize()) array.Shorten(after.GetSize());
}

}  // namespace

void CarryChanges(CJsonRef value, CJsonView before, CJsonView after) {
    if (before.IsObject() && after.IsObject()) {
        CarryMembers(value, before, after);
    } else if (before.IsArray() && after.IsArray() && value.View().IsArray()) {
        CarryElements(value, before, after);
    } else {
        value = after;
    }
}
