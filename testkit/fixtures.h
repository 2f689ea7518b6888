// Fills a folder with made-up data for scenes and people, and describes it in a README.
#pragma once

#include "base/bytes.h"
#include "testkit/disc.h"

#include <filesystem>
#include <string>
#include <string_view>

namespace testkit {

class FixtureFolder {
public:
  explicit FixtureFolder(std::filesystem::path folder) : folder_(std::move(folder)) {}

  const std::filesystem::path& path() const { return folder_; }

  // Begins a group of the README.
  void Group(std::string_view title);

  // Writes a file. `name` may hold folders. `what` says in the README what the file is good for; without it the README
  // leaves the file out.
  void Add(const std::string& name, std::string_view what, base::ByteView content);
  void Add(const std::string& name, std::string_view what, std::string_view text);
  void Add(const std::string& name, std::string_view what, const DiscImage& image);

  // Writes the README and returns the first error of all.
  std::error_code Finish();

private:
  std::filesystem::path Prepare(const std::string& name, std::string_view what);
  void Keep(std::error_code error);

  std::filesystem::path folder_;
  std::string readme_;
  std::error_code error_;
};

// Each of these functions adds one group.
void AddConverterDiscs(FixtureFolder& out);
void AddDiscs(FixtureFolder& out);
void AddDiscsOfManyModels(FixtureFolder& out);
void AddGameFiles(FixtureFolder& out);
void AddHandheldDumps(FixtureFolder& out);
void AddModels(FixtureFolder& out);
void AddMods(FixtureFolder& out);
void AddPackSpecies(FixtureFolder& out);
void AddSaves(FixtureFolder& out);
void AddModShelf(FixtureFolder& out);
void AddSounds(FixtureFolder& out);
void AddTrades(FixtureFolder& out);
void AddUpdates(FixtureFolder& out);
void AddWholeHandheldGame(FixtureFolder& out);

// These functions take seconds and many megabytes.
void AddLargeHandheldGames(FixtureFolder& out);

} // namespace testkit
