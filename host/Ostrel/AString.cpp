// All text passes through repaired(), so everything else can rely on valid UTF-8.
#define A_SOURCE "Ostrel\\AString"
#include "Ostrel/AString.h"

#include "Ostrel/DbgWarn.h"
#include "Ostrel/ResourceId.h"
#include "Ostrel/StdMessage.h"
#include "Ostrel/Utf8.h"

#include <locale.h>
#include <charconv>
#include <cmath>
#include <cstdarg>
#include <cstdint>
#include <cstdio>
#include <mutex>
#include <set>
#include <unordered_map>

extern const char* const g_embeddedResources[];

namespace {

constexpr std::string_view Replacement = "\xEF\xBF\xBD";

// The length of the valid sequence at the start of the text, or 0, and its code point.
int decode(std::string_view text, std::uint32_t* code) {
    auto byte = [&](std::size_t i) { return i < text.size() ? static_cast<unsigned char>(text[i]) : 0u; };
    unsigned first = byte(0);
    int length = first < 0x80                    ? 1
                 : first >= 0xC2 && first < 0xE0 ? 2
                 : (first & 0xF0) == 0xE0        ? 3
                 : first >= 0xF0 && first < 0xF5 ? 4
                                                 : 0;
    if (length <= 1) {
        *code = first;
        return length;
    }
    std::uint32_t value = first & (0x7F >> length);
    for (int i = 1; i < length; ++i) {
        if ((byte(i) & 0xC0) != 0x80)
            return 0;
        value = value << 6 | (byte(i) & 0x3F);
    }
    static constexpr std::uint32_t smallest[] = {0, 0, 0x80, 0x800, 0x10000};
    if (value < smallest[length] || value > 0x10FFFF || (value >= 0xD800 && value < 0xE000))
        return 0;
    *code = value;
    return length;
}

std::string repaired(std::string_view text) {
    std::string result;
    std::size_t good = 0;  // valid up to here, but not copied yet
    std::size_t at = 0;
    std::uint32_t code;
    while (at < text.size()) {
        if (int length = static_cast<unsigned char>(text[at]) < 0x80 ? 1 : decode(text.substr(at), &code)) {
            at += length;
            continue;
        }
        result.append(text, good, at - good).append(Replacement);
        good = ++at;
    }
    return result.append(text, good);
}

// Simple case folding for the scripts that names are likely to use.
std::uint32_t fold(std::uint32_t c) {
    if (c < 0x80)
        return c >= 'A' && c <= 'Z' ? c + 32 : c;
    if ((c >= 0xC0 && c <= 0xDE && c != 0xD7) || (c >= 0x391 && c <= 0x3AB && c != 0x3A2) || (c >= 0x410 && c <= 0x42F))
        return c + 32;
    if (c >= 0x400 && c <= 0x40F)
        return c + 80;
    if (c == 0x178)
        return 0xFF;
    if (c == 0x3C2)  // final sigma
        return 0x3C3;
    if (c >= 0x531 && c <= 0x556)
        return c + 48;
    bool evenIsCapital = (c >= 0x100 && c <= 0x137 && c != 0x130 && c != 0x131) || (c >= 0x14A && c <= 0x177) ||
                         (c >= 0x1DE && c <= 0x1EF) || (c >= 0x1F8 && c <= 0x21F) || (c >= 0x222 && c <= 0x233) ||
                         (c >= 0x460 && c <= 0x481) || (c >= 0x48A && c <= 0x4BF) || (c >= 0x4D0 && c <= 0x52F) ||
                         (c >= 0x1E00 && c <= 0x1E95) || (c >= 0x1EA0 && c <= 0x1EFF);
    if (evenIsCapital)
        return c | 1;
    bool oddIsCapital = (c >= 0x139 && c <= 0x148) || (c >= 0x179 && c <= 0x17E);
    if (oddIsCapital)
        return c % 2 ? c + 1 : c;
    return c;
}

using Texts = std::unordered_map<std::string_view, std::string_view>;

// Lines of "name<tab>text".
const Texts& getTexts() {
    static const Texts& texts = [&]() -> const Texts& {
        auto* result = new Texts;  // needed until the process exits
        for (const char* const* file = g_embeddedResources; *file; ++file) {
            std::string_view rest(*file);
            while (!rest.empty()) {
                std::string_view line = rest.substr(0, rest.find('\n'));
                rest.remove_prefix(std::min(rest.size(), line.size() + 1));
                if (const std::size_t tab = line.find('\t'); tab != line.npos)
                    result->emplace(line.substr(0, tab), line.substr(tab + 1));
            }
        }
        return *result;
    }();
    return texts;
}

// Reports each text only once.
void reportMissing(const ResourceId& id) {
    static std::mutex& mutex = *new std::mutex;
    static auto& reported = *new std::set<std::string>;
    const std::lock_guard lock(mutex);
    if (reported.insert(id.getName()).second)
        A_WARN_SEVERITY(5, AString("No message text ") + id.getName());
}

}  // namespace

