#include "TovelDB/Parameters/CsvText.h"

#include "Ostrel/Utf8.h"

#include <algorithm>
#include <string>

namespace {
// Spreadsheets save "Unicode text" in UTF-16. The first two bytes show the order of the others.
std::string decodeUtf16(std::string_view text) {
    const size_t high = text[0] == '\xFE' ? 0 : 1;
    const auto getUnit = [&](size_t i) -> char32_t {
        const auto getByte = [&](size_t at) { return at < text.size() ? static_cast<unsigned char>(text[at]) : 0u; };
        return getByte(i + high) << 8 | getByte(i + 1 - high);
    };
    std::string utf8;
    for (size_t i = 2; i < text.size(); i += 2) {
        char32_t code = getUnit(i);
        if (code >> 10 == 0x36 && getUnit(i + 2) >> 10 == 0x37) {  // rare characters consist of two units
            i += 2;
            code = 0x10000 + ((code & 0x3FF) << 10 | (getUnit(i) & 0x3FF));
        }
        appendUtf8(code, &utf8);
    }
    return utf8;
}

// Spreadsheets may save plain text in Windows-1252, where each character is a single byte.
std::string decodeWindowsText(std::string_view text) {
    constexpr const char* kFrom80[] = {"€", "",  "‚", "ƒ", "„", "…", "†", "‡", "ˆ", "‰", "Š", "‹", "Œ", "", "Ž", "",
                                       "",  "‘", "’", "“", "”", "•", "–", "—", "˜", "™", "š", "›", "œ", "", "ž", "Ÿ"};
    std::string utf8;
    for (const char c : text) {
        const auto code = static_cast<unsigned char>(c);
        if (code >= 0x80 && code < 0xA0)
            utf8 += kFrom80[code - 0x80];
        else
            appendUtf8(code, &utf8);
    }
    return utf8;
}

bool isBlank(const AString& cell) { return cell.trimmed().isEmpty(); }

// Spreadsheets also save columns that were left empty, or that were used before. The first one is for names, even if
// all rows lack one.
void removeEmptyColumns(Arr<Arr<AString>>* rows) {
    for (int column = rows->empty() ? 0 : (*rows)[0].size() - 1; column > 0; --column) {
        const auto isEmpty = [&](const auto& row) { return row.size() <= column || isBlank(row[column]); };
        if (std::ranges::all_of(*rows, isEmpty))
            for (Arr<AString>& row : *rows)
                if (row.size() > column)
                    row.erase(row.begin() + column);
    }
}

// In locales with decimal commas, spreadsheets separate cells with semicolons. Copied cells are separated by tabs. The
// first heading may contain a comma itself: then, the line below it starts with another mark of the heading.
char findSeparator(std::string_view text) {
    constexpr const char *kMarks = ",;\t", *kLineEnds = "\r\n";
    const auto takeLine = [&] {
        text.remove_prefix(std::min(text.find_first_not_of(kLineEnds), text.size()));
        const std::string_view line = text.substr(0, text.find_first_of(kLineEnds));
        text.remove_prefix(line.size());
        return line;
    };
    const std::string_view headings = takeLine(), below = takeLine();
    const size_t mark = headings.find_first_of(kMarks), other = below.find_first_of(kMarks);
    if (mark == headings.npos)
        return ',';
    const bool isText =
        headings[mark] == ',' && mark > 0 && other != below.npos && headings.find(below[other]) != headings.npos;
    return isText ? below[other] : headings[mark];
}

// Whether the quote at the start of a cell is closed. If it isn't, the next quote is on another line, and all lines up
// to there would be lost.
bool isQuoteClosed(std::string_view text, char separator) {
    for (size_t end = text.find('"'); end != text.npos; end = text.find('"', end + 2)) {
        if (end + 1 < text.size() && text[end + 1] == '"')
            continue;  // a quote in the cell's text
        const size_t next = text.find_first_not_of(' ', end + 1);
        return next == text.npos || text[next] == separator || text[next] == '\n' || text[next] == '\r' ||
               text.find_first_of("\r\n") > end;
    }
    return false;
}

}  // namespace

Arr<Arr<AString>> readCsv(std::string_view text, char* separator) {
    std::string decoded;
    if (text.starts_with("\xFF\xFE") || text.starts_with("\xFE\xFF")) {
        decoded = decodeUtf16(text);
        text = decoded;
    } else if (AString(text).size() != text.size()) {  // invalid UTF-8 was replaced
        decoded = decodeWindowsText(text);
        text = decoded;
    }
    if (text.starts_with("\xEF\xBB\xBF"))
        text.remove_prefix(3);
    *separator = findSeparator(text);
    if (text.starts_with("sep=") || text.starts_with("\"sep="))  // a line that tells spreadsheets the separator
        text.remove_prefix(std::min(text.find_first_of("\r\n"), text.size()));
    Arr<Arr<AString>> rows;
    Arr<AString> row;
    std::string cell;
    bool isQuoted = false;
    auto endCell = [&] {
        row.append(AString(cell));
        cell.clear();
    };
    auto endRow = [&] {
        endCell();
        if (!std::ranges::all_of(row, isBlank))
            rows.append(row);
        row.clear();
    };
    for (size_t i = 0; i < text.size(); ++i) {
        const char c = text[i];
        if (isQuoted) {
            if (c != '"')
                cell += c;
            else if (i + 1 < text.size() && text[i + 1] == '"')
                cell += text[++i];
            else
                isQuoted = false;
        } else if (c == '"' && cell.find_first_not_of(' ') == cell.npos &&  // after other text, it is an inch mark
                   isQuoteClosed(text.substr(i + 1), *separator)) {
            isQuoted = true;
        } else if (c == *separator) {
            endCell();
        } else if (c == '\n' || c == '\r') {  // or both; the empty line between them is skipped
            endRow();
        } else {
            cell += c;
        }
    }
    endRow();
    removeEmptyColumns(&rows);
    return rows;
}

AString withDecimalPoint(const AString& number, char separator) {
    std::string text = number.str();
    const size_t comma = text.find_first_of(".,");
    if (separator == ',' || comma == text.npos || text[comma] == '.' ||
        text.find_first_of(".,", comma + 1) != text.npos)
        return number;
    const size_t end = std::min(text.find_first_not_of("0123456789", comma + 1), text.size());
    if (separator == '\t' && end == comma + 4)
        return number;  // 1,500 may be one and a half thousand
    text[comma] = '.';
    return AString(text);
}
