// The string class used everywhere. Always valid UTF-8: invalid bytes become U+FFFD. Positions and sizes are in bytes.
// Independent of the process's locale.
#pragma once

#include <compare>
#include <cstdarg>
#include <functional>
#include <initializer_list>
#include <string>
#include <string_view>

class ResourceId;

class AString {
public:
    static constexpr std::size_t npos = std::string::npos;

    AString() = default;
    AString(const char* text) : AString(std::string_view(text ? text : "")) {}
    AString(const std::string& text) : AString(std::string_view(text)) {}
    AString(std::string_view text);

    const char* c_str() const { return m_text.c_str(); }
    const std::string& str() const { return m_text; }
    operator std::string_view() const { return m_text; }
    std::size_t size() const { return m_text.size(); }
    bool empty() const { return m_text.empty(); }
    bool isEmpty() const { return m_text.empty(); }
    char operator[](std::size_t index) const { return m_text.at(index); }
    char back() const { return m_text.at(m_text.size() - 1); }
    auto begin() const { return m_text.begin(); }
    auto end() const { return m_text.end(); }

    std::size_t find(std::string_view text, std::size_t from = 0) const { return m_text.find(text, from); }
    std::size_t rfind(std::string_view text, std::size_t from = npos) const { return m_text.rfind(text, from); }
    std::size_t find_first_of(std::string_view any, std::size_t from = 0) const {
        return m_text.find_first_of(any, from);
    }
    std::size_t find_last_of(std::string_view any, std::size_t from = npos) const {
        return m_text.find_last_of(any, from);
    }
    std::size_t find_first_not_of(std::string_view any, std::size_t from = 0) const {
        return m_text.find_first_not_of(any, from);
    }
    std::size_t find_last_not_of(std::string_view any, std::size_t from = npos) const {
        return m_text.find_last_not_of(any, from);
    }
    bool contains(std::string_view text) const { return find(text) != npos; }
    bool starts_with(std::string_view text) const { return m_text.starts_with(text); }
    bool ends_with(std::string_view text) const { return m_text.ends_with(text); }
    AString substr(std::size_t from, std::size_t count = npos) const;
    AString trimmed() const;

    AString& operator+=(const AString& text) { return append(text); }
    AString& append(const AString& text) {
        m_text += text.m_text;
        return *this;
    }
    void clear() { m_text.clear(); }
    AString& replaceAll(std::string_view what, std::string_view by);
    friend AString operator+(AString a, const AString& b) { return a += b; }

    // Compares bytes.
    int compare(const AString& other) const { return m_text.compare(other.m_text); }
    int compareNoCase(const AString& other) const;
    AString foldCase() const;  // equal for texts that only differ in case
    friend bool operator==(const AString& a, const AString& b) { return a.m_text == b.m_text; }
    friend bool operator==(const AString& a, const char* b) { return a.m_text == b; }
    friend std::strong_ordering operator<=>(const AString& a, const AString& b) { return a.m_text <=> b.m_text; }

    // Accepts a complete, finite number with a decimal point. On failure, `value` is unchanged.
    bool toDouble(double* value) const;
    bool toInt(int* value) const;
    static AString fromInt(long long value);

    // Same syntax as printf.
    static AString format(const char* format, ...) __attribute__((format(printf, 1, 2)));
    static AString formatV(const char* format, std::va_list arguments) __attribute__((format(printf, 1, 0)));
    // Loads a text resource. If it is missing, returns false and leaves the text unchanged.
    bool loadString(const ResourceId& id);
    // If the text is missing, these return its name (and the arguments) and report it once.
    static AString loadStr(const ResourceId& id);
    // Replaces %1 to %9 by the arguments. The arguments themselves are not expanded.
    static AString formatRes(const ResourceId& id, std::initializer_list<AString> arguments);
    template <class... Args>
    static AString formatRes(const ResourceId& id, const Args&... arguments) {
        return formatRes(id, std::initializer_list<AString>{AString(arguments)...});
    }

    template <class Char>
    friend std::basic_ostream<Char>& operator<<(std::basic_ostream<Char>& out, const AString& text) {
        return out << text.m_text;
    }

private:
    std::string m_text;
};

template <>
struct std::hash<AString> {
    std::size_t operator()(const AString& text) const noexcept { return std::hash<std::string>()(text.str()); }
};
