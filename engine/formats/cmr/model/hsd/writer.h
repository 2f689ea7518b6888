// The state of writing one archive. The order in which its functions make records is the order in the file.
#pragma once

#include "engine/formats/cmr/model/hsd/builder.h"
#include "engine/formats/cmr/model/hsd_write.h"

#include <functional>
#include <map>

namespace cmr::hsd {

struct Writer {
  explicit Writer(const Model& written) : model(written), world(written.world_static()) {}

  // Makes a record for each joint, linked as the joints are.
  std::vector<Blob*> tree(Links links, const std::function<Blob&(std::size_t joint)>& maker);

  // Each material and picture is written once, however many use it.
  const Blob* material_blob(int index);
  const Blob* image_blob(int index);
  const Blob* tlut_blob(int index);

  // Gives the first of the mesh's polygon objects, or null when it has none.
  const Blob* mesh_blobs(const Mesh& mesh);

  // These give the root of each of an animation's two trees.
  Blob* joint_animation_tree(const Animation& animation);
  Blob* material_animation_tree(const Animation& animation);
  // Gives null unless every animation has boxes.
  const Blob* boxes_blob();

  const Model& model;
  const std::vector<Mat34> world;
  Builder builder;
  WriteReport report;
  std::vector<Blob*> joints;
  std::map<int, std::vector<const Mesh*>> meshes_of_joint;
  std::map<int, const Blob*> materials, images, tluts;
};

} // namespace cmr::hsd
