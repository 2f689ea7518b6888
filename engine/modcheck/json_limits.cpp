#include "engine/modcheck/contents.h"
#include "engine/modcheck/shared.h"

namespace engine::modcheck {

bool CheckJsonLimits(const std::string& path, std::string_view text, const SafetyLimits& limits, Report& report) {
  std::int32_t line = 0;
  const auto refuse = [&](const char* code, std::string reason) {
    report.Unsafe(Severity::problem, code, path, line, std::move(reason));
    return false;
  };
  if (text.size() > limits.max_json_bytes) {
    return refuse("json-too-big", Fmt("this JSON file is %zu KB; the most the port reads is %zu KB", text.size() >> 10,
                                      static_cast<std::size_t>(limits.max_json_bytes >> 10)));
  }

  line = 1;
  std::int32_t depth = 0;
  bool in_quotes = false;
  for (std::size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    if (c == '\n') ++line;
    if (c == '\0') return refuse("json-binary", "this file holds a zero byte: it is not text");
    if (c == '"') {
      in_quotes = !in_quotes;
    } else if (in_quotes) {
      if (c == '\\') ++i;
    } else if (c == '[' || c == '{') {
      if (depth >= limits.max_json_depth) {
        return refuse("json-too-deep", Fmt("blocks are nested more than %d deep", limits.max_json_depth));
      }
      ++depth;
    } else if (c == ']' || c == '}') {
      --depth;
    }
  }
  return true;
}

} // namespace engine::modcheck
