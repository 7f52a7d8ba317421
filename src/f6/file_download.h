// Fetching a file of the device by its name there.
#pragma once

#include <string>

#include "f6/f6_message.h"

// "FileManager.downloadFile": the file is the tail of the answer.
class CF6JsonFileDownload : public CF6Message<CF6None, CF6None> {
  public:
    explicit CF6JsonFileDownload(const std::string& strFileName) : CF6Message(CTables{}) {
        Member("params.fileName") = strFileName;
    }
};
