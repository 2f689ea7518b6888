/*
 * Keeps one Lua state per mod and runs script code through one protected call, `Run`, so that an
 * error ends that call and not the game. AddMod sets up the sandbox, then compiles and runs the
 * prelude and the mod's sources; CallInt and CallFunction later run what these registered. Job
 * structs carry arguments in and answers out. Handlers and story functions draw on a step budget
 * that all mods share per frame: GiveSteps comes before `Run`, Spend right after it. A failure
 * closes the mod's state but leaves its entry in `mods`, so loops check `live`.
 */
#include "engine/script/host.h"

#include "base/hash.h"
#include "base/printable.h"
#include "engine/script/sandbox.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>

namespace engine::script {
namespace {

constexpr std::uint64_t kEveryCall = ~std::uint64_t{0}; // a frame number
// Lies just below 2^53, up to which a double holds whole numbers exactly, so the cast in Accept
// cannot overflow a long long.
constexpr double kLargestAnswer = 9e15;
constexpr std::size_t kLongestError = 2000; // scripts choose the text of their errors

// Lua would cut a chunk's name in its messages. So they get its number between two of these, which is replaced by the
// name.
constexpr char kChunkMark = '\1';

void* Alloc(void* pointer, void* block, std::size_t old_size, std::size_t new_size) {
  StateUd& ud = *static_cast<StateUd*>(pointer);
  const std::size_t old = block ? old_size : 0; // without a block, `old_size` says what is being made
  // Lua frees a block by asking for size 0. Without a block `old` is 0 here, so the count stays
  // right.
  if (new_size == 0) {
    ud.memory_used -= old;
    std::free(block);
    return nullptr;
  }
  // Only growth counts against the limit: with 90 of 100 bytes used, growing a block from 10 to 25
  // needs 15 more and is refused. Shrinking passes even at the limit, since Lua relies on it to
  // succeed.
  const bool fits = new_size <= old || ud.memory_used + (new_size - old) <= ud.memory_limit;
  void* const moved = fits ? std::realloc(block, new_size) : nullptr;
  // After a refusal or a failed realloc the old block and the count stay as they were. When a
  // block shrinks, the unsigned difference wraps around and the addition wraps back, given equal
  // widths: going from 100 to 40 takes off 60.
  if (moved) ud.memory_used += new_size - old;
  return moved;
}

// Adds the script's file and line to an error that comes out of a native function.
int AddPosition(lua_State* state) {
  // Lua calls this as the message handler of `Run`, and what it returns becomes the error. A text
  // that begins with the mark already has its position, since chunk names begin with the mark.
  if (lua_type(state, 1) != LUA_TSTRING || *lua_tostring(state, 1) == kChunkMark) return 1;
  lua_Debug place;
  // Level 0 is this handler, level 1 the function that raised the error. Native functions have no
  // current line and are passed over, so the innermost script function gives the position.
  for (int level = 1; lua_getstack(state, level, &place); ++level) {
    lua_getinfo(state, "fSl", &place);
    const bool as_written = lua_tocfunction(state, -1) == Error; // the script wants no position there
    // The "f" above pushed the function. It has to go, so that the message is on top again when
    // this returns it unchanged.
    lua_pop(state, 1);
    if (as_written) return 1;
    if (place.currentline <= 0) continue;
    lua_pushfstring(state, "%s:%d: %s", place.short_src, place.currentline, lua_tostring(state, 1));
    return 1;
  }
  return 1;
}

// Holds plain copies, because `Run` empties the Lua stack before its caller looks at the answer.
// `type_name` points to one of Lua's static names.
struct Answer {
  int type = LUA_TNIL;
  const char* type_name = "";
  double number = 0;
};

Answer TakeAnswer(lua_State* state) {
  const int type = lua_type(state, -1);
  // lua_tonumber would also turn the text "5" into 5, but Accept goes by `type` and refuses a
  // text.
  return {.type = type,
          .type_name = lua_typename(state, type),
          .number = type == LUA_TBOOLEAN ? lua_toboolean(state, -1) : lua_tonumber(state, -1)};
}

// Puts a number into `value`, and leaves that alone for nil. For everything else it says what is wrong with it.
std::string Accept(const Answer& answer, const std::string& whose, bool truth_allowed, long long& value) {
  if (answer.type == LUA_TNIL) return "";
  if (answer.type != LUA_TNUMBER && !(truth_allowed && answer.type == LUA_TBOOLEAN))
    return whose + " must return a number" + (truth_allowed ? ", true/false" : "") + " or nothing (it returned a " +
           answer.type_name + ")";
  // Has to come before the cast: converting NaN, infinity or a double beyond the range of long
  // long is undefined.
  if (!std::isfinite(answer.number) || std::fabs(answer.number) > kLargestAnswer)
    return whose + " returned a number that is not usable";
  // Drops the fraction towards zero: 2.9 becomes 2 and -2.9 becomes -2. A true arrives as 1.
  value = static_cast<long long>(answer.number);
  return "";
}

// These functions run inside a protected call, where an error or a lack of memory ends only that call. Each finds its
// job in a light userdata.

struct ChunkJob {
  const std::string& lua;
  const std::string mark;
  bool out_of_memory = false;
};

int RunChunkJob(lua_State* state) {
  ChunkJob& job = *static_cast<ChunkJob*>(lua_touserdata(state, 1));
  // "t" admits source text only, so a precompiled chunk is refused.
  const int status = luaL_loadbufferx(state, job.lua.data(), job.lua.size(), job.mark.c_str(), "t");
  // lua_error raises the failure again as an ordinary runtime error, so the status that `Run` sees
  // no longer tells that memory ran out. RunChunk looks at this flag instead.
  job.out_of_memory = status == LUA_ERRMEM;
  if (status != LUA_OK) return lua_error(state);
  // The first upvalue of a loaded chunk is _ENV, the table where it finds its globals. This puts
  // the mod's own table there.
  lua_getfield(state, LUA_REGISTRYINDEX, kModGlobals);
  lua_setupvalue(state, -2, 1);
  // The chunk itself is called here, with Supplement as its one argument, which it finds in `...`.
  lua_pushcfunction(state, Supplement);
  lua_call(state, 1, 0);
  return 0;
}

// The references have to stay valid until `Run` returns.
struct HandlerJob {
  const std::string& hook;
  int number;
  const Value& event;
  const std::string& key;
  long long value;
  Answer answer;
};

int RunHandlerJob(lua_State* state) {
  HandlerJob& job = *static_cast<HandlerJob*>(lua_touserdata(state, 1));
  lua_getfield(state, LUA_REGISTRYINDEX, kHandlers);
  lua_getfield(state, -1, job.hook.c_str());
  lua_rawgeti(state, -1, job.number);
  PushValue(state, job.event);
  // Adds the value so far to the event: under `key` in a record, as one more element in a list, so
  // that a list of 2 items gets it at 3. An event of another kind goes out without it.
  if (job.event.kind == Value::Kind::Record) {
    lua_pushnumber(state, static_cast<lua_Number>(job.value));
    lua_setfield(state, -2, job.key.c_str());
  } else if (job.event.kind == Value::Kind::List) {
    lua_pushnumber(state, static_cast<lua_Number>(job.value));
    lua_rawseti(state, -2, static_cast<int>(job.event.items.size()) + 1);
  }
  // Asks for exactly one result, so a handler that returns nothing yields nil, which Accept takes
  // as "no change".
  lua_call(state, 1, 1);
  job.answer = TakeAnswer(state);
  return 0;
}

struct FunctionJob {
  const std::string& name;
  const std::vector<Value>& arguments;
  Answer answer;
};

int RunFunctionJob(lua_State* state) {
  FunctionJob& job = *static_cast<FunctionJob*>(lua_touserdata(state, 1));
  lua_getfield(state, LUA_REGISTRYINDEX, kFunctions);
  lua_getfield(state, -1, job.name.c_str());
  for (const Value& argument : job.arguments) PushValue(state, argument);
  lua_call(state, static_cast<int>(job.arguments.size()), 1);
  job.answer = TakeAnswer(state);
  return 0;
}

struct FunctionName {
  std::string mod; // empty for any
  std::string function;
};

FunctionName SplitFunctionName(const std::string& name) {
  // Cuts at the first colon: "a:b:c" means the function "b:c" of the mod "a". In ":f" the mod is
  // empty, so it means the same as "f".
  const std::size_t colon = name.find(':');
  if (colon == std::string::npos) return {"", name};
  return {name.substr(0, colon), name.substr(colon + 1)};
}

} // namespace

struct Host::Impl {
  struct Mod {
    std::string id;
    // Lua keeps the address of this for Alloc, so a Mod must never move; that is why `mods` holds
    // pointers.
    StateUd ud;
    lua_State* state = nullptr;
    bool live = false;
    // The index of a name is the number in its chunk's mark. Names must keep their places, since a
    // function from an early chunk can still raise errors long after loading.
    std::vector<std::string> chunks; // the names of all sources run so far
  };

