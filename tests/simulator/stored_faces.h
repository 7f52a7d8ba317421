// The face library of the simulated device: groups, persons, and images with their bytes.
//
// Ids are "g1", "p2", "i3" and so on, counted together. A person whose name begins with "refused" isn't taken. A photo
// matches the persons who have exactly that picture.
#pragma once

#include <cstddef>
#include <map>
#include <string>
#include <vector>

#include "simulator/f6_methods.h"

class CStoredFaces {
  public:
    static constexpr size_t kExportBlock = 50000;

    explicit CStoredFaces(CSimulatedDevice& device);

    // The pictures of all persons, by their names.
    using Pictures = std::map<std::string, std::vector<std::string>>;
    Pictures GetPictures() const;

    // A group as a file, of which the device alone knows the form: what an export gives, and what an import has brought
    // once it is complete and finished. Groups without one aren't exported.
    void SetArchive(const std::string& strGroupId, const std::string& strBytes);
    std::string GetArchive(const std::string& strGroupId) const;
    size_t CountOpenTransfers() const;

    struct CTransfer {
        std::string strGroupId;
        size_t nTotal = 0;
        std::string strBytes;  // that are left to give, or have come
    };
    struct CState {
        int nLastId = 0;
        std::map<std::string, CJson> groups;
        std::map<std::string, CJson> persons;  // with their "images"
        std::map<std::string, std::string> pictures;
        std::map<std::string, std::string> archives;
        std::map<int, CTransfer> transfers;
    };

  private:
    CServedState<CState> m_state;
};
