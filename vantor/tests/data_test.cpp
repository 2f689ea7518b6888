#include "vantor/data_backend.h"
#include "vantor/data_migration.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <csignal>
#include <fstream>
#include <sys/resource.h>

namespace vantor::data {
namespace {

namespace fs = std::filesystem;
using detail::ManagerBackend;
using testing::ElementsAre;
using testing::IsEmpty;

class DataTest : public testing::Test {
protected:
  DataTest() { fs::create_directories(folder_); }
  ~DataTest() override { fs::remove_all(folder_); }

  static void write(const fs::path& file, const std::string& text) {
    fs::create_directories(file.parent_path());
    std::ofstream(file, std::ios::binary) << text;
  }
  static std::string content(const fs::path& file) {
    std::ifstream in(file, std::ios::binary);
    return {std::istreambuf_iterator<char>(in), {}};
  }
  static std::vector<std::string> tree(const fs::path& folder) {
    std::vector<std::string> names;
    for (const auto& entry : fs::recursive_directory_iterator(folder)) {
      names.push_back(entry.path().lexically_relative(folder).string() + (entry.is_directory() ? "/" : ""));
    }
    std::sort(names.begin(), names.end());
    return names;
  }

  // A program in "app" whose own folder among the user's files is "pref".
  ManagerBackend program(Options options = {.portable_folder_name = "portable"}) const {
    return {std::move(options),
            {.preference_path = folder_ / "pref", .base_path = folder_ / "app", .home_path = folder_}};
  }

