#include "player/window.h"

#include <sys/mman.h>
#include <sys/socket.h>

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <mutex>
#include <utility>

extern "C" {
#include <libavutil/imgutils.h>
}

namespace {

// Replies and events are the caller's to free.
template <class Reply>
auto Own(Reply* pReply) {
    return std::unique_ptr<Reply, decltype([](Reply* p) { std::free(p); })>(pReply);
}

// One at a time: the name of the file with the display's credentials is made in a static buffer.
xcb_connection_t* Connect(const std::string& strDisplay) {
    static std::mutex mutex;
    std::lock_guard lock(mutex);
    return xcb_connect(strDisplay.c_str(), nullptr);
}

// In memory that another process can have too. It has no name, and ends with the last who has it.
AvFramePtr MapAvImage(const CFileDescriptor& memory, int32_t nWidth, int32_t nHeight, AVPixelFormat eFormat) {
    constexpr int kAlignment = 64;  // of the rows, as swscale likes them best
    AvFramePtr pImage(av_frame_alloc());
    if (!pImage || av_image_check_size(static_cast<unsigned>(nWidth), static_cast<unsigned>(nHeight), 0, nullptr) < 0) {
        return nullptr;
    }
    pImage->width = nWidth;
    pImage->height = nHeight;
    pImage->format = eFormat;
    pImage->linesize[0] = FFALIGN(av_image_get_linesize(eFormat, nWidth, 0), kAlignment);
    const size_t nSize = static_cast<size_t>(pImage->linesize[0]) * static_cast<size_t>(nHeight) + kAlignment;
    if (ftruncate(memory.Get(), static_cast<off_t>(nSize)) != 0) return nullptr;
    void* const pMemory = mmap(nullptr, nSize, PROT_READ | PROT_WRITE, MAP_SHARED, memory.Get(), 0);
    if (pMemory == MAP_FAILED) return nullptr;
    const auto unmap = [](void* pSize, uint8_t* pData) { munmap(pData, reinterpret_cast<size_t>(pSize)); };
    pImage->data[0] = static_cast<uint8_t*>(pMemory);
    pImage->buf[0] = av_buffer_create(pImage->data[0], nSize, unmap, reinterpret_cast<void*>(nSize), 0);
    if (pImage->buf[0]) return pImage;
    munmap(pMemory, nSize);
    return nullptr;
}

}  // namespace

CPlayWindow::CPlayWindow(const PlayerHost& host, const std::string& strDisplay, void* hWindow)
    : m_host(host), m_nWindow(static_cast<xcb_window_t>(reinterpret_cast<uintptr_t>(hWindow))) {
    if (!hWindow) return;
    if (m_nWindow != reinterpret_cast<uintptr_t>(hWindow) || strDisplay.empty()) {
        GiveUp(strDisplay.empty() ? "DISPLAY is not set" : "it is no X11 window");
        return;
    }
    m_pConnection = Connect(strDisplay);
    if (xcb_connection_has_error(m_pConnection)) {
        GiveUp("the display can't be opened");
        return;
    }
    FollowWindow();
}

bool CPlayWindow::TakeEvents() {
    if (!m_pConnection) return false;
    bool bChanged = false;
    while (const auto pEvent = Own(xcb_poll_for_event(m_pConnection))) {
        const int nType = pEvent->response_type & 0x7F;
        bChanged = bChanged || nType == XCB_EXPOSE || nType == XCB_CONFIGURE_NOTIFY;
    }
    if (xcb_connection_has_error(m_pConnection)) GiveUp("the display is gone");
    return bChanged;
}

void CPlayWindow::Draw(const AVFrame& image, const std::function<void(void*)>& onDraw) {
    if (!m_pConnection || !FollowWindow()) return;
    const AVPixelFormat eFormat = GetPixelFormat();
    if (eFormat == AV_PIX_FMT_NONE) return GiveUp("its kind of pixels is not known");
    if (!m_pPixels) m_pPixels = MakePixels(eFormat);
    if (!m_pPixels || !m_scaler.Convert(image, *m_pPixels)) return;
    FillPixmap();
    if (onDraw && Sync()) onDraw(reinterpret_cast<void*>(uintptr_t{m_nPixmap}));
    xcb_copy_area(m_pConnection, m_nPixmap, m_nWindow, m_nContext, 0, 0, 0, 0, m_nWidth, m_nHeight);
    Sync();  // the server has read the pixels, and the next picture may take their place
}

