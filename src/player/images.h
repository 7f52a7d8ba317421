// What is done with a decoded image, which is planar YUV 4:2:0.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/player.h"
#include "player/av.h"

// The three planes one behind the other, without padding.
void PackImage(const AVFrame& image, std::vector<uint8_t>& bytes);

// A copy of the region, adjusted. A region is cut to the image; one that misses it stands for the whole.
AvFramePtr CutAndAdjust(const AVFrame& image, PictureRegion region, const PictureAdjustment& adjustment);

// JPEG for a path that ends in ".jpg" or ".jpeg", else BMP.
bool SaveImage(const AVFrame& image, const std::string& strPath);
