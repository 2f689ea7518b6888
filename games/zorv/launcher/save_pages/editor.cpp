/*
 * Keeps one save open for editing and serves the launcher's hooks for it. Open reads the game and
 * the slot and copies the save into a wanted version. Set changes that copy through the field with
 * the given key, and Save merges it into the save on the card and writes it. After each step the
 * view is rebuilt from the two versions, so the list of changes is derived and never kept up by
 * hand. Apart from closing, the hooks need a successful Open first and otherwise refuse or do
 * nothing.
 */
#include "games/zorv/launcher/save_pages/editor.h"
#include "base/folders.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/playthrough/record.h"
#include "games/zorv/card_root/card_root.h"
#include "games/zorv/card_root/playthrough_files.h"
#include "games/zorv/launcher/save_pages/fields.h"
#include "games/zorv/save/places.h"

#include <algorithm>
#include <memory>
#include <optional>

namespace zorv::saveeditpage {
namespace {

namespace fs = std::filesystem;
using engine::i18n::Tr;
using Saves = launcher::GameInfo::Saves;

// A record that can't be read counts as one without world mods, and its error is dropped.
bool HasWorldMods(const playthrough::SaveId& id) {
  engine::playthrough::Setup record;
  std::string unused;
  return engine::playthrough::ReadFile(playthrough::SetupFileFor(id), record, unused) && !record.WorldMods().empty();
}

// An open save.
struct Editing {
  std::string disc;
  PlainGame game;
  SlotSave on_card;
  save::Save wanted; // only its parsed fields change
  fs::path picture;
  bool modded = false;
};

// Old and new are compared as shown text, so a value set back to what it was drops out of the
// list. The changes and their marks are filled in step and share their indexes. One change to the
// game is enough to mark the save: a rename alone leaves no mark, a rename with more money does.
void ListChanges(const std::vector<Tab>& tabs, Saves::EditView& view) {
  for (const Tab& tab : tabs) {
    for (const Section& section : tab.sections) {
      for (const Field& field : section.fields) {
        if (field.row.value == field.old_value) continue;
        view.changes.push_back(base::Fmt(Tr("%s, %s: from %s to %s"), section.title.c_str(), field.row.label.c_str(),
                                         field.old_value.c_str(), field.row.value.c_str()));
        view.change_marks.push_back(field.changes_game);
        view.will_mark |= field.changes_game;
      }
    }
  }
  if (view.changes.empty()) return;
  view.mark_note = view.will_mark ? Tr("This changes your game: the save will be marked as cheats used.")
                                  : Tr("These changes don't change the game: no mark.");
}

// Passes on the rows alone. The setters and old values stay in the editor.
Saves::EditTab ViewOf(const Tab& tab) {
  Saves::EditTab shown{.label = tab.label};
  for (const Section& section : tab.sections) {
    Saves::EditSection& part = shown.sections.emplace_back(section.title, section.note, section.column);
    for (const Field& field : section.fields) part.rows.push_back(field.row);
  }
  return shown;
}

class Editor {
public:
  Editor(SaveFileHook save_file_of, FreeTest is_free)
      : save_file_of_(std::move(save_file_of)), is_free_(std::move(is_free)) {}

  bool Open(const fs::path& slot, const std::string& disc, Saves::EditView& view, Text& error) {
    Editing opened{.disc = disc};
    // Everything is read into a local first, so a failure here leaves the save that was open
    // before untouched.
    if (!opened.game.Read(disc, error) || !opened.on_card.Read(slot, save_file_of_(slot), error)) return false;
    opened.wanted = opened.on_card.save();
    // Must be alive while the picture and setup files of this slot are looked up below.
    const CardRootScope scope(slot);
    const playthrough::SaveId id = playthrough::SaveIdOf(opened.wanted);
    if (const fs::path picture = playthrough::PictureFileFor(id); base::IsFile(picture)) {
      opened.picture = picture;
    }
    opened.modded = HasWorldMods(id);
    open_ = std::move(opened);
    Show(view);
    return true;
  }

