#pragma once

#include <cstdint>
#include <string>

// Names of this program's own functions, also of those that only one of its files knows. Any thread; the first call reads the
// program's table, some milliseconds.
namespace engine::Symbols {

std::string NameAt(uintptr_t offset);     // "game::Run::Begin()"; empty: there is none
uintptr_t OffsetOf(const void* address);  // offset within the program's file; 0: the address belongs to another file

std::string Build();  // tells one build of the program from another

}  // namespace engine::Symbols
