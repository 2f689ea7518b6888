/*
 * Brings creatures from a modded save into the PC boxes of a slot's save. Open and Import both
 * build an Extraction, which reads the disc's tables and both saves, then fits a copy of each
 * creature to the plain rules. Open shows the resulting list. Import reads it all again, so a row
 * number means the same creature only while the modded file stays as it was. Import changes a copy
 * of the slot's save and writes it only after every chosen row has found its place.
 */
#include "games/zorv/launcher/save_pages/mod_extract.h"
#include "base/fail.h"
#include "engine/memcard/card_file.h"
#include "games/zorv/card_root/playthrough_files.h"
#include "games/zorv/launcher/save_pages/slot_save.h"
#include "games/zorv/launcher/saves.h"
#include "games/zorv/save/places.h"

#include <algorithm>
#include <set>

namespace zorv::modextractpage {
namespace {

namespace fs = std::filesystem;
namespace memcard = engine::memcard;
using base::Fail;

// A modded record may hold a higher count; the PP limit is worked out as if it were 3.
constexpr int kMostPpUps = 3;

// A creature of the modded save as it would arrive.
struct Candidate {
  save::Vorling vorling;
  Saves::MonRow row;
};

// Reads the modded save in the given byte order, so that its records fit into the other save as they are.
bool ReadModded(const fs::path& file, save::ByteOrder order, save::Save& modded, std::string& reason) {
  base::Bytes content;
  std::vector<memcard::CardFile> files;
  memcard::CardImageInfo image;
  if (!memcard::ReadWholeFile(file, content)) return Fail(reason, "it can't be opened");
  if (!memcard::LoadCardFiles(content, files, image, reason)) return false;
  // When a card image holds several saves, the first match is taken.
  const auto found = std::ranges::find_if(files, playthrough::IsSave);
  if (found == files.end()) return Fail(reason, "it holds no save of this game");
  save::ConvertReport converted;
  save::ReadReport report;
  // The conversion has to come before the parsing, and whichever step fails leaves its reason.
  return save::ConvertFile(found->data, order, converted, reason) &&
         save::ReadSave(found->data, modded, report, reason);
}

void FitMoves(const PlainGame& game, Candidate& candidate) {
  for (save::Move& move : candidate.vorling.moves) {
    if (game.HasMove(move.id)) {
      // Each PP Up adds a fifth.
      const int most = game.rules().move_pp[move.id] * (5 + std::min<int>(move.pp_ups, kMostPpUps)) / 5;
      // PP is lowered to the limit but never raised. With 15 PP in the table and 3 PP Ups the
      // limit is 15 * 8 / 5 = 24, so 30 becomes 24 and 10 stays 10.
      move.pp = static_cast<std::uint8_t>(std::min<int>(move.pp, most));
    } else if (move.id != 0) {
      candidate.row.losses.push_back(Text("its move #%d, which the plain game doesn't have", int{move.id}));
      move = {};
    }
  }
  // A move blanked above leaves a gap. MakeFit looks only at the first move to see whether any is
  // left, so the gaps must be closed before that.
  save::CloseUpMoves(candidate.vorling);
}

void FitItem(const PlainGame& game, Candidate& candidate) {
  std::uint16_t& item = candidate.vorling.item;
  if (item == 0 || game.HasItem(item)) return;
  candidate.row.losses.push_back(Text("its held item #%d, which the plain game doesn't have", int{item}));
  // Cleared last, because `item` refers to the creature's own field and the text above needs the
  // old number.
  item = 0;
}

// A mod may have changed the stats of the creature's species.
void FitStats(const PlainGame& game, Candidate& candidate) {
  save::Vorling& vorling = candidate.vorling;
  legality::Stats plain;
  if (!legality::ExpectedStats(game.rules(), vorling, plain)) return;
  // True only when no stat is above the plain one. A stat of 120 against 118 is noted as a loss,
  // while 110 against 118 is raised without a note.
  if (!std::ranges::equal(vorling.stats, plain, std::less_equal())) {
    candidate.row.losses.push_back(Text("stats that are higher than the plain game gives it"));
  }
  vorling.stats = plain;
  // The first stat is the full HP. Current HP is cut to it, and lower HP stays as it is.
  vorling.hp = std::min(vorling.hp, plain[0]);
}

// Gives the reason when the creature can't come.
Text MakeFit(const PlainGame& game, const save::Save& modded, Candidate& candidate) {
  save::Vorling& vorling = candidate.vorling;
  if (game.rules().FindSpecies(vorling.species) == nullptr) return Text("The plain game doesn't have this species.");
  if (vorling.IsEgg()) return Text("An egg can't come.");
  // A Shadow needs its entry in a list of its own save.
  const save::Shadow* const shadow = modded.ShadowOf(vorling);
  if (shadow != nullptr && shadow->status != save::layout::kShadowPurified) {
    return Text("A Shadow Vorling can't come until it is purified.");
  }
  // The id refers to the modded save's own list, so it can't go along. ShadowOf has to look it up
  // before this.
  vorling.shadow_id = 0;
  FitMoves(game, candidate);
  if (vorling.moves[0].id == 0) return Text("The plain game has none of its moves.");
  FitItem(game, candidate);
  FitStats(game, candidate);
  // The check comes after the fitting and rewriting, so that it judges the creature as it would
  // arrive. An empty result means that it can come.
  vorling = save::Rewritten(vorling, modded.byte_order());
  const std::string findings = legality::Check(vorling, game.rules()).Text(" ");
  return findings.empty() ? Text() : Text("Not possible in the game: %s", findings);
}

Candidate CandidateAt(const PlainGame& game, const save::Save& modded, const save::Place& place) {
  const save::Vorling& vorling = save::VorlingAt(modded, place);
  // The row is filled before MakeFit runs, so it shows the values of the modded save. Boxes and
  // places count from 0: box 0, place 4 reads "Box 1, place 5".
  Candidate candidate{vorling,
                      {.where = place.box == save::Place::kInParty
                                    ? Text("Party %d", place.place + 1)
                                    : Text("Box %d, place %d", place.box + 1, place.place + 1),
                       .species = game.SpeciesName(vorling.species),
                       .nickname = save::DisplayUtf8(vorling.nickname),
                       .level = std::to_string(vorling.level)}};
  candidate.row.problem = MakeFit(game, modded, candidate);
  // MakeFit may have noted losses before it met the problem, and they mean nothing for a creature
  // that stays behind.
  if (!candidate.row.problem.empty()) candidate.row.losses.clear();
  return candidate;
}

// Both saves, read afresh.
struct Extraction {
  SlotSave own;
  std::string owner;
  // The rows that Open shows and Import receives are indices into this list.
  std::vector<Candidate> candidates;
  std::vector<save::Place> free_places;

