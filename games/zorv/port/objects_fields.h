// Reads the members of one JSON object, and says what is wrong with them.
#pragma once

#include "engine/json/json.h"

#include <cstdint>
#include <set>
#include <string>
#include <vector>

namespace zorv::objects {

class Ctx {
public:
  explicit Ctx(std::vector<std::string>& problems) : problems_(problems) {}

  // Adds the text, with the value's line in front.
  void Say(const engine::json::Value& at, const std::string& text) const;

private:
  std::vector<std::string>& problems_;
};

// Members that are missing or wrong leave the output as it is. `what` names the object in messages, as in "a person".
class Fields {
public:
  Fields(const engine::json::Value& object, const Ctx& ctx, std::string what);

  bool ok() const { return ok_; }

  // The member, or null. Asked members are known: `Finish` says nothing about them.
  const engine::json::Value* Find(const std::string& key);

  void Bool(const std::string& key, bool& out);
  // This and the next two return true when they set the output. Both limits are allowed.
  bool Text(const std::string& key, std::string& out);
  bool Whole(const std::string& key, std::int64_t& out, std::int64_t min, std::int64_t max);
  bool Number(const std::string& key, double& out, double min, double max);

  // Names the members that nobody asked for.
  void Finish() const;

private:
  const engine::json::Value& object_;
  const Ctx& ctx_;
  std::string what_;
  bool ok_;
  std::set<std::string, std::less<>> seen_;
};

// Writes a whole number without a decimal point.
std::string NumberText(double number);

} // namespace zorv::objects
