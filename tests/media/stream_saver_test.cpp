#include "media/sessions/stream_saver.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <future>

#include "platform/file_descriptor.h"
#include "simulator/await.h"
#include "simulator/test_files.h"

namespace {

using namespace media_test;
using namespace std::chrono_literals;

// A recording that is cut goes on with what has waited for the disk.
TEST(StreamSaver, LetsNothingPassWhileAnEndWaitsForTheDisk) {
    const TestFolder folder;
    const std::string strPipe = folder / "pipe";  // as slow as a disk can be
    ASSERT_EQ(mkfifo(strPipe.c_str(), 0600), 0);
    const CFileDescriptor reader(open(strPipe.c_str(), O_RDONLY | O_NONBLOCK));
    CStreamSaver saver;
    ASSERT_TRUE(saver.Open(strPipe.c_str(), false));
    const Bytes piece(100'000);  // more than the pipe holds
    const auto write = [&] { return saver.Write(piece); };
    auto held = std::async(std::launch::async, write);
    Bytes read(piece.size());
    ASSERT_TRUE(Await([&] { return ::read(reader.Get(), read.data(), 1) == 1; }));
    auto end = std::async(std::launch::async, [&] { return saver.Close(); });
    EXPECT_EQ(end.wait_for(50ms), std::future_status::timeout);
    auto next = std::async(std::launch::async, write);
    EXPECT_EQ(next.wait_for(50ms), std::future_status::timeout);

    EXPECT_TRUE(Await([&] {
        while (::read(reader.Get(), read.data(), read.size()) > 0) {
            // the disk is there again
        }
        return end.wait_for(0ms) == std::future_status::ready && next.wait_for(0ms) == std::future_status::ready;
    }));
    EXPECT_TRUE(held.get() && end.get() && next.get());
}

}  // namespace
