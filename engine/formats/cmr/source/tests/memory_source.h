// A disc source for tests, without an image.
#pragma once

#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/source/disc_source.h"
#include "testkit/disc.h"

namespace cmr {

class MemorySource final : public DiscSource {
public:
  explicit MemorySource(testkit::Disc disc) : disc_(std::move(disc)) {}

  std::string game_id() const override { return disc_.game_id; }
  std::optional<base::Bytes> dol() const override { return disc_.main_dol; }

  Files files() const override {
    Files files;
    for (const testkit::DiscFile& file : disc_.files) files.emplace_back(file.path, file.content.size());
    return files;
  }

  base::Bytes read(const std::string& name) const override {
    for (const testkit::DiscFile& file : disc_.files) {
      if (file.path == name) return file.content;
    }
    fail("read " + name);
  }

private:
  testkit::Disc disc_;
};

} // namespace cmr
