"""Plays the public helper servers of the online trade: STUN and a tracker, on each of the ports.

usage: helper_servers.py PORT...      Prints "up" and the ports once it listens; 0 is any free one.
"""
import collections
import select
import socket
import struct
import sys

COOKIE = 0x2112A442
TRACKER_PROTOCOL = 0x41727101980
CONNECTION = 0x1122334455667788
STOPPED = 3
rooms = collections.defaultdict(set)


def answer(packet, host, port):
    address = struct.unpack('>I', socket.inet_aton(host))[0]
    if len(packet) == 20 and struct.unpack_from('>HHI', packet) == (1, 0, COOKIE):
        seen = struct.pack('>HHxBHI', 0x20, 8, 1, port ^ COOKIE >> 16, address ^ COOKIE)
        return struct.pack('>HH', 0x101, len(seen)) + packet[4:] + seen
    if len(packet) == 16 and struct.unpack_from('>QI', packet) == (TRACKER_PROTOCOL, 0):
        return struct.pack('>I4sQ', 0, packet[12:], CONNECTION)
    if len(packet) == 98 and struct.unpack_from('>QI', packet) == (CONNECTION, 1):
        room, peer = rooms[packet[16:36]], struct.pack('>I', address) + packet[96:]
        (room.discard if struct.unpack_from('>I', packet, 80)[0] == STOPPED else room.add)(peer)
        return struct.pack('>I4sIII', 1, packet[12:16], 1800, len(room), 0) + b''.join(room)
    return None


def main():
    servers = [socket.socket(socket.AF_INET, socket.SOCK_DGRAM) for _ in sys.argv[1:]]
    for server, port in zip(servers, sys.argv[1:]):
        server.bind(('', int(port)))
    print('up', *(server.getsockname()[1] for server in servers), flush=True)
    while True:
        for server in select.select(servers, [], [])[0]:
            packet, sender = server.recvfrom(2048)
            if reply := answer(packet, *sender):
                server.sendto(reply, sender)


main()