AString::AString(std::string_view text) : m_text(repaired(text)) {}

AString AString::substr(std::size_t from, std::size_t count) const {
    return from >= m_text.size() ? AString() : AString(std::string_view(m_text).substr(from, count));
}

AString AString::trimmed() const {
    std::size_t first = m_text.find_first_not_of(" \t\r\n");
    return first == npos ? AString() : substr(first, m_text.find_last_not_of(" \t\r\n") - first + 1);
}

AString& AString::replaceAll(std::string_view what, std::string_view by) {
    if (what.empty())
        return *this;
    std::string result;
    std::size_t from = 0;
    for (std::size_t at; (at = m_text.find(what, from)) != npos; from = at + what.size())
        result.append(m_text, from, at - from).append(by);
    m_text = repaired(result.append(m_text, from));
    return *this;
}

AString AString::foldCase() const {
    AString result;
    result.m_text.reserve(m_text.size());
    std::uint32_t code;
    for (std::size_t at = 0; at < m_text.size();) {
        at += decode(std::string_view(m_text).substr(at), &code);
        appendUtf8(fold(code), &result.m_text);
    }
    return result;
}

int AString::compareNoCase(const AString& other) const {
    std::string_view a = m_text, b = other.m_text;
    while (!a.empty() && !b.empty()) {
        std::uint32_t x, y;
        a.remove_prefix(decode(a, &x));
        b.remove_prefix(decode(b, &y));
        if ((x = fold(x)) != (y = fold(y)))
            return x < y ? -1 : 1;
    }
    return static_cast<int>(!a.empty()) - static_cast<int>(!b.empty());
}

bool AString::toDouble(double* value) const {
    const char* first = m_text.data();
    const char* last = first + m_text.size();
    if (m_text.size() > 1 && *first == '+' && first[1] != '-')
        ++first;
    double result = 0.0;
    auto [end, error] = std::from_chars(first, last, result);
    if (error != std::errc() || end != last || !std::isfinite(result))
        return false;
    *value = result;
    return true;
}

bool AString::toInt(int* value) const {
    int result = 0;
    auto [end, error] = std::from_chars(m_text.data(), m_text.data() + m_text.size(), result);
    if (error != std::errc() || end != m_text.data() + m_text.size())
        return false;
    *value = result;
    return true;
}

AString AString::fromInt(long long value) { return std::to_string(value); }

AString AString::format(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const AString text = formatV(format, arguments);
    va_end(arguments);
    return text;
}

AString AString::formatV(const char* format, std::va_list arguments) {
    static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);  // always use a decimal point
    const locale_t before = uselocale(plain);
    va_list again;
    va_copy(again, arguments);
    char buffer[256];
    const int size = std::vsnprintf(buffer, sizeof buffer, format, arguments);
    std::string text(buffer, std::clamp<int>(size, 0, sizeof buffer - 1));
    if (size >= static_cast<int>(sizeof buffer)) {
        text.resize(size);
        std::vsnprintf(text.data(), text.size() + 1, format, again);
    }
    va_end(again);
    uselocale(before);
    return text;
}

bool AString::loadString(const ResourceId& id) {
    auto found = getTexts().find(id.getName());
    if (found == getTexts().end())
        return false;
    *this = AString(found->second);
    return true;
}

AString AString::loadStr(const ResourceId& id) {
    AString text;
    if (text.loadString(id))
        return text;
    reportMissing(id);
    return id.getName();
}

AString AString::formatRes(const ResourceId& id, std::initializer_list<AString> arguments) {
    return StdMessage(id, Arr<AString>(arguments)).getText();
}

AString StdMessage::getText() const {
    if (isEmpty())
        return AString();
    AString pattern;
    if (!pattern.loadString(m_id)) {
        reportMissing(m_id);
        std::string text = m_id.getName();
        for (const AString& argument : m_arguments)
            text.append(" ").append(argument.str());
        return text;
    }
    std::string text;
    for (std::size_t i = 0; i < pattern.size(); ++i) {
        const char next = i + 1 < pattern.size() ? pattern[i + 1] : '\0';
        if (pattern[i] != '%' || next < '1' || next > '9') {
            text += pattern[i];
            continue;
        }
        ++i;
        if (next - '1' < m_arguments.size())
            text += m_arguments[next - '1'].str();
    }
    return text;
}
