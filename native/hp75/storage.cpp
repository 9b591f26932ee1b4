/*
 * What storage devices on the loop have in common: frame() takes each frame that arrives and
 * returns the one to pass on. Commands make the device a listener or a talker, and a ready frame
 * asks a talker for an answer. From then on, each frame that comes back around the loop brings out
 * the next one through go_on(), until an end frame closes the answer. answers_ tells what is being
 * sent, and last_sent_ what should come back.
 */
#include "hp75/storage.h"

#include <algorithm>

#include "hp75/frames.h"

using namespace hpil;

namespace {

constexpr uint8_t assigned = 0x80;
constexpr uint8_t listener = 0x80, talker = 0x40;  // roles, as a saved block has them
constexpr uint8_t block_version = 1;

}  // namespace

uint16_t hp75_storage::answer(answer_kind kind, uint16_t out) {
    answers_ = kind;
    return last_sent_ = out;
}

void hp75_storage::command(uint16_t in) {
    const bool own = (in & 0x1F) == (address_ & 0x1F);
    const int number = in & 0x1F;
    // A general clear reaches every device, a selective one only those that listen.
    if (in == dcl || (in == sdc && listens_)) return clear();
    if (in == ifc) {
        listens_ = talks_ = false;
        answers_ = no_answer;
    } else if (in == aau) {
        // Forgets the assigned number along with its mark, so that ready() can take a new one.
        address_ = default_address_;
    } else if (in == unl) {
        // Tested before the group of listen addresses, to which this frame belongs with the number
        // 31.
        listens_ = false;
    } else if ((in & group) == lad && own) {
        listens_ = true;
        // A device has one role at a time. Another device's listen address changes nothing here,
        // as several may listen; another's talk address ends this one's turn.
        talks_ = false;
    } else if ((in & group) == tad) {
        talks_ = own && in != unt;
        if (talks_) listens_ = false;
        answers_ = no_answer;
    } else if ((in & group) == ddl && listens_) {
        listen_command(number);
    } else if ((in & group) == ddt && talks_) {
        talk_command(number);
    }
}

uint16_t hp75_storage::ready(uint16_t in) {
    // The first device without a number takes the one offered and passes on the next: given 5, it
    // keeps 0x85 and sends 6 along. Number 31 means that none are left.
    if ((in & group) == aad && (in & 0x1F) != 0x1F && !(address_ & assigned)) {
        address_ = static_cast<uint8_t>(in);
        return in + 1;
    }
    if (!talks_) return in;
    switch (in) {
        case nrd:
            next_of_name_ = 0;
            more_status_ = false;
            // The byte now under way is to be the last: when it comes back, go_on() has nothing to
            // follow it and ends the transfer.
            answers_ = one_byte;
            return in;
        case sda:
            begin_talking();
            if (const auto first = next_byte()) return answer(data, *first);
            return answer(no_answer, eto);
        case sst:
            more_status_ = true;
            next_of_name_ = 0;
            status_is_heard();
            // The low byte goes now, and more_status_ has go_on() send the high one.
            return answer(text, status & 0xFF);
        case sdi:
            more_status_ = false;
            // The first character goes now, and go_on() continues from index 1; 0 there means that
            // no name is being sent.
            next_of_name_ = 1;
            return answer(text, static_cast<uint8_t>(name_[0]));
        case sai:
            return answer(one_byte, id_);
        default:
            return in;
    }
}

// The frame that the device sent has come back: the next one follows, with the service request that
// another device may have put into it.
uint16_t hp75_storage::go_on(uint16_t in) {
    const auto send = [&](uint8_t byte) { return answer(answers_, byte | (in & service_request)); };
    // Any difference beyond the service request is a transmission error, and ends the answer with
    // an error frame.
    if ((in ^ last_sent_) & ~service_request) return answer(no_answer, ete);
    if (answers_ == data)
        if (const auto next = next_byte()) return send(*next);
    if (answers_ == text && more_status_) {
        more_status_ = false;
        return send(static_cast<uint8_t>(status >> 8));
    }
    if (answers_ == text && next_of_name_ && next_of_name_ < name_.size())
        return send(static_cast<uint8_t>(name_[next_of_name_++]));
    next_of_name_ = 0;
    return answer(no_answer, eto);
}

uint16_t hp75_storage::frame(uint16_t in) {
    if (is_ready(in)) return ready(in);
    if (is_command(in)) {
        command(in);
    } else if (is_data(in)) {
        // A talker's own data comes back to it and must not be taken for data to store. Otherwise
        // a listener takes the byte, and the frame goes on unchanged.
        if (talks_ && answers_ != no_answer) return go_on(in);
        if (listens_) receive(static_cast<uint8_t>(in), in & end_of_data);
    }
    return in;
}

std::vector<uint8_t> hp75_storage::save() const {
    std::vector<uint8_t> block(block_size);
    // The two roles take the top bits, and the kind of answer the low two.
    const uint8_t role =
        static_cast<uint8_t>((listens_ ? listener : 0) | (talks_ ? talker : 0) | answers_);
    const uint8_t first[] = {'I',
                             'P',
                             block_version,
                             kind_,
                             static_cast<uint8_t>(status >> 8),
                             static_cast<uint8_t>(status),
                             address_,
                             0,
                             role,
                             next_of_name_,
                             more_status_,
                             static_cast<uint8_t>(last_sent_ >> 8),
                             static_cast<uint8_t>(last_sent_)};
    std::ranges::copy(first, block.begin());
    // The fixed part fills the first 13 bytes; the rest is for what the kind of device adds.
    save_more(std::span(block).first<block_size>());
    return block;
}

bool hp75_storage::load(std::span<const uint8_t> block) {
    constexpr uint8_t longest_name = 15;
    if (block.size() != block_size) return false;
    const auto all = block.first<block_size>();
    // Every test, that of fits() included, comes before the first assignment, so a refused block
    // changes nothing.
    if (all[0] != 'I' || all[1] != 'P' || all[2] != block_version || all[3] != kind_ ||
        all[9] > longest_name || all[10] > 1 || !fits(all))
        return false;
    status = static_cast<uint16_t>(all[4] << 8 | all[5]);
    address_ = all[6];
    listens_ = all[8] & listener;
    // command() never leaves both roles set; if a block claims both, the listener wins.
    talks_ = (all[8] & talker) && !listens_;
    answers_ = static_cast<answer_kind>(all[8] & 3);
    next_of_name_ = all[9];
    more_status_ = all[10];
    last_sent_ = static_cast<uint16_t>(all[11] << 8 | all[12]);
    load_more(all);
    return true;
}
