#pragma once

#include <string>
#include <string_view>

namespace engine {

std::u16string ToUtf16(std::string_view utf8);  // a byte that belongs to no letter becomes U+FFFD

}  // namespace engine
