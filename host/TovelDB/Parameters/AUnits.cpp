// Two tables: unit types, with their dimension and display unit, and the unit symbols that can be typed. Factors
// convert displayed values to stored ones.
#include "TovelDB/Parameters/AUnits.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/Millimetres.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Parameters/Expression.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>

// Turns stored values into text and typed text back into stored values. AUnits::format and
// AUnits::scan pick a row by unit type and a column by the document's display system, while
// formatNumberWithUnit and scanNumberWithUnit use only the symbol table and so don't depend on a
// document. Scanning tries the type's own symbols first and then any symbol of the same dimension.
// Both tables must lead to the same stored units, or a value would change when it is shown and
// typed again.
A_CLASS_DEF(FormatOptions, AObject, A_CREATE)
A_FIELDS(FormatOptions, 0, A_F(m_decimals), A_F(m_showsSymbol))
A_CLASS_DEF(AUnits, AObject, A_CREATE)
A_FIELDS(AUnits, 0, A_F(m_system), A_F(m_displaySystem), A_F(m_decimalSymbol), A_F(m_formatOptions))

namespace {

constexpr double kPi = 3.14159265358979323846;
constexpr double kFoot = 0.3048;                 // metres
// A square metre is 1 / 0.3048² = 10.764 square feet, so 1 W is stored as about 10.764. Volts and
// volt-amperes share this factor because amperes are stored unchanged.
constexpr double kWatt = 1.0 / (kFoot * kFoot);  // in kg ft2 / s3

// The exponents stand for length, mass, time, current and temperature, in this order.
// getFormulaUnitsOfUnitType copies them by position, so FormulaUnits must keep the same order.
struct Dimension {
    signed char m_exponents[FormulaUnits::NumBases];
};
constexpr Dimension kNumber{{0, 0, 0, 0, 0}};
constexpr Dimension kLength{{1, 0, 0, 0, 0}};
constexpr Dimension kArea{{2, 0, 0, 0, 0}};
constexpr Dimension kVolume{{3, 0, 0, 0, 0}};
constexpr Dimension kPower{{2, 1, -3, 0, 0}};
constexpr Dimension kPotential{{2, 1, -3, -1, 0}};
constexpr Dimension kCurrent{{0, 0, 0, 1, 0}};
constexpr Dimension kFlow{{3, 0, -1, 0, 0}};
// Pa/m is kg / (m2 s2). With the area below the line, its factor multiplies by kFoot twice where
// those of areas divide.
constexpr Dimension kFriction{{-2, 1, -2, 0, 0}};
constexpr Dimension kVelocity{{1, 0, -1, 0, 0}};
constexpr Dimension kTemperature{{0, 0, 0, 0, 1}};

struct Shown {
    const char* m_symbol;
    double m_factor;
    int m_decimals;
    double m_offset = 0.0;  // the stored value where the displayed one is 0
};

struct UnitTypeRow {
    int m_unitType;
    Dimension m_dimension;
    Shown m_metric;
    Shown m_imperial;
};

// The row for Number must stay, since getRow falls back on it. Flows are stored per second, hence
// the 60 in CFM and GPM; a gallon is 231 cubic inches and a cubic foot 1728, so 1 GPM is about
// 0.00223.
constexpr UnitTypeRow kUnitTypes[] = {
    {UnitType::Length, kLength, {"mm", kMm, 1}, {"ft", 1.0, 4}},
    {UnitType::Area, kArea, {"m2", 1.0 / (kFoot * kFoot), 3}, {"ft2", 1.0, 2}},
    {UnitType::Volume, kVolume, {"m3", 1.0 / (kFoot * kFoot * kFoot), 3}, {"ft3", 1.0, 2}},
    {UnitType::Angle, kNumber, {"deg", kPi / 180.0, 3}, {"deg", kPi / 180.0, 3}},
    {UnitType::Number, kNumber, {"", 1.0, 6}, {"", 1.0, 6}},
    {UnitType::AirFlow, kFlow, {"L/s", 0.001 / (kFoot * kFoot * kFoot), 3}, {"CFM", 1.0 / 60.0, 2}},
    {UnitType::DuctSize, kLength, {"mm", kMm, 1}, {"in", 1.0 / 12.0, 2}},
    {UnitType::ElectricalCurrent, kCurrent, {"A", 1.0, 2}, {"A", 1.0, 2}},
    {UnitType::ElectricalPotential, kPotential, {"V", kWatt, 2}, {"V", kWatt, 2}},
    {UnitType::ElectricalPower, kPower, {"W", kWatt, 1}, {"W", kWatt, 1}},
    {UnitType::ApparentPower, kPower, {"VA", kWatt, 1}, {"VA", kWatt, 1}},
    {UnitType::PipeFlow, kFlow, {"L/s", 0.001 / (kFoot * kFoot * kFoot), 3}, {"GPM", 231.0 / 1728.0 / 60.0, 2}},
    {UnitType::PipeFriction, kFriction, {"Pa/m", kFoot* kFoot, 3}, {"Pa/m", kFoot* kFoot, 3}},
    {UnitType::Temperature, kTemperature, {"C", 1.0, 2, 273.15}, {"F", 5.0 / 9.0, 2, 459.67 * 5.0 / 9.0}},
    {UnitType::PipeVelocity, kVelocity, {"m/s", 1.0 / kFoot, 3}, {"ft/s", 1.0, 3}},
    {UnitType::PipeSize, kLength, {"mm", kMm, 1}, {"in", 1.0 / 12.0, 2}},
    {UnitType::CableTrayRadius, kLength, {"mm", kMm, 1}, {"in", 1.0 / 12.0, 2}},
    {UnitType::ConduitRadius, kLength, {"mm", kMm, 1}, {"in", 1.0 / 12.0, 2}},
    {UnitType::DemandFactor, kNumber, {"%", 0.01, 2}, {"%", 0.01, 2}},
};

// There is no offset here, so a symbol whose zero differs from the stored zero can't be listed.
// That is why K is in this table but C and F are only in kUnitTypes.
struct Symbol {
    const char* m_symbol;
    int m_unitType;
    double m_factor;
};

// If several symbols start in the same way, the longest must come first.
constexpr Symbol kSymbols[] = {
    {"mm", UnitType::Length, kMm},
    {"cm", UnitType::Length, 10.0 * kMm},
    {"dm", UnitType::Length, 100.0 * kMm},
    {"km", UnitType::Length, 1000.0 / kFoot},
    {"m/s", UnitType::PipeVelocity, 1.0 / kFoot},
    {"m2", UnitType::Area, 1.0 / (kFoot * kFoot)},
    {"m\xC2\xB2", UnitType::Area, 1.0 / (kFoot * kFoot)},
    {"m3", UnitType::Volume, 1.0 / (kFoot * kFoot * kFoot)},
    {"m\xC2\xB3", UnitType::Volume, 1.0 / (kFoot * kFoot * kFoot)},
    {"m", UnitType::Length, 1.0 / kFoot},
    {"ft/s", UnitType::PipeVelocity, 1.0},
    {"ft2", UnitType::Area, 1.0},
    {"ft\xC2\xB2", UnitType::Area, 1.0},
    {"SF", UnitType::Area, 1.0},
    {"ft3", UnitType::Volume, 1.0},
    {"ft\xC2\xB3", UnitType::Volume, 1.0},
    {"CFM", UnitType::AirFlow, 1.0 / 60.0},
    {"CF", UnitType::Volume, 1.0},
    {"ft", UnitType::Length, 1.0},
    {"'", UnitType::Length, 1.0},
    {"in", UnitType::Length, 1.0 / 12.0},
    {"\"", UnitType::Length, 1.0 / 12.0},
    {"deg", UnitType::Angle, kPi / 180.0},
    {"\xC2\xB0", UnitType::Angle, kPi / 180.0},
    {"rad", UnitType::Angle, 1.0},
    {"A", UnitType::ElectricalCurrent, 1.0},
    {"VA", UnitType::ApparentPower, kWatt},
    {"kVA", UnitType::ApparentPower, 1000.0 * kWatt},
    {"V", UnitType::ElectricalPotential, kWatt},
    {"kW", UnitType::ElectricalPower, 1000.0 * kWatt},
    {"W", UnitType::ElectricalPower, kWatt},
    {"L/s", UnitType::PipeFlow, 0.001 / (kFoot * kFoot * kFoot)},
    {"l/s", UnitType::PipeFlow, 0.001 / (kFoot * kFoot * kFoot)},
    {"L", UnitType::Volume, 0.001 / (kFoot * kFoot * kFoot)},
    {"l", UnitType::Volume, 0.001 / (kFoot * kFoot * kFoot)},
    {"GPM", UnitType::PipeFlow, 231.0 / 1728.0 / 60.0},
    {"Pa/m", UnitType::PipeFriction, kFoot* kFoot},
    {"K", UnitType::Temperature, 1.0},
    {"%", UnitType::DemandFactor, 0.01},
};

// A unit type without a row is treated as a plain number: factor 1, no symbol and no dimension.
const UnitTypeRow& getRow(int unitType) {
    const UnitTypeRow* number = nullptr;
    for (const UnitTypeRow& row : kUnitTypes) {
        if (row.m_unitType == unitType)
            return row;
        if (row.m_unitType == UnitType::Number)
            number = &row;
    }
    return *number;
}

// Bytes from 0x80 up belong to multi-byte UTF-8 characters such as ², so they count as part of a
// word. Testing the bit works whether char is signed or not.
bool isSymbolByte(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_' || (c & 0x80);
}

const char* skipBlanks(const char* p) {
    while (*p == ' ' || *p == '\t')
        ++p;
    return p;
}

struct Scanned {
    double m_number = 0.0;
    const Symbol* m_symbol = nullptr;
};

// Moves the pointer only if a symbol is found. The first match wins: if "m" stood before "m/s", it
// would match "m/s" and leave "/s" behind, because a slash doesn't continue a word.
const Symbol* scanSymbol(const char** p) {
    for (const Symbol& symbol : kSymbols) {
        const size_t length = std::strlen(symbol.m_symbol);
        if (std::strncmp(*p, symbol.m_symbol, length) != 0)
            continue;
        // Only symbols that end in a letter, digit or the like need a word end after them: "m" is
        // not found in "max". Marks such as ' may be followed directly by a digit, as in 2'6".
        if (isSymbolByte(symbol.m_symbol[length - 1]) && isSymbolByte((*p)[length]))
            continue;  // part of a longer word
        *p += length;
        return &symbol;
    }
    return nullptr;
}

// Reads no sign, so callers must take it off first. Both the point and the decimal symbol are
// accepted, but just one of them once: a second one ends the number. If it fails, the pointer
// stays where it was.
bool scanPlainNumber(const char** p, char decimalSymbol, double* value) {
    std::string digits;
    const char* q = *p;
    bool hasDigit = false;
    bool hasPoint = false;
    for (; *q; ++q) {
        if (*q >= '0' && *q <= '9') {
            digits += *q;
            hasDigit = true;
        } else if ((*q == '.' || *q == decimalSymbol) && !hasPoint) {
            digits += '.';
            hasPoint = true;
        } else {
            break;
        }
    }
    if (!hasDigit)
        return false;
    // An e belongs to the number only if digits follow, perhaps after a sign. Otherwise it is left
    // in the text for the caller.
    if (*q == 'e' || *q == 'E') {
        const char* exponent = q + 1;
        if (*exponent == '+' || *exponent == '-')
            ++exponent;
        if (*exponent >= '0' && *exponent <= '9') {
            digits.append(q, exponent);
            while (*exponent >= '0' && *exponent <= '9')
                digits += *exponent++;
            q = exponent;
        }
    }
    AString text(digits.c_str());
    if (!text.toDouble(value))
        return false;
    *p = q;
    return true;
}

// Halves are rounded up, even if conversion to feet has made them slightly smaller.
AString formatNumber(double value, int decimals, char decimalSymbol) {
    // A millionth of the last shown place, added away from zero: with 2 decimals, 0.125 becomes
    // 0.12500001 and is shown as 0.13, and -0.125 as -0.13.
    const double lost = 1e-6 * std::pow(10.0, -decimals);
    AString text = AString::format("%.*f", decimals, value + std::copysign(lost, value));
    std::string digits = text.c_str();
    // Without a point, the zeros at the end are significant: 100 with no decimals must not become
    // 1.
    if (digits.find('.') != std::string::npos) {
        while (digits.back() == '0')
            digits.pop_back();
        if (digits.back() == '.')
            digits.pop_back();
    }
    // A small negative value such as -0.001 with 2 decimals gives "-0.00", which the steps above
    // have cut to "-0".
    if (digits == "-0")
        digits = "0";
    // This comes last because the steps above look for a point.
    for (char& c : digits)
        if (c == '.')
            c = decimalSymbol;
    return AString(digits.c_str());
}

// The shortest text that converts back to exactly the same value, or, if there is none, to a value considered equal.
AString formatExactly(double value, double factor, double offset, char decimalSymbol, bool* isExact = nullptr) {
    const double shown = (value - offset) / factor;
    // Relative to the value if it is above 1, and absolute below that, so that values near zero
    // don't demand an unreachable accuracy.
    const double noise = 1e-12 * std::max(1.0, std::fabs(value));
    AString text;
    // The first round accepts only an exact match. Even 17 digits may miss it, because multiplying
    // by the factor rounds again; then the second round allows for the noise.
    for (double tolerance : {0.0, noise}) {
        // Starting at 6 digits doesn't lengthen simple numbers, as %g drops zeros at the end: 2.5
        // stays "2.5".
        for (int digits = 6; digits <= 17; ++digits) {
            text = AString::format("%.*g", digits, shown);
            double back = 0.0;
            // Must be the same calculation as in AUnits::scan, or the match would not prove that
            // the text reads back to this value.
            if (!text.toDouble(&back) || std::fabs(back * factor + offset - value) > tolerance)
                continue;
            if (isExact)
                *isExact = tolerance == 0.0;
            std::string result = text.c_str();
            std::replace(result.begin(), result.end(), '.', decimalSymbol);
            return AString(result);
        }
    }
    return text;
}

}  // namespace

