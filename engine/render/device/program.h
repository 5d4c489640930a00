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

    // They give what the compiler says, or nothing when all is well.
    std::string Make(const std::string& vertex, const std::string& fragment);
    std::string MakeCompute(const std::string&);

    explicit operator bool() const { return bool(name_); }
    uint32_t Number() const { return name_.Number(); }
    int Location(const char* attribute) const;  // -1: it is not used

private:
    Name name_;
};

std::string FirstLines();  // of every shader: its language

}  // namespace engine::device
