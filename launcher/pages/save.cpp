// The Save page: the list of saves, or what is on the game's only memory card.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/app.h"
#include "launcher/look/widgets.h"

namespace launcher {
namespace {

using engine::i18n::Tr;

void DrawTitle(App& app) {
  if (!app.info.saves.saves_root.empty()) {
    return app.PageTitle(Tr("Your saves"), Tr("Your saves: which one the game loads, what is in each, and the backups "
                                              "the game keeps of it."));
  }
  app.PageTitle(Tr("Your save"),
                app.info.card_backups_folder.empty()
                    ? Tr("What is saved on the game's memory card. Only shown here, never changed.")
                    : Tr("What is saved on the game's memory card, and the backups the game keeps of it."));
}

void DrawOnlyCard(App& app) {
  SaveSummary summary;
  const bool ready = app.OpenSummary(summary);
  if (!ready) {
    WrappedText(kBusy, Tr("Reading the memory card..."));
  } else if (summary.state == SaveSummary::kRead) {
    app.DrawSaveContents(summary);
  } else {
    WrappedText(summary.state == SaveSummary::kNone ? kDim : kWarn, summary.message);
    if (!summary.card.empty()) WrappedText(kDim, base::Fmt(Tr("Memory card: %s"), summary.card.c_str()));
  }
  if (app.info.card_backups_folder.empty()) return;
  Gap(8 * app.scale);
  app.DrawBackups(false);
}

} // namespace

void App::DrawSavePage() {
  if (!edit_slot.empty()) return DrawEditSave();
  if (!AnyPopupOpen()) LookAtBackups(false); // the list stays as it is while a question about it is open
  DrawTitle(*this);
  if (info.saves.saves_root.empty()) {
    DrawOnlyCard(*this);
  } else {
    DrawSlots();
  }
  DrawDataCard();
}

} // namespace launcher
