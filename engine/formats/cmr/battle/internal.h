// What the parts of the battle-game reader share.
#pragma once

#include "engine/formats/cmr/battle/sdr.h"
#include "engine/formats/cmr/checked_reader.h"

#include <cstdint>
#include <map>
#include <string>
#include <vector>

namespace cmr::sdr {

// One file while it is read into `model`. Offsets count from the file's start; a stored offset of 0 means none.
struct Reading {
  Reading(base::ByteView file, Sdr& result);

  std::string cstr(std::uint64_t offset);
  void note(const std::string& text);
  // These give the index of the last texture or material whose record lies at the offset, or -1.
  int tex_at(std::uint32_t offset) const;
  int mat_at(std::uint32_t offset) const;

  CheckedBigEndian in;
  Allowance allowance;
  Sdr& model;
  std::map<std::uint32_t, int> texture_offsets;
  std::map<std::uint32_t, int> material_offsets;
};

Mesh read_mesh(Reading& file, std::uint64_t at);

// Reads the curves of a node, from the first of its track entries on.
OrderedMap read_node_anims(Reading& file, std::uint64_t first_entry);

// Reads the curves of one layer of a material; none when the list isn't one, or doesn't fit the model's actions.
OrderedMap read_layer_anims(Reading& file, std::uint64_t list, int material, int layer);

} // namespace cmr::sdr
