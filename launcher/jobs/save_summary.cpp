// Reads what saves hold: the active one after the disc's check, the save of another open slot by a job of its own.
#include "launcher/app.h"

namespace launcher {

void App::RereadSave() {
  const std::string disc = settings.Text("system.disc_path");
  if (background.check.Running() && background.disc == disc) return; // the save is read after the check
  if (Verdict() == nullptr) return StartWorker(disc);
  ReadActiveSave();
}

std::filesystem::path App::ActiveRoot() const {
  return engine::memcard::slots::RootOf(SavesFolder(), slots.Active().id);
}

// Until a new summary is there, the slot's last one serves, though it may have another disc's names.
bool App::OpenSummary(SaveSummary& out) {
  const auto take = [this](SaveSummary summary) {
    open_summary = std::move(summary);
    open_summary_of = open_summary_request.first;
  };
  summary_job.Take(
      take, [&](const Text& sentence) { take({.state = SaveSummary::kUnreadable, .message = sentence}); },
      [this] { open_summary_stale = true; });

  const engine::memcard::slots::Slot* const slot = info.saves.saves_root.empty() ? nullptr : OpenSlot();
  if (slot == nullptr || slot->id == slots.Active().id || !info.saves.read_save_of) {
    if (open_summary_stale) { // what was read of another slot mustn't come back as it was
      summary_job.Drop();
      Set(SummaryState{});
    }
    out = background.summary;
    return background.summary_of == ActiveRoot();
  }
  const SummarySource source(engine::memcard::slots::RootOf(SavesFolder(), slot->id), NamesDisc());
  if (!summary_job.Running() && (source != open_summary_request || open_summary_stale)) {
    open_summary_request = source;
    open_summary_stale = false;
    summary_job.Start(
        [this, source](const StopFlag& stop) { return info.saves.read_save_of(source.first, source.second, stop); });
  }
  if (open_summary_of != source.first) return false;
  out = open_summary;
  return true;
}

} // namespace launcher
