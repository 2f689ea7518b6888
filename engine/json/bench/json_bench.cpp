// Times the JSON reader beside nlohmann-json on the same file of data changes.
#include "engine/json/json.h"
#include "testkit/bench.h"

#include <nlohmann/json.hpp>

namespace {

std::string DataFile() {
  std::string text = "{\n";
  for (int table = 0; table < 20; ++table) {
    text += "  \"table_" + std::to_string(table) + "\": {\n";
    for (int row = 0; row < 1000; ++row) {
      text += "    \"#" + std::to_string(row) + "\": {\"power\": " + std::to_string(row % 256) +
              ", \"accuracy\": 100, \"types\": [1, null, \"Fire\"], \"name\": \"Tail\\u0020Whip\"},\n";
    }
    text += "    \"last\": {}\n  },\n";
  }
  return text + "  \"format\": 1\n}\n";
}

} // namespace

int main() {
  const std::string text = DataFile();
  const double ours = testkit::BestSeconds([&] {
    engine::json::Reader reader{text};
    engine::json::Value value;
    if (!reader.Document(value)) std::abort();
  });
  const double theirs = testkit::BestSeconds([&] {
    if (nlohmann::json::parse(text).size() != 21) std::abort();
  });
  std::printf("%.0f MB/s\n", static_cast<double>(text.size()) / ours / 1e6);
  testkit::ExpectAtMost("json reading / nlohmann-json", ours / theirs, 3.0);
}