// Keeps the pixmap as large as the window. False when that is gone, or hasn't reached the server yet.
bool CPlayWindow::FollowWindow() {
    const auto pGeometry =
        Own(xcb_get_geometry_reply(m_pConnection, xcb_get_geometry(m_pConnection, m_nWindow), nullptr));
    if (!pGeometry) {
        if (m_nContext == XCB_NONE) {
            Complain("it doesn't exist yet");
        } else {
            GiveUp("it doesn't exist");
        }
        return false;
    }
    if (m_nContext == XCB_NONE) {
        // Each connection has its own choice of events: the application's stays as it is.
        const uint32_t nEvents = XCB_EVENT_MASK_EXPOSURE | XCB_EVENT_MASK_STRUCTURE_NOTIFY;
        xcb_change_window_attributes(m_pConnection, m_nWindow, XCB_CW_EVENT_MASK, &nEvents);
        const uint32_t nNoExposures = 0;
        m_nContext = xcb_generate_id(m_pConnection);
        xcb_create_gc(m_pConnection, m_nContext, m_nWindow, XCB_GC_GRAPHICS_EXPOSURES, &nNoExposures);
        return FollowWindow();  // what has changed before is no event
    }
    if (pGeometry->width == m_nWidth && pGeometry->height == m_nHeight) return true;
    m_nWidth = pGeometry->width;
    m_nHeight = pGeometry->height;
    m_nDepth = pGeometry->depth;
    m_pPixels.reset();
    if (m_nSegment != XCB_NONE) xcb_shm_detach(m_pConnection, std::exchange(m_nSegment, XCB_NONE));
    if (m_nPixmap != XCB_NONE) xcb_free_pixmap(m_pConnection, m_nPixmap);
    m_nPixmap = xcb_generate_id(m_pConnection);
    xcb_create_pixmap(m_pConnection, m_nDepth, m_nPixmap, pGeometry->root, m_nWidth, m_nHeight);
    return true;
}

AVPixelFormat CPlayWindow::GetPixelFormat() const {
    const bool bLittleEndian = xcb_get_setup(m_pConnection)->image_byte_order == XCB_IMAGE_ORDER_LSB_FIRST;
    if (m_nDepth == 24 || m_nDepth == 32) return bLittleEndian ? AV_PIX_FMT_BGRA : AV_PIX_FMT_ARGB;
    if (m_nDepth == 16) return bLittleEndian ? AV_PIX_FMT_RGB565LE : AV_PIX_FMT_RGB565BE;
    return AV_PIX_FMT_NONE;
}

// The server has them too, where it can; else they are sent to it.
AvFramePtr CPlayWindow::MakePixels(AVPixelFormat eFormat) {
    CFileDescriptor memory(memfd_create("qvplaysdk", MFD_CLOEXEC));
    AvFramePtr pPixels = MapAvImage(memory, m_nWidth, m_nHeight, eFormat);
    if (pPixels && Attach(std::move(memory))) return pPixels;
    return MakeAvImage(m_nWidth, m_nHeight, eFormat);
}

// False when the server won't have it, or is on another machine: such a one offers the extension, too.
bool CPlayWindow::Attach(CFileDescriptor memory) {
    sockaddr_storage address{};
    socklen_t nLength = sizeof(address);
    getsockname(xcb_get_file_descriptor(m_pConnection), reinterpret_cast<sockaddr*>(&address), &nLength);
    const xcb_query_extension_reply_t* const pExtension = xcb_get_extension_data(m_pConnection, &xcb_shm_id);
    if (address.ss_family != AF_UNIX || !pExtension || !pExtension->present) return false;
    const xcb_shm_seg_t nSegment = xcb_generate_id(m_pConnection);
    const auto cookie = xcb_shm_attach_fd_checked(m_pConnection, nSegment, memory.Release(), 1);
    if (Own(xcb_request_check(m_pConnection, cookie))) return false;
    m_nSegment = nSegment;
    return true;
}

// The padding of each row goes along, and falls off the pixmap's edge.
void CPlayWindow::FillPixmap() {
    const auto nRowSize = static_cast<size_t>(m_pPixels->linesize[0]);
    const auto nPaddedWidth = static_cast<uint16_t>(nRowSize / (m_nDepth == 16 ? 2 : 4));
    if (m_nSegment != XCB_NONE) {
        xcb_shm_put_image(m_pConnection, m_nPixmap, m_nContext, nPaddedWidth, m_nHeight, 0, 0, m_nWidth, m_nHeight, 0,
                          0, m_nDepth, XCB_IMAGE_FORMAT_Z_PIXMAP, 0, m_nSegment, 0);
        return;
    }
    // In strips that fit into a request.
    constexpr size_t kRequestHeader = 32;
    const size_t nRoom = 4 * size_t{xcb_get_setup(m_pConnection)->maximum_request_length} - kRequestHeader;
    const size_t nStrip = std::max<size_t>(nRoom / nRowSize, 1);
    for (size_t nTop = 0; nTop < m_nHeight; nTop += nStrip) {
        const size_t nRows = std::min(nStrip, m_nHeight - nTop);
        xcb_put_image(m_pConnection, XCB_IMAGE_FORMAT_Z_PIXMAP, m_nPixmap, m_nContext, nPaddedWidth,
                      static_cast<uint16_t>(nRows), 0, static_cast<int16_t>(nTop), 0, m_nDepth,
                      static_cast<uint32_t>(nRows * nRowSize), m_pPixels->data[0] + nTop * nRowSize);
    }
}

// Returns when the server has done all that it was asked.
bool CPlayWindow::Sync() {
    return Own(xcb_get_input_focus_reply(m_pConnection, xcb_get_input_focus(m_pConnection), nullptr)) != nullptr;
}

void CPlayWindow::Complain(const char* szWhy) {
    if (std::exchange(m_bLogged, true)) return;
    m_host.Log(("window " + std::to_string(m_nWindow) + " is not drawn: " + szWhy).c_str());
}

void CPlayWindow::GiveUp(const char* szWhy) {
    Complain(szWhy);
    Disconnect();
}

// The server frees what the connection has made.
void CPlayWindow::Disconnect() {
    if (m_pConnection) xcb_disconnect(m_pConnection);
    m_pConnection = nullptr;
    m_pPixels.reset();
}
