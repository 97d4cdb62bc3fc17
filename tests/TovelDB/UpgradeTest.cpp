// Which upgrades run on a document and in which order, and checks of their declarations.
#include "DependentElement.h"
#include "TovelDB/Files/DocumentUpgradeRun.h"
#include "TovelDB/Files/Upgrade.h"

#include <gtest/gtest.h>

namespace {

// Every action made by log() appends here, so the list shows the order across upgrades and
// documents. run() empties it first.
std::vector<std::string> s_log;

// The action logs the name followed by the title, so "1h" is upgrade 1 on document h. It keeps
// only the pointer, so the name must outlive the upgrade, as a literal does.
auto log(const char* name) {
    return [name](ADocument& doc) { s_log.push_back(name + doc.getTitle().str()); };
}

#define GUID_U "0B7C1C53-5A52-4F7E-9A55-6E5D3B0C7A01"
#define GUID_V "0B7C1C53-5A52-4F7E-9A55-6E5D3B0C7A02"

std::vector<std::string> run(const DocumentUpgradeState& state, const std::vector<WeakPointer<ADocument>>& docs) {
    s_log.clear();
    EXPECT_TRUE(DocumentUpgradeRun(state).exec(docs).failed.empty());
    return s_log;
}

}  // namespace

TEST(Upgrade, UpgradesRunInTheDeclaredOrder) {
    // Declared out of order on purpose: the numbers decide, not the construction. V is of an
    // earlier release than U but names U as its predecessor.
    const Upgrade second("second", {999001, 2}, log("2"));
    const Upgrade third("third", 999002, log("3"));
    const Upgrade first("first", {999001, 1}, log("1"));
    const Upgrade v("V", ReleaseVersion::Release4, GUID_V, log("V"), "U");
    const Upgrade u("U", ReleaseVersion::Release5, GUID_U, log("U"));

    ADocument host, c, d;
    host.setTitle("h");
    c.setTitle("c");
    d.setTitle("d");
    DocumentUpgradeState state = DocumentUpgradeState::current();
    state.documentNumber = 999000;
    state.done.erase(GUIDvalue(GUID_U));
    state.done.erase(GUIDvalue(GUID_V));
    // Numbered upgrades go document by document, but those with a GUID finish one upgrade on all
    // documents before the next starts.
    EXPECT_EQ((std::vector<std::string>{"1h", "2h", "3h", "1c", "2c", "3c", "1d", "2d", "3d", "Uh", "Uc", "Ud", "Vh",
                                        "Vc", "Vd"}),
              run(state, {&host, &c, &d}));

    // Here the GUIDs of U and V stay in the set, and 999002 is the highest number declared above.
    state = DocumentUpgradeState::current();
    state.documentNumber = 999002;
    EXPECT_TRUE(run(state, {&host, &c, &d}).empty());
}

// Files list the upgrades that they have had, and are refused if one of them is unknown.
TEST(Upgrade, AnUpgradeWithNothingLeftToDoStaysKnown) {
    EXPECT_TRUE(DocumentUpgradeState::current().done.count(GUIDvalue("5d0c7e1a-93b4-4f6e-8a27-c1be40f8d936")));
}

TEST(Upgrade, FaultyUpgradeDeclarationsAreReported) {
    EXPECT_TRUE(DocumentUpgradeRun::findFault().isEmpty());
    const Upgrade u("U", ReleaseVersion::Release5, GUID_U, log("U"), "V");
    EXPECT_TRUE(DocumentUpgradeRun::findFault().contains("doesn't exist"));
    {
        // U and V now wait for each other. The inner scope ends this V before the next one reuses
        // U's GUID.
        const Upgrade v("V", ReleaseVersion::Release4, GUID_V, log("V"), "U");
        EXPECT_TRUE(DocumentUpgradeRun::findFault().contains("after itself"));
    }
    const Upgrade v("V", ReleaseVersion::Release4, GUID_U, log("V"));
    EXPECT_TRUE(DocumentUpgradeRun::findFault().contains("GUID"));
}
