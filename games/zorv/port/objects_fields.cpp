/*
 * Each read looks up one member of a JSON object, checks its kind and range, and either sets the
 * output or adds a message to a shared list of problems. A lookup also records its key, so that
 * `Finish` can tell unknown members from known ones; it must therefore come after the reads. If
 * the value is no object at all, the constructor reports that once and the later calls do nothing.
 */
#include "games/zorv/port/objects_fields.h"

#include "base/text.h"

#include <cmath>

namespace zorv::objects {

using engine::json::Value;

void Ctx::Say(const Value& at, const std::string& text) const {
  problems_.push_back("line " + std::to_string(at.line) + ": " + text);
}

// Keeps references to the object and the context, so both must outlive this reader.
Fields::Fields(const Value& object, const Ctx& ctx, std::string what)
    : object_(object), ctx_(ctx), what_(std::move(what)), ok_(object.kind == Value::Object) {
  if (!ok_) ctx_.Say(object_, what_ + " must be an object { ... }");
}

const Value* Fields::Find(const std::string& key) {
  if (!ok_) return nullptr;
  // The key is recorded even when the member is missing, and asking twice does no harm.
  seen_.insert(key);
  return engine::json::Find(object_, key);
}

void Fields::Bool(const std::string& key, bool& out) {
  const Value* value = Find(key);
  if (value == nullptr) return;
  if (value->kind == Value::Bool) {
    out = value->boolean;
  } else {
    ctx_.Say(*value, what_ + " \"" + key + "\" must be true or false");
  }
}

bool Fields::Text(const std::string& key, std::string& out) {
  const Value* value = Find(key);
  if (value == nullptr) return false;
  if (value->kind == Value::String) {
    out = value->text;
    return true;
  }
  ctx_.Say(*value, what_ + " \"" + key + "\" must be text in quotes");
  return false;
}

bool Fields::Whole(const std::string& key, std::int64_t& out, std::int64_t min, std::int64_t max) {
  const Value* value = Find(key);
  if (value == nullptr) return false;
  // `integer` is tested before it is read: a number without one, such as 2.5, is refused even when
  // it lies between the limits.
  if (value->kind == Value::Number && value->integer && *value->integer >= min && *value->integer <= max) {
    out = *value->integer;
    return true;
  }
  ctx_.Say(*value, what_ + " \"" + key + "\" must be a whole number from " + std::to_string(min) + " to " +
                       std::to_string(max));
  return false;
}

bool Fields::Number(const std::string& key, double& out, double min, double max) {
  const Value* value = Find(key);
  if (value == nullptr) return false;
  if (value->kind == Value::Number && value->number >= min && value->number <= max) {
    out = value->number;
    return true;
  }
  ctx_.Say(*value, what_ + " \"" + key + "\" must be a number from " + NumberText(min) + " to " + NumberText(max));
  return false;
}

void Fields::Finish() const {
  if (!ok_) return;
  for (const std::string& key : object_.keys) {
    if (seen_.contains(key)) continue;
    ctx_.Say(object_.members.find(key)->second,
             what_ + " has \"" + key + "\", which is not a field (a typo?); ignored");
  }
}

std::string NumberText(double number) {
  // `%g` would write 1000000 as 1e+06, so whole numbers go through an integer. The size limit
  // keeps the cast within 64 bits.
  const bool whole = number == std::trunc(number) && std::fabs(number) < 1e15;
  return whole ? std::to_string(static_cast<std::int64_t>(number)) : base::Fmt("%g", number);
}

} // namespace zorv::objects
