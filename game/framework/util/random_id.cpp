#include "game/framework/util/random_id.h"

#include <random>

namespace game {

std::string RandomId(int digits) {
    std::random_device device;
    std::string id;
    for (uint32_t bits = 0; int(id.size()) < digits; bits >>= 4) {
        if (id.size() % 8 == 0) bits = device();
        id += "0123456789abcdef"[bits & 15];
    }
    return id;
}

}  // namespace game
