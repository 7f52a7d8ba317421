// For the rows of tables that are written as chains of rules, such as AT(8, szName).Raw(): each rule gives a changed
// copy.
#pragma once

#include <type_traits>

template <class Row>
class CRowBuilder {
  protected:
    template <class T>
    consteval Row With(T Row::*pMember, std::type_identity_t<T> value) const {
        Row row = static_cast<const Row&>(*this);
        row.*pMember = value;
        return row;
    }
};
