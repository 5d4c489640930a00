#pragma once

#include <string>

#include "engine/render/device/card.h"

namespace engine::device {

// A compiled shader.
class Program {
public:
    Program() = default;
    Program(Program&&) noexcept = default;
    Program& operator=(Program&&) noexcept = default;
    ~Program();

    // These return the compiler's messages; empty: no error.
    std::string Make(const std::string& vertex, const std::string& fragment);
    std::string MakeCompute(const std::string&);

    explicit operator bool() const { return bool(name_); }
    uint32_t Number() const { return name_.Number(); }
    int Location(const char* attribute) const;  // -1: it is not used

private:
    Name name_;
};

std::string FirstLines();  // the line with GLSL's version, with which every shader begins

}  // namespace engine::device
