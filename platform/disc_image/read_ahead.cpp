#include "platform/disc_image/read_ahead.h"

#include "base/crash_stack.h"
#include "platform/disc_image/internal.h"

#include <algorithm>
#include <new>

namespace disc_image {
namespace {

constexpr std::uint64_t kPieceSize = 4 << 20;
constexpr std::uint64_t kMostMemory = 128 << 20;

} // namespace

ReadAhead::ReadAhead(std::shared_ptr<const Source> source, unsigned threads)
    : source_(std::move(source)), piece_size_(DivideUp(kPieceSize, source_->block_size()) * source_->block_size()),
      pieces_(std::clamp<std::uint64_t>(kMostMemory / piece_size_, 1, threads + 2)) {
  for (unsigned i = 0; i < threads; ++i) threads_.emplace_back([this](const std::stop_token& stop) { Work(stop); });
}

std::uint64_t ReadAhead::PieceCount() const { return DivideUp(source_->size(), piece_size_); }

std::optional<base::ByteView> ReadAhead::Next() {
  std::unique_lock lock(lock_);
  if (done_with_ < given_) pieces_[done_with_++ % pieces_.size()].ready = false;
  changed_.notify_all();
  if (given_ == PieceCount()) return base::ByteView();
  Piece& piece = pieces_[given_ % pieces_.size()];
  changed_.wait(lock, [&] { return piece.ready; });
  if (piece.failure) return Fail(*piece.failure);
  ++given_;
  return piece.bytes;
}

void ReadAhead::Work(const std::stop_token& stop) {
  const base::CrashStack stack;
  std::unique_lock lock(lock_);
  const auto has_room = [&] { return started_ < done_with_ + pieces_.size(); };
  while (changed_.wait(lock, stop, has_room)) {
    if (started_ == PieceCount() || stop.stop_requested()) return;
    const std::uint64_t number = started_++;
    Piece& piece = pieces_[number % pieces_.size()];
    lock.unlock();
    Fill(piece, number);
    lock.lock();
    piece.ready = true;
    changed_.notify_all();
  }
}

void ReadAhead::Fill(Piece& piece, std::uint64_t number) const {
  try {
    const std::uint64_t start = number * piece_size_;
    piece.bytes.resize(std::min(piece_size_, source_->size() - start));
    piece.failure.reset();
    if (!source_->Read(start, piece.bytes)) piece.failure = LastError();
  } catch (const std::bad_alloc&) {
    piece.failure = "not enough memory";
  }
}

} // namespace disc_image
