// Where the player's data is kept: the question of the first start.
#include "base/files.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/app.h"
#include "launcher/areas.h"
#include "launcher/widgets.h"
#include "platform/user_folder.h"

namespace launcher {
namespace {

using engine::i18n::Tr;

constexpr float kWidth = 600;

void DrawFolder(const char* explanation, const std::filesystem::path& folder) {
  WrappedText(kDim, Tr(explanation));
  WrappedText(kDim, base::Fmt(Tr("Folder: %s"), base::WithoutTrailingSeparators(folder).c_str()));
  ImGui::Spacing();
}

// True once the player has decided.
bool DrawPlaces(App& app) {
  const PortUserLocation location = PortUser_Location(app.info.name.c_str());
  const ImVec2 size(kWidth * app.scale, 48 * app.scale);
  const bool user = PrimaryButton(
      Lbl(Tr("Keep saves and settings in your user folder (recommended)"), "datafirst-user").c_str(), size);
  ImGui::SetItemDefaultFocus();
  DrawFolder("It survives deleting or updating the game folder.", location.defaultPath);
  const bool portable =
      ImGui::Button(Lbl(Tr("Keep everything next to the game (portable)"), "datafirst-portable").c_str(), size);
  DrawFolder("For a USB stick or a single folder: everything stays beside the game.", location.portablePath);
  if (user || portable) app.AnswerDataFirst(!user);
  return (user || portable) && app.data_asked; // the other place may refuse
}

} // namespace

void App::DrawDataWindows() {
  if (ask_data) {
    ImGui::OpenPopup("###datafirst");
    ask_data = false;
  }
  if (!BeginModal(Lbl(Tr("Where should your data be kept?"), "datafirst"), prompt_bar_height)) return;
  // The window takes its size from its texts: they have to know where to wrap.
  BeginArea("##texts", {kWidth * scale, 0}, ImGuiChildFlags_AutoResizeY);
  WrappedText(kText, Tr("Your saves, settings and mods need a home. Choose once; you can change it later on the Save "
                        "page (\"Move my data\")."));
  ImGui::Spacing();
  const bool answered = DrawPlaces(*this);
  if (!data_message.empty() && !data_message_ok) WrappedText(kBad, data_message);
  WrappedText(kDim,
              Tr("If you close this window without choosing, your user folder is used and you are asked again next "
                 "time."));
  EndArea();
  if (answered || script_close || BackPressed() || ImGui::IsKeyPressed(ImGuiKey_Escape, false)) {
    ImGui::CloseCurrentPopup();
  }
  ImGui::EndPopup();
}

} // namespace launcher
