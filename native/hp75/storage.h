// The devices on the HP-75's loop that keep bytes: disc drives with an image file as their medium,
// and DOSLINK, which reads and writes files of the computer. They share how they are addressed and
// how they answer.
#pragma once

#include <array>
#include <cstdint>
#include <cstdio>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

class hp75_storage {
public:
    static constexpr size_t block_size = 540;  // in a saved state

    virtual ~hp75_storage() = default;
    uint16_t frame(uint16_t in);  // the loop's device function
    uint8_t loop_address() const { return address_; }

    std::vector<uint8_t> save() const;
    bool load(std::span<const uint8_t> block);  // false, and nothing changed, when it is damaged

    virtual void clear() = 0;

protected:
    enum error : uint16_t {
        fine = 0,
        no_medium = 20,
        no_image = 24,
        not_written = 25,
        no_such_record = 28,
        refused = 29,
    };

    hp75_storage(std::string name, uint8_t kind, uint8_t id, uint8_t address)
        : name_(std::move(name)), kind_(kind), id_(id), default_address_(address) {}

    virtual void receive(uint8_t byte, bool last) = 0;
    virtual std::optional<uint8_t> next_byte() = 0;  // of what it has to say as a talker
    virtual void begin_talking() {}
    virtual void status_is_heard() {}
    virtual void listen_command(int) {}
    virtual void talk_command(int) {}
    virtual void save_more(std::span<uint8_t, block_size>) const {}
    virtual bool fits(std::span<const uint8_t, block_size>) const { return true; }
    virtual void load_more(std::span<const uint8_t, block_size>) {}

    uint16_t status = fine;

private:
    enum answer_kind : uint8_t { no_answer, one_byte, data, text };

    void command(uint16_t in);
    uint16_t ready(uint16_t in);
    uint16_t answer(answer_kind kind, uint16_t out);
    uint16_t go_on(uint16_t in);

    std::string name_;
    uint8_t kind_, id_, default_address_;
    uint8_t address_ = 0;  // bit 7: assigned
    bool listens_ = false, talks_ = false;
    answer_kind answers_ = no_answer;
    uint8_t next_of_name_ = 0;
    bool more_status_ = false;
    uint16_t last_sent_ = 0;
};

// A drive whose medium is a file of records with 256 bytes.
class hp75_drive : public hp75_storage {
public:
    struct Geometry {
        uint32_t tracks = 125, surfaces = 8, sectors = 64;
        uint64_t records() const { return uint64_t{tracks} * surfaces * sectors; }
        bool operator==(const Geometry&) const = default;
    };

    explicit hp75_drive(std::string name) : hp75_storage(std::move(name), 1, 0x10, 2) { clear(); }

    void set_image(const std::string& path, bool write_protected);  // empty: no medium
    void clear() override;

private:
    using Buffer = std::array<uint8_t, 256>;

    void receive(uint8_t byte, bool last) override;
    std::optional<uint8_t> next_byte() override;
    void begin_talking() override { reply_ = 0; }
    void status_is_heard() override { unheard_failure_ = false; }
    void listen_command(int number) override;
    void talk_command(int number) override;
    void save_more(std::span<uint8_t, block_size>) const override;
    bool fits(std::span<const uint8_t, block_size>) const override;
    void load_more(std::span<const uint8_t, block_size>) override;

    void read_record();
    void write_record();
    uint16_t put_record();
    void tell(uint16_t outcome);
    void write_part();
    void advance();
    void complete_header();
    void format();
    void seek(uint16_t target);
    std::optional<uint8_t> next_of(std::span<const uint8_t> reply);

    std::string path_;
    bool protected_ = false;
    Geometry geometry_;
    uint32_t record_ = 0;  // behind the last one when all are done
    uint16_t target_ = 0;
    bool half_target_ = false;
    uint8_t pointer_ = 0, reply_ = 0;
    uint8_t listen_ = 0, talk_ = 0;  // the last commands of either kind
    bool rereads_ = false;           // each record that was written is read again
    bool unheard_failure_ = false;   // nobody has asked since a record could not be written
    bool is_for_another_ = false;    // what comes belongs to the medium that was there before
    std::array<Buffer, 2> buffers_{};
};

class hp75_doslink : public hp75_storage {
public:
    hp75_doslink() : hp75_storage("DOSLINK", 2, 0x4E, 29) {}

    void set_files(const std::string& input, const std::string& output);
    void clear() override;  // both begin again
    void write();           // what has found no room on the disk before
    // Why the output has not all that was sent, in words for the user, or nothing.
    std::string trouble() const;

private:
    struct Closer {
        void operator()(std::FILE* file) const { std::fclose(file); }
    };
    using File = std::unique_ptr<std::FILE, Closer>;

    void receive(uint8_t byte, bool last) override;
    std::optional<uint8_t> next_byte() override;
    void load_more(std::span<const uint8_t, block_size>) override { clear(); }
    void end_output();

    std::string input_path_, output_path_;
    File input_, output_;
    std::string unwritten_;
    bool is_begun_ = false;  // the output was emptied, and has had what was sent since
    bool is_cut_ = false;    // more came than could wait, and was lost
    int fault_ = 0;          // of the last attempt, as the system numbers them
};
