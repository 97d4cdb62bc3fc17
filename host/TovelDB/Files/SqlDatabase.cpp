#include "TovelDB/Files/SqlDatabase.h"

#include <sqlite3.h>

SqlDatabase::SqlDatabase(const std::string& path, Mode mode) {
    const int flags = SQLITE_OPEN_READWRITE | (mode == CreateNew ? SQLITE_OPEN_CREATE : 0);
    if (sqlite3_open_v2(path.c_str(), &m_db, flags, nullptr) != SQLITE_OK) {
        const std::string message = m_db ? sqlite3_errmsg(m_db) : "out of memory";
        sqlite3_close(m_db);
        throw SqlError(message);
    }
    // Files come from anywhere: nothing in their schema may run code or reach other files.
    sqlite3_db_config(m_db, SQLITE_DBCONFIG_DEFENSIVE, 1, nullptr);
    sqlite3_db_config(m_db, SQLITE_DBCONFIG_TRUSTED_SCHEMA, 0, nullptr);
    sqlite3_db_config(m_db, SQLITE_DBCONFIG_ENABLE_TRIGGER, 0, nullptr);
    sqlite3_db_config(m_db, SQLITE_DBCONFIG_ENABLE_VIEW, 0, nullptr);
    sqlite3_limit(m_db, SQLITE_LIMIT_ATTACHED, 0);
    sqlite3_busy_timeout(m_db, 2000);
}

SqlDatabase::~SqlDatabase() { sqlite3_close(m_db); }

void SqlDatabase::exec(const char* sql) {
    if (sqlite3_exec(m_db, sql, nullptr, nullptr, nullptr) != SQLITE_OK)
        fail(sql);
}

int64_t SqlDatabase::getNumChangedRows() const { return sqlite3_total_changes(m_db); }

void SqlDatabase::fail(const char* what) const { throw SqlError(std::string(sqlite3_errmsg(m_db)) + " (" + what + ")"); }

// --- Statements

SqlStatement::SqlStatement(SqlDatabase& db, const char* sql) : m_db(db) {
    if (sqlite3_prepare_v2(db.m_db, sql, -1, &m_statement, nullptr) != SQLITE_OK)
        db.fail(sql);
}

SqlStatement::~SqlStatement() { sqlite3_finalize(m_statement); }

bool SqlStatement::next() {
    const int result = sqlite3_step(m_statement);
    if (result == SQLITE_ROW)
        return true;
    if (result != SQLITE_DONE)
        m_db.fail(sqlite3_sql(m_statement));
    sqlite3_reset(m_statement);
    return false;
}

void SqlStatement::runWithRowOf(const SqlStatement& row) {
    reset();
    for (int column = 0; column < sqlite3_column_count(row.m_statement); ++column)
        check(sqlite3_bind_value(m_statement, column + 1, sqlite3_column_value(row.m_statement, column)));
    while (next()) {}
}

int64_t SqlStatement::getInt(int column) const { return sqlite3_column_int64(m_statement, column); }

std::string_view SqlStatement::getText(int column) const {
    const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(m_statement, column));
    return text ? std::string_view(text, sqlite3_column_bytes(m_statement, column)) : std::string_view();
}

bool SqlStatement::isNull(int column) const { return sqlite3_column_type(m_statement, column) == SQLITE_NULL; }

void SqlStatement::reset() {
    sqlite3_reset(m_statement);
    sqlite3_clear_bindings(m_statement);
}

void SqlStatement::bind(int index, int64_t value) { check(sqlite3_bind_int64(m_statement, index, value)); }

void SqlStatement::bind(int index, std::string_view value) {
    check(sqlite3_bind_text64(m_statement, index, value.data() ? value.data() : "", value.size(), SQLITE_STATIC,
                              SQLITE_UTF8));
}

void SqlStatement::check(int result) const {
    if (result != SQLITE_OK)
        m_db.fail(sqlite3_sql(m_statement));
}

// --- Transactions

SqlTransaction::~SqlTransaction() {
    if (m_isOpen)
        sqlite3_exec(m_db.m_db, "ROLLBACK", nullptr, nullptr, nullptr);
}

void SqlTransaction::commit() {
    m_db.exec("COMMIT");
    m_isOpen = false;
}
