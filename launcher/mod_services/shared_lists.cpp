/*
 * Writes the active mod list to a file, and reads such a file into a plan that the player can look
 * at, download from and apply. `Import` keeps the parsed list and plans it against the installed
 * mods; the plan is made again before it is applied and after downloads, because the mods may have
 * changed by then. Applying and downloading both run as chains of callbacks, one mod at a time,
 * and can end long after the call that began them. The list's question is taken off the desk when
 * either starts, and comes back after downloads.
 */
#include "launcher/mod_services/shared_lists.h"

#include "base/files.h"
#include "base/folders.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/look/widgets.h"
#include "launcher/mod_services/ui.h"

#include <algorithm>

namespace launcher::modupd {

using base::Fmt;
using engine::i18n::Text;
using engine::i18n::Tr;
using engine::modupdate::HostOf;
using engine::modupdate::ImportPlan;
using engine::modupdate::ImportRow;

namespace {

// 16 shifted left by 20 bits is 16 * 1,048,576 = 16,777,216 bytes.
constexpr std::uint64_t kMostListBytes = std::uint64_t{16} << 20; // what can be a list is far shorter

// Tells whether the file has some content that is no mod list, such as a save.
bool HoldsSomethingElse(const std::string& path) {
  std::error_code error;
  const std::optional<std::string> text = base::ReadTextFile(path, kMostListBytes, error);
  // A file that exists but couldn't be read counts as something else, so it isn't overwritten; a
  // path without a file is free.
  if (!text) return base::IsFile(path);
  engine::modupdate::SharedList unused;
  std::string why;
  // An empty file may be replaced, as nothing is lost with it.
  return !text->empty() && !engine::modupdate::ParseList(*text, unused, why);
}

const std::string& NameOf(const ImportRow& row) { return row.mod.name.empty() ? row.mod.id : row.mod.name; }

} // namespace

void SharedLists::StartExport() {
  desk_.choose_file(Tr("Mod lists (*.json)"), "json", "mod_list.json",
                    [this](const std::string& path) { Export(path); });
}

void SharedLists::StartImport() {
  desk_.choose_file(Tr("Mod lists (*.json)"), "json", "", [this](const std::string& path) { Import(path); });
}

void SharedLists::Export(const std::string& path) {
  // Asked before the file is looked at, so a path that is ruled out is neither read nor written.
  if (const engine::i18n::Text refusal = desk_.save_refusal(path); !refusal.empty()) return desk_.failure(refusal);
  if (HoldsSomethingElse(path)) {
    return desk_.failure(Text("%s isn't a mod list, so it wasn't replaced: choose another name.", path));
  }
  engine::mods::ModList& list = *desk_.mod_list;
  const std::string text = engine::modupdate::ExportList(list.Active(), *desk_.mods, list.active, desk_.target());
  // The result is true on an error, not on success.
  if (base::ReplaceFile(path, text)) {
    return desk_.failure(Text("The list couldn't be saved to %s.", path));
  }
  desk_.notice(Text("The mod list was saved to %s.", path));
  desk_.Log("exported the list to " + path);
}

void SharedLists::Import(const std::string& path) {
  std::error_code error;
  // A read error goes on as empty text, so `ParseList` has the say about it too.
  const std::string text = base::ReadTextFile(path, kMostListBytes, error).value_or("");
  engine::modupdate::SharedList list;
  std::string why;
  if (!engine::modupdate::ParseList(text, list, why)) {
    return desk_.failure(Text("That file can't be used as a mod list: %s.", why));
  }
  // Replaced only after the parsing succeeded: a bad file leaves the earlier list and its plan as
  // they were.
  list_ = std::move(list);
  missed_.clear();
  Plan();
  desk_.questions.insert(Question::kList);
  desk_.Log("read a mod list with " + std::to_string(plan_.rows.size()) + " mod(s)");
}

void SharedLists::Plan() { plan_ = engine::modupdate::PlanImport(list_, *desk_.mods, desk_.target()); }

void SharedLists::Apply() {
  desk_.questions.erase(Question::kList);
  Plan(); // against the mods that are there now
  // The checks get a copy of the plan and the name of the list that is active now. Another import
  // or a switch to another list while they wait changes neither.
  Check(std::make_shared<ImportPlan>(plan_), desk_.mod_list->active, 0);
}

void SharedLists::Check(const std::shared_ptr<ImportPlan>& plan, const std::string& profile, std::size_t next) {
  if (next == plan->rows.size()) return ApplyChecked(*plan, profile);
  const ImportRow& row = plan->rows[next];
  if (desk_.IsOn(row.mod.id, profile) || row.state == ImportRow::missing) return Check(plan, profile, next + 1);
  // The answer may come after this call has returned. The lambda therefore shares the plan and
  // holds its own copy of the name, and goes on with the next row only then; when `next` reaches
  // the number of rows, the plan is applied.
  desk_.tools.BeforeOn(row.mod.id, [this, plan, profile, next](bool may_go_on) {
    plan->rows[next].mod.on = may_go_on;
    Check(plan, profile, next + 1);
  });
}

void SharedLists::ApplyChecked(const ImportPlan& plan, const std::string& profile) {
  if (desk_.mod_list->Find(profile) == nullptr) return; // removed since
  // `ApplyImport` returns the mods that it missed, so the size is their number.
  const int count = static_cast<int>(engine::modupdate::ApplyImport(desk_.mod_list->Named(profile), plan).size());
  desk_.save_mod_list();
  desk_.notice(count == 0 ? Text("The list was applied.")
                          : Text("The list was applied; %d mod(s) from it are missing.", count));
  desk_.Log("applied a shared list (" + std::to_string(count) + " missing)");
}

std::deque<ImportRow> SharedLists::DownloadableRows() const {
  std::deque<ImportRow> rows;
  for (const ImportRow& row : plan_.rows) {
    // Takes missing mods and those in another version alike, as long as a link is known.
    if (row.state != ImportRow::present && !row.link.empty()) rows.push_back(row);
  }
  return rows;
}

void SharedLists::Download() {
  to_fetch_ = DownloadableRows();
  if (to_fetch_.empty()) return;
  desk_.questions.erase(Question::kList);
  missed_.clear();
  FetchNext();
}

void SharedLists::FetchNext() {
  if (to_fetch_.empty()) return EndDownloads();
  // A copy, because `pop_front` destroys the element that `front` refers to.
  const ImportRow row = to_fetch_.front();
  to_fetch_.pop_front();
  const auto then = [this](const std::string& missed, bool ends_list) {
    if (!missed.empty()) missed_.push_back(missed);
    // With B and C still to come after A, an end of the whole list at A notes both as cancelled
    // and empties the queue, so the `FetchNext` below goes straight to `EndDownloads`.
    for (; ends_list && !to_fetch_.empty(); to_fetch_.pop_front()) {
      missed_.push_back(Missed(NameOf(to_fetch_.front()), Tr("Cancelled.")));
    }
    FetchNext();
  };
  updates_.Fetch(row.mod.id, row.link, {.name = NameOf(row), .of_list = true, .then = then});
}

void SharedLists::EndDownloads() {
  // Planned anew, so that the mods just installed no longer show as missing.
  Plan();
  for (const std::string& missed : missed_) desk_.Log("not from the list: " + missed);
  desk_.notice(
      Text("The downloads from the list are finished. Look at the list again and apply it when you are ready."));
  desk_.questions.insert(Question::kList);
}

void SharedLists::Draw(const Ui& ui, Window& window) {
  ui.Heading(Tr("These mods, in this order"));
  ui.Note(
      Tr("Nothing has been changed or run yet. Applying only turns on the mods you already have and puts them in this "
         "order."));
  if (!plan_.note.empty()) WrappedText(kWarn, plan_.note);
  int number = 0;
  for (const ImportRow& row : plan_.rows) {
    // Null for a mod that isn't installed; its label then goes without a tag.
    const engine::mods::ModFolder* const mod = desk_.FindMod(row.mod.id);
    const std::string label = NameOf(row) + (mod == nullptr ? "" : TagText(mod->manifest.game));
    const char* const version = row.mod.version.c_str();
    ++number;
    if (row.state == ImportRow::present) {
      WrappedText(kGood, Fmt(Tr("%d. %s %s: you have it"), number, label.c_str(), version));
    } else if (row.state == ImportRow::other_version) {
      WrappedText(kWarn, Fmt(Tr("%d. %s: the list has version %s, you have %s%s"), number, label.c_str(), version,
                             row.installed_version.c_str(), row.link.empty() ? "" : Tr(" (an update link is known)")));
    } else {
      const std::string link =
          row.link.empty() ? "" : Fmt(Tr(" (can be downloaded from %s, after your yes)"), HostOf(row.link).c_str());
      WrappedText(kBad, Fmt(Tr("%d. %s %s: missing%s"), number, label.c_str(), version, link.c_str()));
    }
  }
  if (!missed_.empty()) ui.Heading(Tr("Not everything was downloaded:"));
  for (const std::string& missed : missed_) WrappedText(kWarn, missed);
  window.Buttons();
  const int count = static_cast<int>(DownloadableRows().size());
  if (ui.Primary(TrLbl("Apply the order"))) return Apply();
  ImGui::BeginDisabled(count == 0);
  const bool download = ui.Button(Lbl(Fmt(Tr("Download %d..."), count), "download"));
  ImGui::EndDisabled();
  if (download) return Download();
  if (ui.Button(TrLbl("Close")) || ui.BackPressed()) desk_.questions.erase(Question::kList);
}

} // namespace launcher::modupd
