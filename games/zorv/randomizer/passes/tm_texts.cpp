// Lets each machine describe its new move, in no more room than the old descriptions took in the game's messages.
#include "base/text.h"
#include "games/zorv/randomizer/passes/run.h"

#include <algorithm>
#include <sstream>

namespace zorv::randomizer {
namespace {

using Words = std::vector<std::string>;

constexpr std::string_view kBreak = "{00}";
constexpr std::size_t kLines = 3, kNarrowest = 19, kWidest = 21;
constexpr std::pair<std::string_view, std::string_view> kShortForms[] = {{"rainbow-colored", "rainbow"},
                                                                         {"electrical", "electric"},
                                                                         {"resistance", "resist"},
                                                                         {"ATTACK", "ATK"},
                                                                         {"DEFENSE", "DEF"}};

std::size_t Length(std::string_view text) {
  return static_cast<std::size_t>(std::ranges::count_if(text, [](char c) { return (c & 0xC0) != 0x80; }));
}

// Puts a blank for each line break, and counts them.
std::size_t Unbreak(std::string& text) {
  std::size_t count = 0;
  for (std::size_t at = 0; (at = text.find(kBreak, at)) != std::string::npos; ++count)
    text.replace(at, kBreak.size(), " ");
  return count;
}

// A character and the text's end take two bytes each, a line break three.
std::size_t EncodedSize(std::string text) {
  const std::size_t breaks = Unbreak(text);
  return 2 + 2 * Length(text) + breaks;
}

// Breaks the words into lines. Empty when they don't fit the box.
std::string FillLines(const Words& words) {
  for (std::size_t width = kNarrowest; width <= kWidest; ++width) {
    Words lines;
    for (const std::string& word : words) {
      if (!lines.empty() && Length(lines.back()) + 1 + Length(word) <= width) {
        lines.back() += ' ' + word;
      } else {
        lines.push_back(word);
      }
    }
    const auto fits = [&](const std::string& line) { return Length(line) <= width; };
    if (lines.size() <= kLines && std::ranges::all_of(lines, fits)) return base::Join(lines, kBreak);
  }
  return "";
}

std::string FillShortened(Words words) {
  for (const auto& [long_form, short_form] : kShortForms) {
    for (std::string& word : words) {
      const std::size_t at = word.find(long_form);
      if (at != std::string::npos && Length(word.substr(at + long_form.size())) <= 1)
        word.replace(at, long_form.size(), short_form);
    }
    if (std::string text = FillLines(words); !text.empty()) return text;
  }
  return "";
}

// The three lines whose longest is shortest, however long that is.
std::string EvenLines(std::span<const std::string> words) {
  if (words.size() < kLines) return base::Join(words, " ");
  std::vector<std::size_t> starts = {0}; // where each word begins on one long line, and where one more would
  for (const std::string& word : words) starts.push_back(starts.back() + Length(word) + 1);
  std::size_t best = SIZE_MAX, second = 0, third = 0;
  for (std::size_t i = 1; i < words.size(); ++i) {
    for (std::size_t j = i + 1; j < words.size(); ++j) {
      const std::size_t longest = std::max({starts[i], starts[j] - starts[i], starts.back() - starts[j]});
      if (longest < best) best = longest, second = i, third = j;
    }
  }
  const std::array lines = {base::Join(words.first(second), " "),
                            base::Join(words.subspan(second, third - second), " "),
                            base::Join(words.subspan(third), " ")};
  return base::Join(lines, kBreak);
}

struct Plan {
  std::uint32_t item = 0;
  std::uint32_t id = 0; // the number of the item's description
  std::string text;
  bool rewritten = false; // made from the move's own description, which the item can show in its place
};

// Gives up the longest rewritten texts until the rest fits. False when it never does.
bool FitBudget(std::vector<Plan>& plans, std::size_t budget) {
  const auto gain = [](const Plan& plan) { return plan.rewritten ? plan.text.size() : 0; };
  while (true) {
    std::size_t size = 0;
    for (const Plan& plan : plans) size += EncodedSize(plan.text);
    if (size <= budget) return true;
    Plan& longest = *std::ranges::max_element(plans, {}, gain);
    if (gain(longest) == 0) return false;
    longest.text.clear();
  }
}

} // namespace

std::string FitLines(std::string description) {
  Unbreak(description);
  if (description.find('{') != std::string::npos) return "";
  Words words;
  std::istringstream in(description);
  for (std::string word; std::getline(in, word, ' ');) {
    if (!word.empty()) words.push_back(word);
  }
  std::string text = FillLines(words);
  if (text.empty()) text = FillShortened(words);
  return text.empty() ? EvenLines(words) : text;
}

void TmTexts(const Run& run, const TmMoves& moves) {
  const Tables& tables = run.tables;
  std::vector<Plan> plans;
  std::size_t budget = 0;
  for (const std::uint32_t machine : moves.machines) {
    const std::uint32_t item = moves.machineItem.at(machine), id = tables.Get(kItemTable, item, "doc");
    const std::string old = tables.Text(id);
    if (id == 0 || old.empty() || std::ranges::count(plans, id, &Plan::id) != 0) return;
    budget += EncodedSize(old);
    const std::uint32_t move = run.Current(kMachineTable, machine, "wazaID");
    const bool rewritten = !moves.machineDoc.contains(move);
    const std::string text = tables.Text(TmDescription(tables, moves, move));
    plans.push_back({item, id, rewritten ? FitLines(text) : text, rewritten});
  }
  if (!FitBudget(plans, budget)) return;
  for (const Plan& plan : plans) {
    run.result.texts[plan.id] = plan.text;
    if (!plan.text.empty()) run.result.textItems.insert(plan.item);
  }
}

} // namespace zorv::randomizer
