// What the save editor lets a player change: each field says how it is shown, what it was, and how it takes a value.
#pragma once

#include "games/zorv/launcher/save_pages/slot_save.h"
#include "launcher/game/game_info.h"

namespace zorv::saveeditpage {

struct Field {
  launcher::GameInfo::Saves::EditRow row;
  std::string old_value; // as the row would show it; a field with another value is a change
  bool changes_game = true;
  std::function<Text(const std::string& value)> set; // gives the reason when it doesn't take the value
};

struct Section {
  std::string title;
  std::string note;
  std::int32_t column = 0;
  std::vector<Field> fields;
};

struct Tab {
  std::string label;
  std::vector<Section> sections;
};

// The fields refer to all three, and change the parsed fields of `wanted`.
std::vector<Tab> TabsOf(const PlainGame& game, const save::Save& saved, save::Save& wanted);

// Returns null when no field has the key.
const Field* FindField(const std::vector<Tab>& tabs, const std::string& key);

} // namespace zorv::saveeditpage
