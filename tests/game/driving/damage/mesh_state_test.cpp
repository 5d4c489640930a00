#include <zlib.h>

#include <cmath>
#include <cstring>

#include "engine/core/random.h"
#include "tests/game/driving/damage/damage_fixture.h"

namespace game {
namespace {

// Compresses a mesh state like the game: zlib without its header of two bytes and its checksum of four.
Bytes Packed(const Bytes& plain) {
    Bytes packed(compressBound(plain.size()));
    uLongf size = packed.size();
    compress2(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(plain.data()), plain.size(), 1);
    return {packed.begin() + 2, packed.begin() + std::ptrdiff_t(size) - 4};
}
Bytes Plain(Bytes packed) {
    Bytes plain(1 << 20);
    z_stream stream{};
    inflateInit2(&stream, -MAX_WBITS);
    stream.next_in = reinterpret_cast<Bytef*>(packed.data()), stream.avail_in = uInt(packed.size());
    stream.next_out = reinterpret_cast<Bytef*>(plain.data()), stream.avail_out = uInt(plain.size());
    inflate(&stream, Z_FINISH);
    plain.resize(stream.total_out);
    inflateEnd(&stream);
    return plain;
}

class MeshStateTest : public DamageTest {
protected:
    MeshStateTest() {
        Run(0.1);
        shell_.DeformMesh(Blow({-1, 0.7f, -1.2f}, Vec3::Right()));
        Run(0.1);
        sound_ = DamageTarget::SerializeMeshState(std::array{&shell_});
    }
    bool Applies(Bytes state) {
        DamageTarget::Repair(nullptr, Parts());
        DamageTarget::DamageInfo record;
        record.meshState = std::move(state);
        return DamageTarget::TryApplyMeshState(record, Parts());
    }

    Bytes sound_;
};

TEST_F(MeshStateTest, WhatIsUnsoundDoesNotApply) {
    using Blocks = std::vector<MeshBlock>;
    const std::pair<const char*, void (*)(Blocks&)> cases[] = {
        {"a triangle that begins in the middle of one", [](Blocks& b) { b[0].torn = {1}; }},
        {"an endless range", [](Blocks& b) { b[0].offsetRange = kInfinity; }},
        {"a seam beyond the moon", [](Blocks& b) { b[0].panels.at(0).seam.x = 1e30f; }},
        {"a corner that the panel lacks", [](Blocks& b) { b[0].panels.at(0).triangles[0] = 1 << 20; }},
        {"panels without number", [](Blocks& b) { b[0].panels.resize(1000); }},
        {"another mesh", [](Blocks& b) { b[0].fingerprint++; }},
        {"another part", [](Blocks& b) { b[0].childId = 77; }},
        {"one part twice", [](Blocks& b) { b.push_back(b[0]); }},
    };
    for (const auto& [what, spoil] : cases) {
        Blocks blocks = *UnpackMeshState(sound_);
        spoil(blocks);
        EXPECT_FALSE(Applies(PackMeshState(blocks))) << what;
        EXPECT_EQ(damage_.Total(), 0) << what;
    }
    EXPECT_FALSE(Applies(Packed(Bytes(40 << 20, std::byte{1})))) << "small, but huge when unpacked";
    EXPECT_TRUE(Applies(sound_));
}

// Damages the data before it is compressed, so that the reader gets far, and lets the truck drive with the result.
TEST_F(MeshStateTest, FuzzedStatesDoNoHarm) {
    std::vector<MeshBlock> blocks = *UnpackMeshState(sound_);
    MeshBlock& block = blocks[0];  // short lists, so that the damage often hits counts and seams
    block.moved.resize(4), block.damaged.resize(4), block.destroyed.resize(4), block.worn.resize(4), block.torn.resize(4);
    MeshBlock::Panel& panel = block.panels.at(0);
    panel.points.resize(3), panel.normals.resize(3), panel.uv.resize(3), panel.uv2.resize(3);
    panel.triangles = {0, 1, 2};
    const Bytes plain = Plain(PackMeshState(blocks));
    constexpr uint32_t kNasty[] = {0, 1, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFF, 0x7FC00000, 0x7F800000, 0x447A0000, 0x10000};

    Random chance(7);
    int applied = 0;
    for (int round = 0; round < 3000; round++) {
        Bytes spoilt = plain;
        for (int k = chance.Range(1, 4); k > 0; k--) {
            std::byte* const at = &spoilt[std::size_t(chance.Range(0, int(spoilt.size()) - 3))];
            if (round % 2) *at = std::byte(chance.Range(0, 256));
            else std::memcpy(at, &kNasty[chance.Range(0, int(std::size(kNasty)))], 4);
        }
        if (round % 7 == 0) spoilt.resize(std::size_t(chance.Range(0, int(spoilt.size()))));
        Bytes packed = Packed(spoilt);
        if (round % 11 == 0) packed[std::size_t(chance.Range(0, int(packed.size())))] ^= std::byte{0x55};
        if (!Applies(std::move(packed))) continue;
        applied++;
        shell_.DeformMesh(Blow({-1, 0.7f, 0}, Vec3::Right(), 0.2f));
        Frame();
        Frame();
        ASSERT_LT(Distance(truck_.GetTransform().Position(), {0, 1, 0}), 3) << round;
    }
    EXPECT_GT(applied, 300);
}

}  // namespace
}  // namespace game
