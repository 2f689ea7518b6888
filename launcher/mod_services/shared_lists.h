// Mod lists that players share: saves the active one, and fetches and orders mods after somebody else's.
#pragma once

#include "engine/modupdate/shared_list.h"
#include "launcher/mod_services/updates.h"

#include <deque>

namespace launcher::modupd {

class SharedLists {
public:
  SharedLists(Desk& desk, Updates& updates) : desk_(desk), updates_(updates) {}

  void StartExport();
  void StartImport();
  void Export(const std::string& path);
  void Import(const std::string& path);
  void Apply();
  void Download();
  void Draw(const Ui& ui, Window& window);

private:
  void Plan();
  // Checks the mods from row `next` on that would go on, and then applies the plan without those that were kept off.
  void Check(const std::shared_ptr<engine::modupdate::ImportPlan>& plan, const std::string& profile, std::size_t next);
  void ApplyChecked(const engine::modupdate::ImportPlan& plan, const std::string& profile);
  std::deque<engine::modupdate::ImportRow> DownloadableRows() const;
  void FetchNext();
  void EndDownloads();

  Desk& desk_;
  Updates& updates_;
  engine::modupdate::SharedList list_;
  engine::modupdate::ImportPlan plan_;
  std::deque<engine::modupdate::ImportRow> to_fetch_; // one after the other
  std::vector<std::string> missed_;                   // why mods of the list weren't installed by the last downloads
};

} // namespace launcher::modupd
