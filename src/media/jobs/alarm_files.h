// The folder into which the files of an alarm are saved: for each channel "1.dav", "1.jpg" and "1_p.jpg". A
// channel's last file of a kind has that name; those before it become "1_1.dav", "1_2.dav" and so on.
#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <span>
#include <string>
#include <utility>

#include "runtime/sdk_file.h"

// Any thread may close it while another one writes.
class CAlarmFiles {
  public:
    // Without a folder nothing is saved.
    explicit CAlarmFiles(std::string strFolder);

    // Makes the folder, the first time.
    void Prepare();
    // The first bytes after an end begin the next file. Kinds that have no file are left out. Channels count from 0.
    void Append(int32_t nKind, int32_t nChannel, std::span<const uint8_t> data);
    void EndFile(int32_t nKind, int32_t nChannel);
    // For good. False when anything could not be saved.
    bool Close();

  private:
    std::mutex m_mutex;                                       // guards all that follows
    std::string m_strFolder;                                  // empty once closed
    std::map<std::pair<int32_t, int32_t>, CSDKFile> m_files;  // by kind and channel
    std::map<std::pair<int32_t, int32_t>, int32_t> m_counts;  // how many have been begun
    bool m_bPrepared = false;
    bool m_bComplete = true;
};
