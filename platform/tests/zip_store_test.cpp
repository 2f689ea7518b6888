#include "platform/zip_store.h"

#include "base/bytes.h"
#include "base/files.h"

#include <gtest/gtest.h>
#include <zlib.h>

#include <ctime>
#include <fstream>
#include <random>
#include <unistd.h>

namespace {

namespace fs = std::filesystem;

struct Member {
  std::string name;
  std::uint16_t method;
  std::string data;
};

// Reads an archive like any program does: from its end record to the directory, from there to the members.
std::vector<Member> Unpack(const fs::path& zip) {
  std::error_code error;
  const base::Bytes bytes = base::ReadFile(zip, 1 << 24, error).value_or(base::Bytes());
  const base::LittleEndian in(bytes);
  const std::uint64_t end = bytes.size() - 22;
  EXPECT_EQ(in.U32(end), 0x06054B50U);
  EXPECT_EQ(in.U32(end + 12) + in.U32(end + 16), end);
  std::vector<Member> members;
  std::uint64_t record = in.U32(end + 16);
  for (unsigned i = 0; i < in.U16(end + 10); ++i) {
    EXPECT_EQ(in.U32(record), 0x02014B50U);
    const std::uint64_t local = in.U32(record + 42);
    EXPECT_EQ(in.U32(local), 0x04034B50U);
    const std::uint16_t name_length = in.U16(record + 28);
    Member member{std::string(in.Text(record + 46, name_length)), in.U16(record + 10), {}};
    EXPECT_EQ(in.Text(local + 30, name_length), member.name);
    const base::ByteView stored = in.Slice(local + 30 + name_length, in.U32(record + 20));
    member.data.resize(in.U32(record + 24));
    if (member.method == 0) {
      member.data.assign(stored.begin(), stored.end());
    } else {
      z_stream stream{};
      inflateInit2(&stream, -MAX_WBITS);
      stream.next_in = const_cast<Bytef*>(stored.data());
      stream.avail_in = static_cast<uInt>(stored.size());
      stream.next_out = reinterpret_cast<Bytef*>(member.data.data());
      stream.avail_out = static_cast<uInt>(member.data.size());
      EXPECT_EQ(inflate(&stream, Z_FINISH), Z_STREAM_END) << member.name;
      inflateEnd(&stream);
    }
    const uLong crc =
        crc32(0, reinterpret_cast<const Bytef*>(member.data.data()), static_cast<uInt>(member.data.size()));
    EXPECT_EQ(in.U32(record + 16), crc) << member.name;
    members.push_back(std::move(member));
    record += 46U + name_length;
  }
  EXPECT_EQ(record, end);
  return members;
}

std::wstring Wide(const fs::path& path) {
  const std::u32string text = path.u32string();
  return {text.begin(), text.end()};
}

class ZipStore : public testing::Test {
protected:
  ZipStore() { fs::create_directories(folder_); }
  ~ZipStore() override { fs::remove_all(folder_); }

  const fs::path folder_ = fs::path(testing::TempDir()) / ("zip_store_test_" + std::to_string(getpid()));
};

TEST_F(ZipStore, FilesAreDeflatedWhereItHelps) {
  std::string noise(5000, '\0');
  std::minstd_rand random;
  for (char& c : noise) c = static_cast<char>(random() >> 8);
  const std::string text(5000, 'a');
  const struct {
    const char* name;
    std::string data;
    std::uint16_t method;
  } cases[] = {{"short.txt", text.substr(0, 63), 0},
               {"a/Größe.txt", text.substr(0, 64), 8},
               {"noise", noise, 0},
               {"x.JPEG", text, 0},
               {"x.Mp4", text, 0},
               {"no dot", text, 8},
               {"dot at the end.", text, 8},
               {"png", text, 8},
               {"empty", "", 0}};
  std::vector<port_zip::File> files;
  for (const auto& wanted : cases) files.push_back({wanted.name, wanted.data});
  ASSERT_TRUE(port_zip::Store(folder_ / "a.zip", files));
  const std::vector<Member> members = Unpack(folder_ / "a.zip");
  ASSERT_EQ(members.size(), std::size(cases));
  for (std::size_t i = 0; i < members.size(); ++i) {
    EXPECT_EQ(members[i].name, cases[i].name);
    EXPECT_EQ(members[i].method, cases[i].method) << cases[i].name;
    EXPECT_EQ(members[i].data, cases[i].data) << cases[i].name;
  }
  ASSERT_TRUE(port_zip::Store(folder_ / "b.zip", {}));
  EXPECT_EQ(fs::file_size(folder_ / "b.zip"), 22U);
}

TEST_F(ZipStore, AFailureKeepsTheEarlierArchive) {
  ASSERT_TRUE(port_zip::Store(folder_ / "a.zip", {{"kept", "x"}}));
  EXPECT_FALSE(port_zip::Store(folder_ / "a.zip", std::vector<port_zip::File>(65536)));
  fs::create_directory(folder_ / "a.zip.tmp");
  EXPECT_FALSE(port_zip::Store(folder_ / "a.zip", {{"new", "x"}}));
  EXPECT_EQ(Unpack(folder_ / "a.zip").at(0).name, "kept");
  EXPECT_FALSE(port_zip::Store(folder_ / "missing/a.zip", {}));
}

TEST_F(ZipStore, AFolderIsStoredByNameWithItsTimes) {
  fs::create_directories(folder_ / "in/sub");
  for (const char* name : {"b.txt", "a.txt", "sub/c.txt"}) std::ofstream(folder_ / "in" / name) << name;
  ASSERT_TRUE(PortZip_StoreFolder(Wide(folder_ / "in").c_str(), Wide(folder_ / "ü.zip").c_str()));
  const std::vector<Member> members = Unpack(folder_ / "ü.zip");
  ASSERT_EQ(members.size(), 2U);
  EXPECT_EQ(members[0].data + members[1].data, "a.txtb.txt");
  EXPECT_FALSE(PortZip_StoreFolder(L"/missing", Wide(folder_ / "b.zip").c_str()));

  std::tm local{};
  local.tm_year = 75;
  local.tm_mon = 4;
  local.tm_mday = 6;
  local.tm_hour = 7;
  local.tm_min = 8;
  local.tm_sec = 9;
  local.tm_isdst = -1;
  const auto moment = std::chrono::file_clock::from_sys(std::chrono::system_clock::from_time_t(std::mktime(&local)));
  fs::last_write_time(folder_ / "in/a.txt", std::chrono::time_point_cast<fs::file_time_type::duration>(moment));
  std::uint16_t time = 0;
  std::uint16_t date = 0;
  port_zip::Time(folder_ / "in/a.txt", &time, &date);
  EXPECT_EQ(time, 7 << 11 | 8 << 5 | 4);
  EXPECT_EQ(date, 0 << 9 | 5 << 5 | 6);
  port_zip::Time({}, &time, &date);
  EXPECT_GT(date, 40 << 9);
}

} // namespace
