/*
 * Writes a type as text, broken after each comma and with rounded numbers, so that types can be
 * compared as strings.
 */
#pragma once
#include "Ostrel/AString.h"
#include "Ostrel/ObjectText.h"
#include "Types/FamilySymbol.h"

#include <regex>
#include <string>

// Everything stored in the type except how it was made. Rounds numbers, because their last digits may differ.
inline std::string describe(const FamilySymbol& type) {
    std::string text = std::regex_replace(std::string(ObjectWriter().write(type)), std::regex(","), ",\n");
    text = std::regex_replace(
        text, std::regex(R"_("m_(stretchPrototypeId|stretchCount|bMayBeStretchable|bConfirmedStretchable)":[-\w]+)_"),
        "");
    std::string rounded;
    const std::regex number(R"(-?\d+(\.\d+)?(e-?\d+)?)");
    auto rest = text.cbegin();
    for (std::sregex_iterator it(text.begin(), text.end(), number), end; it != end; ++it) {
        rounded.append(rest, text.cbegin() + it->position());
        // The tiny shift keeps values just below zero from printing a minus sign: -1e-10 becomes
        // 9e-10 and prints as 0.0000000, like 0 itself.
        rounded += AString::format("%.7f", std::stod(it->str()) + 1e-9).c_str();
        rest = text.cbegin() + it->position() + it->length();
    }
    return rounded.append(rest, text.cend());
}
