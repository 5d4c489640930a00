#include "game/framework/io/sharp_zip.h"

#include "engine/assets/files.h"

using namespace engine;

namespace game::SharpZip {
namespace {

void AddFile(ZipWriter& zip, const Path& file, const std::string& name) {
    const std::string last = file.filename().string();
    try {
        if (const std::optional<Bytes> content = Files::Read(file))
            return zip.Add(name, *content, Files::WrittenAt(file).Local());
        zip.Add("missing_file_" + last, AsBytes("File was not found during zip creation: " + file.string()));
    } catch (const std::filesystem::filesystem_error& failure) {
        if (failure.code() != std::errc::permission_denied) throw;
        zip.Add("access_denied_" + last, AsBytes(std::string("Access denied to file: ") + failure.what()));
    }
}

}  // namespace

void AddFolder(ZipWriter& zip, const Path& folder, bool (*wanted)(const Path&)) {
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
        if (entry.is_regular_file() && (!wanted || wanted(entry.path())))
            AddFile(zip, entry.path(), entry.path().lexically_relative(folder).generic_string());
}

Bytes Compress(const Path& folder, int level) {
    ZipWriter zip(level);
    AddFolder(zip, folder);
    return zip.Finish();
}

}  // namespace game::SharpZip
