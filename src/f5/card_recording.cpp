#include "f5/card_recording.h"

static_assert(sizeof(QVNET_CARD_OVERLAY) == 16);

namespace {

JSON_TABLE(CardOverlay, QVNET_CARD_OVERLAY) = {
    FIELD(card_overlay),
};

}  // namespace

CJsonCardOverlay::CJsonCardOverlay() : CF5Setting("CARD_OVERLAY", kTable<CardOverlay>) {}
