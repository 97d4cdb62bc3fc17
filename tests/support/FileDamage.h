// Damages one value at a time in a saved document. Such a file must either be rejected with a reason, or open and be
// usable, savable and reopenable. The program must never crash.
#pragma once

#include "Ostrel/ReportSinks.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Files/SqlDatabase.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/Transaction.h"
#include "tests/support/TempFile.h"

#include <gtest/gtest.h>

#include <cctype>
#include <functional>
#include <iterator>
#include <map>
#include <random>
#include <string>
#include <string_view>
#include <vector>

struct FileDamage {
    std::mt19937 random{7};
    int any(size_t count) { return static_cast<int>(random() % count); }

    // The end of a value in the text: the comma or bracket that follows it.
    static size_t findEnd(const std::string& text, size_t at) {
        bool isInString = false;
        for (int depth = 0; at < text.size(); ++at) {
            const char c = text[at];
            if (c == '"' && text[at - 1] != '\\')
                isInString = !isInString;
            else if (!isInString && (c == '{' || c == '['))
                ++depth;
            else if (!isInString && (c == ',' || c == '}' || c == ']') && (c == ',' ? depth == 0 : depth-- == 0))
                break;
        }
        return at;
    }
    // Replaces one value at any depth, mostly by one of the same kind, because anything else is rejected immediately.
    std::string damage(std::string text) {
        std::vector<size_t> values;
        for (size_t i = 1; i < text.size(); ++i)
            if ((text[i - 1] == ':' || text[i - 1] == '[') && !std::string_view(text).substr(0, i).ends_with("@v\":"))
                values.push_back(i);
        static constexpr const char* others[] = {"-1",        "0",  "3",  "2147483647", "1e308", "99999", "-0.5",
                                                 "200000000", "[]", "{}", "null",       "\"x\"", "false"};
        constexpr int kNumNumbers = 8;
        const size_t at = values[any(values.size())];
        const bool isNumber = text[at] == '-' || std::isdigit(static_cast<unsigned char>(text[at]));
        const char* other = text[at] == '[' ? "[]" : text[at] == '{' ? "null" : others[any(kNumNumbers)];
        if (any(5) == 0 || (!isNumber && text[at] != '[' && text[at] != '{'))
            other = others[any(std::size(others))];
        return text.replace(at, findEnd(text, at) - at, other);
    }
    // Puts a large id into one of the tables of geometry ids, which are indexed by id.
    std::string damageGeometryId(std::string text) {
        const std::string rows = "\"m_rows\":[";
        std::vector<size_t> tables;
        for (size_t at = text.find(rows); at != text.npos; at = text.find(rows, at + 1))
            if (text[at + rows.size()] != ']')
                tables.push_back(at + rows.size());
        if (tables.empty())
            return damage(text);
        const size_t at = tables[any(tables.size())];
        return text.replace(at, findEnd(text, at) - at, "200000000");
    }
    // For elements of the document itself.
    static void rewrite(const std::string& path, ElementId id, const std::function<std::string(std::string)>& change) {
        SqlDatabase db(path, SqlDatabase::OpenExisting);
        SqlStatement read(db, "SELECT unpack(fields) FROM elements WHERE document = 0 AND id = ?");
        ASSERT_TRUE(read.start(id.getInt()).next());
        const std::string text = change(std::string(read.getText(0)));
        SqlStatement(db, "UPDATE elements SET fields = ? WHERE document = 0 AND id = ?").run(text, id.getInt());
    }

    // Reproduces files from releases that allowed families to be in design options.
    static void putIntoOption(const std::string& path, ElementId id, ElementId option) {
        rewrite(path, id, [&](std::string text) {
            const std::string element = "\"@class\":\"Element\",\"@v\":1";
            return text.insert(text.find(element) + element.size(),
                               ",\"m_designOptionId\":" + std::to_string(option.getInt()));
        });
    }

    // `use` is called with each document that opens.
    void expectSound(ADocument* doc, int numFiles, const std::function<void(ADocument*)>& use) {
        std::map<std::string, std::vector<ElementId>> byClass;  // otherwise most files would have damage in line styles
        for (const ElementId id : doc->getAllElementIds())
            byClass[doc->getElement(id)->debugGetClassName()].push_back(id);
        int numOpened = 0;
        for (int file = 0; file < numFiles; ++file) {
            const TempFile damaged, again;
            ASSERT_EQ(DocumentFile::saveAs(doc, damaged.path), Err_Success);
            const std::vector<ElementId>& ids = std::next(byClass.begin(), any(byClass.size()))->second;
            const ElementId id = ids[any(ids.size())];
            rewrite(damaged.path, id,
                    [&](std::string text) { return file % 5 ? damage(text) : damageGeometryId(text); });
            const DocumentFile::OpenResult opened = DocumentFile::open(damaged.path);
            EXPECT_NE(bool(opened.document), !opened.message.isEmpty());
            if (!opened.document)
                continue;
            ++numOpened;
            {
                Transaction transaction({}, opened.document.get(), AString("Regenerate all"));
                markAllAtomsTouched(opened.document.get());
                transaction.commit();
            }
            use(opened.document.get());
            EXPECT_EQ(DocumentFile::saveAs(opened.document.get(), again.path), Err_Success);
            EXPECT_TRUE(DocumentFile::open(again.path).document) << "element " << id.getInt() << " of file " << file;
        }
        EXPECT_GT(numOpened, numFiles / 10);  // about one in four does
        ReportSinks::clear();                 // they report what was repaired
    }
};
