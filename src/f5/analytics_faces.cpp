/*
 * Maps the face settings between structs and JSON: where faces are searched, how they are detected
 * and how they are overlaid. Rectangles go through the shared IvaRectTable.
 */
#include "f5/analytics_faces.h"

#include "f5/analytics_shapes.h"

static_assert(sizeof(QVNET_IVA_FACE_AREA_ITEM) == 24);
static_assert(sizeof(QVNET_IVA_FACE_AREA) == 196);
static_assert(sizeof(QVNET_IVA_FACE_DETECT) == 20);
static_assert(sizeof(QVNET_IVA_FACE_OVERLAY) == 32);
static_assert(sizeof(QVNET_IVA_FACE_OVERLAY_EX) == 180);

namespace {

JSON_TABLE(FaceAreaItem, QVNET_IVA_FACE_AREA_ITEM) = {
    FIELD(nMinFace),
    FIELD(nMaxFace),
    FIELD(area).Of<IvaRectTable>(),
};

// The limits follow from the 196 bytes: 4 + 4 + 24 + 4 + 10 × 16, which is one face area and ten
// rectangles.
JSON_TABLE(FaceArea, QVNET_IVA_FACE_AREA) = {
    FIELD(nSize),
    FIELD(nValidNum).AtMost(1),
    LIST(faceArea, nValidNum).Of<FaceAreaItem>(),
    FIELD(nNoProcNum).AtMost(10),
    LIST(nNoProcArea, nNoProcNum).Of<IvaRectTable>(),
};

JSON_TABLE(FaceDetect, QVNET_IVA_FACE_DETECT) = {
    FIELD(nSize), FIELD(nChannel), FIELD(nIntervalTime), FIELD(nModeType), FIELD(nScore),
};

// Shares its setting with FaceOverlayEx, where position is a list. OrFirst is there for that case:
// this struct has room for one rectangle only.
JSON_TABLE(FaceOverlay, QVNET_IVA_FACE_OVERLAY) = {
    FIELD(nSize),
    FIELD(nChannel),
    FIELD(nOverlayTime),
    FIELD(nOverlayMode),
    FIELD(position).Of<IvaRectTable>().OrFirst(),
};

JSON_TABLE(FaceOverlayEx, QVNET_IVA_FACE_OVERLAY_EX) = {
    FIELD(nSize),        FIELD(nChannel),
    FIELD(nOverlayTime), FIELD(nAlarmRect).AtMost(10),
    FIELD(nOverlayMode), LIST(position, nAlarmRect).Of<IvaRectTable>(),
};

}  // namespace

CJosnFaceArea::CJosnFaceArea() : CF5Setting("FACE_AREA_PARAM", kTable<FaceArea>) {}
CJosnFaceDetect::CJosnFaceDetect() : CF5Setting("FACE_DETECT_PARAM", kTable<FaceDetect>) {}
CJosnFaceOverlay::CJosnFaceOverlay() : CF5Setting("FACE_OVERLAY_PARAM", kTable<FaceOverlay>) {}
CJosnFaceOverlayEx::CJosnFaceOverlayEx() : CF5Setting("FACE_OVERLAY_PARAM", kTable<FaceOverlayEx>) {}
