/*
 * Flattens keyboard and gamepad maps into lists of bindings, then works out the port's state from
 * such a list and the raw inputs. Both resolvers walk the GameCube inputs in step with kDrives and
 * may add several bindings for one physical input. Evaluate asks TargetValue for one target after
 * another, and each call scans the whole list. Evaluation looks at no map, so a changed map has no
 * effect until it is resolved again.
 */
#include "engine/controls/bindings.h"

#include <algorithm>
#include <cmath>

namespace engine::controls {
namespace {

constexpr float kHalfWay = 0.5F;
constexpr int kStickEnd = 127;
constexpr std::uint8_t kClickedTrigger = 180;

// Says what a GameCube input drives, with the sign of a stick direction.
struct Drive {
  Target target;
  float sign = 1;
};
// Indexed by GcInput, so the rows must stay in that enum's order. The two directions of a stick
// axis are separate inputs that share a target and differ in sign.
constexpr std::array<Drive, kGcInputCount> kDrives = {{
    {Target::kA},         {Target::kB},          {Target::kX},          {Target::kY},          {Target::kZ},
    {Target::kL},         {Target::kR},          {Target::kStart},      {Target::kUp},         {Target::kDown},
    {Target::kLeft},      {Target::kRight},      {Target::kLeftY, +1},  {Target::kLeftY, -1},  {Target::kLeftX, -1},
    {Target::kLeftX, +1}, {Target::kRightY, +1}, {Target::kRightY, -1}, {Target::kRightX, -1}, {Target::kRightX, +1},
}};

// Answers the right trigger for everything but kL, so callers check IsTrigger first.
Target PullOf(Target click) { return click == Target::kL ? Target::kTriggerL : Target::kTriggerR; }
bool IsTrigger(Target target) { return target == Target::kL || target == Target::kR; }
bool IsMainStick(Target target) { return target == Target::kLeftX || target == Target::kLeftY; }

// Axes 0 and 1 belong to the left stick, 2 and 3 to the right one. Later axes, the triggers, get
// no deadzone from the map.
float DeadzoneOf(const GamepadMap& map, const Input& input) {
  if (input.kind != InputKind::kAxis) return 0;
  if (input.code <= 1) return map.left_stick_deadzone;
  return input.code <= 3 ? map.right_stick_deadzone : 0;
}

// A button code beyond the array counts as not held, and so does any kind other than key and
// button.
bool IsHeld(const Input& input, const RawInputs& raw) {
  if (input.kind == InputKind::kKey) return std::ranges::find(raw.keys, input.code) != raw.keys.end();
  return input.kind == InputKind::kButton && input.code < raw.buttons.size() && raw.buttons[input.code];
}

// Tells how far an input is pressed, pushed or pulled.
float ValueOf(const Input& input, const RawInputs& raw) {
  if (input.kind != InputKind::kAxis) return IsHeld(input, raw) ? 1.0F : 0.0F;
  if (input.code >= raw.axes.size()) return 0;
  const float value = raw.axes[input.code];
  // Direction 0 keeps the signed value. Otherwise one half of the axis counts: -0.6 gives 0.6 for
  // direction -1 and 0 for direction +1.
  if (input.direction == 0) return value;
  return std::max(input.direction > 0 ? value : -value, 0.0F);
}

bool ModifierAllows(const Input& modifier, const RawInputs& raw) {
  if (modifier.kind == InputKind::kNone) return true;
  return ValueOf(modifier, raw) >= kHalfWay;
}

// Takes -1 to 1, the range TargetValue keeps to, and gives -127 to 127. Halves round away from
// zero: 0.5 gives 63.5 and so 64.
std::int8_t StickByte(float value) { return static_cast<std::int8_t>(std::lround(value * kStickEnd)); }

} // namespace

std::uint16_t ButtonBit(Target target) {
  switch (target) {
  case Target::kLeft:
    return 0x0001;
  case Target::kRight:
    return 0x0002;
  case Target::kDown:
    return 0x0004;
  case Target::kUp:
    return 0x0008;
  case Target::kZ:
    return 0x0010;
  case Target::kR:
    return 0x0020;
  case Target::kL:
    return 0x0040;
  case Target::kA:
    return 0x0100;
  case Target::kB:
    return 0x0200;
  case Target::kX:
    return 0x0400;
  case Target::kY:
    return 0x0800;
  case Target::kStart:
    return 0x1000;
  default:
    return 0;
  }
}

std::vector<Binding> ResolveKeyboard(const KeyboardMap& map) {
  std::vector<Binding> bindings;
  // The share of the tilt that walking takes away: a walk tilt of 60 gives 0.4. At 100 or more
  // nothing is lost, and no walk bindings are made.
  const float walk_loss = 1.0F - static_cast<float>(std::clamp(map.walk_tilt, 0, 100)) / 100.0F;
  const bool walks = map.walk.kind == InputKind::kKey && walk_loss > 0;
  for (std::size_t i = 0; i < kGcInputCount; ++i) {
    const auto [target, sign] = kDrives[i];
    for (const Input& key : map.keys[i]) {
      if (key.kind != InputKind::kKey) continue;
      bindings.push_back({.input = key, .target = target, .scale = sign});
      // A key has no travel, so it gives the full pull along with the click. Evaluate still
      // reports kClickedTrigger for it, because the click is set.
      if (IsTrigger(target)) bindings.push_back({.input = key, .target = PullOf(target)});
      // While the walk key is held, this binding takes away what is more than the walk's tilt.
      if (IsMainStick(target) && walks) {
        // TargetValue adds this to the key's own binding. With a walk tilt of 60, upwards is 1 -
        // 0.4 = 0.6, which StickByte turns into 76.
        bindings.push_back({.input = key, .target = target, .scale = -sign * walk_loss, .modifier = map.walk});
      }
    }
  }
  return bindings;
}

std::vector<Binding> ResolveGamepad(const GamepadMap& map, Device device, bool derive_clicks) {
  std::vector<Binding> bindings;
  for (std::size_t i = 0; i < kGcInputCount; ++i) {
    const auto [target, sign] = kDrives[i];
    InputList inputs = PadInputs(map, static_cast<GcInput>(i), device);
    for (Input& input : inputs) {
      // Turns a face label into the button that carries it on this device. This changes the list
      // itself, so the search for a click below sees a button too.
      if (input.kind == InputKind::kLabel) input = Button(LabelPosition(static_cast<FaceLabel>(input.code), device));
      // An axis on L or R moves the analogue pull, while a button there presses the click.
      const bool pulls = IsTrigger(target) && input.kind == InputKind::kAxis;
      bindings.push_back({.input = input,
                          .target = pulls ? PullOf(target) : target,
                          .scale = sign,
                          .deadzone = DeadzoneOf(map, input)});
    }

    const bool has_click = std::ranges::any_of(inputs, [](const Input& in) { return in.kind == InputKind::kButton; });
    // Clicks are derived from the pull only if no button in the list already gives one.
    if (!IsTrigger(target) || !derive_clicks || has_click) continue;
    for (const Input& input : inputs) {
      // A second binding for the same input, aimed at the click. With `l_click` at 0.7, a pull of
      // 0.6 moves the trigger alone and 0.7 also presses L.
      bindings.push_back({.input = input,
                          .target = target,
                          .threshold = target == Target::kL ? map.l_click : map.r_click,
                          .deadzone = DeadzoneOf(map, input)});
    }
  }
  return bindings;
}

// Axis targets add up their bindings, so opposite directions cancel out. For a button, the first
// binding to reach its threshold decides, and the result is 1 or 0.
float TargetValue(const std::vector<Binding>& bindings, Target target, const RawInputs& raw) {
  float sum = 0;
  for (const Binding& binding : bindings) {
    if (binding.target != target || !ModifierAllows(binding.modifier, raw)) continue;
    float value = ValueOf(binding.input, raw);
    // A value equal to the deadzone still counts as 0, and so does NaN, since the comparison is
    // negated. Values above it are not rescaled: 0.25 with a deadzone of 0.2 stays 0.25.
    if (!(std::abs(value) > binding.deadzone)) value = 0;
    if (IsAxisTarget(target)) {
      sum += std::clamp(value * binding.scale, -1.0F, 1.0F);
    } else if (value >= binding.threshold && value != 0) {
      // A value of 0 never gets here, so a threshold of 0 does not press the button at rest.
      return 1;
    }
  }
  return std::clamp(sum, -1.0F, 1.0F);
}

PadState Evaluate(const std::vector<Binding>& bindings, const RawInputs& raw) {
  const auto value = [&](Target target) { return TargetValue(bindings, target, raw); };
  PadState state;
  // Relies on Target listing the buttons from kA on without gaps, with the axis targets after
  // them.
  for (Target target = Target::kA; !IsAxisTarget(target); target = static_cast<Target>(static_cast<int>(target) + 1)) {
    if (value(target) >= kHalfWay) state.buttons |= ButtonBit(target);
  }
  // Reads `state.buttons`, so the loop above has to run first. A click sets a fixed value whatever
  // the pull; without one, a pull of 0.5 gives 127.5 and so 128.
  const auto trigger = [&](Target click) {
    if ((state.buttons & ButtonBit(click)) != 0) return kClickedTrigger;
    return static_cast<std::uint8_t>(std::clamp(std::lround(value(PullOf(click)) * 255), 0L, 255L));
  };
  state.stick_x = StickByte(value(Target::kLeftX));
  state.stick_y = StickByte(value(Target::kLeftY));
  state.cstick_x = StickByte(value(Target::kRightX));
  state.cstick_y = StickByte(value(Target::kRightY));
  state.trigger_l = trigger(Target::kL);
  state.trigger_r = trigger(Target::kR);
  return state;
}

} // namespace engine::controls
