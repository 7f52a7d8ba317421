/*
 * Checks CSDKFile against real files: which of them it deletes on closing, what it reads and
 * reports, what it refuses to open, and how it copes with a full disk and with several threads.
 * Each test gets a fresh folder from the fixture, which is removed with its content afterwards.
 * Errors that a normal disk doesn't produce come from /dev/full and from a limit on the file size.
 * Since writes are buffered, such an error may show up as late as in Close.
 */
#include "runtime/sdk_file.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <thread>
#include <vector>

namespace fs = std::filesystem;

namespace {

class SdkFile : public testing::Test {
  protected:
    void SetUp() override {
        std::string strFolder = (fs::temp_directory_path() / "qvnet_file_XXXXXX").string();
        // mkdtemp writes the final name over the X's, so it needs a string of its own to change.
        ASSERT_NE(mkdtemp(strFolder.data()), nullptr);
        m_folder = strFolder;
    }
    void TearDown() override { fs::remove_all(m_folder); }

    std::string Path(const char* szName) const { return (m_folder / szName).string(); }
    std::string Make(const char* szName, const char* szContent) const {
        // The stream is a temporary and closes here, so the content is in the file before the path
        // is returned.
        std::ofstream(m_folder / szName) << szContent;
        return Path(szName);
    }

