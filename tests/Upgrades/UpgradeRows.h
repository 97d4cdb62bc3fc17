// A table of upgrades: what each finds in an older document, and what holds afterwards. All old states are made in one
// document, each on elements of its own, and it is opened once.
#pragma once

#include "tests/Graphics/FamilyProject.h"
#include "tests/support/OldDocument.h"

#include <functional>
#include <vector>

struct UpgradeRow {
    const char* upgrade;
    std::function<void()> makeOld;  // nothing is regenerated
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
