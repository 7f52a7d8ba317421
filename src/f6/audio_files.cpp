#include "f6/audio_files.h"

#include <algorithm>

#include "f6/code_tables.h"

static_assert(sizeof(AUDIO_UPLOAD_INFO_CFG) == 324);

namespace {

constexpr const char* kFolder = "user/data/AudioFiles";

void WriteChannels(CJsonRef request, const AUDIO_FILE_UPLOAD_INFO& upload) {
    for (int32_t i = 0; i < std::ssize(upload.byChannels); ++i) {
        if (upload.byChannels[i] == 1) request["params"]["fileInfo"]["channels"].Append() = i;
    }
}

constexpr CJsonWord kSteps[] = {{"Uploading", AUDIO_FILE_UPLOAD_INFO::kUploading},
                                {"Begin", AUDIO_FILE_UPLOAD_INFO::kBegin},
                                {"End", AUDIO_FILE_UPLOAD_INFO::kEnd}};

JSON_TABLE(Upload, AUDIO_FILE_UPLOAD_INFO) = {
    FIELD_AS("params.transaction", nTransaction),
    FIELD_AS("params.fileName", szFileName),
    FIELD_AS("params.fileLength", nFileLength),
    Constant("params.Path", kFolder),
    FIELD_AS("params.Status", nStatus).Words(kSteps),
    CODE(nullptr, WriteChannels),
    FIELD_AS("params.fileInfo.ruleType", nAlarmType).Words(kAlarmTypes, 0, "All"),
    Constant("params.fileInfo.fileType", "Audio"),
};

JSON_TABLE(Question, CF6None) = {
    Constant("params.Path", kFolder),
    Constant("params.condition.fileType", "Audio"),
};

JSON_TABLE(File, AUDIO_UPLOAD_INFO) = {
    FIELD_AS("fileInfo.ruleType", atmAlarmType).Words(kAlarmTypes),
    FIELD_AS("fileInfo.channels", channel).OrFirst(),
};

// A file that says nothing of itself counts all the same.
void CountFiles(CJsonView reply, AUDIO_UPLOAD_INFO_CFG& files) {
    files.nCount = static_cast<int32_t>(std::min(reply["params"]["fileList"].GetSize(), std::size(files.pAudioInfo)));
}

JSON_TABLE(Files, AUDIO_UPLOAD_INFO_CFG) = {
    NeedsObject("params"),
    CODE(CountFiles, nullptr),
    LIST_AS("params.fileList", pAudioInfo, nCount).Of<File>(),
};

}  // namespace

CF6JsonFileUpload::CF6JsonFileUpload() : CF6Message({.request = kTable<Upload>}) {}
CF6JsonFileList::CF6JsonFileList() : CF6Message({kTable<Question>, kTable<Files>}) {}