// Tries each symbol of the unit type. With ft preferred, a twelfth of a foot would need far more
// than 9 characters, so the result is 1 " instead.
AString formatNumberWithUnit(double value, int unitType, const AString& preferredSymbol, char decimalSymbol) {
    constexpr size_t kShortEnough = 9;
    AString best;
    bool isBestExact = false;
    for (const Symbol& symbol : kSymbols) {
        if (symbol.m_unitType != unitType)
            continue;
        bool isExact = false;
        const AString digits = formatExactly(value, symbol.m_factor, 0.0, decimalSymbol, &isExact);
        const AString text = digits + " " + symbol.m_symbol;
        if (isExact && preferredSymbol == symbol.m_symbol && digits.size() <= kShortEnough)
            return text;
        // An exact text beats an inexact one, whatever their lengths. Between equals the shorter
        // wins, and on a tie the earlier in the table.
        if (best.isEmpty() || (isExact == isBestExact ? text.size() < best.size() : isExact)) {
            best = text;
            isBestExact = isExact;
        }
    }
    // Types without a symbol in the table, such as Number or DuctSize, give a bare number in
    // stored units.
    return best.isEmpty() ? formatExactly(value, 1.0, 0.0, decimalSymbol) : best;
}

// On failure, nothing is changed. An unknown word after the number is no error: the text then
// points right behind the number, before any blanks, and the caller decides what may follow.
bool scanNumberWithUnit(const char** text, char decimalSymbol, double* value, int* unitType) {
    const char* p = *text;
    double number = 0.0;
    if (!scanPlainNumber(&p, decimalSymbol, &number))
        return false;
    *text = p;
    const char* afterBlanks = skipBlanks(p);
    const Symbol* symbol = scanSymbol(&afterBlanks);
    if (!symbol) {
        *value = number;
        *unitType = -1;
        return true;
    }
    *value = number * symbol->m_factor;
    *unitType = symbol->m_unitType;
    *text = afterBlanks;
    if (std::strcmp(symbol->m_symbol, "'") != 0)
        return true;
    // Feet may be followed by inches, as in 2' 6" or 2'-6".
    const char* inches = *afterBlanks == '-' ? afterBlanks + 1 : skipBlanks(afterBlanks);
    // The inches count only if they end in a double quote: 2'-6" gives 2 + 6/12 = 2.5. In 2' - 6",
    // the blank before the minus keeps it from being a separator, so the rest is left to the
    // caller.
    if (scanPlainNumber(&inches, decimalSymbol, &number)) {
        inches = skipBlanks(inches);
        if (*inches == '"') {
            *value += number / 12.0;
            *text = inches + 1;
        }
    }
    return true;
}

