// What the program's memory is made of:
//     GET /memory/snapshot        our objects by class, with their blocks on the heap, and how many came since the last one
// A program in C++ keeps no list of who refers to whom, so there is none here. /memory/stats names the largest resources.
#include <malloc.h>

#include <algorithm>
#include <map>

#include "engine/core/object.h"
#include "engine/types/type.h"
#include "game/qa/remote/remote_route.h"

using namespace engine;

namespace game {
namespace {

struct Sum {
    int count = 0;
    int64_t bytes = 0;
};

// The block of the object itself; what it points to is counted where it is an object of its own.
int64_t BytesOf(Object& object) { return int64_t(malloc_usable_size(dynamic_cast<void*>(&object))); }

Json TakeSnapshot(const RemoteRequest&) {
    static std::map<std::string, Sum, std::less<>>& before = *new std::map<std::string, Sum, std::less<>>;
    std::map<std::string, Sum, std::less<>> now;
    for (Object* const object : Object::All()) {
        Sum& sum = now[std::string(RecordOf(*object).ShortName())];
        sum.count++, sum.bytes += BytesOf(*object);
    }
    std::vector<std::pair<std::string, Sum>> sorted(now.begin(), now.end());
    std::ranges::sort(sorted, std::greater(), [](const auto& each) { return each.second.bytes; });
    Json::List classes;
    for (const auto& [name, sum] : sorted)
        classes.push_back(Json::Map{
            {"class", name}, {"count", sum.count}, {"bytes", sum.bytes}, {"more", sum.count - before[name].count}});
    before = std::move(now);

    const struct mallinfo2 heap = mallinfo2();
    return Json::Map{{"classes", std::move(classes)},
                     {"heap", Json::Map{{"used", int64_t(heap.uordblks)},
                                        {"free", int64_t(heap.fordblks)},
                                        {"mapped", int64_t(heap.hblkhd)},
                                        {"mappedBlocks", int64_t(heap.hblks)},
                                        {"freeBlocks", int64_t(heap.ordblks)},
                                        {"couldBeGivenBack", int64_t(heap.keepcost)}}}};
}

const RemoteRoute snapshot{"GET /memory/snapshot", &TakeSnapshot};

}  // namespace
}  // namespace game
