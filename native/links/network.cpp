/*
 * Carries loop frames over two one-way TCP connections and printer bytes over a UDP socket.
 * Opening a loop first listens and then calls the peer once; whether or not that call succeeds,
 * the transport lives on. After that, receive and status are what accept a caller, and accepting
 * one is what renews a lost outgoing connection, so a loop that is only sent to does not recover.
 * The sockets do not block: waiting is done by asking a handle whether it is ready.
 */
#include "links/network.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include <array>
#include <cerrno>

#include "base/text.h"
#include "links/file_handle.h"

namespace {

// inet_pton takes dotted numbers alone, so a host name gives nothing and no name lookup can hold
// up the caller.
std::optional<sockaddr_in> address_of(const std::string& text, unsigned port) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(static_cast<uint16_t>(port));
    if (inet_pton(AF_INET, text.c_str(), &address.sin_addr) != 1) return std::nullopt;
    return address;
}

bool is_loopback(const sockaddr_in& address) {
    return ntohl(address.sin_addr.s_addr) >> 24 == IN_LOOPBACKNET;
}

FileHandle new_socket(int type) {
    return FileHandle(::socket(AF_INET, type | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
}

const sockaddr* plain(const sockaddr_in& address) {
    return reinterpret_cast<const sockaddr*>(&address);
}

FileHandle connect_to(const sockaddr_in& peer) {
    constexpr int patience_ms = 1000;
    FileHandle out = new_socket(SOCK_STREAM);
    if (!out) return out;
    // A socket that does not block mostly answers EINPROGRESS here, which is no failure. It
    // becomes writable when the attempt has ended, well or badly, and SO_ERROR then tells which,
    // overwriting `error`. Whoever calls this can be held up for a whole second.
    if (::connect(out.number(), plain(peer), sizeof peer) != 0) {
        int error = errno == EINPROGRESS ? 0 : errno;
        socklen_t size = sizeof error;
        if (error || !out.ready(POLLOUT, patience_ms) ||
            getsockopt(out.number(), SOL_SOCKET, SO_ERROR, &error, &size) != 0 || error)
            return FileHandle();
    }
    const int on = 1;  // a frame must not wait for the next one
    setsockopt(out.number(), IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    return out;
}

// Peers on this computer call on its own network alone.
FileHandle listen_for(const sockaddr_in& peer, unsigned port, unsigned& chosen) {
    FileHandle listener = new_socket(SOCK_STREAM);
    sockaddr_in own{};
    own.sin_family = AF_INET;
    own.sin_port = htons(static_cast<uint16_t>(port));
    own.sin_addr.s_addr = htonl(is_loopback(peer) ? INADDR_LOOPBACK : INADDR_ANY);
    const int on = 1;
    socklen_t size = sizeof own;
    // SO_REUSEADDR has to be set before bind; with it the port can be taken again while old
    // connections on it are still dying away. For port 0 the system picks one at bind, so the real
    // number has to be read back with getsockname.
    if (!listener || setsockopt(listener.number(), SOL_SOCKET, SO_REUSEADDR, &on, sizeof on) != 0 ||
        ::bind(listener.number(), plain(own), sizeof own) != 0 ||
        ::listen(listener.number(), 1) != 0 ||
        getsockname(listener.number(), reinterpret_cast<sockaddr*>(&own), &size) != 0)
        return FileHandle();
    chosen = ntohs(own.sin_port);
    return listener;
}

// A frame is two bytes, the high one first. Who calls is called back, also if he was not there yet
// when the link was opened, or has hung up since.
class TcpTransport : public LoopTransport {
public:
    // `met_` is set from the member `out_`, not from the parameter, which has been moved from by
    // then. This needs `out_` to be declared before `met_`.
    TcpTransport(FileHandle to, FileHandle listener, const sockaddr_in& peer)
        : out_(std::move(to)), listener_(std::move(listener)), peer_(peer), met_(out_) {}

    // What came by a call that has ended must not go on to the next caller, or it circles for ever.
    bool send(uint16_t frame) override {
        if (!has_peer()) return false;
        // Frame 0x496 leaves as 0x04, 0x96.
        const uint8_t bytes[] = {static_cast<uint8_t>(frame >> 8), static_cast<uint8_t>(frame)};
        // MSG_NOSIGNAL turns a broken connection into an error instead of a signal that would end
        // the program. If not both bytes went out, the connection is given up, because a lone byte
        // would shift the pairs of every later frame on it.
        if (::send(out_.number(), bytes, sizeof bytes, MSG_NOSIGNAL) == sizeof bytes) return true;
        out_ = FileHandle();
        return false;
    }

    // The waiting time holds for the call and again for each byte, so the total can be several
    // times `milliseconds`. When just one byte has come, it stays in `bytes_` with `have_` at 1,
    // and the next receive completes the frame.
    std::optional<uint16_t> receive(int milliseconds) override {
        take_call(milliseconds);
        while (have_ < bytes_.size() && in_.ready(POLLIN, milliseconds)) {
            const ssize_t count = ::recv(in_.number(), &bytes_[have_], bytes_.size() - have_, 0);
            if (count <= 0) return std::nullopt;  // the peer has hung up, and may call again
            have_ += static_cast<size_t>(count);
        }
        if (have_ < bytes_.size()) return std::nullopt;
        have_ = 0;
        return static_cast<uint16_t>(bytes_[0] << 8 | bytes_[1]);
    }

    std::string status() override {
        take_call(0);
        if (!has_peer())
            return met_ ? "The peer has closed the connection."
                        : "Waiting for the peer, which does not answer yet.";
        return in_ ? "Connected." : "Connected; the peer has not called back yet.";
    }

private:
    // A closed connection is readable but gives 0 bytes, while a silent one is not readable at
    // all. MSG_PEEK leaves the byte in place for receive. Bytes still unread hide a hang-up, so
    // frames sent before it are delivered first.
    static bool is_up(const FileHandle& line) {
        uint8_t byte;
        return line && !(line.ready(POLLIN, 0) && ::recv(line.number(), &byte, 1, MSG_PEEK) <= 0);
    }
    // Who has hung up is no part of the loop any more, and nothing is sent to wait for.
    bool has_peer() const { return is_up(out_); }
    void take_call(int milliseconds) {
        if (is_up(in_)) return;
        in_ = FileHandle();
        // Half a frame from the old connection must not be paired with the first byte of the next
        // one.
        have_ = 0;
        if (!listener_.ready(POLLIN, milliseconds)) return;
        sockaddr_in caller{};
        socklen_t size = sizeof caller;
        FileHandle call(::accept4(listener_.number(), reinterpret_cast<sockaddr*>(&caller), &size,
                                  SOCK_NONBLOCK | SOCK_CLOEXEC));
        // Just the address is compared, since the port of a caller is a passing one. A call from
        // elsewhere is dropped, and the next take_call looks again.
        if (!call || caller.sin_addr.s_addr != peer_.sin_addr.s_addr) return;
        in_ = std::move(call);
        if (!has_peer()) out_ = connect_to(peer_);
        // Stays true from then on, so that status can tell a peer that left from one that was
        // never reached.
        if (out_) met_ = true;
    }

    FileHandle out_, listener_, in_;
    sockaddr_in peer_;
    bool met_;
    std::array<uint8_t, 2> bytes_{};
    size_t have_ = 0;
};

// Each byte is a datagram of its own. The socket is connected, so a refusal by the other computer
// is reported, but not until a later send.
class UdpTransport : public ByteTransport {
public:
    UdpTransport(FileHandle to, std::string name) : out_(std::move(to)), name_(std::move(name)) {}

    void send(uint8_t byte) override {
        bool done = put(byte);
        // With nobody listening, the first byte counts as sent. The second put then fails with the
        // refusal of the first: `sent_` goes from 1 to 0, `failed_` to 1, and the second byte is
        // put again and counted by itself.
        if (!done && errno == ECONNREFUSED) {  // not this one: nobody has heard the one before
            --sent_;
            ++failed_;
            done = put(byte);
        }
        ++(done ? sent_ : failed_);
    }
    std::string status() const override {
        std::string text = format_text("Sending to %s: %u bytes", name_.c_str(), sent_);
        return failed_ ? text + format_text(", %u failed.", failed_) : text + ".";
    }

private:
    bool put(uint8_t byte) const { return ::send(out_.number(), &byte, 1, MSG_NOSIGNAL) == 1; }

    FileHandle out_;
    std::string name_;
    unsigned sent_ = 0, failed_ = 0;
};

}  // namespace

std::optional<TcpLoop> open_tcp_loop(const std::string& address, unsigned outgoing_port,
                                     unsigned incoming_port) {
    const auto peer = address_of(address, outgoing_port);
    if (!peer) return std::nullopt;
    if (is_loopback(*peer) && outgoing_port == incoming_port) return std::nullopt;  // itself
    TcpLoop loop;
    // Listening comes before calling, because a peer that accepts our call may call back at once
    // and must find the port open.
    FileHandle listener = listen_for(*peer, incoming_port, loop.incoming_port);
    if (!listener) return std::nullopt;
    loop.transport = std::make_unique<TcpTransport>(connect_to(*peer), std::move(listener), *peer);
    return loop;
}

std::unique_ptr<ByteTransport> open_udp(const std::string& address, unsigned port) {
    const auto to = address_of(address, port);
    FileHandle out = new_socket(SOCK_DGRAM);
    // Connecting a UDP socket sends nothing and merely fixes where bytes go, so success does not
    // mean that somebody listens.
    if (!to || !out || ::connect(out.number(), plain(*to), sizeof *to) != 0) return nullptr;
    return std::make_unique<UdpTransport>(std::move(out), address + ":" + std::to_string(port));
}
