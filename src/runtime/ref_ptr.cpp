#include "runtime/ref_ptr.h"

namespace AX_OS {

int32_t IReferable::Release() {
    if (!m_count.Decrement()) return 0;
    delete this;
    return 1;
}

}  // namespace AX_OS
