// A model in one pose, as plain triangles to look at.
#pragma once

#include "engine/formats/cmr/model/model.h"
#include "engine/formats/cmr/picture/gx_tex.h"

#include <string>
#include <vector>

namespace cmr_probe {

struct Shape {
  std::string name;
  std::vector<cmr::Vec3> points;
  std::vector<cmr::Triangle> triangles;
  int colour = 0; // shapes with the same number are drawn alike
};

using Figure = std::vector<Shape>;

// Makes a figure of the meshes that show at a frame, placed as the game places them. Without an animation the model is
// at rest. A shape's colour is its material.
Figure Posed(const cmr::Model& model, const cmr::Animation* animation, double frame);

// Writes the text of a Wavefront .obj file.
std::string ToObj(const Figure& figure);

// Draws figures flat-shaded, seen from the front and a little from the right and above. Each row has one scale, and
// each figure a square of its own.
cmr::Rgba Draw(const std::vector<std::vector<Figure>>& rows);

} // namespace cmr_probe
