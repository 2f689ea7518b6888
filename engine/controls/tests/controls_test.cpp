// Tests tokens and their lists, labels, the choice of a controller and the adapter's errors.
#include "engine/controls/controllers.h"
#include "engine/controls/gc_adapter.h"
#include "engine/controls/labels.h"

#include <gtest/gtest.h>

namespace engine::controls {
namespace {

// Both ids have 32 hexadecimal digits, the length that ParseChoice insists on.
constexpr const char* kModelX = "030000005e0400008e02000000000000";
constexpr const char* kModelY = "030000004c050000cc09000000000000";

TEST(Tokens, EveryKeyAndPadInputReadsBackFromItsToken) {
  int keys = 0;
  for (std::uint16_t code = 0; code < 512; ++code) {
    const std::string token = InputToken(Key(code));
    // Codes without a name are skipped, so the count after the loop is what notices a key that has
    // lost its token.
    if (token == "none") continue;
    EXPECT_EQ(ParseKeyToken(token), Key(code)) << token;
    ++keys;
  }
  EXPECT_EQ(keys, 97);

  // Triggers move one way only and are listed with +1 alone; the four stick axes below take both
  // directions.
  std::vector<Input> inputs = {Axis(4, +1), Axis(5, +1)};
  for (std::uint16_t i = 0; i < kPadButtonCount; ++i) inputs.push_back(Button(i));
  for (std::uint16_t i = 0; i < 4; ++i) inputs.insert(inputs.end(), {Axis(i, -1), Axis(i, +1), Label(FaceLabel(i))});
  for (const Input& input : inputs) EXPECT_EQ(ParsePadToken(InputToken(input)), input) << InputToken(input);

  // The first names a trigger pulled backwards, the second a button past the last one, the third a
  // key without a token, and the last nothing at all.
  for (const Input& nameless : {Axis(4, -1), Button(26), Key(100), Input{}}) EXPECT_EQ(InputToken(nameless), "none");
}

TEST(Tokens, ListsAreReadStrictlyAndWrittenOneWay) {
  struct Case {
    const char* text;
    const char* as_keys; // null when the list is refused
    const char* as_pads;
  };
  // Blanks around tokens are dropped and repeats fold into one. "none" must stand alone, "default"
  // is a word for pads only, and capitals or empty places between commas refuse the whole list.
  // "x" and "a" are valid on both sides, as keys and as face letters, while "z" is only a key.
  for (const Case& c : {Case{" x ,\tz ", "x, z", nullptr},
                        {"x, x", "x", "x"},
                        {"a", "a", "a"},
                        {"lshoulder,rshoulder , start", nullptr, "lshoulder, rshoulder, start"},
                        {" none ", "none", "none"},
                        {"default", nullptr, "default"},
                        {"none, x", nullptr, nullptr},
                        {"x,,y", nullptr, nullptr},
                        {",x", nullptr, nullptr},
                        {"x,", nullptr, nullptr},
                        {"", nullptr, nullptr},
                        {" \t", nullptr, nullptr},
                        {"X", nullptr, nullptr}}) {
    // Both lists start filled to show that a refused text does not leave the old contents: keys
    // end up as "none" and pads as "default".
    InputList keys = {Key(4)};
    EXPECT_EQ(ParseKeyList(c.text, keys), c.as_keys != nullptr) << c.text;
    EXPECT_EQ(KeyListText(keys), c.as_keys != nullptr ? c.as_keys : "none") << c.text;
    PadList pads = InputList{Button(0)};
    EXPECT_EQ(ParsePadList(c.text, pads), c.as_pads != nullptr) << c.text;
    EXPECT_EQ(PadListText(pads), c.as_pads != nullptr ? c.as_pads : "default") << c.text;
  }
}

TEST(Labels, NameInputsAsTheControllerDoes) {
  struct Case {
    Input input;
    Device device;
    ButtonLabel label;
  };
  // The id is a prefix for the kind of device and the text in lower case, with blanks as
  // underscores and a hyphen spelt "minus", so "D-pad Up" becomes "xbox_dminuspad_up". A key
  // without a name falls back to its number, while a button past the last one gives two empty
  // texts.
  for (const auto& [input, device, label] :
       {Case{Key(225), Device::kXbox, {"Left Shift", "key_lshift"}},
        {Key(100), Device::kKeyboard, {"Key 100", "key_100"}},
        {Button(0), Device::kPlayStation, {"Cross", "ps_cross"}},
        {Button(0), Device::kSwitch, {"B", "switch_b"}},
        {Button(11), Device::kXbox, {"D-pad Up", "xbox_dminuspad_up"}},
        {Button(22), Device::kGameCube, {"L", "gc_l"}},
        {Button(4), Device::kNsoGameCube, {"Z", "gc_z"}},
        {Button(25), Device::kGeneric, {"Misc 6", "pad_misc_6"}},
        {Axis(1, -1), Device::kXbox, {"Left stick up", "xbox_left_stick_up"}},
        {Axis(2, +1), Device::kGameCube, {"C-stick right", "gc_cminusstick_right"}},
        {Axis(4, +1), Device::kSwitch, {"ZL", "switch_zl"}},
        {Label(FaceLabel::kX), Device::kSwitch, {"X", "switch_x"}},
        {Label(FaceLabel::kX), Device::kXbox, {"X", "xbox_x"}},
        {Button(26), Device::kXbox, {}},
        {Input{}, Device::kXbox, {}}}) {
    EXPECT_EQ(InputLabel(input, device), label) << label.text;
  }
  // The second port has no keys by default but does have the standard pad buttons, so B has a name
  // on a pad and none on the keyboard.
  const PortMap second = DefaultPort(1);
  EXPECT_EQ(GcInputLabel(second, GcInput::kB, Device::kPlayStation).text, "Circle");
  EXPECT_EQ(GcInputLabel(second, GcInput::kB, Device::kKeyboard).text, "");
}

TEST(Controllers, AChoiceIsOneLineOfText) {
  const std::string x = kModelX;
  ControllerChoice choice;
  // The id is put into lower case and blanks around the parts go. Only the first bar divides, so
  // the second one belongs to the name.
  ASSERT_TRUE(ParseChoice(" 030000005E0400008E02000000000000#1 | Pad | two ", choice));
  EXPECT_EQ(choice, (ControllerChoice{ControllerChoice::Mode::kPad, x, 1, "Pad | two"}));
  EXPECT_EQ(ChoiceText(choice), x + "#1|Pad | two");
  // Index 0 is the default and is left out when written. The name from the parse before must be
  // gone as well.
  ASSERT_TRUE(ParseChoice(x + "#0", choice));
  EXPECT_EQ(ChoiceText(choice), x);
  // A line break in a name would split the line, so the writer turns it into a blank and trims the
  // ends.
  choice.name = " USB\nPad \n";
  EXPECT_EQ(ChoiceText(choice), x + "|USB Pad");
  for (const char* word : {"auto", "none"}) {
    ASSERT_TRUE(ParseChoice(std::string(" ") + word + "\t", choice));
    EXPECT_EQ(ChoiceText(choice), word);
  }

  // Unlike the key and pad lists, a refused choice keeps its old value. Refused here are a
  // missing, three-digit or non-numeric index, a blank before the "#", an id that is too long, too
  // short or not hexadecimal, and a line break in the name.
  const ControllerChoice before = choice;
  for (const std::string& wrong : {std::string(), std::string("Auto"), std::string("|Pad"), x + "#", x + "#123",
                                   x + "#x", x + " #1", x + "0", x.substr(1), x.substr(1) + "g", x + "|a\nb"}) {
    EXPECT_FALSE(ParseChoice(wrong, choice)) << wrong;
    EXPECT_EQ(choice, before);
  }
}

TEST(Controllers, ParticularChoicesGoBeforeAutomaticOnes) {
  const ConnectedPad x{kModelX, "X"}, y{kModelY, "Y"};
  const ControllerChoice automatic, none = DefaultChoice(1);
  const auto pad = [](const char* model, int index) {
    return ControllerChoice{ControllerChoice::Mode::kPad, model, index, {}};
  };
  using Assigned = std::array<int, 4>;
  // Each result is an index into the connected pads, or -1 for no pad. The second automatic port
  // goes without, as both pads are taken.
  EXPECT_EQ(AssignControllers({pad(kModelX, 0), automatic, automatic, none}, {x, y}), (Assigned{0, 1, -1, -1}));
  // Port 1 names its pad and is served first, so the automatic port 0 gets the other one although
  // it comes earlier.
  EXPECT_EQ(AssignControllers({automatic, pad(kModelY, 0), none, none}, {y, x}), (Assigned{1, 0, -1, -1}));
  // One pad is never shared: two ports ask for the first of this model, and the later one gets
  // none.
  EXPECT_EQ(AssignControllers({pad(kModelX, 0), pad(kModelX, 0), none, none}, {x, y}), (Assigned{0, -1, -1, -1}));
  // Index 1 means the second pad of the same model, which is at place 2 in the list; the automatic
  // port takes what is left between them.
  EXPECT_EQ(AssignControllers({pad(kModelX, 0), pad(kModelX, 1), none, automatic}, {x, y, x}), (Assigned{0, 2, -1, 1}));
}

TEST(Controllers, AnAutomaticPortLeavesAHandheldsOwnControls) {
  // The second name merely contains the handheld's, and that must not make it a built-in pad.
  const ConnectedPad deck{kModelX, "Steam Deck Controller"}, other{kModelY, "My Steam Deck"};
  // With no name to go by, the two numbers must be enough.
  const ConnectedPad by_number{kModelX, "", 0x28DE, 0x1205};
  EXPECT_TRUE(IsBuiltInPad(by_number));
  // A built-in pad is passed over for another one, unless the second argument points at it. Where
  // the list has only built-in pads, or none, the answer is -1.
  EXPECT_EQ(PreferredAutoPad({deck, other}, -1), 1);
  EXPECT_EQ(PreferredAutoPad({deck, other}, 0), 0);
  EXPECT_EQ(PreferredAutoPad({deck, by_number}, 2), -1);
  EXPECT_EQ(PreferredAutoPad({other, other}, -1), -1);
  EXPECT_EQ(PreferredAutoPad({deck}, 0), -1);
  PortChoices choices = {DefaultChoice(0), DefaultChoice(1), DefaultChoice(2), DefaultChoice(3)};
  // Only port 0 is automatic by default; a second automatic port turns this off.
  EXPECT_TRUE(AutoFollowsPresses(choices));
  choices[3].mode = ControllerChoice::Mode::kAuto;
  EXPECT_FALSE(AutoFollowsPresses(choices));
}

TEST(Adapter, ErrorsOfTheOpeningTellWhatIsWrong) {
  using enum AdapterState;
  EXPECT_EQ(ClassifyOpenError(0, false, false), kWorking);
  EXPECT_EQ(ClassifyOpenError(-3, false, false), kNoPermission);
  // The flags matter only to certain codes: the last one turns -3 from a lack of permission into a
  // busy adapter, and -12 needs the first one to mean a missing driver. With -1 neither changes
  // anything.
  EXPECT_EQ(ClassifyOpenError(-3, false, true), kBusy);
  EXPECT_EQ(ClassifyOpenError(-12, true, false), kNoDriver);
  EXPECT_EQ(ClassifyOpenError(-12, false, false), kOtherError);
  EXPECT_EQ(ClassifyOpenError(-6, false, false), kBusy);
  EXPECT_EQ(ClassifyOpenError(-1, true, true), kOtherError);
  // Whatever is plugged in here, a second look must tell the same.
  EXPECT_EQ(ProbeGameCubeAdapter().state, ProbeGameCubeAdapter().state);
}

} // namespace
} // namespace engine::controls
