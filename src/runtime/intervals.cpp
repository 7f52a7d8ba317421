/*
 * Makes the shared set of intervals at its first use.
 */
#include "runtime/intervals.h"

CIntervals& Intervals() {
    static auto* const pIntervals = new CIntervals;
    return *pIntervals;
}
