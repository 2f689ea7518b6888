// Goes through a disc from front to back while further threads fetch and unpack what comes next.
#pragma once

#include "platform/disc_image/disc_image.h"

#include <condition_variable>
#include <mutex>
#include <thread>
#include <vector>

namespace disc_image {

class ReadAhead {
public:
  ReadAhead(std::shared_ptr<const Source> source, unsigned threads);

  // Returns the next bytes, which last until the next call. They are empty at the end. Returns nothing after a failure.
  std::optional<base::ByteView> Next();

private:
  struct Piece {
    base::Bytes bytes;
    bool ready = false;
    std::optional<std::string> failure;
  };

  std::uint64_t PieceCount() const;
  void Work(const std::stop_token& stop);
  void Fill(Piece& piece, std::uint64_t number) const;

  std::shared_ptr<const Source> source_;
  std::uint64_t piece_size_;

  std::mutex lock_;
  std::condition_variable_any changed_;
  std::vector<Piece> pieces_; // piece n is made at the index n modulo the vector's size
  std::uint64_t started_ = 0;
  std::uint64_t given_ = 0;
  std::uint64_t done_with_ = 0;

  std::vector<std::jthread> threads_; // these stand last, so that they end first
};

} // namespace disc_image
