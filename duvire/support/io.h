// The layer's files, on SDL's streams. A failure gives false or nothing and leaves its reason in `SDL_GetError`;
// nothing here throws or logs. Any thread may call.
#pragma once

#include <SDL3/SDL_iostream.h>

#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace duvire::io {

struct StreamDeleter {
  void operator()(SDL_IOStream* stream) const { SDL_CloseIO(stream); }
};
using Stream = std::unique_ptr<SDL_IOStream, StreamDeleter>;

// The texts are UTF-8.
std::string fs_path_to_string(const std::filesystem::path& path);
std::filesystem::path fs_path_from_string(std::string_view text);

// The folder of caches and generated files that the configuration names.
std::filesystem::path cache_folder();

// `mode` is SDL's, as "rb" or "wb".
Stream open_file(const std::filesystem::path& path, const char* mode);

// These return true only if all `size` bytes were moved.
bool read_exact(SDL_IOStream* stream, void* dst, std::size_t size) noexcept;
bool write_exact(SDL_IOStream* stream, const void* src, std::size_t size) noexcept;
bool read_at(SDL_IOStream* stream, std::uint64_t offset, void* dst, std::size_t size) noexcept;
bool write_at(SDL_IOStream* stream, std::uint64_t offset, const void* src, std::size_t size) noexcept;

std::optional<std::vector<std::uint8_t>> read_file(const std::filesystem::path& path);

// Also makes all missing parents. An empty path succeeds.
bool create_directories(const std::filesystem::path& path);

// Both make the file's folder. After a failure the first leaves a partly written file, the second the old one.
bool write_file(const std::filesystem::path& path, std::span<const std::uint8_t> bytes);
bool write_file_atomic(const std::filesystem::path& path, std::span<const std::uint8_t> bytes) noexcept;

// What the temporary file holds at first.
enum class AtomicFileMode {
  StartEmpty,
  CopyIfExists,
  CopyExisting, // fails without a target to read
};

// A temporary file beside its target. Only `commit` touches the target; every other end removes the temporary file.
class AtomicFileWriter {
public:
  AtomicFileWriter() = default;
  AtomicFileWriter(Stream stream, std::string temporary_path, std::string target_path) noexcept;
  AtomicFileWriter(AtomicFileWriter&& other) noexcept;
  AtomicFileWriter& operator=(AtomicFileWriter&& other) noexcept;
  ~AtomicFileWriter() { discard(); }

  // Whether the writer is open.
  explicit operator bool() const { return stream_ != nullptr; }
  SDL_IOStream* stream() const { return stream_.get(); }

  // Moves the temporary file over the target. The writer is closed afterwards, whatever the result.
  bool commit() noexcept;
  void discard() noexcept;

private:
  Stream stream_;
  std::string temporary_path_;
  std::string target_path_;
};

// The writer's stream stands at offset 0.
AtomicFileWriter open_atomic_file(const std::filesystem::path& path, AtomicFileMode mode) noexcept;

} // namespace duvire::io
