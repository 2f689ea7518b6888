// What the layer's two cache databases need of SQLite.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include <sqlite3.h>

#include "base/bytes.h"
#include "duvire/os/log.h"

namespace duvire::sqlite {

// A text for the log, in which "{}" stands for the database's last error.
using Complaint = std::string_view;

class Database {
public:
  explicit Database(Module log) : log_(log) {}

  // After a failure the handle stays until `close`, to tell the error.
  bool open(const std::string& path, int flags = SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE, const char* vfs = nullptr);
  // Destroy the statements before this.
  void close() { handle_.reset(); }
  // Empties and closes the file, if an error has shown since `open` that it is damaged or isn't laid out as its version
  // says. Another program may have it open. False when there is nothing to gain from opening it again.
  bool renew_if_damaged();
  bool is_open() const { return handle_ != nullptr; }
  bool is_damaged() const { return is_damaged_; }
  sqlite3* handle() const { return handle_.get(); }

  const Module& log() const { return log_; }
  const char* error() const { return sqlite3_errmsg(handle()); }
  // Logs an error unless `succeeded`, which it returns.
  bool check(bool succeeded, Complaint complaint) const;

  bool run(const std::string& sql) const;
  // How long a statement waits for another program's lock.
  void set_patience(int milliseconds) const { sqlite3_busy_timeout(handle(), milliseconds); }
  // Lets two programs share the file.
  bool use_write_ahead_log() const;

private:
  struct Closer {
    void operator()(sqlite3* db) const { sqlite3_close_v2(db); }
  };

  Module log_;
  std::string path_;
  std::unique_ptr<sqlite3, Closer> handle_;
  mutable bool is_damaged_ = false; // as `check` has found
};

// Parameters count from 1 and columns from 0.
class Statement {
public:
  enum Lifetime : unsigned { kBrief = 0, kPersistent = SQLITE_PREPARE_PERSISTENT };

  Statement() = default;
  Statement(const Database& db, const std::string& sql, Lifetime lifetime = kBrief);
  // Whether the statement could be prepared.
  explicit operator bool() const { return handle_ != nullptr; }

  bool bind(int parameter, std::int64_t value);
  // The bytes must live until `reset`.
  bool bind(int parameter, base::ByteView bytes);
  // Returns SQLITE_ROW, SQLITE_DONE or an error.
  int step() { return sqlite3_step(handle_.get()); }
  // Ends the run of the statement, and forgets what is bound.
  void reset();

  std::int64_t integer(int column) const { return sqlite3_column_int64(handle_.get(), column); }
  // The bytes last until the next step.
  base::ByteView blob(int column) const;

private:
  struct Finalizer {
    void operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }
  };

  std::unique_ptr<sqlite3_stmt, Finalizer> handle_;
};

// Rolls back unless it was committed. Logs its failures.
class Transaction {
public:
  enum Kind { kRead, kWrite, kWriteUnlessBusy }; // the last doesn't count another program's lock as an error

  Transaction(const Database& db, Kind kind);
  Transaction(const Transaction&) = delete;
  Transaction& operator=(const Transaction&) = delete;
  ~Transaction();

  bool active() const { return active_; }
  bool busy() const { return busy_; }
  bool commit();

private:
  const Database& db_;
  bool active_ = false;
  bool busy_ = false;
};

// The table duvire_schema holds the version of a database's layout.
struct Schema {
  int version;
  std::string_view script; // drops the data and makes its table anew
  Complaint no_transaction;
  Complaint no_version_table;
  Complaint no_version;
  Complaint not_rebuilt;
};

// Returns SQLITE_ROW when the database has this version, SQLITE_DONE when not, or an error.
int find_schema_version(const Database& db, int version);
// A database of another version, or of none, starts empty.
bool ensure_schema(const Database& db, const Schema& schema);

// The path of a file in the layer's cache folder.
std::string cache_file_path(std::string_view name);

} // namespace duvire::sqlite
