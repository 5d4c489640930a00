#include "content/make/recipe.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "engine/assets/assets.h"
#include "engine/scene/mesh_file.h"

namespace game::make {

Node ReadRecipe(const std::string& name) {
    const std::optional<engine::Bytes> file = engine::Assets::Read(name);
    if (!file) throw engine::FileError(name, 0, "There is no such recipe");
    std::vector<Node> lines = engine::ParseNodes(engine::AsText(*file), name);
    if (lines.size() != 1) throw engine::FileError(name, 1, "A recipe has one line that is not indented");
    return std::move(lines[0]);
}

void Add(MadeFiles& files, std::string name, std::string_view text) {
    const engine::Span bytes = engine::AsBytes(text);
    files.emplace(std::move(name), engine::Bytes(bytes.begin(), bytes.end()));
}

// Normals are rounded to what light can show: packed, the mesh is a quarter smaller.
void Add(MadeFiles& files, std::string name, engine::MeshData mesh) {
    const auto round = [](auto& normal) {
        for (float* x : {&normal.x, &normal.y, &normal.z}) *x = std::round(*x * 512) / 512 + 0.f;  // never -0
    };
    std::ranges::for_each(mesh.normals, round);
    std::ranges::for_each(mesh.tangents, round);
    files.emplace(std::move(name), WriteMesh(mesh));
}

void AddSeen(MadeFiles& files, std::string name, engine::MeshData mesh) {
    const auto round = [](float& x) { x = std::round(x * 1024) / 1024 + 0.f; };
    for (engine::Vec3& point : mesh.points) round(point.x), round(point.y), round(point.z);
    for (engine::Vec2& uv : mesh.uv) round(uv.x), round(uv.y);
    Add(files, std::move(name), std::move(mesh));
}

std::string LastName(std::string_view path) { return std::string(path.substr(path.rfind('/') + 1)); }

std::string DrawnBy(std::string_view mesh, const std::vector<std::string>& materials, std::string_view otherwise,
                    int level) {
    const std::string indent(std::size_t(level) * 2, ' ');
    std::string text =
        indent + "MeshFilter sharedMesh=" + std::string(mesh) + "\n" + indent + "MeshRenderer sharedMaterials=[";
    for (std::size_t i = 0; i < materials.size(); i++)
        text += (i ? ", " : "") + (materials[i].empty() ? std::string(otherwise) : materials[i]);
    return text + "]\n";
}

std::string Fill(std::string_view text, const std::map<std::string, std::string, std::less<>>& values) {
    std::string out;
    while (!text.empty()) {
        const std::size_t sign = std::min(text.find('$'), text.size());
        out += text.substr(0, sign);
        text.remove_prefix(sign);
        if (text.empty()) break;
        std::size_t end = 1;
        while (end < text.size() && std::isalnum(static_cast<unsigned char>(text[end]))) end++;
        const auto found = values.find(text.substr(1, end - 1));
        if (found == values.end()) throw engine::Error("Nothing is given for " + std::string(text.substr(0, end)));
        out += found->second;
        text.remove_prefix(end);
    }
    return out;
}

std::string Text(float value) {
    char digits[32];
    if (std::fabs(value) < 0.00005f) return "0";
    const auto end = std::to_chars(digits, digits + sizeof digits, std::round(double(value) * 1e4) / 1e4).ptr;
    return {digits, end};
}

std::string Text(engine::Vec3 v) { return Text(v.x) + "," + Text(v.y) + "," + Text(v.z); }

}  // namespace game::make
