/*
 * Turns a text into closed outlines, one for each bar of each letter. Every character is looked up
 * as a set of bits, where each bit selects one bar from a table of corners. makeLetterOutlines
 * goes through the text, keeps a pen position in letter units and scales the corners of the
 * selected bars to the wanted height. The order of the bar table and the values of the bits must
 * match.
 */
#include "Kernova/Forms/BlockLetters.h"

#include "Formex/CurveLoop.h"
#include "Ostrel/AString.h"
#include "Pictal/GLine.h"

#include <cctype>
#include <string>

namespace {

// The corners of each bar, anticlockwise, in a letter six units wide and ten high.
struct Bar {
    double corners[4][2];
};
// The position of a bar gives its bit: the entry at index i belongs to 1 << i, so Dot at index 15
// is 32768. Neighbouring bars keep a gap, such as 0.1 between UpperLeft, which ends at x = 1, and
// Top, which starts at 1.1. Dot lies within the area of Bottom, so no character may have both.
constexpr Bar kBars[] = {
    {{{1.1, 9}, {4.9, 9}, {4.9, 10}, {1.1, 10}}},        // Top
    {{{5, 5.05}, {6, 5.05}, {6, 9.95}, {5, 9.95}}},      // UpperRight
    {{{5, 0.05}, {6, 0.05}, {6, 4.95}, {5, 4.95}}},      // LowerRight
    {{{1.1, 0}, {4.9, 0}, {4.9, 1}, {1.1, 1}}},          // Bottom
    {{{0, 0.05}, {1, 0.05}, {1, 4.95}, {0, 4.95}}},      // LowerLeft
    {{{0, 5.05}, {1, 5.05}, {1, 9.95}, {0, 9.95}}},      // UpperLeft
    {{{1.1, 4.5}, {2.4, 4.5}, {2.4, 5.5}, {1.1, 5.5}}},  // MiddleLeft
    {{{3.6, 4.5}, {4.9, 4.5}, {4.9, 5.5}, {3.6, 5.5}}},  // MiddleRight
    {{{2.5, 5.6}, {3.5, 5.6}, {3.5, 8.9}, {2.5, 8.9}}},  // UpperStem
    {{{2.5, 1.1}, {3.5, 1.1}, {3.5, 4.4}, {2.5, 4.4}}},  // LowerStem
    {{{1.9, 5.6}, {2.4, 5.6}, {1.1, 8.9}, {1.1, 7.6}}},  // UpLeft
    {{{3.6, 5.6}, {4.1, 5.6}, {4.9, 7.6}, {4.9, 8.9}}},  // UpRight
    {{{1.1, 1.1}, {2.4, 4.4}, {1.9, 4.4}, {1.1, 2.4}}},  // DownLeft
    {{{4.9, 1.1}, {4.9, 2.4}, {4.1, 4.4}, {3.6, 4.4}}},  // DownRight
    {{{2.5, 4.5}, {3.5, 4.5}, {3.5, 5.5}, {2.5, 5.5}}},  // Centre: where the others meet
    {{{2.5, 0}, {3.5, 0}, {3.5, 1}, {2.5, 1}}},          // Dot
};
enum : unsigned {
    Top = 1,
    UpperRight = 2,
    LowerRight = 4,
    Bottom = 8,
    LowerLeft = 16,
    UpperLeft = 32,
    MiddleLeft = 64,
    MiddleRight = 128,
    UpperStem = 256,
    LowerStem = 512,
    UpLeft = 1024,
    UpRight = 2048,
    DownLeft = 4096,
    DownRight = 8192,
    Centre = 16384,
    Dot = 32768,
    // Combinations have no entry in the table of corners; they only shorten the lists below. Box,
    // for example, is 1 + 6 + 8 + 48 = 63, the six outer bars.
    Right = UpperRight | LowerRight,
    Left = UpperLeft | LowerLeft,
    Middle = MiddleLeft | Centre | MiddleRight,
    Stem = UpperStem | Centre | LowerStem,
    Box = Top | Right | Bottom | Left,
    Rising = UpRight | Centre | DownLeft,
    Falling = UpLeft | Centre | DownRight,
};

// Indexed by the digit itself, so the order from 0 to 9 matters.
constexpr unsigned kDigits[] = {
    Box | Rising,
    Right | UpRight,
    Top | UpperRight | Middle | LowerLeft | Bottom,
    Top | Right | Bottom | Centre | MiddleRight,
    UpperLeft | Middle | Right,
    Top | UpperLeft | Middle | LowerRight | Bottom,
    Top | Left | Middle | LowerRight | Bottom,
    Top | Right,
    Box | Middle,
    Top | UpperLeft | Middle | Right | Bottom,
};
// Indexed by the distance from A; there must be exactly 26 entries in alphabetical order.
constexpr unsigned kLetters[] = {
    Top | Left | Right | Middle,                                // A
    Top | Right | Bottom | Stem | MiddleRight,                  // B
    Top | Left | Bottom,                                        // C
    Top | Right | Bottom | Stem,                                // D
    Top | Left | Bottom | MiddleLeft | Centre,                  // E
    Top | Left | MiddleLeft | Centre,                           // F
    Top | Left | Bottom | LowerRight | MiddleRight | Centre,    // G
    Left | Right | Middle,                                      // H
    Top | Bottom | Stem,                                        // I
    Right | Bottom | LowerLeft,                                 // J
    Left | MiddleLeft | Centre | UpRight | DownRight,           // K
    Left | Bottom,                                              // L
    Left | Right | UpLeft | UpRight | Centre,                   // M
    Left | Right | Falling,                                     // N
    Box,                                                        // O
    Top | Left | UpperRight | Middle,                           // P
    Box | Centre | DownRight,                                   // Q
    Top | Left | UpperRight | Middle | DownRight,               // R
    Top | UpLeft | Centre | MiddleRight | LowerRight | Bottom,  // S
    Top | Stem,                                                 // T
    Left | Right | Bottom,                                      // U
    Left | Rising,                                              // V
    Left | Right | DownLeft | DownRight | Centre,               // W
    Rising | Falling,                                           // X
    UpLeft | UpRight | Centre | LowerStem,                      // Y
    Top | Rising | Bottom,                                      // Z
};
struct Sign {
    char character;
    unsigned bars;
};
// Searched from the start for whatever is neither a digit nor a letter. A space needs its entry
// with no bars, or it would be drawn as a box.
constexpr Sign kSigns[] = {
    {' ', 0},
    {'-', Middle},
    {'_', Bottom},
    {'=', Middle | Bottom},
    {'+', Middle | Stem},
    {'*', Middle | Stem | Rising | Falling},
    {'/', Rising},
    {'\\', Falling},
    {'|', Stem},
    {'.', Dot},
    {',', DownLeft},
    {':', Centre | Dot},
    {';', Centre | DownLeft},
    {'!', UpperStem | Dot},
    {'?', Top | UpperRight | MiddleRight | Centre | Dot},
    {'\'', UpperStem},
    {'"', UpperLeft | UpperStem},
    {'<', UpRight | DownRight | Centre},
    {'>', UpLeft | DownLeft | Centre},
    {'(', UpRight | DownRight | Centre},
    {')', UpLeft | DownLeft | Centre},
    {'[', Top | Left | Bottom},
    {']', Top | Right | Bottom},
};

unsigned findBars(char character) {
    if (character >= '0' && character <= '9')
        return kDigits[character - '0'];
    // toupper is undefined for negative values, which a plain char can have outside ASCII; hence
    // the detour through unsigned char.
    const char capital = static_cast<char>(std::toupper(static_cast<unsigned char>(character)));
    if (capital >= 'A' && capital <= 'Z')
        return kLetters[capital - 'A'];
    for (const Sign& sign : kSigns)
        if (sign.character == character)
            return sign.bars;
    // The same shape as the letter O.
    return Box;
}

// In letter units: a letter is 6 wide and 10 high, which leaves 2 between letters and 5 between
// lines.
constexpr double kLetterWidth = 8, kLineHeight = 15;  // including the spacing

}  // namespace

