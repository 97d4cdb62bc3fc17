// The tables of a document file, and what one document reads from and writes to them. DocumentFile decides when.
//
//   meta            format, document number, save id, how many rows each document has, what texts are packed against
//   upgrades        GUIDs of the upgrades that are done
//   documents       the host document (0) and its content documents, each with its GUID and next id
//   episodes        the history of each document
//   elements        one row an element: class, data version, episode of its last change, fields
//   dependencies    for each element, what its regeneration steps depend on; stale ones are to be asked again, and so
//                   is everything in a family, which has no rows here
//   app_infos, warnings
//
// Fields and dependencies are packed, see PackedTexts.h.
#pragma once

#include "Ostrel/Exceptions.h"
#include "Ostrel/GUIDvalue.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Files/DocumentUpgradeRun.h"
#include "TovelDB/Files/SqlDatabase.h"

#include <map>
#include <set>
#include <string>
#include <vector>

class ADocument;
class ObjectReader;

// The file itself can't be opened.
class FileRefused : public CorruptDataException {
public:
    FileRefused(DocumentFile::Problem problem, AString message)
        : CorruptDataException(AString(), std::move(message)), m_problem(problem) {}
    DocumentFile::Problem getProblem() const { return m_problem; }

private:
    DocumentFile::Problem m_problem;
};

class DocumentTables {
public:
    explicit DocumentTables(SqlDatabase& db) : m_db(db) {}

    // ---- The whole file
    void create();
    // Throws FileRefused for anything that is not a document file, or was written by a newer program.
    void check() const;
    // One wrong bit in the order of the rows can hide most of them, and reading them meets no error.
    bool isSound() const;
    DocumentUpgradeState readUpgradeState() const;
    std::string readSaveId() const;
    // Everything but the documents: the file now counts as written by this program.
    void writeHeader(const std::string& saveId);
    // Before the documents: without a dictionary their texts stay as they are.
    void writeDictionary(const ADocument& doc);

    // ---- Documents
    std::map<GUIDvalue, int> readContentDocuments() const;  // their numbers within the file
    // Whether the number still belongs to the document: another program may have saved the file meanwhile.
    bool isStill(int index, const GUIDvalue& guid, const std::string& saveId) const;
    // Fewer are there than were written. False when the file does not say how many that were.
    bool hasLostRows(int index) const;
    // In a file that is not sound: whether all rows are there, and the ways to them. False when the file does not say
    // how many there were.
    bool isWhole(int index) const;
    // Fills an empty document. With a list, damaged elements are left out and named there; else they throw. The
    // elements are brought up to date by their classes, not by document upgrades.
    void readDocument(ADocument& doc, int index, std::vector<AString>* leftOut) const;
    // Writes what changed since the document was last written, or all of it.
    void writeDocument(ADocument& doc, int index, bool all);
    // Copies a document as it is, damaged or not, under the GUID that it has now. False, and nothing is copied,
    // when the source can't be read, or another program has saved it since the save that is named and the document is
    // gone.
    bool copyDocument(SqlDatabase& source, int index, const GUIDvalue& guid, const std::string& saveId);
    void deleteDocument(int index);
    void deleteOtherDocuments(const std::set<int>& indicesToKeep);

    // What went wrong, for the user, who knows nothing of classes and functions.
    static AString describe(const std::exception& error);

private:
    void readElements(ADocument& doc, int index, ObjectReader& reader, std::vector<AString>* leftOut) const;
    void readDependencies(ADocument& doc, int index) const;
    void readAppInfos(ADocument& doc, int index, ObjectReader& reader) const;
    void readWarnings(ADocument& doc, int index, ObjectReader& reader) const;
    void writeElements(ADocument& doc, int index, bool all);
    void writeDependencies(ADocument& doc, int index, bool all);
    void writeAppInfos(ADocument& doc, int index, bool all);
    void writeWarnings(ADocument& doc, int index);
    int64_t readNumRows(int index) const;  // -1: not known
    int64_t countRows(int index, const char* way = "") const;
    void writeNumRows(int index, int64_t numRows);

    SqlDatabase& m_db;
    int64_t m_numRowsGained = 0;  // by the document that is being written
};
