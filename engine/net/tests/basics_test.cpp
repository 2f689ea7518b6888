// Tests addresses, room codes, keys and the packets of the helper servers.
#include "base/text.h"
#include "engine/net/rendezvous.h"
#include "engine/net/udp.h"

#include <gmock/gmock.h>
#include <numeric>

namespace zorvnet {
namespace {

// Pads each byte to two digits, so 0x0A gives "0a" and the text is twice as long as the input.
std::string Hex(base::ByteView bytes) {
  std::string text;
  for (const std::uint8_t byte : bytes) text += base::Fmt("%02x", byte);
  return text;
}

TEST(NetBasics, ReadsAndShowsAddresses) {
  Endpoint endpoint;
  // Refused are port 0, port 65536, an octet of 256, text behind the port, a missing port and an
  // IPv6 address without brackets.
  for (const char* text : {"1.2.3.4:0", "1.2.3.4:65536", "256.1.1.1:80", "1.2.3.4:80x", "1.2.3.4", "", "::1:80"}) {
    EXPECT_FALSE(Endpoint::parse(text, endpoint)) << text;
  }
  for (const char* text : {"host", ":80", "127.0.0.1:0", "127.0.0.1:70000", ""}) {
    EXPECT_FALSE(UdpSocket::resolveHostPort(text, endpoint)) << text;
  }
  // The twelve refusals above must leave the endpoint without an address.
  EXPECT_EQ(endpoint.str(), "(none)");
  ASSERT_TRUE(Endpoint::parse("192.168.1.20:65535", endpoint));
  EXPECT_EQ(endpoint.str() + " " + endpoint.maskedStr(), "192.168.1.20:65535 192.168.x.x");
  // The bytes 0x20 and 1 form the group 2001, and 0 and 0xAB the group 00ab. Groups of zeros are
  // written out in full.
  const Endpoint six = {.addr = {0x20, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0xAB}, .family = 6, .port = 5};
  EXPECT_EQ(six.str() + " " + six.maskedStr(), "[2001:0000:0000:0000:0000:0000:0000:00ab]:5 2001:x:x:x");
}

TEST(NetBasics, TakesRoomCodesAsPeopleTypeThem) {
  for (const char* typed : {"abc-def", " a b c d e f ", "ab_cdef"}) EXPECT_EQ(normalizeRoomCode(typed), "ABCDEF");
  // Five or seven letters are refused, and so are the look-alikes 0, I, L and O, a dot as
  // separator and a letter outside ASCII.
  for (const char* typed : {"ABCDE", "ABCDEFG", "ABCDE0", "ABCDEI", "ABCDEL", "ABCDEO", "ABC.DEF", "ABCDÉ"}) {
    EXPECT_EQ(normalizeRoomCode(typed), "") << typed;
  }
  const std::string code = newRoomCode();
  EXPECT_EQ(normalizeRoomCode(formatRoomCode(code)), code);
  EXPECT_EQ(formatRoomCode("ABCDEF") + formatRoomCode("ABCDE"), "ABC-DEFABCDE");
}

// Other versions of the game compute the same numbers, so they may not change.
TEST(NetCrypto, KeepsItsKnownValues) {
  EXPECT_EQ(Hex(roomInfohash("ABC234").value()), "cb71af230529179fd59251dfa5705b6dedb03d69");
  // Passing in a fixed secret makes the public value repeatable.
  Key secret;
  std::iota(secret.begin(), secret.end(), std::uint8_t{0});
  EXPECT_EQ(Hex(Pake("ABC234", 1, secret).publicValue()),
            "fedc09b3dde09c4c523c2dd5782580693df6879d74e7cebbb1a6dd798bdfa766");
}

TEST(NetCrypto, OnlyTheSameCodeAndVersionOpenWhatWasSealed) {
  const base::Bytes text = {1, 2, 3}, context = {9};
  const Pake mine("ABC234", 1);
  // Seals with our sending key under counter 7 and `context`, then opens with the other side's
  // receiving key. Both finish() calls must succeed even when the codes differ: a wrong code shows
  // only once a sealed text fails to open.
  const auto opens = [&](const Pake& other, std::uint64_t counter, base::ByteView associated) {
    SessionKeys here, there;
    base::Bytes plain;
    EXPECT_TRUE(mine.finish(other.publicValue(), here) && other.finish(mine.publicValue(), there));
    return aeadOpen(there.recv, counter, associated, aeadSeal(here.send, 7, context, text), plain) && plain == text;
  };
  EXPECT_TRUE(opens(Pake("ABC234", 1), 7, context));
  EXPECT_FALSE(opens(Pake("ABC234", 1), 8, context));
  EXPECT_FALSE(opens(Pake("ABC234", 1), 7, text));
  EXPECT_FALSE(opens(Pake("ABC235", 1), 7, context));
  EXPECT_FALSE(opens(Pake("ABC234", 2), 7, context));
  SessionKeys keys;
  EXPECT_FALSE(mine.finish(mine.publicValue(), keys));
  EXPECT_FALSE(mine.finish(Key{}, keys));
}

TEST(Rendezvous, FindsOurAddressInAStunAnswer) {
  const StunTransaction ours = {1, 2, 3};
  const base::Bytes mapped = {0, 1, 0, 8, 0, 1, 0, 80, 1, 2, 3, 4};
  // Port and address are XORed with the STUN cookie 0x2112A442: 0x2113 ^ 0x2112 gives port 1, and
  // the four bytes give 5.6.7.8.
  const base::Bytes hidden = {0, 0x20, 0, 8, 0, 1, 0x21, 0x13, 0x21 ^ 5, 0x12 ^ 6, 0xA4 ^ 7, 0x42 ^ 8};
  const base::Bytes six = {0, 0x20, 0, 8, 0, 2, 1, 1, 1, 1, 1, 1}, odd = {0x80, 0x22, 0, 1, 'x', 0, 0, 0},
                    cut = {0, 9, 0, 9};
  const auto read = [&](std::vector<base::Bytes> attributes, std::uint16_t type = 0x0101, std::uint8_t first = 1) {
    base::BigEndianWriter out;
    out.U16(type).U16(0).U32(0x2112A442).Add(StunTransaction{first, 2, 3});
    for (const base::Bytes& attribute : attributes) out.Add(attribute);
    // The length field counts only what follows the 20 bytes of the header, so it's filled in once
    // the attributes are there.
    out.Put(2, static_cast<std::uint16_t>(out.size() - 20));
    Endpoint own;
    return stunParseResponse(out.bytes(), ours, own) ? own.str() : "";
  };
  // Attributes are padded to four bytes, so the reader has to step over eight bytes of `odd`,
  // though its length says 1, to find `mapped`.
  EXPECT_EQ(read({odd, mapped}), "1.2.3.4:80");
  // The XORed address wins over the plain one in either order.
  EXPECT_EQ(read({mapped, hidden}), "5.6.7.8:1");
  EXPECT_EQ(read({hidden, mapped}), "5.6.7.8:1");
  // Each of the five reads must fail. In the second, the attribute that claims nine bytes and has
  // none spoils the good address before it.
  EXPECT_EQ(read({six}) + read({mapped, cut}) + read({}) + read({mapped}, 0x0111) + read({mapped}, 0x0101, 9), "");
}

TEST(Rendezvous, TakesAHundredPeersWithPorts) {
  base::BigEndianWriter answer;
  answer.U32(1).U32(77).U32(1800).U64(0);
  // Of the ports 0 to 149, port 0 is skipped and the rest is capped at 100, so the list starts at
  // port 1.
  for (std::uint16_t port = 0; port < 150; ++port) answer.U32(0x01020304).U16(port);
  std::uint32_t interval = 0;
  std::vector<Endpoint> peers;
  EXPECT_FALSE(trackerParseAnnounce(answer.bytes(), 78, interval, peers));
  ASSERT_TRUE(trackerParseAnnounce(answer.bytes(), 77, interval, peers));
  ASSERT_EQ(peers.size(), 100U);
  EXPECT_EQ(peers[0].str(), "1.2.3.4:1");
}

} // namespace
} // namespace zorvnet
