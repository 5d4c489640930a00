#pragma once

#include <memory>
#include <string>
#include <string_view>

namespace VYRGames::Scripting {

// Script text is UTF-16: offsets, columns and lengths count its code units.
struct SourceLocation {
    std::shared_ptr<const std::string> SourceName;  // shared, as every node holds a location; null reads "<script>"
    int Line = 1;
    int Column = 1;
    int Offset = 0;
    int Length = 0;

    std::string ToString() const;  // mode.script(3,5)
};

enum class DiagnosticSeverity { Hidden, Info, Warning, Error };

struct ScriptDiagnostic {
    DiagnosticSeverity Severity = DiagnosticSeverity::Error;
    std::string Code;
    std::string Message;
    SourceLocation Location;

    std::string ToString() const;  // mode.script(3,5): error VYR0114: Expected identifier
};

// Script text for a name or a message. Half a surrogate pair becomes U+FFFD.
std::string ToUtf8(std::u16string_view text);
// And back. So does a byte that is part of no letter.
std::u16string ToUtf16(std::string_view bytes);

}  // namespace VYRGames::Scripting
