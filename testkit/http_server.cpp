/*
 * Answers HTTP requests on the loopback address. A thread of its own accepts one client at a time,
 * reads the request up to the empty line, passes the path to the callback and sends back the
 * result. The destructor ends that thread before it closes the socket.
 */
#include "testkit/http_server.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

namespace testkit {

HttpServer::HttpServer(std::function<HttpAnswer(const std::string& path)> answer) : answer_(std::move(answer)) {
  listener_ = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  // The port is left at 0, so the kernel picks a free one; getsockname then tells which.
  sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
  socklen_t size = sizeof address;
  bind(listener_, reinterpret_cast<sockaddr*>(&address), size);
  getsockname(listener_, reinterpret_cast<sockaddr*>(&address), &size);
  port_ = ntohs(address.sin_port);
  listen(listener_, 8);
  thread_ = std::thread([this] { Serve(); });
}

HttpServer::~HttpServer() {
  // Makes the waiting accept4 fail, which ends the loop in Serve. Without it, join would wait for
  // ever.
  shutdown(listener_, SHUT_RDWR);
  thread_.join();
  close(listener_);
}

std::string HttpServer::Address(const std::string& path) const {
  return "http://127.0.0.1:" + std::to_string(port_) + path;
}

void HttpServer::Serve() {
  for (int client; (client = accept4(listener_, nullptr, nullptr, SOCK_CLOEXEC)) >= 0; close(client)) Answer(client);
}

void HttpServer::Answer(int client) const {
  std::string request;
  char piece[1024];
  while (request.find("\r\n\r\n") == request.npos) {
    const ssize_t count = recv(client, piece, sizeof piece, 0);
    if (count <= 0) return;
    request.append(piece, static_cast<std::size_t>(count));
  }
  const std::size_t path = request.find(' ') + 1;
  const HttpAnswer answer = answer_(request.substr(path, request.find(' ', path) - path));
  const auto deliver = [&](const std::string& text) {
    // MSG_NOSIGNAL turns a client that hung up into a short send; otherwise SIGPIPE could end the
    // whole test.
    return send(client, text.data(), text.size(), MSG_NOSIGNAL) == static_cast<ssize_t>(text.size());
  };
  bool listening = deliver(answer.head + "Connection: close\r\n\r\n") && deliver(answer.body);
  while (answer.endless && listening) listening = deliver(answer.body);
}

} // namespace testkit
