// The sound files that an F6 device plays when an alarm goes off.
#pragma once

#include <cstdint>

#include "f6/f6_message.h"
#include "qvnet/audio_files.h"

// One step of an upload.
struct AUDIO_FILE_UPLOAD_INFO {
    enum EStatus : int32_t { kUploading = 0, kBegin = 1, kEnd = 2 };

    int32_t nTransaction = 0;
    int32_t nFileLength = 0;
    int32_t nStatus = kUploading;
    int32_t nAlarmType = 0;
    char szFileName[260] = {};
    uint8_t byChannels[1024] = {};  // 1 for each channel that the file is for
};

// "FileManager.uploadFile"
class CF6JsonFileUpload : public CF6Message<AUDIO_FILE_UPLOAD_INFO, CF6None> {
  public:
    CF6JsonFileUpload();
};

// "FileManager.listSpecialFile"
class CF6JsonFileList : public CF6Message<CF6None, AUDIO_UPLOAD_INFO_CFG> {
  public:
    CF6JsonFileList();
};
