// The SHA-1 digests by which the suite knows the discs that it supports, as 40 lower-case hexadecimal digits.
//
// They are values of the build; without others they are those of the made-up discs that the tests use.
#pragma once

namespace zorv::data {

struct KnownDisc {
  const char* disc = "";         // the whole content
  const char* main_program = ""; // main.dol
};

extern const KnownDisc kOriginalDisc; // the American edition of the game
extern const KnownDisc kTessivDisc;   // the game derived from it

} // namespace zorv::data
