#include "TovelDB/Parameters/CsvText.h"

#include <string>

Arr<Arr<AString>> readCsv(std::string_view text) {
    if (text.starts_with("\xEF\xBB\xBF"))
        text.remove_prefix(3);
    Arr<Arr<AString>> rows;
    Arr<AString> row;
    std::string cell;
    bool isQuoted = false;
    auto endCell = [&] {
        row.append(AString(cell));
        cell.clear();
    };
    auto endRow = [&] {
        const bool isBlank = row.empty() && cell.empty();
        endCell();
        if (!isBlank)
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
        } else if (c == '"') {
            isQuoted = true;
        } else if (c == ',') {
            endCell();
        } else if (c == '\n') {
            endRow();
        } else if (c != '\r') {
            cell += c;
        }
    }
    endRow();
    return rows;
}
