// Checks the shape of data files: what can be told without the tables of a disc.
#include "base/text.h"
#include "engine/json/json.h"
#include "engine/modcheck/internal.h"
#include "engine/modcheck/shared.h"
#include "engine/mods/notice.h"

#include <algorithm>
#include <cmath>

namespace engine::modcheck {
namespace {

using engine::json::Value;
using mods::Shown;

constexpr std::size_t kLongestMessage = 4000;
constexpr std::size_t kMostTablesNamed = 100;

std::string Quoted(std::string_view name) { return "\"" + Shown(name) + "\""; }

bool IsMessageNumber(std::string_view key) {
  if (key.starts_with('#')) key.remove_prefix(1);
  const bool is_hex = key.starts_with("0x") || key.starts_with("0X");
  if (is_hex) key.remove_prefix(2);
  const char* const digits = is_hex ? "0123456789abcdefABCDEF" : "0123456789";
  return !key.empty() && key.find_first_not_of(digits) == std::string_view::npos;
}

std::string NumberText(double number) {
  const bool is_plain = std::abs(number) < 1e15 && number == std::floor(number);
  return is_plain ? Fmt("%.0f", number) : Fmt("%g", number);
}

class DataFileCheck {
public:
  DataFileCheck(const GameRules* rules, Report& report, const std::string& path, DataSummary& summary)
      : rules_(rules), report_(report), path_(path), summary_(summary) {}

  void Run(std::string_view text) {
    engine::json::Reader reader{text};
    Value top;
    if (!reader.Document(top)) {
      std::string message;
      const std::int32_t line = SplitReaderError(reader.error, message);
      return report_.Problem("data-json", path_, line,
                             "this data file is not valid JSON: " + message + " (the game uses none of it)");
    }
    if (!IsBlock(top, "data-shape", "a data file must be one { ... } block with tables in it")) return;
    ForEach(top, [&](const std::string& key, const Value& value) {
      if (key == "add") return CheckAdded(value);
      if (key == "text") return CheckMessages(value);
      if (key == "format") return CheckFormat(value);
      CheckTable(key, value);
    });
  }

private:
  void Problem(const char* code, const Value& value, std::string text) {
    report_.Problem(code, path_, static_cast<std::int32_t>(value.line), std::move(text));
  }

  bool IsBlock(const Value& value, const char* code, const std::string& otherwise) {
    if (value.kind == Value::Object) return true;
    Problem(code, value, otherwise);
    return false;
  }

  // Visits the members in the order of the file. A "_" begins the author's own remarks, which are passed over.
  static void ForEach(const Value& block, const auto& visit) {
    for (const std::string& key : block.keys) {
      if (!key.empty() && key[0] != '_') visit(key, *engine::json::Find(block, key));
    }
  }

  void CheckFormat(const Value& value) {
    if (value.kind == Value::Number && value.number <= 1) return;
    Problem("data-format", value, "\"format\" says the file is made for a newer version of the port");
  }

  void CheckTable(const std::string& table, const Value& entries) {
    summary_.changes_tables = true;
    if (!IsBlock(entries, "data-table",
                 Quoted(table) + " must be a { ... } block of entries, like { \"#1\": { ... } }")) {
      return;
    }
    ForEach(entries, [&](const std::string& name, const Value& fields) {
      if (!IsBlock(fields, "data-entry",
                   Quoted(name) + " in " + Quoted(table) +
                       " must be a { ... } block of fields, like { \"field\": 5 }")) {
        return;
      }
      ForEach(fields, [&](const std::string& field, const Value& value) {
        CheckFieldValue(Quoted(field) + " of " + Quoted(name), value, false);
      });
    });
  }

  void CheckMessages(const Value& messages) {
    summary_.changes_text = true;
    if (!IsBlock(messages, "data-text",
                 "\"text\" must be a { ... } block of messages, like { \"#1234\": \"new words\" }")) {
      return;
    }
    ForEach(messages, [&](const std::string& key, const Value& value) {
      if (IsMessageNumber(key)) return CheckTextValue("message " + Shown(key), value);
      Problem("data-text-key", value, "messages are named by number, like \"#1234\" (not " + Quoted(key) + ")");
    });
  }