  std::set<std::string> hooks;
  Limits limits;
  LogSink log;
  Constants constants;
  Api api;
  std::string prelude;
  std::vector<std::unique_ptr<Mod>> mods;
  std::vector<Failure> failures;
  std::uint64_t digest = base::kFnvSuiteStart;
  std::chrono::steady_clock::duration longest_call = std::chrono::seconds(10);

  FrameClock frame_clock;
  // GiveSteps never stores this value, so the first call under a frame limit fills the budget.
  std::uint64_t frame = kEveryCall;
  std::uint32_t frame_steps = 0;
  bool frame_warned = false;
  std::uint64_t cuts = 0, skips = 0;

  // lua_close frees memory through Alloc, which writes to the mod's `ud`, so the states have to be
  // closed while the mods still exist.
  ~Impl() {
    for (const auto& mod : mods) Close(*mod);
  }

  void Log(const std::string& line) const {
    if (log) log(line);
  }
  static void Close(Mod& mod) {
    if (mod.state) lua_close(mod.state);
    mod.state = nullptr;
    mod.live = false;
  }
  // Returns the reason as players are told it.
  std::string Fail(Mod& mod, std::string_view reason) {
    const std::string why = base::Printable(reason, kLongestError);
    // Only empties the entry and does not remove it from `mods`, so CallInt can get here in the
    // middle of its loop.
    Close(mod);
    failures.push_back({mod.id, why});
    Log("[script " + mod.id + "] switched off: " + why);
    return why;
  }

