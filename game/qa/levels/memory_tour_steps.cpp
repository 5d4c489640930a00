// What the program holds of the machine's memory, in MB.
//     mark memory              remembers it
//     expect memory 1000 40    it has never been more than the first number, and has grown by at most the second since then,
//                              or soon gives back what is more
//     expect heap 3            what is in use of the heap has grown by at most that: it shows a small leak
#include <fmt/format.h>
#include <malloc.h>
#include <fstream>

#include "engine/core/error.h"
#include "engine/core/log.h"
#include "engine/core/tour.h"
#include "engine/core/wait.h"

using namespace engine;

namespace game {
namespace {

int marked = 0, markedHeap = 0;

int HeapInUse() {
    const struct mallinfo2 heap = mallinfo2();
    return int((heap.uordblks + heap.hblkhd) >> 20);
}

int Megabytes(std::string_view figure) {
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);)
        if (line.starts_with(figure)) return std::stoi(line.substr(figure.size())) / 1024;
    throw Error("The system does not tell its memory");
}

Task<> Mark(std::vector<std::string>) {
    marked = Megabytes("VmRSS:");
    markedHeap = HeapInUse();
    co_return;
}

Task<> Expect(std::vector<std::string> words) {
    if (words.size() != 2) throw ArgumentError("Say the most, and how much it may have grown");
    const int most = std::stoi(words[0]), growth = std::stoi(words[1]);
    // On a busy machine, workers may still make an arena's pictures after the run. The memory that they hold isn't lost.
    for (int seconds = 0; seconds < 20 && Megabytes("VmRSS:") - marked > growth; seconds++) co_await RealSeconds(1);
    const int now = Megabytes("VmRSS:"), peak = Megabytes("VmHWM:");
    const std::string found = fmt::format("Memory: {} MB, {:+} since the mark, {} at its peak; {} of the heap are in use",
                                          now, now - marked, peak, HeapInUse());
    if (peak > most || now - marked > growth) throw Error(found);
    Log::Info(found);
    co_return;
}

Task<> ExpectHeap(std::vector<std::string> words) {
    if (words.size() != 1) throw ArgumentError("Say how much it may have grown");
    // memory can't be counted under these sanitizers
    constexpr bool kIsCounted = !__has_feature(address_sanitizer) && !__has_feature(thread_sanitizer);
    if (kIsCounted && markedHeap == 0)
        throw Error("Nothing was marked, or the heap has another allocator than players have");
    const int grown = HeapInUse() - markedHeap;
    const std::string found = fmt::format("Heap: {:+} MB since the mark", grown);
    if (grown > std::stoi(words[0])) throw Error(found);
    Log::Info(found);
    co_return;
}

const TourStep heap{"expect heap", &ExpectHeap};
const TourStep mark{"mark memory", &Mark}, expect{"expect memory", &Expect};

}  // namespace
}  // namespace game
