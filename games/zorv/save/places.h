// The places of creatures in a save, and how one is changed and put there.
#pragma once

#include "games/zorv/save/save.h"

namespace zorv::save {

struct Place {
  static constexpr int kInParty = -1;

  int box = kInParty;
  int place = 0;
};

// Lists the party's places first, then those of each box.
std::vector<Place> AllPlaces();
std::string PlaceText(const Place& place); // "party slot 1", "PC box 2, place 30"

const Vorling& VorlingAt(const Save& save, const Place& place);

// The creature with its record brought up to date: the fields that a player's deeds change are written into it, and
// every byte that they don't cover stays. A nickname is cut to the ten characters that it has room for.
Vorling Rewritten(const Vorling& changed, ByteOrder order);

// The record must have the save's byte order. False when the save's section is too short for the place.
bool PutVorling(Save& save, const Place& place, const Vorling& vorling);

// Writes what differs between `save` and `wanted`, a copy of it with other parsed fields: the trainer's name, money and
// coupons, the party and the bag. Every other byte stays. False when a section is too short for a change.
bool PutChanges(Save& save, const Save& wanted);

// Closes the gaps between the moves: the game takes the first empty one for the end.
void CloseUpMoves(Vorling& vorling);

// Adds the creature's species to the memo of those met. False when it is there already, or the memo is full.
bool NoteInMemo(Save& save, const Vorling& vorling);

// A name as the game keeps it; what isn't a character that it can hold becomes "?".
std::u16string FromUtf8(std::string_view text);

// Fills the eleven units of a name: at most ten characters, then zeros.
void WriteName(std::span<std::uint8_t> at, std::u16string_view name, ByteOrder order);

} // namespace zorv::save
