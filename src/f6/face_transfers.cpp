#include "f6/face_transfers.h"

namespace {

JSON_TABLE(Export, CFaceTransferInfo) = {
    FIELD_AS("params.exportid", nId),
    FIELD_AS("params.totalLen", nTotal),
};

JSON_TABLE(Import, CFaceTransferInfo) = {
    FIELD_AS("params.importid", nId),
};

}  // namespace

CF6JsonFaceExport::CF6JsonFaceExport(std::string_view strGroupId) : CF6Message({.reply = kTable<Export>}) {
    Member("params.groupID") = strGroupId;
}

CF6JsonFaceExportNext::CF6JsonFaceExportNext(int32_t nId) : CF6Message(CTables{}) {
    Member("params.exportid") = nId;
}

CF6JsonFaceImport::CF6JsonFaceImport(std::string_view strGroupId, int32_t nTotal)
    : CF6Message({.reply = kTable<Import>}) {
    Member("params.groupID") = strGroupId;
    Member("params.totalLen") = nTotal;
}

CF6JsonFaceImportNext::CF6JsonFaceImportNext(int32_t nId, size_t nLength) : CF6Message(CTables{}) {
    Member("params.importid") = nId;
    Member("params.dataLen") = nLength;
}

CF6JsonFaceImportEnd::CF6JsonFaceImportEnd(int32_t nId) : CF6Message(CTables{}) {
    Member("params.importid") = nId;
}
