// Names of enumeration values. If an enumeration is printed or checked by name, list its values once, in the source
// file that belongs to its header:
//
//     A_ENUM_NAMES(YJustification, Left, Center, Origin, Right)
//
// Requesting a name from an enumeration without such a list causes a linker error.
#pragma once

#include <cstddef>

class AString;

namespace Enum {

// The name of a value, such as "Center"; null if it has none.
template <class E>
const char* getNameAsConstChar(E value);

// The name of the enumeration, such as "YJustification".
template <class E>
const char* getScopeName();

// The display text of a value; empty if it has none.
template <class E>
AString getText(E value);

// The names from a list such as "Left, Center", each null-terminated.
template <std::size_t Size>
class NameList {
public:
    constexpr explicit NameList(const char (&list)[Size]) {
        char* to = m_names;
        for (const char* from = list; *from; ++from)
            if (*from != ' ')
                *to++ = *from == ',' ? '\0' : *from;
    }
    constexpr const char* get(std::size_t index) const {
        const char* name = m_names;
        while (index--)
            while (*name++) {
            }
        return name;
    }

private:
    char m_names[Size] = {};
};

}  // namespace Enum

#define A_ENUM_NAMES(X, ...)                                                         \
    template <>                                                                      \
    const char* Enum::getScopeName<X::Enum>() {                                      \
        return #X;                                                                   \
    }                                                                                \
    template <>                                                                      \
    const char* Enum::getNameAsConstChar<X::Enum>(X::Enum value_) {                  \
        using enum X::Enum;                                                          \
        static constexpr X::Enum values_[] = {__VA_ARGS__};                          \
        static constexpr ::Enum::NameList<sizeof #__VA_ARGS__> names_(#__VA_ARGS__); \
        std::size_t index_ = 0;                                                      \
        for (X::Enum listed_ : values_) {                                            \
            if (listed_ == value_)                                                   \
                return names_.get(index_);                                           \
            ++index_;                                                                \
        }                                                                            \
        return nullptr;                                                              \
    }
