// The persons whose JPEG pictures lie in a folder and in the folders below it.
#pragma once

#include <map>
#include <string>
#include <vector>

enum class EPersonNaming {
    kByFile,    // the name of the picture, without its ending
    kByFolder,  // the name of the folder that it lies in
};

// The paths of each person's pictures: three at most, and none that is too long for a picture argument.
using PersonPictures = std::map<std::string, std::vector<std::string>>;

// Empty also when the folder can't be listed, or its path has no separator before its name.
PersonPictures ScanPictureFolder(std::string strFolder, EPersonNaming eNaming);
