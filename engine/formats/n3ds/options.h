// How a model of the handheld game is converted.
#pragma once

namespace n3ds {

enum SizeMode : int {
  kSizeOfFirstFrame, // the first frame of the idle motion is as high as the template
  kSizeOfIdleMean,   // the mean of the idle motion is; the size figure serves for a template without boxes
  kSizeOfFigure,     // the size figure counts first
};

// The defaults are those for a species of which the game has a model of its own.
struct Opts {
  bool grounding = true; // keeps the feet on the floor
  bool fire_tint = true;
  bool eye_plan = true; // eyes blink and sleep
  bool recolour_fixes = true;
  bool hand_table = true;
  int triangle_budget = 2600; // 0 is none
  double light_tweak = 1;
  SizeMode size_mode = kSizeOfIdleMean;
  double size_figure = 0;       // counts when above 0
  bool hover_from_idle = false; // the creature floats when its own idle motion does
  // Without `hover_from_idle` the template decides: by its body when this is set, or else by its boxes.
  bool hover_from_zorv = true;
  bool drop_fire_meshes = false;
  double key_tolerance = 1;
  double still_factor = 1; // a channel that moves less than so many tolerances gets no track
  int normal_grid = 0;     // unless 0, normals are multiples of its inverse
  int texture_edge = 256;
  bool fire_effects = true;
  bool bake_scale = true; // bones and vertices carry the scale, not the body joint
  bool colour_match = true;
  bool eye_pictures = true;
  bool lure_glow = true;
  double steel_tint = 1.2;
  double cheek_boost = 1;
  double sat_boost = 0;
  double body_add = 0.6; // the opacity of ghost layers
  double scale = 0;      // no other value is supported
};

constexpr Opts opts_zorv_species() { return {}; }

constexpr Opts opts_gen4(double size_figure) {
  return {.size_mode = kSizeOfFigure, .size_figure = size_figure, .hover_from_idle = true, .colour_match = false};
}

} // namespace n3ds