  Text Set(const std::string& key, const std::string& value, Saves::EditView& view) {
    if (!open_) return Text("No save is open in the editor.");
    // The field found next points into these tabs, so they have to live until its setter has run.
    const std::vector<Tab> tabs = Tabs();
    const Field* const field = FindField(tabs, key);
    if (field == nullptr) return Text("The editor has no row \"%s\".", key);
    Text refusal = field->set(value);
    // Shown after a refusal too. The refused value never reached the wanted save, so the row goes
    // back to the last accepted one.
    Show(view);
    return refusal;
  }

  void Reword(Saves::EditView& view) {
    if (!open_) return;
    // Show replaces the whole view but for the chosen tab, so the problems are set aside and put
    // back.
    std::vector<Text> problems = std::move(view.problems);
    Show(view);
    view.problems = std::move(problems);
  }

  // A save that can no longer be read stays in view as it was, and can't be written.
  void Revert(Saves::EditView& view) {
    if (!open_) return;
    Text error;
    // The slot and disc are passed as copies because Open replaces the object they belong to.
    if (Open(fs::path(open_->on_card.slot()), std::string(open_->disc), view, error)) return;
    // The reread failed, so the changes are dropped against the contents read last. The error is
    // added after Show, which would clear it.
    open_->wanted = open_->on_card.save();
    Show(view);
    view.problems.push_back(error);
  }

  Saves::TradeResult Save(Saves::EditView& view) {
    if (!open_) return {false, Text("No save is open in the editor.")};
    // Works out the changes and the mark afresh from the open save, not from what the caller's
    // view holds.
    Show(view);
    if (view.changes.empty()) return {false, Text("No changes waiting.")};
    // Changes go into a copy, so when one doesn't fit, nothing is written and the wanted values
    // stay for another try.
    save::Save changed = open_->on_card.save();
    if (!save::PutChanges(changed, open_->wanted))
      return {false, Text("This save has no room for one of the changes.")};
    // Kept before Revert, which rebuilds the view without changes and so resets the flag that
    // picks the closing message.
    const bool marks = view.will_mark;
    Text error;
    if (!open_->on_card.Write(changed, marks ? playthrough::Mark::kCheatsUsed : playthrough::Mark::kNone, is_free_,
                              error)) {
      return {false, error};
    }
    // Reads the slot again, so that later edits are compared with what is now on the card. If that
    // fails, the save still counts as done and the view carries the problem.
    Revert(view);
    return {true, marks ? Text("Saved, and marked as cheats used. The save as it was is among its backups.")
                        : Text("Saved. The save as it was is among its backups.")};
  }

  void Close() { open_.reset(); }

private:
  std::vector<Tab> Tabs() { return TabsOf(open_->game, open_->on_card.save(), open_->wanted); }

  void Show(Saves::EditView& view) {
    // The starting point for the summary, the old values and the check for a new trainer name.
    const save::Save& saved = open_->on_card.save();
    view = {.summary =
                base::Fmt(Tr("%s, trainer ID %05u"), save::DisplayUtf8(saved.trainer).c_str(), saved.trainer_id()),
            .picture = open_->picture,
            .tab = view.tab};
    const std::vector<Tab> tabs = Tabs();
    std::ranges::transform(tabs, std::back_inserter(view.tabs), ViewOf);
    ListChanges(tabs, view);
    if (open_->wanted.trainer != saved.trainer) {
      view.notes.emplace_back(Tr("Your Vorling keep the old name as that of their first trainer."));
    }
    if (open_->modded) {
      view.notes.emplace_back(
          Tr("This playthrough has mods. The editor names items and moves as the plain game does."));
    }
  }

  SaveFileHook save_file_of_;
  FreeTest is_free_;
  std::optional<Editing> open_;
};

} // namespace

void Install(launcher::GameInfo& info, SaveFileHook save_file_of, FreeTest is_free) {
  // Every hook holds a share of the same editor, which therefore lives as long as any of them and
  // gives them all one open save.
  const auto editor = std::make_shared<Editor>(std::move(save_file_of), std::move(is_free));
  info.saves.edit_open = std::bind_front(&Editor::Open, editor);
  info.saves.edit_set = std::bind_front(&Editor::Set, editor);
  info.saves.edit_reword = std::bind_front(&Editor::Reword, editor);
  info.saves.edit_revert = std::bind_front(&Editor::Revert, editor);
  info.saves.edit_save = std::bind_front(&Editor::Save, editor);
  info.saves.edit_close = std::bind_front(&Editor::Close, editor);
}

} // namespace zorv::saveeditpage