// Both arguments give the same size, rounded for each system. The choice follows m_system, not the
// display system, so changing how values are shown doesn't alter it.
double AUnits::getUniversalUnits_(double feet, double metres) const {
    return m_system == UnitSystem::Imperial ? feet : metres / kFoot;
}

double AUnits::getUniversalUnits(int displayUnit, double value) {
    constexpr int kDegrees = 15;
    switch (displayUnit) {
        case DisplayUnitType::ControlSize:
            return value * kMm;
        case kDegrees:
            return value * kPi / 180.0;
        default:
            return value;  // feet, or no conversion needed
    }
}

// The static default allows a reference to be returned for types without settings. Its isDefault()
// is true, which makes format use the decimals of the table.
const FormatOptions& AUnits::getFormatOptions(int unitType) const {
    static const FormatOptions kDefault;
    auto it = m_formatOptions.find(unitType);
    return it == m_formatOptions.end() ? kDefault : it->second;
}

void AUnits::setFormatOptions(int unitType, const FormatOptions& options) { m_formatOptions[unitType] = options; }

// The area and volume of a bar are small, so show at least three significant digits.
static int getShownDecimals(const UnitTypeRow& row, int decimals, double value) {
    // Also keeps zero away from log10, whose result could not be converted to int, and limits the
    // decimals to about 11.
    constexpr double least = 1e-9;  // anything smaller counts as zero
    // Expects the value in the displayed unit. For 0.00123 m2, log10 rounds down to -3, so 2 + 3 =
    // 5 decimals are shown instead of 3.
    const bool canBeSmall = row.m_unitType == UnitType::Area || row.m_unitType == UnitType::Volume;
    return canBeSmall && std::fabs(value) > least
               ? std::max(decimals, 2 - static_cast<int>(std::floor(std::log10(std::fabs(value)))))
               : decimals;
}

