// What is known of a move while it is built.
#pragma once

#include "engine/formats/cmr/json/json.h"
#include "engine/formats/n3ds/data/nuvo.h"

#include <map>
#include <set>
#include <string>
#include <vector>

namespace n3ds::moves {

// The member "moves" of the tables file.
struct Tables {
  explicit Tables(const cmr::Json& document);

  const cmr::Json& all;
  const std::set<std::string> features_done, ok_pure, partial_ok;
  const cmr::Json &plan, &stat, &inflict;
  const cmr::Json &anim, &anim_phys, &anim_spec, &anim_status, &range;
  const cmr::Json &force_partial, &partial, &feature_of_prop;
};

struct Move {
  bool is_z_move() const;
  bool plans(std::string_view key) const; // its plan entry has a true value there

  const MoveRec& record;
  std::string name;      // English and in ASCII: the key of the tables
  const cmr::Json& plan; // its entry of "plan"; may be empty
};

// The game's move whose row a new one starts from.
struct Donor {
  std::string name;
  bool is_twin = false;     // it has the move's signature
  bool does_it_all = false; // no effect blocks are needed beside it
};

class Donors {
public:
  Donors(const std::vector<MoveRec>& records, const cmr::Json& zorv_moves);

  Donor choose(const Move& move, const Tables& tables) const;

private:
  const cmr::Json& row(int number) const;
  std::string name_of(int number) const;
  int best_twin(const std::vector<int>& twins, const MoveRec& record) const;

  const cmr::Json& zorv_moves_;
  std::map<MoveRec::Signature, std::vector<int>> by_signature_;
};

// What the move does in battle, and how much of that the game can do.
struct Battle {
  std::string status;
  std::vector<std::string> notes;
  std::size_t effect_count = 0;
  cmr::Json spec; // without members for a move that its row describes
};

Battle battle_of(const Move& move, const Donor& donor, const Tables& tables);

cmr::Json row_of(const Move& move, const std::string& donor, const Tables& tables, const std::string& lang, Nuvo& dump);

} // namespace n3ds::moves
