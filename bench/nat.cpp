// The reliable stream of a NAT-traversal link on a clean loopback path, against plain TCP.
#include <fcntl.h>
#include <netinet/in.h>
#include <sys/socket.h>

#include <cstdio>
#include <functional>
#include <memory>
#include <thread>
#include <vector>

#include "measure.h"
#include "transport/nat/records.h"
#include "transport/socket_calls.h"

namespace {

// A multiple of kBlock, 8192 blocks exactly, so the writer sends just what the reader waits for.
constexpr size_t kTotal = size_t{256} << 20;
constexpr size_t kBlock = 32768;
constexpr int kPings = 20000;

CNetAddress Loopback(int nLast) {
    return {htonl(INADDR_LOOPBACK + static_cast<uint32_t>(nLast) - 1), 0};
}

double Measure(const std::function<void()>& run) {
    const auto start = Clock::now();
    run();
    return Seconds(start);
}

// Two ends that carry bytes.
struct Pair {
    // A write has to take all of the data, and a read returns how many bytes came. Both
    // measurements rest on this alone, so they run unchanged over TCP and over the stream.
    std::function<void(int nEnd, std::span<const uint8_t> data)> write;
    std::function<size_t(int nEnd, std::span<uint8_t> buffer)> read;
};

// Writing needs a thread of its own: a write may block until the other end reads. The result is in
// units of 10^6 bytes a second, and the time includes joining the writer.
double MeasureThroughput(const Pair& pair) {
    const std::vector<uint8_t> block(kBlock, 1);
    return kTotal / 1e6 / Measure([&] {
               std::thread writer([&] {
                   for (size_t n = 0; n < kTotal; n += kBlock)
                       pair.write(0, block);
               });
               std::vector<uint8_t> buffer(65536);
               for (size_t n = 0; n < kTotal;)
                   n += pair.read(1, buffer);
               writer.join();
           });
}

// Only one ping is under way at a time, so each read is taken as one whole message without
// checking its size. A total of 1 s over 20000 pings would be 50 us each.
double MeasureRoundTripUs(const Pair& pair) {
    const std::vector<uint8_t> ping(100, 1);
    return 1e6 / kPings * Measure([&] {
               std::thread echo([&] {
                   std::vector<uint8_t> buffer(65536);
                   for (int i = 0; i < kPings; ++i) {
                       pair.read(1, buffer);
                       pair.write(1, ping);
                   }
               });
               std::vector<uint8_t> buffer(65536);
               for (int i = 0; i < kPings; ++i) {
                   pair.write(0, ping);
                   pair.read(0, buffer);
               }
               echo.join();
           });
}

void Report(const char* szName, const Pair& pair) {
    // Kept in a variable so that the throughput is surely measured first, as the order in which
    // arguments are evaluated isn't fixed.
    const double fThroughput = MeasureThroughput(pair);
    std::printf("%-16s %8.0f MB/s %8.1f us for a round trip\n", szName, fThroughput, MeasureRoundTripUs(pair));
}

void MeasureTcp() {
    const CFileDescriptor listener = MakeTcpSocket();
    BindSocket(listener.Get(), Loopback(2));
    listen(listener.Get(), 1);
    CFileDescriptor ends[2] = {MakeTcpSocket(), {}};
    StartConnect(ends[0].Get(), GetSocketAddress(listener.Get()));
    CNetAddress peer;
    // The connection is only started above, so accepting is tried until a socket comes out.
    while (!ends[1])
        ends[1] = AcceptSocket(listener.Get(), peer);
    // The calls below have no branch for a socket that isn't ready, so they need ones that wait.
    for (const auto& end : ends)
        fcntl(end.Get(), F_SETFL, 0);  // blocking
    Report("TCP",
           {.write =
                [&](int nEnd, std::span<const uint8_t> data) {
                    // send may take only a part, and the rest is offered again.
                    while (!data.empty())
                        data = data.subspan(static_cast<size_t>(send(ends[nEnd].Get(), data.data(), data.size(), 0)));
                },
            .read =
                [&](int nEnd, std::span<uint8_t> buffer) {
                    return static_cast<size_t>(recv(ends[nEnd].Get(), buffer.data(), buffer.size(), 0));
                }});
}

void MeasureStream() {
    // Declared first and so destroyed last, after the local references to the ends that were added
    // to them.
    CWQStreamEngine engines[2];
    CFileDescriptor sockets[2];
    CNetAddress addresses[2];
    for (int i = 0; i < 2; ++i) {
        sockets[i] = MakeUdpSocket();
        BindSocket(sockets[i].Get(), Loopback(2 + i));
        // The port is known only after the bind. Both addresses must be there before the next
        // loop, since each end is built with that of its peer.
        addresses[i] = GetSocketAddress(sockets[i].Get());
    }
    std::shared_ptr<CWQOutbox> outboxes[2];
    std::shared_ptr<CWQRecords> ends[2];
    for (int i = 0; i < 2; ++i) {
        const CNetAddress& peer = addresses[1 - i];
        outboxes[i] = std::make_shared<CWQOutbox>();
        // The socket moves into the records, so sockets[i] can't be used from here on.
        ends[i] = std::make_shared<CWQRecords>(std::move(sockets[i]), peer, std::vector{peer.nAddress}, outboxes[i]);
        engines[i].Add(ends[i]);
    }
    const auto write = [&](int nEnd, std::span<const uint8_t> data) {
        // The block has to be in the outbox before the flush, and its handle is what the write
        // then waits on.
        const auto block = outboxes[nEnd]->Add({}, data);
        ends[nEnd]->Flush();
        outboxes[nEnd]->Await(block);
    };
    // The buffer stays unused, because Receive hands the data straight to the callback. One call
    // may bring several blocks, so their sizes are added up.
    const auto read = [&](int nEnd, std::span<uint8_t>) {
        size_t nRead = 0;
        ends[nEnd]->Receive([&](const CWQBlockType&, std::span<const uint8_t> data) { nRead += data.size(); });
        return nRead;
    };
    Report("reliable stream", {.write = write, .read = read});
}

}  // namespace

int main() {
    MeasureTcp();
    MeasureStream();
}
