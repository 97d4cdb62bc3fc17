/*
 * Wraps a SQLite connection, its statements and its transactions in objects that release them in
 * their destructors and turn error codes into SqlError. Statements and transactions keep a
 * reference to their database, so it must outlive them. Failed calls go through throwError, which
 * logs SQLite's message and throws an error with a text for the user. When a database is opened
 * and before each transaction, files beside it that have the names SQLite uses are checked, so
 * that foreign ones aren't overwritten or deleted.
 */
#include "TovelDB/Files/SqlDatabase.h"

#include "Ostrel/Journal.h"
#include "Ostrel/ResourceId.h"
#include "TovelDB/Files/PackedTexts.h"

#include <sqlite3.h>
#include <sys/stat.h>

#include <algorithm>
#include <fstream>
#include <memory>

namespace {

SqlError makeError(int code) {
    switch (code) {
        case SQLITE_BUSY:
        case SQLITE_LOCKED:
            return SqlError(AString::loadStr("String_TovelDB_FileInUse"), SqlError::InUse);
        case SQLITE_READONLY:
        case SQLITE_PERM:
        case SQLITE_AUTH:
            return SqlError(AString::loadStr("String_TovelDB_FileReadOnly"));
        case SQLITE_CANTOPEN:
            return SqlError(AString::loadStr("String_TovelDB_FileCantBeOpened"));
        case SQLITE_FULL:
            return SqlError(AString::loadStr("String_TovelDB_DiskFull"));
        case SQLITE_IOERR:
            return SqlError(AString::loadStr("String_TovelDB_DiskFails"));
        case SQLITE_NOMEM:
            return SqlError(AString::loadStr("String_TovelDB_NoMemory"));
        case SQLITE_ERROR:  // missing table or column
        case SQLITE_CORRUPT:
        case SQLITE_FORMAT:
        case SQLITE_NOTADB:
            return SqlError(AString::loadStr("String_TovelDB_FileDamaged"), SqlError::Damaged);
        default:
            return SqlError(AString::loadStr("String_TovelDB_FileFails"));
    }
}

[[noreturn]] void throwError(sqlite3* db, const std::string& what) {
    // The lower 8 bits are the primary code: 266, a failed read, becomes 10, which is
    // SQLITE_IOERR. SQLite leaves the handle null if it had no memory for it.
    const int code = db ? sqlite3_errcode(db) & 0xff : SQLITE_NOMEM;
    const char* message = db ? sqlite3_errmsg(db) : "";
    FYI::fyiComment(AString("Database: ") + message + " (" + what.c_str() + ")");
    throw makeError(code);
}

using namespace std::string_view_literals;

// The first bytes of the files that SQLite keeps next to a database; zeros if they aren't in use yet.
constexpr struct {
    const char* suffix;
    // The suffix sv keeps zero bytes, at which a conversion from a plain C string would end. Both
    // beginnings of a row must have the same length, at most 8, because checkJournalFiles reads as
    // many bytes as the first has.
    std::string_view beginnings[2];
} s_filesBeside[] = {{"-journal", {"\xd9\xd5\x05\xf9\x20\xa1\x63\xd7"sv, "\0\0\0\0\0\0\0\0"sv}},
                     {"-wal", {"\x37\x7f\x06"sv, "\0\0\0"sv}},
                     {"-shm", {"\x18\xe2\x2d\0"sv, "\0\0\0\0"sv}}};

}  // namespace

SqlDatabase::SqlDatabase(const std::string& path, Mode mode) {
    const int flags = SQLITE_OPEN_READWRITE | (mode == CreateNew ? SQLITE_OPEN_CREATE : 0);
    // Names such as "file:a?mode=memory" or ":memory:" have a special meaning unless a folder comes first.
    const std::string plainPath = path.starts_with('/') ? path : "./" + path;
    if (sqlite3_open_v2(plainPath.c_str(), &m_db, flags, nullptr) != SQLITE_OK) {
        // A failed open usually still yields a handle that must be closed, but only after
        // throwError has read its message.
        const std::unique_ptr<sqlite3, int (*)(sqlite3*)> opened(m_db, sqlite3_close);
        throwError(m_db, path);
    }
    // Files may come from untrusted sources: their schema must not run code or access other files.
    sqlite3_db_config(m_db, SQLITE_DBCONFIG_DEFENSIVE, 1, nullptr);
    sqlite3_db_config(m_db, SQLITE_DBCONFIG_TRUSTED_SCHEMA, 0, nullptr);
    sqlite3_db_config(m_db, SQLITE_DBCONFIG_ENABLE_TRIGGER, 0, nullptr);
    sqlite3_db_config(m_db, SQLITE_DBCONFIG_ENABLE_VIEW, 0, nullptr);
    sqlite3_limit(m_db, SQLITE_LIMIT_ATTACHED, 0);
    sqlite3_busy_timeout(m_db, 2000);
    PackedTexts::addFunctions(m_db);
    try {
        checkJournalFiles();  // SQLite would otherwise delete them
    } catch (...) {
        // The destructor doesn't run if the constructor throws.
        sqlite3_close(m_db);
        throw;
    }
}

