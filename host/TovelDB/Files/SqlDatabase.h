// A SQLite file with prepared statements: values are always bound, never written into the text of a statement.
// Every failure throws SqlError, so that callers read like the road that works. Its text is for the user; the journal
// has the statement.
#pragma once

#include <cstdint>
#include <stdexcept>
#include <string>
#include <string_view>

struct sqlite3;
struct sqlite3_stmt;

class SqlError : public std::runtime_error {
public:
    // In use: another program writes to the file. Name taken: a file of the user is where the journal would be.
    enum Kind { InUse, Damaged, NameTaken, Other };
    explicit SqlError(const std::string& text, Kind kind = Other) : std::runtime_error(text), m_kind(kind) {}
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

    // For statements without values.
    void exec(const char* sql);
    // Rows inserted, changed or deleted so far.
    int64_t getNumChangedRows() const;
    // Whether the path still leads to the file that was opened: it may have been replaced or deleted since.
    bool isStillAt(const std::string& path) const;
    // The database takes whatever has the name of its journal for that journal, plays it back and deletes it. Throws
    // when a file beside the path has such a name and does not begin like one.
    static void checkFilesBeside(const std::string& path);
    void checkFilesBeside() const;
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

    // Binds all values, runs the statement to its end and leaves it ready for the next values. Returns how many rows
    // were inserted, changed or deleted.
    template <class... Values>
    int64_t run(const Values&... values) {
        const int64_t numBefore = m_db.getNumChangedRows();
        start(values...);
        while (next()) {
        }
        return m_db.getNumChangedRows() - numBefore;
    }
    // Binds all values; next() then returns whether there is another row.
    template <class... Values>
    SqlStatement& start(const Values&... values) {
        reset();
        int index = 0;
        (bind(++index, values), ...);
        return *this;
    }
    bool next();
    // Takes over all values of another statement's present row, whatever their types.
    int64_t runWithRowOf(const SqlStatement& row);

    int64_t getInt(int column) const;
    // Valid until the next row.
    std::string_view getText(int column) const;
    bool isNull(int column) const;

private:
    void reset();
    void bind(int index, int64_t value);
    void bind(int index, int value) { bind(index, static_cast<int64_t>(value)); }
    // The text must live until the statement has run.
    void bind(int index, std::string_view value);
    void bind(int index, const std::string& value) { bind(index, std::string_view(value)); }
    void bind(int index, const char* value) { bind(index, std::string_view(value)); }
    void check(int result) const;

    SqlDatabase& m_db;
    sqlite3_stmt* m_statement = nullptr;
};

// Everything written while it lives is kept by commit(), else undone.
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