AString AUnits::format(int unitType, double value, const FormatOptions& options, const FormatIntent& intent) const {
    const UnitTypeRow& row = getRow(unitType);
    const Shown& shown = m_displaySystem == UnitSystem::Imperial ? row.m_imperial : row.m_metric;
    // Options with negative decimals count as default as a whole, so their symbol setting is
    // ignored too.
    const FormatOptions& used = options.isDefault() ? getFormatOptions(unitType) : options;
    if (!std::isfinite(value))
        return AString();
    AString text;
    // Editing ignores the number of decimals, since rounded text would change the value when it is
    // read back. The symbol still follows the options.
    if (intent.m_forEditing)
        text = formatExactly(value, shown.m_factor, shown.m_offset, static_cast<char>(m_decimalSymbol));
    const double number = (value - shown.m_offset) / shown.m_factor;
    if (text.isEmpty())
        text = formatNumber(number,
                            used.isDefault() ? getShownDecimals(row, shown.m_decimals, number) : used.getDecimals(),
                            static_cast<char>(m_decimalSymbol));
    if (used.showsSymbol() && *shown.m_symbol)
        text = text + (*shown.m_symbol == '%' ? "" : " ") + shown.m_symbol;
    return text;
}

// Writes the value only if the whole text is valid, so a caller keeps the old one on failure.
bool AUnits::scan(int unitType, const AString& text, double* value) const {
    const UnitTypeRow& row = getRow(unitType);
    const Shown& shown = m_displaySystem == UnitSystem::Imperial ? row.m_imperial : row.m_metric;
    const char* p = skipBlanks(text.c_str());
    // The sign is taken off first because the number scanners don't read one. It then applies to
    // the whole entry: -2' 6" is -2.5, not -1.5.
    const bool isNegative = *p == '-';
    if (*p == '-' || *p == '+')
        p = skipBlanks(p + 1);

    // A bare number is in the display unit. The type's own symbols take precedence, because some, such as C, are only
    // valid for it.
    const char* own = p;
    double number = 0.0;
    if (scanPlainNumber(&own, static_cast<char>(m_decimalSymbol), &number)) {
        const AString symbol = AString(own).trimmed();
        // The display unit comes first because a bare number matches at once. The other two let 68
        // F be typed in a metric document.
        for (const Shown* unit : {&shown, &row.m_metric, &row.m_imperial}) {
            if (!symbol.isEmpty() && symbol != unit->m_symbol)
                continue;
            // The sign must be applied before the offset: -40 C is -40 + 273.15 = 233.15.
            const double stored = (isNegative ? -number : number) * unit->m_factor + unit->m_offset;
            if (std::isfinite(stored))
                *value = stored;
            return std::isfinite(stored);
        }
    }
    int typedUnit = -1;
    if (!scanNumberWithUnit(&p, static_cast<char>(m_decimalSymbol), &number, &typedUnit) || *skipBlanks(p))
        return false;
    // The dimension has to agree, not the unit type, so "cm" is accepted for a duct size and "CFM"
    // for a pipe flow.
    if (typedUnit < 0 || !getFormulaUnitsOfUnitType(typedUnit).isSameDimension(getFormulaUnitsOfUnitType(unitType)))
        return false;
    if (!std::isfinite(number))
        return false;
    *value = isNegative ? -number : number;
    return true;
}

