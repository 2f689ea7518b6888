// Reads what saves hold: the active one's on the disc worker's thread, that of another open slot on its own.
#include "launcher/app.h"
#include "launcher/sys/job_thread.h"

namespace launcher {

void App::RereadSave() {
  const std::string disc = settings.Text("system.disc_path");
  const std::string names_disc = NamesDisc();
  {
    std::unique_lock lock(background.mutex);
    const bool judged = disc.empty() || (background.verdict_ready && background.disc == disc);
    if (background.busy || background.preparing || background.shaders_pending || !judged) {
      lock.unlock();
      return StartWorker(disc); // which reads the save, too
    }
    background.summary_ready = false;
  }
  StopWorker();
  background.busy = true;
  background.thread = StartJob([this, names_disc] {
    const ClearAtEnd busy{background.busy};
    SaveSummary summary = info.read_save(names_disc, background.stop);
    const std::lock_guard lock(background.mutex);
    background.summary = std::move(summary);
    background.summary_ready = true;
  });
}

bool App::OpenSummary(SaveSummary& out) {
  const engine::memcard::slots::Slot* const slot = info.saves.saves_root.empty() ? nullptr : OpenSlot();
  if (slot == nullptr || slot->id == slots.Active().id || !info.saves.read_save_of) {
    open_summary_stale = false;
    const std::lock_guard lock(background.mutex);
    out = background.summary;
    return background.summary_ready;
  }
  const std::string disc = NamesDisc(), start = slot->id + "\n", key = start + disc;
  if (!summary_busy && (key != open_summary_request || open_summary_stale)) {
    if (summary_thread.joinable()) summary_thread.join();
    open_summary_request = key;
    open_summary_stale = false;
    summary_busy = true;
    summary_thread = StartJob([this, key, disc, card_root = engine::memcard::slots::RootOf(SavesFolder(), slot->id)] {
      const ClearAtEnd busy{summary_busy};
      SaveSummary summary = info.saves.read_save_of(card_root, disc, summary_stop);
      const std::lock_guard lock(summary_mutex);
      open_summary = std::move(summary);
      open_summary_key = key;
      open_summary_ready = true;
    });
  }
  // Until a new one is there, that of the same slot with another disc's names will do.
  const std::lock_guard lock(summary_mutex);
  if (!open_summary_ready || !open_summary_key.starts_with(start)) return false;
  out = open_summary;
  return true;
}

} // namespace launcher