  bool Read(const fs::path& slot, const fs::path& modded_file, const std::string& disc, Text& error) {
    PlainGame game;
    if (!game.Read(disc, error) || !own.Read(slot, SaveFileOf(slot), error)) return false;
    // This compares the files, not the spelling of their paths. When the comparison itself fails,
    // they count as different.
    if (std::error_code unused; fs::equivalent(own.file(), modded_file, unused)) {
      return Fail(error, Text("That file is this save itself. Choose the modded save."));
    }
    save::Save modded;
    if (std::string reason; !ReadModded(modded_file, own.save().byte_order(), modded, reason)) {
      return Fail(error, Text("The Vorling ZORV save in this file can't be read: %s", Text::OfKey(reason)));
    }
    // The text is empty when the edition fits or can't be told. The lists are filled either way,
    // and the text decides the result at the end.
    error = WrongEditionText(save::DetectEdition(modded));
    owner = save::DisplayUtf8(modded.trainer);
    for (const save::Place& place : save::AllPlaces()) {
      if (save::VorlingAt(modded, place).species != 0) candidates.push_back(CandidateAt(game, modded, place));
      // Party places are passed over, so creatures arrive only in the boxes.
      if (place.box != save::Place::kInParty && save::VorlingAt(own.save(), place).species == 0) {
        free_places.push_back(place);
      }
    }
    return error.empty();
  }

  // A failure halfway leaves `changed` partly filled, so the caller must drop it then.
  bool PutInto(save::Save& changed, const std::set<std::int32_t>& rows, Text& error) const {
    if (rows.empty()) return Fail(error, Text("Tick at least one Vorling."));
    if (rows.size() > free_places.size()) {
      return Fail(error, Text("The PC boxes of this save have room for %zu more, not for %zu.", free_places.size(),
                              rows.size()));
    }
    // The size check above keeps this iterator from running past the last free place.
    auto place = free_places.begin();
    for (const std::int32_t row : rows) {
      if (row < 0 || row >= std::ssize(candidates))
        return Fail(error, Text("The modded save has changed. Choose it again."));
      const auto& [vorling, shown] = candidates[static_cast<std::size_t>(row)];
      if (!shown.problem.empty()) return Fail(error, Text::Joined({shown.species, shown.problem}, ": "));
      if (!save::PutVorling(changed, *place++, vorling)) return Fail(error, Text("This save has no PC boxes."));
      save::NoteInMemo(changed, vorling);
    }
    return true;
  }
};

} // namespace

bool Open(const fs::path& slot, const fs::path& modded, const std::string& disc, Saves::MonsView& view, Text& error) {
  view = {};
  Extraction both;
  if (!both.Read(slot, modded, disc, error)) return false;
  view.owner = both.owner;
  for (const Candidate& candidate : both.candidates) view.rows.push_back(candidate.row);
  view.notes = {Text("A backup of this save is made first.")};
  view.room = static_cast<std::int32_t>(both.free_places.size());
  return true;
}

Saves::TradeResult Import(const fs::path& slot, const fs::path& modded, const std::string& disc,
                          const std::vector<std::int32_t>& rows) {
  // The set drops duplicates and sorts: rows 5, 2, 5 become 2 and 5, which take the first two free
  // places in that order.
  const std::set<std::int32_t> chosen(rows.begin(), rows.end());
  Extraction both;
  Text error;
  if (!both.Read(slot, modded, disc, error)) return {false, error};
  save::Save changed = both.own.save();
  if (!both.PutInto(changed, chosen, error) || !both.own.Write(changed, playthrough::Mark::kNone, IsFree, error)) {
    return {false, error};
  }
  return {true, Text("%zu Vorling copied into the PC boxes. The save as it was is among its backups.", chosen.size())};
}

} // namespace zorv::modextractpage
