/*
 * Adds two SQL functions that compress single texts with raw deflate, starting from a dictionary
 * that is read from the table meta when first needed. A Packer per function and connection keeps
 * that dictionary and a reusable zlib stream. Packing copies a stream already loaded with the
 * dictionary, while unpacking resets its stream and loads the dictionary again. The SQL type tells
 * the two forms apart: packed values are blobs, unpacked ones are texts. Values that can't be
 * converted are passed through, so neither function reports an error for them.
 */
#include "TovelDB/Files/PackedTexts.h"

#include <sqlite3.h>
#include <zlib.h>

#include <cstdio>
#include <memory>

namespace {

// Packing and unpacking must use the same value. A reader with a smaller window than the writer's
// can't follow references that go further back.
constexpr int kWindowBits = 14;
constexpr int kLevel = 3;        // without lazy matching
constexpr int kMemoryLevel = 5;  // kept small, because the state is copied for each text
constexpr std::size_t kDictionarySize = (1u << kWindowBits) - 262;  // the maximum that deflate can refer back to
constexpr std::size_t kMaxTextSize = 256u << 20;                    // limits the size claimed by damaged rows

const Bytef* toBytes(const char* text) { return reinterpret_cast<const Bytef*>(text); }

uLong getChecksum(std::string_view text) {
    return adler32(adler32(0, nullptr, 0), toBytes(text.data()), static_cast<uInt>(text.size()));
}

std::string_view getBytes(sqlite3_value* value) {
    const auto* bytes = static_cast<const char*>(sqlite3_value_blob(value));
    return {bytes ? bytes : "", static_cast<std::size_t>(sqlite3_value_bytes(value))};
}

// The packing state of one open file. A packed text consists of a checksum, which detects any wrong bit, and a raw
// deflate stream.
class Packer {
public:
    explicit Packer(sqlite3* db) : m_db(db) {}
    ~Packer() {
        if (m_isReadyToPack)
            deflateEnd(&m_primed);
        if (m_isReadyToUnpack)
            inflateEnd(&m_reader);
    }
    Packer(const Packer&) = delete;
    Packer& operator=(const Packer&) = delete;

    // False if the text should stay unpacked.
    bool pack(std::string_view text, std::string* packed) {
        z_stream stream;  // copying is much faster than loading the dictionary again
        // m_primed itself never consumes a text, so each text is packed as if it were the first
        // and can be unpacked alone.
        if (!prepareToPack() || deflateCopy(&stream, &m_primed) != Z_OK)
            return false;
        packed->resize(kChecksumSize + deflateBound(&stream, text.size()));
        writeChecksum(getChecksum(text), packed->data());
        stream.next_in = const_cast<Bytef*>(toBytes(text.data()));
        stream.avail_in = static_cast<uInt>(text.size());
        stream.next_out = reinterpret_cast<Bytef*>(packed->data()) + kChecksumSize;
        stream.avail_out = static_cast<uInt>(packed->size() - kChecksumSize);
        const bool isDone = deflate(&stream, Z_FINISH) == Z_STREAM_END;
        packed->resize(kChecksumSize + stream.total_out);
        deflateEnd(&stream);
        // The checksum counts, too: a text of 100 bytes with a stream of 96 gives 100 and stays
        // unpacked; with a stream of 95 it gives 99 and is packed.
        return isDone && packed->size() < text.size();
    }

    // The text is valid until the next call. False if the value is damaged.
    bool unpack(std::string_view packed, std::string_view* text) {
        if (packed.size() < kChecksumSize || !prepareToUnpack())
            return false;
        m_reader.next_in = const_cast<Bytef*>(toBytes(packed.data())) + kChecksumSize;
        m_reader.avail_in = static_cast<uInt>(packed.size() - kChecksumSize);
        int result = Z_OK;
        while (result == Z_OK) {
            // The buffer grows from 0 to 4096, 12288, 28672 bytes and so on, and keeps its size
            // for later texts. The output pointer is set again below, because resizing may move
            // the buffer.
            if (m_reader.total_out == m_text.size())
                m_text.resize(2 * m_text.size() + 4096);
            m_reader.next_out = reinterpret_cast<Bytef*>(m_text.data()) + m_reader.total_out;
            m_reader.avail_out = static_cast<uInt>(m_text.size() - m_reader.total_out);
            result = inflate(&m_reader, Z_NO_FLUSH);
            if (m_reader.total_out >= kMaxTextSize)
                return false;
        }
        *text = std::string_view(m_text.data(), m_reader.total_out);
        char checksum[kChecksumSize];
        writeChecksum(getChecksum(*text), checksum);
        return result == Z_STREAM_END && packed.starts_with(std::string_view(checksum, kChecksumSize));
    }

private:
    static constexpr std::size_t kChecksumSize = 4;
    static void writeChecksum(uLong checksum, char* to) {
        // Lowest byte first on all machines: 0x11223344 is stored as 44 33 22 11.
        for (std::size_t i = 0; i < kChecksumSize; ++i)
            to[i] = static_cast<char>(checksum >> (8 * i));
    }

