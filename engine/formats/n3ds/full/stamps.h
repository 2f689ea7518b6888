// Reads and writes what the folders of earlier runs say of themselves. One whose files are missing or damaged is never
// current.
#pragma once

#include "engine/formats/cmr/json/json.h"

#include <filesystem>
#include <future>
#include <string>

namespace n3ds {

inline constexpr int kGen4Recipe = 1;

inline constexpr char kUnreadContents[] = "unread"; // takes a fingerprint's place when the drive fails

// What a run makes its folders of, as fingerprints.
struct Inputs {
  std::string dump; // a damaged copy may have the same
  std::string lists;
  std::shared_future<std::string> contents; // of the dump and the disc, read whole by whoever asks first
};

// Gives null for a file that is missing or damaged.
cmr::Json read_record(const std::filesystem::path& file);
// Writes a record in the form of the packs' JSON files.
std::string record_text(const cmr::Json& record, bool crlf);
// Whether `record` has every member of `inputs`, with the same kind and value. "lists" also fits when the record has
// none, and when it is of all lists while only the delivered ones are here: these can't make the same again.
bool is_made_from(const cmr::Json& record, const cmr::Json& inputs);

// Sets "dump" and "lists".
void set_inputs(cmr::Json& record, const Inputs& inputs);
// Sets "contents". Another copy of the dump or the disc may do better, so a record that tells of failures has this too.
void set_contents(cmr::Json& record, const Inputs& inputs);
// Is true for a record without failures, and while the contents can't be read: that doesn't make them others.
bool fits_contents(const cmr::Json& record, const Inputs& inputs);
// Says who made a Gen 5-7 pack, from what, and by which recipe.
cmr::Json maker_members(const Inputs& inputs);

bool models_are_current(const std::filesystem::path& models_mod, const Inputs& inputs);
// A current pack has faces and cries of its own, the latter when the folder of lists names any.
bool gen4_pack_is_current(const std::filesystem::path& gen4_pack, const std::filesystem::path& list_folder,
                          const Inputs& inputs);

// Gives the path of the Gen 4 pack's list of archives, which the Gen 5-7 pack extends.
std::filesystem::path toc_of(const std::filesystem::path& gen4_pack);
bool fits_gen4_pack(const std::filesystem::path& gen57_pack, const std::filesystem::path& gen4_pack);
bool gen57_pack_is_complete(const std::filesystem::path& gen57_pack, const std::filesystem::path& gen4_pack,
                            const Inputs& inputs);

} // namespace n3ds
