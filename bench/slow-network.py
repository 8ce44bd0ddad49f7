#!/usr/bin/env python3
"""Puts a slow network between the program and a database server, as a colleague in another building has it.

    bench/slow-network.py 127.0.0.1:5432 3    # each answer comes 3 ms later; prints the address to connect to instead
"""
import socket
import sys
import threading
import time


def carry(source, target, delay):
    while data := source.recv(1 << 20):
        time.sleep(delay)
        target.sendall(data)
    target.shutdown(socket.SHUT_WR)


host, port = sys.argv[1].split(":")
delay = float(sys.argv[2]) / 2000  # on the way there, and on the way back
relay = socket.create_server(("127.0.0.1", 0))
print("127.0.0.1:%d" % relay.getsockname()[1], flush=True)
while True:
    program, _ = relay.accept()
    server = socket.create_connection((host, int(port)))
    for end in program, server:
        end.setsockopt(socket.IPPROTO_TCP, socket.TCP_NODELAY, 1)
    for way in (program, server), (server, program):
        threading.Thread(target=carry, args=(*way, delay), daemon=True).start()
