// An X11 window of the application, drawn on over a connection of the player's own.
//
// A window that can't be reached, from the start or later on, is logged once and then left alone. But one that doesn't
// exist yet is looked for with each picture: toolkits hand out an id before the server has the window. One thread uses
// it.
#pragma once

#include <xcb/shm.h>
#include <xcb/xcb.h>

#include <cstdint>
#include <functional>
#include <string>

#include "platform/file_descriptor.h"
#include "platform/player.h"
#include "player/av.h"

class CPlayWindow {
  public:
    // A null window is none, and no fault.
    CPlayWindow(const PlayerHost& host, const std::string& strDisplay, void* hWindow);
    ~CPlayWindow() { Disconnect(); }
    CPlayWindow(const CPlayWindow&) = delete;
    CPlayWindow& operator=(const CPlayWindow&) = delete;

    explicit operator bool() const { return m_pConnection != nullptr; }
    // Readable when there may be events; -1 without a window.
    int GetDescriptor() const { return m_pConnection ? xcb_get_file_descriptor(m_pConnection) : -1; }
    // True when the window has been uncovered or has changed its size.
    bool TakeEvents();

    // Fills the window. Before that the callback may draw on the pixmap that holds the picture.
    void Draw(const AVFrame& image, const std::function<void(void*)>& onDraw);

  private:
    bool FollowWindow();
    AVPixelFormat GetPixelFormat() const;
    AvFramePtr MakePixels(AVPixelFormat eFormat);
    bool Attach(CFileDescriptor memory);
    void FillPixmap();
    bool Sync();
    void Complain(const char* szWhy);
    void GiveUp(const char* szWhy);
    void Disconnect();

    const PlayerHost& m_host;
    const xcb_window_t m_nWindow;
    xcb_connection_t* m_pConnection = nullptr;
    xcb_gcontext_t m_nContext = XCB_NONE;
    bool m_bLogged = false;
    xcb_pixmap_t m_nPixmap = XCB_NONE;
    uint16_t m_nWidth = 0;  // of the pixmap
    uint16_t m_nHeight = 0;
    uint8_t m_nDepth = 0;
    CScaler m_scaler;
    AvFramePtr m_pPixels;                 // what the pixmap is filled with
    xcb_shm_seg_t m_nSegment = XCB_NONE;  // their memory, where the server has it too
};
