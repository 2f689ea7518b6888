#include "platform/disc/disc_file.h"

#include "platform/disc/disc.h"
#include "platform/disc_image/disc_image.h"

#include <memory>

namespace port_disc {

ReadFailed::ReadFailed(const std::string& file_name, const std::string& why)
    : std::runtime_error(file_name + " can't be read from the disc image (" + why + ")"), file(file_name), reason(why) {
}

std::optional<base::Bytes> ReadOriginalFile(const std::string& path) {
  std::size_t size = 0;
  const std::unique_ptr<const std::uint8_t, decltype(&PortDisc_Free)> content(
      static_cast<const std::uint8_t*>(PortDisc_ReadOriginalFile(path.c_str(), &size)), PortDisc_Free);
  if (content) return base::Bytes(content.get(), content.get() + size);
  const bool is_open = *PortDisc_GameId() != '\0'; // where the last disc's files lie is known for longer
  if (is_open && PortDisc_FileDiscOffset(path.c_str(), nullptr)) throw ReadFailed(path, disc_image::LastError());
  return std::nullopt;
}

} // namespace port_disc
