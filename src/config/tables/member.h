// What the rows of block_table.h and text_table.h know of the members of a structure. All of it is found out while
// compiling.
#pragma once

#include <cstddef>
#include <cstdint>
#include <type_traits>

struct CMember {
    enum EKind : uint8_t { kInteger, kText, kStructure };

    EKind eKind = kInteger;
    bool bSigned = false;
    uint32_t nOffset = 0;
    uint32_t nSize = 0;           // of one element
    uint32_t nCount = 1;          // elements, however the array is divided
    const void* pType = nullptr;  // of an element

    template <class T>
    static constexpr char kTypeOf{};  // its address stands for the type

    // Ends the compilation with the reason in sight.
    static consteval void Require(bool bHolds, const char* szReason) {
        if (!bHolds) throw szReason;
    }

    // A text is a char array; an array of texts has the texts as its elements.
    template <class Field>
    static consteval CMember Make(size_t nOffset) {
        using T = std::remove_reference_t<Field>;
        using Leaf = std::remove_all_extents_t<T>;
        constexpr bool bText = std::is_same_v<Leaf, char>;
        static_assert(!std::is_same_v<T, char>, "a small number is an int8_t or uint8_t");
        static_assert(std::is_class_v<Leaf> || (std::is_integral_v<Leaf> && sizeof(Leaf) <= 4), "nothing else travels");

        CMember member;
        if (bText) member.eKind = kText;
        if (std::is_class_v<Leaf>) member.eKind = kStructure;
        member.bSigned = std::is_signed_v<Leaf>;
        member.nOffset = static_cast<uint32_t>(nOffset);
        member.nSize = static_cast<uint32_t>(bText ? std::extent_v<T, std::rank_v<T> - (bText ? 1 : 0)> : sizeof(Leaf));
        member.nCount = static_cast<uint32_t>(sizeof(T) / member.nSize);
        member.pType = &kTypeOf<Leaf>;
        return member;
    }
};

// The integer in an element, which stands anywhere.
uint32_t LoadInteger(const CMember& member, const char* pElement);
void StoreInteger(const CMember& member, char* pElement, uint32_t nValue);
