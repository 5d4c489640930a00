#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "engine/assets/file_list.h"

namespace engine {

// The names of assets beside their paths. The file "addresses" has a line for each asset that has any:
//     Props/Barrel prop_data garage guid=0123456789abcdef0123456789abcdef address=Barrel
// The plain words are labels. An asset without a listed GUID has one that follows from its path.
class AddressBook {
public:
    void Read(std::string_view text);  // throws FileError
    void Clear() { *this = {}; }

    std::string GuidOf(std::string_view path) const;  // any thread
    // A key that is no label, address or GUID counts as a path, whether there is such an asset or not
    std::vector<std::string> PathsOf(std::string_view key, const FileList&, bool labels);

private:
    std::map<std::string, std::string, std::less<>> guids_;        // by the path of the asset
    std::map<std::string, std::string, std::less<>> addresses_;    // paths by address
    std::multimap<std::string, std::string, std::less<>> labels_;  // paths by label
    std::map<std::string, std::string, std::less<>> paths_;        // by GUID; of all files
    std::size_t known_ = 0;                                        // files that are in `paths_`
};

}  // namespace engine