// Leaves out the offset, so for temperatures it converts differences only. Readings need format
// and scan.
double AUnits::getDisplayFactor(int unitType) const {
    const UnitTypeRow& row = getRow(unitType);
    return (m_displaySystem == UnitSystem::Imperial ? row.m_imperial : row.m_metric).m_factor;
}

const char* AUnits::getDisplaySymbol(int unitType) const {
    const UnitTypeRow& row = getRow(unitType);
    return (m_displaySystem == UnitSystem::Imperial ? row.m_imperial : row.m_metric).m_symbol;
}

FormulaUnits getFormulaUnitsOfUnitType(int unitType) {
    FormulaUnits units;
    const UnitTypeRow& row = getRow(unitType);
    std::copy(std::begin(row.m_dimension.m_exponents), std::end(row.m_dimension.m_exponents), units.m_exponents);
    // An angle has the same exponents as a number, all 0, so this flag alone tells them apart.
    units.m_isAngle = unitType == UnitType::Angle;
    return units;
}

// Accepts null. The fallback is a single object shared by all callers that have no units of their
// own.
const AUnits* getAUnits(const ADocument* doc) {
    static const AUnits kMetric(UnitSystem::Metric);
    const AUnits* units = doc ? doc->getAUnits_() : nullptr;
    return units ? units : &kMetric;
}

const AUnits* getAUnitsForFormula(const ADocument* doc) { return getAUnits(doc); }
