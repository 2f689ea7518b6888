// Prints what the launcher shows of a save: of a slot's folder, or of a file from elsewhere that is to be imported.
//   print_save SLOT_OR_FILE [DISC]
#include "games/zorv/launcher/imports.h"
#include "games/zorv/launcher/saves.h"

#include <cstdio>

namespace {

// Labels and values are printed in English, whatever language the launcher itself would show.
void Print(const std::vector<launcher::Fact>& rows) {
  for (const auto& [label, value] : rows) std::printf("%s: %s\n", label.c_str(), value.English().c_str());
}

void Print(const char* title, const std::vector<launcher::Text>& texts) {
  for (const launcher::Text& text : texts) std::printf("%s: %s\n", title, text.English().c_str());
}

// Prints the parts in a fixed order, with the message left out when it is empty. Each cell of a
// party row is followed by a bar, the last one too.
void Print(const launcher::SaveSummary& summary) {
  std::printf("%s\n", summary.card.c_str());
  if (!summary.message.empty()) std::printf("%s\n", summary.message.English().c_str());
  Print(summary.facts);
  for (const std::vector<launcher::Text>& row : summary.party) {
    for (const launcher::Text& cell : row) std::printf("%s | ", cell.English().c_str());
    std::printf("\n");
  }
  Print("note", summary.notes);
  Print(summary.setup);
  Print("setup note", summary.setup_notes);
}

} // namespace

int main(int argc, char** argv) {
  // The exit code is 2 without an argument, 1 for a refused import and 0 otherwise.
  if (argc < 2) return 2;
  const std::filesystem::path path = argv[1];
  const std::string disc = argc > 2 ? argv[2] : "";
  // Whatever is not a folder, a path that doesn't exist included, goes to the import check below.
  if (std::filesystem::is_directory(path)) {
    // Nothing here raises the flag, so the read is never asked to stop early.
    const launcher::StopFlag stop{false};
    Print(zorv::ReadSaveOf(path, disc, stop));
    return 0;
  }
  launcher::GameInfo::ImportCheck check;
  launcher::Text error;
  if (!zorv::CheckImport(path, disc, check, error)) {
    std::printf("refused: %s\n", error.English().c_str());
    return 1;
  }
  std::printf("%s, as %s\n", check.trainer.c_str(), (check.folder / check.file_name).c_str());
  Print(check.summary);
}
