// The tables of a document file, and how documents are read from and written to them. Used by DocumentFile.
//
// meta            format, document number, save id, row counts, dictionaries for packed texts
//   upgrades        GUIDs of completed upgrades
//   documents       the main document (0) and its content documents, with GUID and next id
//   episodes        the history of each document
//   elements        one row per element: class, data version, episode of the last change, fields
//   dependencies    the dependencies of each element's regeneration steps. Elements with stale ones are queried again,
//   as are all elements of family documents, which have no rows here
//   app_infos, warnings
//
// Fields and dependencies are packed and have a checksum, see PackedTexts.h.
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

// Thrown if the file itself can't be opened.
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
    // Throws FileRefused if it isn't a document file or was written by a newer program.
    void check() const;
    // Detects damage that reading wouldn't notice: a single wrong bit in an index can hide most of the rows.
    bool isSound() const;
    DocumentUpgradeState readUpgradeState() const;
    std::string readSaveId() const;
    // Writes everything except the documents and marks the file as written by this version.
    void writeHeader(const std::string& saveId);
    // Call this before writing documents: without a dictionary, texts aren't packed.
    void writeDictionary(const ADocument& doc);

    // ---- Documents
    std::map<GUIDvalue, int> readContentDocuments() const;  // their numbers in the file
    // Whether a content document is missing from the list because its entry is damaged.
    bool hasLostDocuments() const;
    // Whether the index still belongs to this document. Another program may have saved the file in the meantime.
    bool isStill(int index, const GUIDvalue& guid, const std::string& saveId) const;
    // Whether there are fewer rows than were written; false if the file has no row count.
    bool hasLostRows(int index) const;
    // For damaged files: whether all rows exist and can be found. False if the file has no row count.
    bool isWhole(int index) const;
    // Fills an empty document. If `leftOut` is given, damaged elements are skipped and listed; otherwise they throw.
    // Runs the upgrades of element classes, but not those of documents.
    void readDocument(ADocument& doc, int index, std::vector<AString>* leftOut) const;
    // Writes everything, or only the changes since the last save.
    void writeDocument(ADocument& doc, int index, bool all);
    // Copies a document unchanged, even if damaged, with its current GUID. Returns false without copying if the source
    // can't be read, or if the document has disappeared because another program saved the file after `saveId`.
    // `isDamaged`: its damage is known, and remains so in the copy.
    bool copyDocument(SqlDatabase& source, int index, const GUIDvalue& guid, const std::string& saveId, bool isDamaged);
    void deleteDocument(int index);
    void deleteOtherDocuments(const std::set<int>& indicesToKeep);

    // Describes an error for the user, without naming classes or functions.
    static AString describe(const std::exception& error);

private:
    void readElements(ADocument& doc, int index, ObjectReader& reader, std::vector<AString>* leftOut) const;
    void readDependencies(ADocument& doc, int index) const;
    void readAppInfos(ADocument& doc, int index, ObjectReader& reader, std::vector<AString>* leftOut) const;
    void readWarnings(ADocument& doc, int index, ObjectReader& reader, std::vector<AString>* leftOut) const;
    void writeElements(ADocument& doc, int index, bool all);
    void writeDependencies(ADocument& doc, int index, bool all);
    void writeAppInfos(ADocument& doc, int index, bool all);
    void writeWarnings(ADocument& doc, int index);
    int64_t readNumRows(int index) const;  // -1 if unknown
    int64_t countRows(int index, const char* way = "") const;
    void writeNumRows(int index, int64_t numRows);

    SqlDatabase& m_db;
    int64_t m_numRowsGained = 0;  // by writing the current document
};
