/*
 * Turns comma-separated text into a header row and data rows. Reading empties both members first,
 * so a failed read or an empty file leaves no old rows behind, then splits the text and takes its
 * first row as the header. The members can also be set directly from rows that the caller already
 * has.
 */
#include "TovelDB/FileOpenFamilyData.h"

#include "Ostrel/FileUtil.h"

#include <string>

namespace {

// Cells are separated by commas; one in quotes may hold commas, line ends and doubled quotes.
Arr<Arr<AString>> splitCells(std::string_view text) {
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
        // Only a line without commas and text is blank: "," still gives a row of two empty cells,
        // while an empty line or the end after a final line break adds none.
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
    // The last line may lack a line end.
    endRow();
    return rows;
}

}  // namespace

Err FileOpenFamilyData::read(const AString& path, AString* message) {
    m_header.clear();
    m_rows.clear();
    std::string text;
    const Err result = FileUtil::fileToString(path, &text, message);
    if (result != Err_Success)
        return result;
    Arr<Arr<AString>> rows = splitCells(text);
    if (rows.empty())
        return Err_Success;
    m_header = rows[0];
    rows.removeAt(0);
    m_rows = std::move(rows);
    return Err_Success;
}

void FileOpenFamilyData::setData(const Arr<AString>& header, const Arr<Arr<AString>>& rows) {
    m_header = header;
    m_rows = rows;
}
