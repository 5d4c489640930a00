#pragma once

#include <memory>
#include <string>
#include <string_view>

namespace game {

// Script text is UTF-16: offsets, columns and lengths count its code units.
struct SourceLocation {
    std::shared_ptr<const std::string> sourceName;  // shared, as every node holds a location; null reads "<script>"
    int line = 1;
    int column = 1;
    int offset = 0;
    int length = 0;

    std::string ToString() const;  // mode.script(3,5)
};

enum class DiagnosticSeverity { Hidden, Info, Warning, Error };

struct ScriptDiagnostic {
    DiagnosticSeverity severity = DiagnosticSeverity::Error;
    std::string code;
    std::string message;
    SourceLocation location;

    std::string ToString() const;  // mode.script(3,5): error VYR0114: Expected identifier
};

// Script text for a name or a message. Half a surrogate pair becomes U+FFFD.
std::string ToUtf8(std::u16string_view text);
// The reverse. A byte that is part of no letter becomes U+FFFD, too.
std::u16string ToUtf16(std::string_view bytes);

}  // namespace game
