// A type catalog: the table of types in a text file beside a family. The first column holds the type names,
// the others values: "W900,900,Yes" below "Name,Width [length mm],Double". Lengths without a unit are in feet.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Err.h"

class FileOpenFamilyData {
public:
    // Reads a catalog of comma-separated cells. Err_Failure when the file cannot be read; there are then no data.
    Err read(const AString& path, AString* message = nullptr);
    void setData(const Arr<AString>& header, const Arr<Arr<AString>>& rows);

    bool hasData() const { return !m_rows.empty(); }
    const Arr<AString>& getHeaderValues() const { return m_header; }
    const Arr<Arr<AString>>& getDataValues() const { return m_rows; }

private:
    Arr<AString> m_header;
    Arr<Arr<AString>> m_rows;
};
