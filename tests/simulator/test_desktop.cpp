/*
 * Gives a test its own X server and its own ALSA configuration. CTestDisplay starts Xvfb as a
 * child process, reads the display number from a pipe and connects to it; the methods that change
 * windows end with a round trip, so their effect is there when they return. CTestSoundCard writes
 * a configuration with files behind the default device. Both set process-wide variables, so two of
 * a kind at once would override each other.
 */
#include "simulator/test_desktop.h"

#include <fcntl.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>
#include <xcb/xcb.h>

#include <csignal>
#include <utility>

namespace {

// The handle's value is the X id itself, so it must not be dereferenced.
uint32_t ToId(void* hDrawable) {
    return static_cast<uint32_t>(reinterpret_cast<uintptr_t>(hDrawable));
}

}  // namespace

// The server picks a free display, and writes its number when it is ready.
CTestDisplay::CTestDisplay(const TestScreen& screen) {
    const std::string strScreen = std::to_string(screen.nWidth) + "x" + std::to_string(screen.nHeight) + "x24";
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0) throw std::runtime_error("no pipe to the X server");
    m_nServer = fork();
    if (m_nServer == 0) {
        // Ends the server when the thread that forked it ends, so that thread must live as long as
        // the display is needed.
        prctl(PR_SET_PDEATHSIG, SIGTERM);
        // The copy doesn't inherit O_CLOEXEC, so it survives exec as descriptor 1, which
        // -displayfd names.
        dup2(ends[1], STDOUT_FILENO);
        dup2(open("/dev/null", O_WRONLY), STDERR_FILENO);
        execlp("Xvfb", "Xvfb", "-displayfd", "1", "-screen", "0", strScreen.c_str(), "-nolisten", "tcp", "-extension",
               "GLX", screen.bSharesMemory ? "+extension" : "-extension", "MIT-SHM", nullptr);
        _exit(1);
    }
    // Must come before the reading: with a write end open here, read() would wait forever if the
    // server died.
    close(ends[1]);
    std::string strDisplay = ":";
    // "99" and a line feed give ":99". If the server dies first, the name stays ":" and the
    // connection fails below.
    for (char c = 0; read(ends[0], &c, 1) == 1 && c != '\n';)
        strDisplay += c;
    close(ends[0]);
    m_pConnection = xcb_connect(strDisplay.c_str(), nullptr);
    if (xcb_connection_has_error(m_pConnection)) {
        StopServer();
        throw std::runtime_error("Xvfb doesn't start");
    }
    setenv("DISPLAY", strDisplay.c_str(), 1);
}

CTestDisplay::~CTestDisplay() {
    xcb_disconnect(m_pConnection);
    StopServer();
    unsetenv("DISPLAY");
}

void CTestDisplay::StopServer() {
    // Makes a second call harmless, and covers a failed fork: kill() with -1 would signal every
    // process it may.
    if (m_nServer <= 0) return;
    kill(m_nServer, SIGTERM);
    waitpid(std::exchange(m_nServer, 0), nullptr, 0);
}

void CTestDisplay::Sync() {
    // The server handles a connection's requests in order, so this reply shows that the earlier
    // ones are done.
    std::free(xcb_get_input_focus_reply(m_pConnection, xcb_get_input_focus(m_pConnection), nullptr));
}

void* CTestDisplay::MakeWindow(uint16_t nWidth, uint16_t nHeight) {
    const xcb_screen_t& screen = *xcb_setup_roots_iterator(xcb_get_setup(m_pConnection)).data;
    const xcb_window_t nWindow = xcb_generate_id(m_pConnection);
    xcb_create_window(m_pConnection, XCB_COPY_FROM_PARENT, nWindow, screen.root, 0, 0, nWidth, nHeight, 0,
                      XCB_WINDOW_CLASS_INPUT_OUTPUT, screen.root_visual, XCB_CW_BACK_PIXEL, &screen.black_pixel);
    xcb_map_window(m_pConnection, nWindow);
    Sync();
    return reinterpret_cast<void*>(uintptr_t{nWindow});
}

void CTestDisplay::Resize(void* hWindow, uint16_t nWidth, uint16_t nHeight) {
    const uint32_t size[] = {nWidth, nHeight};
    xcb_configure_window(m_pConnection, ToId(hWindow), XCB_CONFIG_WINDOW_WIDTH | XCB_CONFIG_WINDOW_HEIGHT, size);
    Sync();
}

void CTestDisplay::Destroy(void* hWindow) {
    xcb_destroy_window(m_pConnection, ToId(hWindow));
    Sync();
}

media_test::Colour CTestDisplay::GetColour(void* hDrawable, int16_t nX, int16_t nY) const {
    xcb_get_image_reply_t* const pImage = xcb_get_image_reply(
        m_pConnection, xcb_get_image(m_pConnection, XCB_IMAGE_FORMAT_Z_PIXMAP, ToId(hDrawable), nX, nY, 1, 1, ~0U),
        nullptr);
    if (!pImage) return {};
    const uint8_t* const pPixel = xcb_get_image_data(pImage);
    const media_test::Colour colour{pPixel[2], pPixel[1], pPixel[0]};
    std::free(pImage);
    return colour;
}

void CTestDisplay::DrawMark(void* hDrawable) {
    const uint32_t nWhite = 0xFFFFFF;
    const xcb_rectangle_t mark{0, 0, 4, 4};
    const xcb_gcontext_t nPen = xcb_generate_id(m_pConnection);
    xcb_create_gc(m_pConnection, nPen, ToId(hDrawable), XCB_GC_FOREGROUND, &nWhite);
    xcb_poly_fill_rectangle(m_pConnection, ToId(hDrawable), nPen, 1, &mark);
    xcb_free_gc(m_pConnection, nPen);
    Sync();
}

CTestSoundCard::CTestSoundCard(std::span<const int16_t> microphone, ELoudspeaker eLoudspeaker) {
    const auto plugin =
        std::filesystem::read_symlink("/proc/self/exe").replace_filename("libqvnet_test_loudspeaker.so");
    media_test::WriteFile(m_folder / "microphone", media_test::AsBytes(microphone));
    // A path is streamed with quotes and a string without, so only the file names have theirs
    // written out. The stream closes at the end of this statement, before ALSA is pointed at the
    // file.
    std::ofstream(m_folder / "alsa.conf")
        << "pcm_type.real_time { lib " << plugin << " }\n"
        << "pcm.default { type asym\n"
        << "  playback.pcm { "
        << (eLoudspeaker == kRealTime ? "type real_time" : "type file slave.pcm { type null } format raw") << " file \""
        << m_folder / "played"
        << "\" }\n"
        << "  capture.pcm { type file slave.pcm { type null } format raw file \"/dev/null\" infile \""
        << m_folder / "microphone"
        << "\" }\n}\n";
    setenv("ALSA_CONFIG_PATH", (m_folder / "alsa.conf").c_str(), 1);
}

std::vector<int16_t> CTestSoundCard::GetPlayed() const {
    return media_test::ToSamples(media_test::ReadFile(m_folder / "played"));
}

void CTestSoundCard::Remove() {
    // An empty configuration defines no default device; unsetting the variable would bring back
    // the machine's own.
    setenv("ALSA_CONFIG_PATH", "/dev/null", 1);
}
