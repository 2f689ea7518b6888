// A web server on this computer for tests of downloads.
#pragma once

#include <functional>
#include <string>
#include <thread>

namespace testkit {

struct HttpAnswer {
  std::string head = "HTTP/1.1 200 OK\r\n"; // the head without the empty line at its end
  std::string body;
  bool endless = false; // the body is sent again and again until the client gives up
};

class HttpServer {
public:
  // Answers one request after the other. `answer` gets the path and runs on a thread of its own.
  explicit HttpServer(std::function<HttpAnswer(const std::string& path)> answer);
  ~HttpServer();
  HttpServer(const HttpServer&) = delete;
  HttpServer& operator=(const HttpServer&) = delete;

  std::string Address(const std::string& path) const;

private:
  void Serve();
  void Answer(int client) const;

  std::function<HttpAnswer(const std::string&)> answer_;
  int listener_ = -1;
  int port_ = 0;
  std::thread thread_;
};

} // namespace testkit
