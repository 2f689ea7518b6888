// Tries all that a stranger, a helper server or the friend can send: the input is cut into packets, each behind its
// length.
#include "engine/net/rendezvous.h"
#include "engine/net/session.h"
#include "engine/net/stream.h"
#include "engine/net/trade_session.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace zorvnet;
  const base::BigEndian in({data, size});
  // A short queue, so that even small inputs reach the case where it is full.
  const SessionConfig config = {.maxQueued = 4};
  SessionStats stats;
  Stream stream(config, stats);
  Session session("ABC234", config, [](const Endpoint&, base::ByteView) {});
  trade::TradeSession trade(true, {});
  trade.offer(base::Bytes{1});

  // The bytes 02 AA BB 01 CC give the packets AA BB at 0 and CC at 3. The position also serves as
  // the clock, so time only moves forward and a run can be repeated exactly.
  for (std::uint64_t at = 0; at < size; at += 1 + in.U8(at)) {
    const base::ByteView packet = in.Slice(at + 1, in.U8(at));
    Endpoint own;
    std::uint32_t interval = 0;
    std::vector<Endpoint> peers;
    stunParseResponse(packet, {}, own);
    trackerParseAnnounce(packet, 0, interval, peers);

    // Just 20 ports, so that the same sender comes back within one input.
    const Endpoint sender = Endpoint::v4(192, 0, 2, 1, static_cast<std::uint16_t>(packet.size() % 20));
    if (at % 5 == 0) session.addCandidate(sender);
    session.onDatagram(sender, packet, at * 10);
    session.onDatagram(sender, base::BigEndianWriter().Add(packet).PadTo(600).bytes(), at * 10); // a greeting's size
    session.update(at * 10);

    stream.sendReliable(packet);
    stream.Read(packet, at * 100);
    stream.flush(at * 100);
    // Messages are taken only now and then, so that they also pile up.
    if (at % 3 == 0) stream.receive();

    trade.onMessage(packet);
    trade.iAmReady() ? trade.confirm(true) : trade.setReady(true);
  }
  return 0;
}
