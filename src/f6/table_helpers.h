// Small things that tables of several families use.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <span>

#include "runtime/json/json_table.h"

// The elements of an application's array that its count stands for, whatever that count is.
template <class T, size_t N>
std::span<T> InUse(T (&elements)[N], int32_t nCount) {
    return {elements, static_cast<size_t>(std::clamp<int64_t>(nCount, 0, N))};
}

// A structure that travels as the only element of a list: WHOLE("Scenes").By<GetJsonFirstOfList<Scene>, ...>().
template <class Table>
bool GetJsonFirstOfList(CJsonView list, typename Table::S& structure) {
    return ReadFields(list[0], structure, kTable<Table>);
}
template <class Table>
void SetJsonListOfOne(CJsonRef list, const typename Table::S& structure) {
    WriteFields(list.At(0), structure, kTable<Table>);
}
