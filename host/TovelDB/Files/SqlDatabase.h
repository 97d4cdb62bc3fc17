// An SQLite file with prepared statements. Values are always bound, never inserted into the SQL text. All errors are
// thrown as SqlError, whose text is meant for the user; the statement is written to the journal.
#pragma once

#include "Ostrel/AString.h"

#include <cstdint>
#include <stdexcept>
#include <string>
#include <string_view>

struct sqlite3;
struct sqlite3_stmt;

class SqlError : public std::runtime_error {
public:
    // InUse: another program is writing to the file. NameTaken: a user's file has the name that the journal needs.
    enum Kind { InUse, Damaged, NameTaken, Other };
    explicit SqlError(const AString& text, Kind kind = Other) : std::runtime_error(text.str()), m_kind(kind) {}
    Kind getKind() const { return m_kind; }

private:
    Kind m_kind;
};

class SqlDatabase {
public:
    enum Mode { OpenExisting, CreateNew };
    SqlDatabase(const std::string& path, Mode mode);
    ~SqlDatabase();
    SqlDatabase(const SqlDatabase&) = delete;
    SqlDatabase& operator=(const SqlDatabase&) = delete;

    // Runs a statement without values.
    void exec(const char* sql);
    // Total number of rows inserted, changed or deleted.
    int64_t getNumChangedRows() const;
    // Whether the path still refers to the opened file, rather than having been deleted or replaced.
    bool isStillAt(const std::string& path) const;
    // SQLite treats any file with the name of its journal as one: it applies and then deletes it. Throws if there is
    // such a file but its content isn't that of a journal.
    static void checkJournalFiles(const std::string& path);
    void checkJournalFiles() const;
    [[noreturn]] void fail(const char* what) const;

private:
    friend class SqlStatement;
    friend class SqlTransaction;
    sqlite3* m_db = nullptr;
};

class SqlStatement {
public:
    SqlStatement(SqlDatabase& db, const char* sql);
    ~SqlStatement();
    SqlStatement(const SqlStatement&) = delete;
    SqlStatement& operator=(const SqlStatement&) = delete;

    // Binds all values, runs the statement and resets it. Returns the number of rows inserted, changed or deleted.
    template <class... Values>
    int64_t run(const Values&... values) {
        const int64_t numBefore = m_db.getNumChangedRows();
        start(values...);
        while (next()) {
        }
        return m_db.getNumChangedRows() - numBefore;
    }
    // Binds all values; call next() to get each row.
    template <class... Values>
    SqlStatement& start(const Values&... values) {
        reset();
        int index = 0;
        (bind(++index, values), ...);
        return *this;
    }
    bool next();
    // Copies all values of another statement's current row, whatever their types.
    int64_t runWithRowOf(const SqlStatement& row);

    int64_t getInt(int column) const;
    // Valid until next() is called.
    std::string_view getText(int column) const;
    bool isNull(int column) const;

private:
    void reset();
    void bind(int index, int64_t value);
    void bind(int index, int value) { bind(index, static_cast<int64_t>(value)); }
    // The text must stay valid until the statement has run.
    void bind(int index, std::string_view value);
    void bind(int index, const std::string& value) { bind(index, std::string_view(value)); }
    void bind(int index, const char* value) { bind(index, std::string_view(value)); }
    void check(int result) const;

    SqlDatabase& m_db;
    sqlite3_stmt* m_statement = nullptr;
};

// Rolled back by the destructor unless commit() was called.
class SqlTransaction {
public:
    explicit SqlTransaction(SqlDatabase& db);
    ~SqlTransaction();
    SqlTransaction(const SqlTransaction&) = delete;
    SqlTransaction& operator=(const SqlTransaction&) = delete;
    void commit();

private:
    SqlDatabase& m_db;
    bool m_isOpen = true;
};
