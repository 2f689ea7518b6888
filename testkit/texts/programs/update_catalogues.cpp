// Brings the repository's catalogues up to date with its code, and says how many translations each still lacks.
#include "base/files.h"
#include "testkit/texts/catalogue.h"

#include <algorithm>
#include <cstdio>
#include <system_error>

namespace {

using namespace testkit::texts;

// Entries whose text is still a key keep their translation, because the old file's entries go into
// the new text.
void Update(const std::filesystem::path& file, const std::vector<Key>& keys) {
  constexpr std::uint64_t kLongest = 64 << 20;
  std::error_code error;
  const std::optional<std::string> before = base::ReadTextFile(file, kLongest, error);
  if (!before) throw std::system_error(error, file.string());
  const std::string after = CatalogueText(keys, EntriesOf(*before));
  // An unchanged catalogue isn't written again.
  if (after != *before && (error = base::ReplaceFile(file, after))) throw std::system_error(error, file.string());
  // The new text is counted, so keys that have just been added count as missing.
  const auto missing = std::ranges::count_if(EntriesOf(after), [](const auto& entry) { return entry.second.empty(); });
  std::printf("%s: %zu texts, %td to translate\n", file.filename().c_str(), keys.size(), missing);
}

} // namespace

// The keys are complete before a catalogue is touched, so an unreadable source changes none. A
// later failure leaves the catalogues before it updated.
int main() try {
  const std::vector<Key> keys = AllKeys();
  for (const std::string language : kLanguages)
    Update(Repository() / "engine/i18n/locales" / (language + ".txt"), keys);
} catch (const std::exception& failure) {
  std::fprintf(stderr, "%s\n", failure.what());
  return 1;
}
