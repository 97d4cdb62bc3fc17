// A SQLite file with prepared statements: values are always bound, never written into the text of a statement.
// Every failure throws SqlError, so that callers read like the road that works.
#pragma once

#include <cstdint>
#include <stdexcept>
#include <string>
#include <string_view>

struct sqlite3;
struct sqlite3_stmt;

class SqlError : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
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

    // Binds all values, runs the statement to its end and leaves it ready for the next values.
    template <class... Values>
    void run(const Values&... values) {
        start(values...);
        while (next()) {}
    }
    // Binds all values; next() then answers whether there is another row.
    template <class... Values>
    SqlStatement& start(const Values&... values) {
        reset();
        int index = 0;
        (bind(++index, values), ...);
        return *this;
    }
    bool next();
    // Takes over all values of another statement's present row, whatever their types.
    void runWithRowOf(const SqlStatement& row);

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
    explicit SqlTransaction(SqlDatabase& db) : m_db(db) { db.exec("BEGIN IMMEDIATE"); }
    ~SqlTransaction();
    SqlTransaction(const SqlTransaction&) = delete;
    SqlTransaction& operator=(const SqlTransaction&) = delete;
    void commit();

private:
    SqlDatabase& m_db;
    bool m_isOpen = true;
};
