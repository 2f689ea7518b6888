/*
 * Answers C callers from the process-wide registry that Global gives. The slot functions look an
 * id up through Find and hand out the address of the published value, so a caller can keep reading
 * it without another lookup. The text functions build a string and pass it through CopyOut.
 */
#include "engine/settings/c_interface.h"

#include "engine/settings/settings.h"

namespace {

using engine::settings::Global;
using engine::settings::Registry;
using engine::settings::Type;

const Registry::Entry* Find(const char* id) {
  const std::size_t i = Global().Find(id);
  return i == engine::settings::npos ? nullptr : &Global().entries[i];
}

std::size_t CopyOut(const std::string& text, char* buffer, std::size_t size) {
  // Keeps one byte for the closing zero: with size 4, "abcdef" becomes "abc" and 6 is returned,
  // which tells the caller that it was cut.
  if (buffer != nullptr && size > 0) buffer[text.copy(buffer, size - 1)] = '\0';
  return text.size();
}

} // namespace

const std::int32_t* EngineSettings_IntSlot(const char* id) {
  const Registry::Entry* const entry = Find(id);
  // On/off, whole-number and choice settings all keep their value in `i`; a choice is stored as
  // its index.
  const bool is_number = entry != nullptr && entry->def.type != Type::kFloat && entry->def.type != Type::kText;
  return is_number ? &entry->published.i : nullptr;
}

const float* EngineSettings_FloatSlot(const char* id) {
  const Registry::Entry* const entry = Find(id);
  return entry != nullptr && entry->def.type == Type::kFloat ? &entry->published.f : nullptr;
}

int EngineSettings_ChoiceIndex(const char* id, const char* choice) { return Global().ChoiceIndex(id, choice); }

int EngineSettings_IsOriginal() { return Global().is_original; }

std::size_t EngineSettings_Summary(char* buffer, std::size_t size) { return CopyOut(Global().Summary(), buffer, size); }

std::size_t EngineSettings_ReplayText(char* buffer, std::size_t size) {
  return CopyOut(Global().ReplayText(), buffer, size);
}