  void CheckAdded(const Value& tables) {
    constexpr std::string_view kStoryTables[] = {"flags", "flag", "flag_data", "floors", "floor", "floordata"};
    summary_.adds_rows = true;
    if (!IsBlock(tables, "data-add",
                 "\"add\" must be a { ... } block of tables, like { \"vorling\": { \"Name\": { ... } } }")) {
      return;
    }
    ForEach(tables, [&](const std::string& table, const Value& rows) {
      if (summary_.added_tables.size() < kMostTablesNamed) summary_.added_tables.insert(Shown(table));
      if (std::find(std::begin(kStoryTables), std::end(kStoryTables), table) != std::end(kStoryTables)) {
        summary_.adds_story = true;
      }
      if (!IsBlock(rows, "data-add",
                   Quoted(table) +
                       " must be a { ... } block of new rows, like { \"Name\": { \"copy\": \"Mossling\" } }")) {
        return;
      }
      ForEach(rows, [&](const std::string& name, const Value& row) { CheckNewRow(name, row); });
    });
  }

  void CheckNewRow(const std::string& name, const Value& row) {
    if (!IsBlock(row, "data-add",
                 "the new row " + Quoted(name) + " must be a { ... } block, like { \"copy\": \"Mossling\", ... }")) {
      return;
    }
    ForEach(row, [&](const std::string& field, const Value& value) {
      if (field == "copy") {
        if (value.kind == Value::Number || value.kind == Value::String) return;
        return Problem("data-add", value, "\"copy\" must be the name or number of the row to start from");
      }
      if (field == "text") return CheckTextsOfRow(name, value);
      CheckFieldValue(Quoted(field) + " of the new row " + Quoted(name), value, false);
    });
  }

  void CheckTextsOfRow(const std::string& row, const Value& texts) {
    if (!IsBlock(texts, "data-add", "\"text\" of the new row must be a { ... } block, like { \"name\": \"words\" }")) {
      return;
    }
    ForEach(texts, [&](const std::string& key, const Value& value) {
      CheckTextValue("the text " + Quoted(key) + " of " + Quoted(row), value);
    });
  }

  void CheckFieldValue(const std::string& label, const Value& value, bool in_list) {
    constexpr double kMost = 4294967295;
    switch (value.kind) {
    case Value::Bool:
    case Value::String:
      return;
    case Value::Null:
      if (in_list) return;
      return Problem("data-value", value,
                     label + " is null; only a list may have null in it (to leave a value as it is)");
    case Value::Number:
      if (value.number >= 0 && value.number <= kMost && value.number == std::floor(value.number)) return;
      return Problem("data-number", value,
                     label + " is " + NumberText(value.number) +
                         ": table numbers are whole numbers from 0 to 4294967295 (a field's own limit is checked with "
                         "a disc)");
    case Value::Array:
      if (in_list) return Problem("data-value", value, label + " has a list inside a list");
      for (const Value& item : value.items) CheckFieldValue(label, item, true);
      return;
    case Value::Object:
      return Problem("data-value", value,
                     label + " is a { ... } block; a field takes a number, a name in quotes or a list");
    }
  }

  void CheckTextValue(const std::string& label, const Value& value) {
    if (value.kind != Value::String) return Problem("data-text", value, label + " needs its new text in quotes");
    if (value.text.size() > kLongestMessage) {
      return Problem("data-text-long", value,
                     Fmt("%s is %zu characters long; no game message is that long", label.c_str(), value.text.size()));
    }
    std::string reason;
    if (rules_ != nullptr && rules_->check_text && !rules_->check_text(value.text, reason)) {
      Problem("data-text", value, label + ": " + reason);
    }
  }

  const GameRules* rules_;
  Report& report_;
  const std::string& path_;
  DataSummary& summary_;
};

} // namespace

void CheckDataFile(const GameRules* rules, Report& report, const std::string& path, std::string_view text,
                   DataSummary& summary) {
  DataFileCheck(rules, report, path, summary).Run(text);
}

} // namespace engine::modcheck
