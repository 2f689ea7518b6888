// Compares what a text says in English.
#pragma once

#include <gmock/gmock.h>

namespace zorv {

MATCHER_P(Says, words, "") { return testing::ExplainMatchResult(words, arg.English(), result_listener); }

} // namespace zorv
