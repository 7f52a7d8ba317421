#include "message/inner_parser.h"

#include "runtime/locked_map.h"

namespace {

CLockedMap<int32_t, IInnerParser*>& Parsers() {
    static auto* const pParsers = new CLockedMap<int32_t, IInnerParser*>;
    return *pParsers;
}

}  // namespace

void SetProtocolParser(int32_t nParserId, IInnerParser* pParser) {
    if (pParser) {
        Parsers().Set(nParserId, pParser);
    } else {
        Parsers().Take(nParserId);
    }
}

IInnerParser* GetProtocolParser(int32_t nParserId) {
    return Parsers().Find(nParserId).value_or(nullptr);
}
