// Other machines on an HP-IL loop, played by threads.
#pragma once

#include <arpa/inet.h>
#include <fcntl.h>
#include <sys/socket.h>
#include <termios.h>
#include <unistd.h>

#include <atomic>
#include <cstdlib>
#include <string>
#include <thread>

#include "links/file_handle.h"

inline sockaddr_in loopback(unsigned port) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(static_cast<uint16_t>(port));
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    return address;
}

inline FileHandle bound(int type, unsigned& port) {
    FileHandle socket(::socket(AF_INET, type, 0));
    sockaddr_in own = loopback(0);
    socklen_t size = sizeof own;
    ::bind(socket.number(), reinterpret_cast<sockaddr*>(&own), size);
    getsockname(socket.number(), reinterpret_cast<sockaddr*>(&own), &size);
    port = ntohs(own.sin_port);
    return socket;
}

inline unsigned free_port() {
    unsigned port = 0;
    bound(SOCK_STREAM, port);
    return port;
}

// Over TCP: takes a call, calls back, and returns every frame plus one.
class TcpPeer {
public:
    unsigned port = 0;

    TcpPeer() : listener(bound(SOCK_STREAM, port)) { ::listen(listener.number(), 1); }
    // Ends when the program has hung up.
    ~TcpPeer() {
        if (thread.joinable()) thread.join();
    }
    void begin(unsigned incoming_port) {
        thread = std::thread([this, incoming_port] { run(incoming_port); });
    }

private:
    void run(unsigned incoming_port) {
        const FileHandle in(::accept(listener.number(), nullptr, nullptr));
        const FileHandle out(::socket(AF_INET, SOCK_STREAM, 0));
        const sockaddr_in to = loopback(incoming_port);
        ::connect(out.number(), reinterpret_cast<const sockaddr*>(&to), sizeof to);
        uint8_t bytes[2];
        while (::recv(in.number(), bytes, 2, MSG_WAITALL) == 2) {
            ++bytes[1];
            ::send(out.number(), bytes, 2, MSG_NOSIGNAL);
        }
    }

    FileHandle listener;
    std::thread thread;
};

// A PIL-Box at the other end of a serial line: frames come back as they went, but for address 1.
class SerialPeer {
public:
    std::string device;

    SerialPeer() : box(posix_openpt(O_RDWR | O_NOCTTY)) {
        if (grantpt(box.number()) | unlockpt(box.number())) return;
        device = ptsname(box.number());
        kept = FileHandle(::open(device.c_str(), O_RDWR | O_NOCTTY));  // the line stays up
        termios raw{};
        tcgetattr(kept.number(), &raw);
        cfmakeraw(&raw);  // what it returns to at the end: without an echo
        tcsetattr(kept.number(), TCSANOW, &raw);
        thread = std::thread([this] { run(); });
    }
    ~SerialPeer() { end(); }
    // Hangs up, and tells what it has heard.
    std::string end() {
        over = true;
        if (thread.joinable()) thread.join();
        return heard;
    }

private:
    void run() {
        for (;;) {
            const bool last = over;  // what was sent before the end is heard, however late it comes
            uint8_t byte;
            if (!box.ready(POLLIN, 50)) {
                if (last) return;
                continue;
            }
            if (::read(box.number(), &byte, 1) != 1) continue;
            heard += static_cast<char>(byte);
            if (byte == 0x41) byte = 0x42;
            if (::write(box.number(), &byte, 1) != 1) return;
        }
    }

    FileHandle box, kept;
    std::atomic<bool> over = false;
    std::string heard;
    std::thread thread;
};
