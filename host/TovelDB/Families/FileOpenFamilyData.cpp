/*
 * Holds a type catalog as a header row and data rows, read from a file or set directly. The
 * separator is kept with them because getNumber needs it to interpret a cell.
 */
#include "TovelDB/Families/FileOpenFamilyData.h"

#include "Ostrel/FileUtil.h"
#include "TovelDB/Parameters/CsvText.h"

#include <string>

Err FileOpenFamilyData::read(const AString& path, AString* message) {
    m_header.clear();
    m_rows.clear();
    std::string text;
    const Err result = FileUtil::fileToString(path, &text, message);
    if (result != Err_Success)
        return result;
    Arr<Arr<AString>> rows = readCsv(text, &m_separator);
    // An empty file is no error. A file with only a header also succeeds, but hasData is then
    // false.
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
    m_separator = ',';
}

AString FileOpenFamilyData::getNumber(const AString& cell) const { return withDecimalPoint(cell, m_separator); }
