#include "framework/session_interfaces.h"

#include "runtime/locked_map.h"

namespace {

CLockedMap<EModuleKind, ModuleFactory>& Factories() {
    static auto* const pFactories = new CLockedMap<EModuleKind, ModuleFactory>;
    return *pFactories;
}

}  // namespace

void SetModuleFactory(EModuleKind eKind, ModuleFactory factory) {
    Factories().Set(eKind, std::move(factory));
}

CoreFrame::CCommMdlRef MakeModule(EModuleKind eKind, int32_t nHandle, int32_t nLoginID) {
    const ModuleFactory factory = Factories().Find(eKind).value_or(nullptr);
    return factory ? factory(nHandle, nLoginID) : nullptr;
}
