// A type catalog: a text file next to a family file that defines its types. The first column contains the type names,
// the others their values: "W900,900,Yes" below "Name,Width [length mm],Double". Lengths without a unit are in feet.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Err.h"

class FileOpenFamilyData {
public:
    // Reads a catalog (TovelDB/Parameters/CsvText.h). Err_Failure if the file can't be read; the data is then empty.
    Err read(const AString& path, AString* message = nullptr);
    void setData(const Arr<AString>& header, const Arr<Arr<AString>>& rows);

    bool hasData() const { return !m_rows.empty(); }
    const Arr<AString>& getHeaderValues() const { return m_header; }
    const Arr<Arr<AString>>& getDataValues() const { return m_rows; }
    AString getNumber(const AString& cell) const;  // with a decimal point

private:
    Arr<AString> m_header;
    Arr<Arr<AString>> m_rows;
    char m_separator = ',';
};