SqlDatabase::~SqlDatabase() { sqlite3_close(m_db); }

void SqlDatabase::exec(const char* sql) {
    if (sqlite3_exec(m_db, sql, nullptr, nullptr, nullptr) != SQLITE_OK)
        fail(sql);
}

int64_t SqlDatabase::getNumChangedRows() const { return sqlite3_total_changes(m_db); }

bool SqlDatabase::isStillAt(const std::string& path) const {
    // Stays 1 if SQLite can't answer, so the result is false. Device and inode are compared as
    // well, because another file may have taken the same path.
    int hasMoved = 1;
    sqlite3_file_control(m_db, "main", SQLITE_FCNTL_HAS_MOVED, &hasMoved);
    struct stat own, there;
    return !hasMoved && stat(sqlite3_db_filename(m_db, "main"), &own) == 0 && stat(path.c_str(), &there) == 0 &&
           own.st_dev == there.st_dev && own.st_ino == there.st_ino;
}

void SqlDatabase::checkJournalFiles(const std::string& path) {
    for (const auto& [suffix, beginnings] : s_filesBeside) {
        std::ifstream file(path + suffix, std::ios::binary);
        char head[8];
        file.read(head, beginnings[0].size());
        // A missing or empty file gives an empty view, with which both beginnings start, so it
        // passes. A shorter file passes if it matches as far as it goes.
        const std::string_view begins(head, file.gcount());
        if (std::ranges::none_of(beginnings, [&](std::string_view beginning) { return beginning.starts_with(begins); }))
            throw SqlError(
                AString::formatRes("String_TovelDB_FileNameNeeded", path.substr(path.rfind('/') + 1) + suffix),
                SqlError::NameTaken);
    }
}

void SqlDatabase::checkJournalFiles() const { checkJournalFiles(sqlite3_db_filename(m_db, "main")); }

void SqlDatabase::fail(const char* what) const { throwError(m_db, what); }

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
    // Ends the finished run, so that the statement can be executed again; the bindings remain.
    sqlite3_reset(m_statement);
    return false;
}

int64_t SqlStatement::runWithRowOf(const SqlStatement& row) {
    const int64_t numBefore = m_db.getNumChangedRows();
    reset();
    // Columns count from 0 and parameters from 1, so column 0 goes to parameter 1. The other
    // statement must currently be on a row.
    for (int column = 0; column < sqlite3_column_count(row.m_statement); ++column)
        check(sqlite3_bind_value(m_statement, column + 1, sqlite3_column_value(row.m_statement, column)));
    while (next()) {
    }
    return m_db.getNumChangedRows() - numBefore;
}

int64_t SqlStatement::getInt(int column) const { return sqlite3_column_int64(m_statement, column); }

std::string_view SqlStatement::getText(int column) const {
    // The pointer must be fetched first, so that the length is that of the UTF-8 text. The view is
    // valid until the statement moves on or is reset. NULL gives an empty view, so use isNull to
    // tell them apart.
    const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(m_statement, column));
    return text ? std::string_view(text, sqlite3_column_bytes(m_statement, column)) : std::string_view();
}

bool SqlStatement::isNull(int column) const { return sqlite3_column_type(m_statement, column) == SQLITE_NULL; }

void SqlStatement::reset() {
    sqlite3_reset(m_statement);
    // A reset alone keeps the old values; clearing makes parameters that aren't bound again NULL.
    sqlite3_clear_bindings(m_statement);
}

void SqlStatement::bind(int index, int64_t value) { check(sqlite3_bind_int64(m_statement, index, value)); }

void SqlStatement::bind(int index, std::string_view value) {
    // SQLITE_STATIC means that the text isn't copied, so it must outlive the binding. A null
    // pointer would bind NULL instead of an empty text.
    check(sqlite3_bind_text64(m_statement, index, value.data() ? value.data() : "", value.size(), SQLITE_STATIC,
                              SQLITE_UTF8));
}

void SqlStatement::check(int result) const {
    if (result != SQLITE_OK)
        m_db.fail(sqlite3_sql(m_statement));
}

// --- Transactions

SqlTransaction::SqlTransaction(SqlDatabase& db) : m_db(db) {
    db.checkJournalFiles();
    // Takes the write lock at once, so another writer causes InUse here, after a wait of up to 2
    // seconds, and not halfway through the changes.
    db.exec("BEGIN IMMEDIATE");
}

SqlTransaction::~SqlTransaction() {
    // Errors are ignored, because a destructor mustn't throw and SQLite may already have rolled
    // back by itself.
    if (m_isOpen)
        sqlite3_exec(m_db.m_db, "ROLLBACK", nullptr, nullptr, nullptr);
}

void SqlTransaction::commit() {
    m_db.exec("COMMIT");
    // Not reached if COMMIT fails, so the destructor then rolls back.
    m_isOpen = false;
}
