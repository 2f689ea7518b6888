#include "engine/formats/n3ds/dump/byte_file.h"

#include "engine/formats/cmr/drive_failed.h"
#include "engine/formats/n3ds/fail.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <system_error>

namespace n3ds {

struct ByteFile::Handle {
  // Opening a named pipe must not wait for its writer.
  explicit Handle(const std::string& name) : descriptor(open(name.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK)) {}
  Handle(const Handle&) = delete;
  Handle& operator=(const Handle&) = delete;
  ~Handle() {
    if (descriptor >= 0) close(descriptor);
  }

  int descriptor;
};

ByteFile::ByteFile(std::string file_path) : path(std::move(file_path)), handle_(std::make_shared<Handle>(path)) {
  struct stat status;
  if (handle_->descriptor < 0 || fstat(handle_->descriptor, &status) != 0 || !S_ISREG(status.st_mode)) {
    throw Fail("cannot open " + path, kUnusableInput);
  }
  size = static_cast<std::uint64_t>(status.st_size);
}

base::Bytes ByteFile::read(std::uint64_t offset, std::uint64_t length) const {
  if (offset >= size) return {};
  base::Bytes bytes(std::min(length, size - offset));
  std::size_t done = 0;
  while (done < bytes.size()) {
    const ssize_t got =
        pread(handle_->descriptor, &bytes[done], bytes.size() - done, static_cast<off_t>(offset + done));
    if (got == 0) break;
    if (got < 0 && errno != EINTR) {
      throw cmr::DriveFailed("cannot read " + path + " (" + std::generic_category().message(errno) + ")",
                             kUnusableInput);
    }
    if (got > 0) done += static_cast<std::size_t>(got);
  }
  bytes.resize(done);
  return bytes;
}

} // namespace n3ds
