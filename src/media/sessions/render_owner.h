// A module on which the render controls act: a live view, a playback, a talk or a local file.
#pragma once

#include <memory>

class CVideoRender;

class IRenderOwner {
  public:
    virtual ~IRenderOwner() = default;
    // Made on first use. Null without the player. Whoever holds it while the module ends finds it closed.
    virtual std::shared_ptr<CVideoRender> GetVideoRender() = 0;
};
