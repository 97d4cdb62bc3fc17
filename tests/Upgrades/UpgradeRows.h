// A table of upgrades: the state that each finds in an older document, and the expected result. All old states are
// created in the same document, each with separate elements, and the document is opened only once.
#pragma once

#include "tests/Graphics/FamilyProject.h"
#include "tests/support/OldDocument.h"

#include <functional>
#include <vector>

struct UpgradeRow {
    const char* upgrade;
    std::function<void()> makeOld;  // without regeneration
    std::function<void(const ADocument&)> expect;
};

inline void expectUpgrades(ADocument& doc, int documentNumber, const std::vector<UpgradeRow>& rows) {
    {
        const ADocument::LoadingScope unnoticed(&doc);
        for (const UpgradeRow& row : rows)
            row.makeOld();
    }
    OldDocument old(doc, documentNumber);
    const ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    for (const AString& text : old.opened.leftOut)
        ADD_FAILURE() << text;
    for (const UpgradeRow& row : rows) {
        SCOPED_TRACE(row.upgrade);
        row.expect(*opened);
    }
    old.expectDone();
}
