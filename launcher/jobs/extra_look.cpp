// Finds out what is made of another game's disc, and whether it can be made anew.
#include "base/folders.h"
#include "base/links.h"
#include "launcher/actions/extra.h"
#include "launcher/extra/converters.h"
#include "launcher/extra/extra_status.h"
#include "launcher/sys/text.h"

namespace launcher {
namespace {

using extra::Findings;
using extra::Status;
using Product = GameInfo::ExtraSource::Product;

constexpr std::int32_t kLongestAnswer = 5000; // milliseconds

// Finds out whether finished assets fit together.
void CheckMade(const Product& product, const std::filesystem::path& assets, Status& status) {
  if (status.state != Status::kReady || !product.check_made) return;
  const GameInfo::ExtraSource::Fit fit = product.check_made(assets);
  if (fit.note.empty()) return;
  if (fit.works) {
    status.explanation = status.explanation.empty() ? fit.note : Text::Joined({status.explanation, fit.note}, "\n");
    return;
  }
  status.explanation = fit.note;
  status.state = Status::kOutOfDate;
  status.short_line = Text("%s: out of date, make again", product.title);
}

Status LookAtProduct(const Product& product, const std::filesystem::path& assets, bool models_outdated) {
  const std::filesystem::path folder = assets / product.folder;
  Status status = extra::ComputeProductStatus(folder, product, models_outdated);
  status.unfinished = status.state != Status::kReady && extra::HasUnfinishedWork(folder);
  if (status.unfinished) {
    status.explanation =
        Text("It was started and stopped. Press Continue: with the same dump it continues where it stopped.");
  }
  CheckMade(product, assets, status);
  return status;
}

Findings Look(const GameInfo& info, const GameInfo::ExtraSource& source) {
  const std::filesystem::path assets = info.settings_folder / "extra_assets";
  const std::filesystem::path folder = assets / source.id;
  Findings found;
  found.converter = extra::ConverterPath(source, info.game_program.parent_path());
  found.converter_present = base::IsFile(found.converter);
  found.converter_version = extra::QueryVersion(found.converter, kLongestAnswer, source.version_argument);
  if (std::error_code error; !std::filesystem::exists(assets, error) && !base::IsMissing(assets)) {
    found.status.short_line = Text("Their drive isn't plugged in");
    found.status.explanation =
        Text("%s leads to a drive that can't be found. Plug it in, then press \"Look again\".", assets);
    found.products.resize(source.products.size());
    return found;
  }
  found.status = extra::ComputeStatus(folder, source, found.converter_present, found.converter_version);
  if (!source.names_file.empty()) found.names = extra::ListNames(folder / source.names_file);

  const bool outdated = found.status.state == Status::kOutOfDate;
  for (const Product& product : source.products) found.products.push_back(LookAtProduct(product, assets, outdated));
  return found;
}

std::string Summary(const GameInfo::ExtraSource& source, const Findings& found) {
  std::string text = "extra: " + source.id + ": " + found.status.short_line.English();
  for (const Status& product : found.products) {
    if (!product.short_line.empty()) text += "; " + product.short_line.English();
  }
  if (found.Unfinished()) text += " (unfinished work kept)";
  if (!found.converter_present) text += " (no converter at " + found.converter.string() + ")";
  if (!found.converter_version.empty()) text += " (converter " + found.converter_version + ")";
  return text;
}

} // namespace

void ExtraAssetsState::ExtraLook(int source) {
  ExtraState& state = *extra_jobs[static_cast<std::size_t>(source)];
  state.look_again = state.look.Running();
  if (state.look_again) return;
  state.look.Start([this, &row = state.source](const StopFlag&) { return Look(info, row); });
}

void ExtraAssetsState::TakeExtraLook(int source) {
  ExtraState& state = *extra_jobs[static_cast<std::size_t>(source)];
  const auto done = [&](Findings found) {
    state.found = std::move(found);
    Log(Summary(state.source, state.found));
  };
  const auto failed = [&](const Text& sentence) { state.make_message.Say(false, sentence); };
  if (!state.look.Take(done, failed, [] {})) return;
  state.looked = true;
  if (state.look_again) ExtraLook(source);
}

} // namespace launcher
