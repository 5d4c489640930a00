#pragma once

#include "content/make/body/shape.h"
#include "engine/scene/mesh.h"

// Places on a body for the things that players can add.
namespace game::make {

Vec3 FlagPlace(const Shape&, float side);  // on its tail; -1 is left, 0 the middle
Vec3 RoofPlace(const Shape&);

struct TarpSheet {
    Vec3 middle;
    engine::MeshData mesh;  // its positions are relative to `middle`
};
TarpSheet DrapeTarp(const Shape&);  // over its back, and across the bed of a pickup

// Middle and size of a square on the largest pane that looks this way, as z, y and metres. Size 0: there is none.
Vec3 LogoPlace(const engine::MeshData& glass, Vec3 facing);

}  // namespace game::make
