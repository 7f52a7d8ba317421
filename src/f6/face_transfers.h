// A group of the face library in blocks, out of the device and into it: methods of the object "FaceAlignment".
#pragma once

#include <string_view>

#include "f6/f6_message.h"

// What a device says of a transfer that it has opened. Without one the id is 0.
struct CFaceTransferInfo {
    int32_t nId;
    int32_t nTotal;  // the bytes of an export
};

// "export"
class CF6JsonFaceExport : public CF6Message<CF6None, CFaceTransferInfo> {
  public:
    explicit CF6JsonFaceExport(std::string_view strGroupId);
};

// "exportNext". The block follows the reply.
class CF6JsonFaceExportNext : public CF6Message<CF6None, CF6None> {
  public:
    explicit CF6JsonFaceExportNext(int32_t nId);
};
using CF6JsonFaceExportEnd = CF6JsonFaceExportNext;  // "exportFinish" asks in the same words

// "import"
class CF6JsonFaceImport : public CF6Message<CF6None, CFaceTransferInfo> {
  public:
    CF6JsonFaceImport(std::string_view strGroupId, int32_t nTotal);
};

// "importNext". The block follows the request.
class CF6JsonFaceImportNext : public CF6Message<CF6None, CF6None> {
  public:
    CF6JsonFaceImportNext(int32_t nId, size_t nLength);
};

// "importFinish"
class CF6JsonFaceImportEnd : public CF6Message<CF6None, CF6None> {
  public:
    explicit CF6JsonFaceImportEnd(int32_t nId);
};