  const fs::path folder_ = fs::path(testing::TempDir()) / ("data_test_" + std::to_string(getpid()));
};

TEST_F(DataTest, AChosenFolderIsUsedFromTheNextStartOnAndTheDataMovesThen) {
  const Options options{.portable_folder_name = "portable", .migration = {.directories = {"saves"}}};
  write(folder_ / "pref/saves/a", "save");
  const fs::path custom = folder_ / "Spiele äöü";
  {
    ManagerBackend first = program(options);
    ASSERT_TRUE(first.initialize({}).ok());
    EXPECT_EQ(first.paths().active, folder_ / "pref");
    ASSERT_TRUE(first.set_custom_data_path(custom).ok());
    EXPECT_TRUE(first.is_data_path_restart_pending());
    EXPECT_EQ(content(folder_ / "pref/data_location.json"),
              "{\n    \"customPath\": \"" + custom.string() +
                  "\",\n    \"mode\": \"custom\",\n    \"previousPath\": \"" + (folder_ / "pref").string() +
                  "\",\n    \"version\": 1\n}\n");
  }
  ManagerBackend second = program(options);
  ASSERT_TRUE(second.initialize({}).ok());
  EXPECT_EQ(second.paths().active, custom);
  EXPECT_FALSE(second.is_data_path_restart_pending());
  EXPECT_EQ(content(custom / "saves/a"), "save");
  EXPECT_EQ(content(folder_ / "pref/data_location.json").find("previousPath"), std::string::npos);

  // Move the data back while a save of the same name is in the way: both stay, and the next start tries again.
  write(folder_ / "pref/saves/a", "newer");
  ASSERT_TRUE(second.reset_data_path().ok());
  ManagerBackend third = program(options);
  const Status status = third.initialize({});
  EXPECT_EQ(status.code, StatusCode::MigrationIncomplete);
  EXPECT_EQ(status.path, custom);
  EXPECT_EQ(third.paths().active, folder_ / "pref");
  EXPECT_TRUE(third.paths().initialized);
  EXPECT_EQ(content(custom / "saves/a") + content(folder_ / "pref/saves/a"), "savenewer");
  EXPECT_NE(content(folder_ / "pref/data_location.json").find("previousPath"), std::string::npos);
}

TEST_F(DataTest, AnOverrideBeatsTheDescriptorAndForbidsChanges) {
  write(folder_ / "app/data_location.json", R"({"version": 1, "mode": "portable"})");
  ManagerBackend program_with_override = program();
  EXPECT_EQ(program_with_override.set_custom_data_path(folder_).code, StatusCode::NotInitialized);
  ASSERT_TRUE(program_with_override.initialize(folder_ / "x/../given").ok());
  EXPECT_EQ(program_with_override.paths().active, folder_ / "given");
  EXPECT_EQ(program_with_override.set_custom_data_path(folder_).code, StatusCode::OverrideActive);
  EXPECT_EQ(program_with_override.set_portable_data_path().code, StatusCode::OverrideActive);
  EXPECT_EQ(program_with_override.reset_data_path().code, StatusCode::OverrideActive);
  EXPECT_FALSE(program_with_override.capabilities().can_use_custom_path);

  ManagerBackend plain = program();
  ASSERT_TRUE(plain.initialize({}).ok());
  EXPECT_EQ(plain.paths().active, folder_ / "app/portable");

  ManagerBackend without_portable = program(Options{});
  ASSERT_TRUE(without_portable.initialize({}).ok());
  EXPECT_EQ(without_portable.paths().active, folder_ / "pref");
  EXPECT_EQ(without_portable.paths().mode, LocationMode::Default);
  EXPECT_EQ(without_portable.set_portable_data_path().code, StatusCode::Unsupported);

  EXPECT_EQ(ManagerBackend({}, {}).initialize({}).code, StatusCode::NoPreferencePath);
  write(folder_ / "file", "");
  EXPECT_EQ(plain.initialize(folder_ / "file").code, StatusCode::CreateFailed);
}

TEST_F(DataTest, ABadDescriptorIsPassedOver) {
  write(folder_ / "pref/data_location.json", R"({"version": true, "mode": "custom", "customPath": "/second", "x": 1})");
  for (const char* text :
       {"", "[]", "no JSON", "\xFF", R"({"mode": "default"})", R"({"version": 2, "mode": "default"})",
        R"({"version": "1", "mode": "default"})", R"({"version": 1e300, "mode": "default"})", R"({"version": 1})",
        R"({"version": 1, "mode": "Custom", "customPath": "/a"})", R"({"version": 1, "mode": 5})",
        R"({"version": 1, "mode": "custom", "customPath": 5})", R"({"version": 1, "mode": "custom"})"}) {
    write(folder_ / "app/data_location.json", text);
    const auto found = program().read_location_descriptor();
    ASSERT_TRUE(found) << text;
    EXPECT_EQ(found->custom_path, "/second") << text;
  }
}

TEST_F(DataTest, ADescriptorOutOfReachIsNotPassedOver) {
  write(folder_ / "stick/data_location.json", R"({"version": 1, "mode": "portable"})");
  fs::create_directory(folder_ / "app");
  fs::create_symlink("../stick/data_location.json", folder_ / "app/data_location.json");
  fs::rename(folder_ / "stick", folder_ / "pocket");
  const Status status = program().initialize({});
  EXPECT_EQ(status.code, StatusCode::DescriptorReadFailed);
  EXPECT_EQ(status.path, folder_ / "app/data_location.json");
  EXPECT_TRUE(program().initialize(folder_ / "given").ok());
  fs::rename(folder_ / "pocket", folder_ / "stick");
  ManagerBackend plugged_in = program();
  EXPECT_TRUE(plugged_in.initialize({}).ok());
  EXPECT_EQ(plugged_in.paths().active, folder_ / "app/portable");
}

TEST_F(DataTest, ARelativePathCountsFromItsFile) {
  write(folder_ / "app/data_location.json",
        R"({"version": 1, "mode": "custom", "customPath": "../my data/", "previousPath": "old"})");
  const auto found = program().read_location_descriptor();
  ASSERT_TRUE(found);
  EXPECT_EQ(found->custom_path, folder_ / "my data/");
  EXPECT_EQ(found->previous_path, folder_ / "app/old");
}

TEST_F(DataTest, AFailedWriteKeepsTheDescriptor) {
  ManagerBackend backend = program();
  ASSERT_TRUE(backend.initialize({}).ok());
  ASSERT_TRUE(backend.set_portable_data_path().ok());
  const std::string before = content(folder_ / "app/data_location.json");
  const Status status = backend.set_custom_data_path(folder_ / "not UTF-8: \xFF");
  EXPECT_EQ(status.code, StatusCode::DescriptorWriteFailed);
  EXPECT_EQ(status.path, folder_ / "app/data_location.json");
  EXPECT_EQ(content(status.path), before);
  EXPECT_EQ(backend.paths().configured, folder_ / "app/portable");
}

TEST_F(DataTest, MigrationMovesWhatTheRulesNameAndOverwritesNothing) {
  const fs::path from = folder_ / "from";
  const fs::path to = folder_ / "from/to"; // the target lies inside the source, and must not be moved into itself
  for (const char* name : {"saves/a/1", "saves/a/2", "saves/b/1", "saves/data_location.json", "data_location.json",
                           "settings.ini", "UPPER.INI", "a.ini", "log-1.txt", "other/settings.ini", "note"}) {
    write(from / name, name);
  }
  fs::create_directories(from / "other/empty/empty");
  fs::create_symlink("a/1", from / "saves/link");
  write(to / "saves/a/1", "kept");
  const MigrationStats stats =
      migrate_directory(from, to, {}, {{"saves"}, {"settings.ini"}, {".ini"}, {{.prefix = "log-", .suffix = ".txt"}}});

  EXPECT_THAT(tree(to), ElementsAre("a.ini", "log-1.txt", "saves/", "saves/a/", "saves/a/1", "saves/a/2", "saves/b/",
                                    "saves/b/1", "saves/data_location.json", "saves/link", "settings.ini"));
  EXPECT_EQ(content(to / "saves/a/1"), "kept");
  EXPECT_EQ(content(from / "saves/a/1"), "saves/a/1");
  EXPECT_EQ(fs::read_symlink(to / "saves/link"), "a/1");
  EXPECT_FALSE(fs::exists(from / "other/empty"));
  EXPECT_TRUE(fs::exists(from / "other/settings.ini"));
  EXPECT_EQ(stats.existing_skipped, 1U);
  EXPECT_EQ(stats.descriptors_skipped, 1U);
  EXPECT_EQ(stats.inside_target_skipped, 1U);
  EXPECT_EQ(stats.skipped, 3U);
  EXPECT_EQ(stats.failures, 0U);
  EXPECT_FALSE(stats.complete());
}

TEST_F(DataTest, ACopyThatFailsHalfwayLeavesNothingAtTheTarget) {
  const fs::path other_disk = "/dev/shm" / folder_.filename();
  std::error_code error;
  if (!fs::create_directory(other_disk, error)) GTEST_SKIP() << "no second file system";
  write(folder_ / "from/small", "x");
  write(folder_ / "from/save", std::string(100'000, 'x'));
  const MigrationRules rules{.patterns = {{}}};

  std::signal(SIGXFSZ, SIG_IGN);
  rlimit old_limit{};
  getrlimit(RLIMIT_FSIZE, &old_limit);
  const rlimit small{.rlim_cur = 50'000, .rlim_max = old_limit.rlim_max};
  setrlimit(RLIMIT_FSIZE, &small);
  const MigrationStats failed = migrate_directory(folder_ / "from", other_disk, {}, rules);
  setrlimit(RLIMIT_FSIZE, &old_limit);
  EXPECT_THAT(tree(other_disk), ElementsAre("small"));
  EXPECT_EQ(failed.failures, 1U);
  EXPECT_EQ(fs::file_size(folder_ / "from/save"), 100'000U);

  EXPECT_TRUE(migrate_directory(folder_ / "from", other_disk, {}, rules).complete());
  EXPECT_EQ(fs::file_size(other_disk / "save"), 100'000U);
  EXPECT_FALSE(fs::exists(folder_ / "from"));
  fs::remove_all(other_disk);
}

TEST_F(DataTest, PathsAreShownShort) {
  ManagerBackend backend = program();
  EXPECT_EQ(backend.abbreviated_path_string(folder_), "~");
  EXPECT_EQ(backend.abbreviated_path_string(folder_ / "a/b"), "~/a/b");
  EXPECT_EQ(backend.abbreviated_path_string(folder_.string() + "x/../y"), folder_.string() + "x/../y");
  EXPECT_EQ(detail::folder_url("/a b/ü~"), "file:///a%20b/%C3%BC~");
}

} // namespace
} // namespace vantor::data