  Mod& NewMod(const std::string& id);
  // The extra byte marks where a text ends. Without it "ab", "c" and "a", "bc" would feed the same
  // bytes to the hash.
  void AddToDigest(const std::string& text) { digest = base::Fnv1a(base::Fnv1a(digest, text), "\xFF"); }
  // Says why the mod can't go on; empty when it can.
  std::string Load(Mod& mod, const std::vector<Source>& sources);
  bool RunChunk(Mod& mod, const std::string& name, const std::string& text, std::string& error);
  bool Run(Mod& mod, lua_CFunction function, void* job, std::uint32_t steps, std::string& error) const;
  static std::string ErrorText(const Mod& mod, int status);

  // Gives the steps that one call gets; 0 when the frame has none left.
  std::uint32_t GiveSteps(Mod& mod);
  void Spend(const Mod& mod);

  // Runs the handlers of one mod, each on the value of the one before.
  std::string RunHandlers(Mod& mod, const std::string& hook, const Value& event, const std::string& key,
                          long long& value);
  Mod* FindFunction(const FunctionName& name) const;
};

Host::Impl::Mod& Host::Impl::NewMod(const std::string& id) {
  mods.push_back(std::make_unique<Mod>());
  Mod& mod = *mods.back();
  mod.id = id;
  mod.ud.mod_id = id;
  mod.ud.memory_limit = limits.memory_bytes;
  mod.ud.lines_per_call = limits.log_lines_per_call;
  mod.ud.lines_per_mod = limits.log_lines_per_mod;
  // These pointers lead into Impl, which stays at one address for as long as the host lives.
  mod.ud.hooks = &hooks;
  mod.ud.constants = &constants;
  mod.ud.api = &api;
  mod.ud.log = &log;
  return mod;
}

std::string Host::Impl::Load(Mod& mod, const std::vector<Source>& sources) {
  // Lua allocates through Alloc from the start, so the memory limit has to be in `ud` before this.
  mod.state = lua_newstate(Alloc, &mod.ud);
  if (!mod.state) return "the scripts' memory could not be set up";
  std::string error;
  if (!Run(mod, Setup, nullptr, limits.steps_per_load, error))
    return "the script sandbox could not be set up: " + error;
  mod.live = true;

  if (!prelude.empty() && !RunChunk(mod, "game helpers", prelude, error))
    return "the game's script helpers failed: " + error;
  // The first source that fails ends the loading; those after it do not run.
  for (const Source& source : sources)
    if (!RunChunk(mod, mod.id + "/" + source.name, source.text, error)) return error;
  return "";
}

bool Host::Impl::RunChunk(Mod& mod, const std::string& name, const std::string& text, std::string& error) {
  std::string lua;
  if (!Compile(name, text, lua, error)) return false;
  // The "=" makes Lua take the rest as the name as it stands. The number is the index that the
  // name gets in the next line, so the third chunk has 2 between its marks.
  ChunkJob job{.lua = lua, .mark = "=" + (kChunkMark + std::to_string(mod.chunks.size())) + kChunkMark};
  mod.chunks.push_back(name);
  mod.ud.frame_limited = false;
  if (Run(mod, RunChunkJob, &job, limits.steps_per_load, error)) return true;
  if (job.out_of_memory) error = ErrorText(mod, LUA_ERRMEM);
  return false;
}

bool Host::Impl::Run(Mod& mod, lua_CFunction function, void* job, std::uint32_t steps, std::string& error) const {
  StateUd& ud = mod.ud;
  // Spend later takes the difference of these two as the steps used, so it has to run before
  // another `Run` sets them anew.
  ud.steps_left = ud.steps_given = steps;
  ud.lines_this_call = 0;
  ud.was_cut = false;
  ud.latest_end = std::chrono::steady_clock::now() + longest_call;
  // These pushes need no memory, so none can fail outside the protected call.
  lua_pushcfunction(mod.state, AddPosition);
  lua_pushcfunction(mod.state, function);
  lua_pushlightuserdata(mod.state, job);
  // The 1 at the end is the stack index of AddPosition. It is right only if the stack was empty on
  // entry, which the lua_settop below ensures for the next call.
  const int status = lua_pcall(mod.state, 1, 0, 1);
  // Reads the error from the stack, so it has to come before the stack is emptied.
  if (status != LUA_OK) error = ErrorText(mod, status);
  lua_settop(mod.state, 0);
  return status == LUA_OK;
}

// Expects the error on top of the mod's stack.
std::string Host::Impl::ErrorText(const Mod& mod, int status) {
  if (status == LUA_ERRMEM)
    return "not enough memory (a mod's scripts may use " + std::to_string(mod.ud.memory_limit >> 20) + " MB)";
  // Lua's own status codes are not negative; built as C++, it reports an exception that is not its
  // own as -1.
  if (status < 0) return "a native function ended with an exception";
  if (lua_type(mod.state, -1) != LUA_TSTRING)
    return std::string("(error object is a ") + luaL_typename(mod.state, -1) + " value)";

  const std::string text = Text(mod.state, -1);
  std::string out;
  // Puts names in place of marked numbers: with "a/b" at index 2, a 2 between marks and then ":7:
  // boom" becomes "a/b:7: boom". A number without a chunk adds nothing.
  for (std::size_t at = 0; at < text.size() && out.size() <= kLongestError; ++at) {
    if (text[at] != kChunkMark) {
      out += text[at];
      continue;
    }
    std::size_t chunk = 0;
    while (++at < text.size() && text[at] != kChunkMark) chunk = chunk * 10 + static_cast<std::size_t>(text[at] - '0');
    if (chunk < mod.chunks.size()) out += mod.chunks[chunk];
  }

  // "t.x += 1" goes through a variable of our own: its author knows only a "nil value", no "local 'H_t' (a nil value)".
  const std::size_t name = out.find("local 'H");
  const std::size_t type = out.find("_t' (", name);
  if (name == std::string::npos || type == std::string::npos || !out.ends_with(')')) return out;
  // Turns "arithmetic on local 'H_t' (a nil value)" into "arithmetic on a nil value": the 5 skips
  // "_t' (", and the sixth character taken off is the closing bracket.
  return out.substr(0, name) + out.substr(type + 5, out.size() - type - 6);
}

std::uint32_t Host::Impl::GiveSteps(Mod& mod) {
  const std::uint32_t wanted = limits.steps_per_call;
  mod.ud.frame_limited = false;
  if (limits.steps_per_frame == 0) return wanted;

  // Without a clock all calls belong to frame 0, so the budget is filled once, by the first of
  // them.
  const std::uint64_t only_frame = frame == kEveryCall ? 0 : frame;
  const std::uint64_t now = frame_clock ? frame_clock() : only_frame;
  // A clock that gives kEveryCall has 0 stored as its frame, so the next call differs again and
  // refills. The second condition serves the very first call, when `frame` still is kEveryCall.
  if (now != frame || now == kEveryCall) {
    if (now != frame) frame_warned = false;
    frame = now == kEveryCall ? 0 : now;
    frame_steps = limits.steps_per_frame;
  }
  if (frame_steps > 0) {
    // Marks a call that gets less than its full share: with 50000 steps left in the frame and
    // 200000 wanted, it gets 50000.
    mod.ud.frame_limited = frame_steps < wanted;
    return std::min(frame_steps, wanted);
  }
  ++skips;
  if (!frame_warned)
    Log("[script] the scripts used up their " + std::to_string(limits.steps_per_frame) +
        " steps for this game frame: the rest wait for the next frame");
  frame_warned = true;
  return 0;
}

void Host::Impl::Spend(const Mod& mod) {
  if (limits.steps_per_frame == 0) return;
  // The cap keeps the unsigned budget from wrapping below 0. A call that was given 200000 steps
  // and has 150000 left costs the frame 50000.
  frame_steps -= std::min(frame_steps, mod.ud.steps_given - mod.ud.steps_left);
  if (!mod.ud.was_cut) return;
  ++cuts;
  Log("[script " + mod.id + "] a handler was cut: the scripts of all mods together used up their " +
      std::to_string(limits.steps_per_frame) +
      " steps for this game frame (the handler's answer is not used; the mod stays on)");
}

std::string Host::Impl::RunHandlers(Mod& mod, const std::string& hook, const Value& event, const std::string& key,
                                    long long& value) {
  const auto registered = mod.ud.handlers.find(hook);
  if (registered == mod.ud.handlers.end()) return "";
  // The count is taken before any handler runs, so one that is registered meanwhile first runs at
  // the next call of the hook.
  const int count = registered->second; // one may register more
  for (int number = 1; number <= count; ++number) {
    const std::uint32_t steps = GiveSteps(mod);
    // Not a failure: the mod stays on, and `value` keeps what the handlers so far made of it.
    if (steps == 0) return "";
    HandlerJob job{.hook = hook, .number = number, .event = event, .key = key, .value = value};
    std::string error;
    const bool ran = Run(mod, RunHandlerJob, &job, steps, error);
    Spend(mod);
    // Has to be asked before `ran`: otherwise a cut could be reported as an error, for which
    // CallInt switches the mod off.
    if (mod.ud.was_cut) return "";
    if (!ran) return "in the \"" + hook + "\" handler: " + error;
    // Writes the answer into `value`, which the next handler gets. From 10, a handler that returns
    // 12 and one that returns nothing leave 12.
    error = Accept(job.answer, "the \"" + hook + "\" handler", false, value);
    if (!error.empty()) return error;
  }
  return "";
}

Host::Impl::Mod* Host::Impl::FindFunction(const FunctionName& name) const {
  for (const auto& mod : mods) {
    const bool meant = mod->live && (name.mod.empty() || mod->id == name.mod);
    if (meant && mod->ud.story_functions.contains(name.function)) return mod.get();
  }
  return nullptr;
}

Host::Host(std::vector<std::string> hooks, Limits limits, LogSink log) : impl_(std::make_unique<Impl>()) {
  impl_->hooks.insert(hooks.begin(), hooks.end());
  impl_->limits = limits;
  impl_->log = std::move(log);
}

// Stands here because unique_ptr can delete Impl only where its definition is known.
Host::~Host() = default;

void Host::SetConstants(const std::string& name, const Value& value) { impl_->constants.emplace_back(name, value); }
void Host::SetApi(const std::string& name, ApiFunction function) { impl_->api.emplace_back(name, std::move(function)); }
void Host::SetPrelude(const std::string& text) { impl_->prelude = text; }
void Host::SetFrameClock(FrameClock clock) { impl_->frame_clock = std::move(clock); }
void Host::SetLongestCall(std::chrono::milliseconds longest) { impl_->longest_call = longest; }

bool Host::AddMod(const std::string& id, const std::vector<Source>& sources, std::string& error) {
  // The digest takes in the mod before it is loaded, so one that fails counts too.
  impl_->AddToDigest(id);
  for (const Source& source : sources) {
    impl_->AddToDigest(source.name);
    impl_->AddToDigest(source.text);
  }
  Impl::Mod& mod = impl_->NewMod(id);
  const std::string problem = impl_->Load(mod, sources);
  if (problem.empty()) return true;
  error = impl_->Fail(mod, problem);
  return false;
}

bool Host::HasHandlers(const std::string& hook) const {
  return std::ranges::any_of(impl_->mods,
                             [&](const auto& mod) { return mod->live && mod->ud.handlers.contains(hook); });
}

long long Host::CallInt(const std::string& hook, const Value& event, const std::string& key, long long value) {
  for (const auto& mod : impl_->mods) {
    if (!mod->live) continue;
    const std::string problem = impl_->RunHandlers(*mod, hook, event, key, value);
    // The next mod goes on with the value that the handlers before the failure left.
    if (!problem.empty()) impl_->Fail(*mod, problem);
  }
  return value;
}

bool Host::HasFunction(const std::string& name) const {
  return impl_->FindFunction(SplitFunctionName(name)) != nullptr;
}

bool Host::CallFunction(const std::string& name, const std::vector<Value>& args, long long& out, std::string& error) {
  // Accept leaves this alone for nil, so a story function that returns nothing gives 0.
  out = 0;
  const FunctionName wanted = SplitFunctionName(name);
  Impl::Mod* const mod = impl_->FindFunction(wanted);
  if (!mod) {
    error = "no story function called \"" + name + "\" in the mods' scripts";
    return false;
  }
  const std::uint32_t steps = impl_->GiveSteps(*mod);
  if (steps == 0) {
    error = "the scripts' steps for this game frame are used up";
    return false;
  }

  const std::string whose = "the story function \"" + wanted.function + "\"";
  FunctionJob job{.name = wanted.function, .arguments = args};
  std::string problem;
  const bool ran = impl_->Run(*mod, RunFunctionJob, &job, steps, problem);
  impl_->Spend(*mod);
  // As in RunHandlers, a cut comes before the check of `ran` and leaves the mod on. The caller
  // gets false and an error.
  if (mod->ud.was_cut) {
    error = whose + " was cut: all scripts together used up their steps for this game frame";
    return false;
  }
  // Here true and false are answers too, and arrive as 1 and 0.
  problem = ran ? Accept(job.answer, whose, true, out) : "in " + whose + ": " + problem;
  if (problem.empty()) return true;
  error = impl_->Fail(*mod, problem);
  return false;
}

std::pair<std::uint64_t, std::uint64_t> Host::Budget() const { return {impl_->cuts, impl_->skips}; }
std::vector<Failure> Host::TakeFailures() { return std::exchange(impl_->failures, {}); }
std::size_t Host::LiveMods() const { return LiveModIds().size(); }
std::uint64_t Host::Digest() const { return impl_->digest; }

std::vector<std::string> Host::LiveModIds() const {
  std::vector<std::string> ids;
  for (const auto& mod : impl_->mods)
    if (mod->live) ids.push_back(mod->id);
  return ids;
}

} // namespace engine::script