OwnerArr<CurveLoop> makeLetterOutlines(const AString& text, double height) {
    OwnerArr<CurveLoop> loops;
    // Positions stay in letter units until a corner is computed. For a height of 20 the unit is 2,
    // so the second letter starts at 16 and the second line has its baseline at -30.
    const double unit = height / 10;
    double x = 0, y = 0;
    int tag = 0;
    for (const char character : std::string(text.c_str())) {
        if (character == '\n') {
            x = 0;
            y -= kLineHeight;
            continue;
        }
        // Only the first byte of a character outside ASCII is drawn.
        if ((character & 0xC0) == 0x80)
            continue;
        const unsigned bars = findBars(character);
        // The tag also advances for bars that aren't drawn, so each character takes 16 * 4 = 64
        // tags, whatever its shape. The third character of a line starts at 128, and replacing the
        // first one by another letter doesn't change the tags after it. Line breaks take no tags.
        for (size_t i = 0; i < std::size(kBars); ++i, tag += 4) {
            // L is Left and Bottom, 48 + 8 = 56, so the bits 3, 4 and 5 are set and three loops
            // result.
            if (!(bars >> i & 1u))
                continue;
            Owner<CurveLoop> loop(new CurveLoop);
            for (int corner = 0; corner < 4; ++corner) {
                const auto at = [&](int c) {
                    // The remainder closes the loop: the fourth side runs from corner 3 to corner
                    // 4 % 4 = 0.
                    return unit * XYZ(x + kBars[i].corners[c % 4][0], y + kBars[i].corners[c % 4][1], 0);
                };
                Owner<GCurve> side(new GLine(at(corner), at(corner + 1)));
                side->setTag(tag + corner);
                loop->append(std::move(side));
            }
            loops.append(std::move(loop));
        }
        x += kLetterWidth;
    }
    return loops;
}