    bool prepareToPack() {
        if (m_isReadyToPack)
            return true;
        m_primed = {};
        if (!findDictionary() ||
            deflateInit2(&m_primed, kLevel, Z_DEFLATED, -kWindowBits, kMemoryLevel, Z_DEFAULT_STRATEGY) != Z_OK)
            return false;
        deflateTune(&m_primed, 4, 16, 128, 128);  // searches far back, as most texts resemble a sample
        m_isReadyToPack = true;
        return deflateSetDictionary(&m_primed, toBytes(m_dictionary.data()), static_cast<uInt>(m_dictionary.size())) ==
               Z_OK;
    }

    bool prepareToUnpack() {
        if (!m_isReadyToUnpack && (!findDictionary() || inflateInit2(&m_reader, -kWindowBits) != Z_OK))
            return false;
        m_isReadyToUnpack = true;
        // The previous text has left its own state in the stream, and a reset also drops the
        // dictionary.
        return inflateReset(&m_reader) == Z_OK && inflateSetDictionary(&m_reader, toBytes(m_dictionary.data()),
                                                                       static_cast<uInt>(m_dictionary.size())) == Z_OK;
    }

    // Uses the first undamaged copy.
    bool findDictionary() {
        // A failed search isn't remembered, so a dictionary that is stored later is found by the
        // next call. If the table meta is missing, prepared stays null and the loop is skipped.
        sqlite3_stmt* prepared = nullptr;
        sqlite3_prepare_v2(m_db, "SELECT key, value FROM meta WHERE key GLOB 'dictionary *'", -1, &prepared, nullptr);
        const std::unique_ptr<sqlite3_stmt, int (*)(sqlite3_stmt*)> statement(prepared, sqlite3_finalize);
        while (m_dictionary.empty() && prepared && sqlite3_step(prepared) == SQLITE_ROW) {
            const std::string dictionary(getBytes(sqlite3_column_value(prepared, 1)));
            // The key contains the checksum of the dictionary, so a copy whose bytes or key have
            // changed doesn't match and the next row is tried.
            const auto [first, second] = PackedTexts::getKeys(dictionary);
            const std::string_view key = getBytes(sqlite3_column_value(prepared, 0));
            if (key == first || key == second)
                m_dictionary = dictionary;
        }
        return !m_dictionary.empty();
    }

    sqlite3* m_db;
    std::string m_dictionary;
    bool m_isReadyToPack = false;
    bool m_isReadyToUnpack = false;
    z_stream m_primed = {};  // loaded with the dictionary
    z_stream m_reader = {};
    std::string m_text;  // reused to avoid allocations
};

void pack(sqlite3_context* context, int, sqlite3_value** values) {
    std::string packed;
    if (sqlite3_value_type(values[0]) == SQLITE_TEXT &&
        static_cast<Packer*>(sqlite3_user_data(context))->pack(getBytes(values[0]), &packed))
        sqlite3_result_blob64(context, packed.data(), packed.size(), SQLITE_TRANSIENT);
    else
        sqlite3_result_value(context, values[0]);
}

void unpack(sqlite3_context* context, int, sqlite3_value** values) {
    std::string_view text;
    if (sqlite3_value_type(values[0]) == SQLITE_BLOB &&
        static_cast<Packer*>(sqlite3_user_data(context))->unpack(getBytes(values[0]), &text))
        sqlite3_result_text64(context, text.data(), text.size(), SQLITE_TRANSIENT, SQLITE_UTF8);
    else
        sqlite3_result_value(context, values[0]);
}

}  // namespace

void PackedTexts::addFunctions(sqlite3* db) {
    const auto add = [db](const char* name, void (*function)(sqlite3_context*, int, sqlite3_value**)) {
        // SQLite owns the Packer and deletes it with the function, at the latest when the
        // connection closes. SQLITE_DIRECTONLY keeps views, triggers and other parts of the schema
        // from calling it.
        sqlite3_create_function_v2(db, name, 1, SQLITE_UTF8 | SQLITE_DIRECTONLY, new Packer(db), function, nullptr,
                                   nullptr, [](void* packer) { delete static_cast<Packer*>(packer); });
    };
    add("pack", pack);
    add("unpack", unpack);
}

std::string PackedTexts::makeDictionary(const std::vector<std::string>& samples) {
    std::string dictionary;
    // Goes backwards and puts each sample in front, so the last one stays at the end, where
    // references to it are shortest. If 16000 of the 16122 bytes are filled, the next sample
    // contributes just its first 122.
    for (auto sample = samples.rbegin(); sample != samples.rend() && dictionary.size() < kDictionarySize; ++sample)
        dictionary.insert(0, sample->substr(0, kDictionarySize - dictionary.size()));
    return dictionary;
}

std::pair<std::string, std::string> PackedTexts::getKeys(std::string_view dictionary) {
    char checksum[16];
    // For a dictionary that consists of the single letter a, the checksum is 00620062, and the
    // keys are "dictionary a 00620062" and "dictionary b 00620062".
    std::snprintf(checksum, sizeof checksum, "%08lx", getChecksum(dictionary));
    return {std::string("dictionary a ") + checksum, std::string("dictionary b ") + checksum};
}
