#pragma once

namespace engine {

struct FileKind;

extern const FileKind kDataFile, kTextFile, kTemplateFile;

}  // namespace engine
