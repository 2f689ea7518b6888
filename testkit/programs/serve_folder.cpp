// Serves the files of a folder to this computer, as an author's server does, until it is ended:
//   serve_folder FOLDER FILE
// FILE then holds the server's address.
#include "base/files.h"
#include "testkit/http_server.h"

#include <cstdio>
#include <unistd.h>

int main(int argc, char** argv) {
  if (argc != 3) {
    std::fprintf(stderr, "Usage: serve_folder FOLDER FILE\nServes the folder and writes its address into the file.\n");
    return 2;
  }
  const std::string folder = argv[1];
  const testkit::HttpServer server([&](const std::string& path) -> testkit::HttpAnswer {
    std::error_code error;
    const auto text = base::ReadTextFile(folder + path, ~std::uint64_t{0}, error);
    if (!text) return {.head = "HTTP/1.1 404 Not Found\r\n"};
    return {.body = *text};
  });
  if (base::ReplaceFile(argv[2], std::string_view(server.Address("")))) return 1;
  while (true) pause();
}
