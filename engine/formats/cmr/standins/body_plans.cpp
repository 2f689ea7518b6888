#include "engine/formats/cmr/standins/body_plans.h"

#include "engine/formats/cmr/source/names.h"

#include <map>
#include <sstream>
#include <string>
#include <vector>

namespace cmr {
namespace {

struct BodyPlan {
  const char* creatures;
  const char* standins;
};

constexpr BodyPlan kBodyPlans[] = {
    // biped
    {"390-395 400-402 407-409 419 424 427 428 439-440 443-448 453 454 459-461 463-467 475 484 486",
     "7-9 25 26 56 57 62 66-68 106 107 124-126 143 150 158-160 214 237 248 254-260 280-282 287-289 296 297 307 308"},
    // quad
    {"387-389 399 403-405 410 411 417 418 431 432 434 435 449 450 470 471 473 483 485 492 493",
     "1-3 58 59 77 78 111 112 128 133-136 152-154 196 197 216 217 231 232 241 243-245 322 323 335"},
    // flyer
    {"396-398 414-416 430 441 468 469 472 488",
     "12 16-18 21 22 41 42 49 142 144-146 163 164 169 193 198 267 269 276 277 284 333 334 227 249 250 373 330"},
    // floater
    {"425 426 429 433 436 437 442 462 474 476-482 491",
     "92 93 200 201 355 356 358 337 338 343 344 351 109 110 81 82 374-376 385 386 151 251"},
    // arthropod
    {"451 452", "14 15 46 47 98 99 123 127 167 168 204 205 213 341 342 347 348"},
    // fish
    {"456-458 489 490", "118-121 129 170 171 211 223 224 318-321 339 349 350 366-370 72 73 90 91 116 117 226 340"},
    // blob
    {"406 412 413 420-423 455", "35 39 40 43-45 50 51 60 61 69-71 74 88 89 100 101 102 113 114 174 175 183 184 189 191 "
                                "192 194 195 273-275 285 286 298 316 317 331 332"},
    // serpent
    {"487", "23 24 95 130 147 148 208 336"},
};

std::vector<int> expand(const char* list) {
  std::vector<int> numbers;
  std::istringstream tokens(list);
  for (std::string token; tokens >> token;) {
    const std::size_t dash = token.find('-');
    const int last = leading_number(dash == token.npos ? token : token.substr(dash + 1));
    for (int number = leading_number(token); number <= last; ++number) numbers.push_back(number);
  }
  return numbers;
}

std::map<int, std::vector<int>> make_standins() {
  std::map<int, std::vector<int>> standins;
  for (const BodyPlan& plan : kBodyPlans) {
    for (const int creature : expand(plan.creatures)) standins[creature] = expand(plan.standins);
  }
  return standins;
}

} // namespace

std::span<const int> standin_candidates(int number) {
  static const std::map<int, std::vector<int>> standins = make_standins();
  const auto found = standins.find(number);
  if (found == standins.end()) return {};
  return found->second;
}

} // namespace cmr
