// What the builders of changed FSYS archives share.
#pragma once

#include "base/bytes.h"
#include "base/c_buffer.h"
#include "engine/formats/fsys.h"
#include "engine/formats/fsys_format.h"

#include <cstring>
#include <optional>

namespace fsys {

// A member that is new in the archive.
struct Member {
  base::CBuffer<std::uint8_t> packed; // null for one that is stored as it is
  base::ByteView stored;
  std::uint32_t unpacked_size = 0;
  std::uint64_t offset = 0;
};

// Gives nothing when there is no data or no memory.
std::optional<Member> MakeMember(const std::uint8_t* data, std::uint32_t size, bool pack);

// Places the members one after another behind `end` and returns where the last of them ends.
std::uint64_t Place(std::span<Member> members, std::uint64_t end);

// Finds where the last member's data ends, at least `start`. Gives nothing when an entry can't be read.
std::optional<std::uint64_t> DataEnd(const FsysArchive& archive, std::uint64_t start);

bool EndsWithMark(const base::BigEndian& archive);

// How long the archive is without its footer: the last 32 bytes, if they carry the mark and belong to no member.
std::uint64_t SizeWithoutFooter(const base::BigEndian& archive, std::uint64_t data_end);

std::uint64_t RecordOf(const FsysArchive& archive, std::uint32_t index);

// The archive that is being made, at first all zeros.
class Output {
public:
  Output(std::uint64_t data_end, bool footer)
      : size_(base::RoundUp(data_end, kMemberAlignment) + (footer ? kFooterSize : 0)), footer_(footer) {
    if (size_ <= 0xFFFFFFFF) bytes_ = base::AllocateCBuffer<std::uint8_t>(size_);
  }

  // Is false when the archive would be too long or memory ran out.
  bool ready() const { return bytes_ != nullptr; }
  std::uint64_t size() const { return size_; }

  void Put(std::uint64_t offset, std::uint64_t value) {
    base::PutNumber<std::endian::big>(span(), offset, static_cast<std::uint32_t>(value));
  }
  void Copy(std::uint64_t offset, base::ByteView bytes) {
    if (!bytes.empty()) std::memcpy(span().subspan(offset, bytes.size()).data(), bytes.data(), bytes.size());
  }
  void SetPacked(std::uint64_t record) { bytes_[record + kRecordFlags] |= kPackedFlag; }

  void PutMember(std::uint64_t record, const Member& member) {
    Put(record + kRecordOffset, member.offset);
    Put(record + kRecordUnpackedSize, member.unpacked_size);
    Put(record + kRecordStoredSize, member.stored.size());
    Copy(member.offset, member.stored);
  }

  // Some archives state another size than their own; they keep it.
  void UpdateSize(const base::BigEndian& old) {
    if (old.U32(kArchiveSize) == old.size()) Put(kArchiveSize, size_);
  }

  std::uint8_t* Finish(const base::BigEndian& old, std::size_t* out_size) {
    if (footer_) Copy(size_ - kFooterSize, old.Slice(old.size() - kFooterSize));
    if (out_size != nullptr) *out_size = size_;
    return bytes_.release();
  }

private:
  std::span<std::uint8_t> span() { return {bytes_.get(), size_}; }

  std::size_t size_;
  bool footer_;
  base::CBuffer<std::uint8_t> bytes_;
};

} // namespace fsys