    fs::path m_folder;
};

TEST_F(SdkFile, DeletesOnlyTheEmptyFilesItMade) {
    const std::string strOwn = Make("own", "");
    const std::string strEmptied = Make("emptied", "old");
    CSDKFile file;
    EXPECT_TRUE(file.Open(Path("empty").c_str(), "wb"));
    // Opening another file lets go of the first without deleting it, although it is empty.
    EXPECT_TRUE(file.Open(Path("full").c_str(), "wb"));  // leaves the first as it is
    EXPECT_TRUE(file.Write("x", 1));
    EXPECT_TRUE(file.Close());
    EXPECT_TRUE(file.Open(strOwn.c_str(), "r+b"));
    EXPECT_TRUE(file.Close());
    // "w+b" empties the old file, which then counts as made by this object and goes when it is
    // closed empty. "r+b" above makes nothing, so that file stays.
    EXPECT_TRUE(file.Open(strEmptied.c_str(), "w+b"));
    EXPECT_TRUE(file.Close());
    {
        CSDKFile aborted;
        EXPECT_TRUE(aborted.Open(Path("aborted").c_str(), "wb"));
    }
    EXPECT_TRUE(fs::exists(Path("empty")));
    EXPECT_EQ(fs::file_size(Path("full")), 1u);
    EXPECT_TRUE(fs::exists(strOwn));
    EXPECT_FALSE(fs::exists(strEmptied));
    EXPECT_FALSE(fs::exists(Path("aborted")));
}

TEST_F(SdkFile, ReadsAndTellsWhereItIs) {
    const std::string strPath = Make("data", "0123456789");
    CSDKFile file;
    char buffer[8];
    std::fill_n(buffer, 8, 'x');
    EXPECT_EQ(file.Read(buffer, 8), 0u);  // closed: zeros, and not counted
    EXPECT_EQ(std::string(buffer, 8), std::string(8, '\0'));

    ASSERT_TRUE(file.Open(strPath.c_str(), "rb"));
    EXPECT_EQ(file.GetSize(), 10);
    EXPECT_EQ(file.Read(buffer, 8), 8u);
    EXPECT_EQ(file.Tell(), 8);
    EXPECT_EQ(file.Read(buffer, 8), 2u);
    // What a short read doesn't fill is set to zero. The length is given because the expected text
    // contains zeros.
    EXPECT_EQ(std::string(buffer, 8), std::string("89\0\0\0\0\0\0", 8));
    EXPECT_EQ(file.GetReadCount(), 2u);
    EXPECT_FALSE(file.Write("x", 1));  // opened for reading
    file.Close();
    EXPECT_FALSE(file.IsOpen());
    EXPECT_EQ(file.Tell(), 0);
    EXPECT_FALSE(file.Write("x", 1));
    // Nothing to write, be it no length or no data, counts as success even when the file is
    // closed.
    EXPECT_TRUE(file.Write("x", 0));
    EXPECT_TRUE(file.Write(nullptr, 1));
}

TEST_F(SdkFile, RefusesWhatItCannotOpen) {
    CSDKFile file;
    EXPECT_FALSE(file.Open(nullptr, "rb"));
    EXPECT_FALSE(file.Open(Path("a").c_str(), nullptr));
    EXPECT_FALSE(file.Open(Path("missing").c_str(), "r+b"));
    // On Linux fopen opens a folder for reading without complaint, so this needs a check of its
    // own.
    EXPECT_FALSE(file.Open(m_folder.c_str(), "rb"));

    std::string strLong = m_folder.string() + "/";
    // "./" makes the path longer without leaving the folder. Cut to 258 characters, it gives 259
    // with "f", which is accepted, and 260 with "/f", which is not.
    while (strLong.size() < 259)
        strLong += "./";
    strLong.resize(258, '/');
    EXPECT_TRUE(file.Open((strLong + "f").c_str(), "wb"));
    EXPECT_FALSE(file.Open((strLong + "/f").c_str(), "wb"));
    EXPECT_TRUE(file.IsOpen());  // refused before anything was touched
}

TEST_F(SdkFile, ReadsAFileThatCannotBeWritten) {
    // Even root can't write to a program that runs.
    CSDKFile file;
    // Success means that Open fell back to reading when writing was denied.
    ASSERT_TRUE(file.Open("/proc/self/exe", "r+b"));
    EXPECT_GT(file.GetSize(), 0);
}

TEST_F(SdkFile, ReportsAFullDisk) {
    CSDKFile file;
    if (!file.Open("/dev/full", "wb")) GTEST_SKIP() << "no /dev/full here";
    const std::vector<char> data(1 << 20);
    // A megabyte doesn't fit into the buffer, so the error of the device shows at once.
    EXPECT_FALSE(file.Write(data.data(), data.size()));
    file.Close();
    ASSERT_TRUE(file.Open("/dev/full", "wb"));
    EXPECT_TRUE(file.Write("x", 1));  // still buffered
    EXPECT_FALSE(file.Close());
    // Nothing was stored in it, yet a device must not be deleted like an empty file.
    EXPECT_TRUE(fs::exists("/dev/full"));
}

TEST_F(SdkFile, ReportsADiskThatWasFullForAMoment) {
    // Static, because a signal handler can't capture anything.
    static rlimit s_enough;
    getrlimit(RLIMIT_FSIZE, &s_enough);
    // The write that exceeds the limit raises SIGXFSZ, and the handler lifts the limit, so the
    // following writes work again.
    const auto pHandler = std::signal(SIGXFSZ, [](int) { setrlimit(RLIMIT_FSIZE, &s_enough); });
    const rlimit small{100'000, s_enough.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    CSDKFile file;
    ASSERT_TRUE(file.Open(Path("file").c_str(), "wb"));
    const std::vector<char> data(30'000);
    int nWritten = 0;
    for (int i = 0; i < 10; ++i)
        nWritten += file.Write(data.data(), data.size()) ? 1 : 0;
    std::signal(SIGXFSZ, pHandler);
    EXPECT_TRUE(file.Close());
    // One of the ten writes hits the limit at 100000 bytes and reports it. The failure doesn't
    // stick to the later writes or to Close.
    EXPECT_EQ(nWritten, 9);
}

TEST_F(SdkFile, IsWrittenAndAskedByManyThreads) {
    CSDKFile file;
    ASSERT_TRUE(file.Open(Path("shared").c_str(), "wb"));
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i) {
        threads.emplace_back([&] {
            for (int j = 0; j < 500; ++j) {
                EXPECT_TRUE(file.Write("0123456789", 10));
                // The thread's own ten bytes are written by now, whatever the others do.
                EXPECT_GE(file.Tell(), 10);
            }
        });
    }
    for (std::thread& thread : threads)
        thread.join();
    // 4 threads write 500 times 10 bytes; a smaller number would mean that writes got lost.
    EXPECT_EQ(file.Tell(), 20000);
    EXPECT_TRUE(file.Close());
    EXPECT_EQ(fs::file_size(Path("shared")), 20000u);
}

}  // namespace
