// Matching pasted families with those of a document: the same version takes precedence over the same name.
#include "Family/Family.h"
#include "Family/FamilyMgr.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/Views/StyleSettings.h"
#include "tests/Kernova/World.h"

namespace {

// Looks up the family that a pasted door corresponds to in another document, once for each row of
// a table. For a row it fills a target document with the candidates, puts one family named Door
// with the row's version into a source document, and asks that family's paste helper for the
// match. Both the element found and the kind of match are compared with the row.
TEST(SameFamily, FamiliesMatchByVersionOrNameAndCategory) {
    const GUIDvalue version = GUIDvalue::createNew(), other = GUIDvalue::createNew();
    struct Candidate {
        const char* name;
        GUIDvalue version;
        ElementId category = OST_Doors;
    };
    struct Row {
        std::vector<Candidate> loaded;
        int expected;  // index of the match; -1 for none
        bool isSameVersion;
        GUIDvalue own;
    };
    // A shared version wins over a shared name, and the name then decides between equal versions:
    // Door beats Door2, Door3 beats Gate, and Gate beats Fence by coming first. Without a shared
    // version both the exact name and the category must agree, so a window family Door and a door
    // family named door give -1. Two default-constructed versions do not count as the same.
    const Row rows[] = {
        {{{"Door2", version}, {"Door", version}}, 1, true, version},
        {{{"Door2", version}}, 0, true, version},
        {{{"Gate", version}, {"Door3", version}}, 1, true, version},
        {{{"Gate", version}, {"Fence", version}}, 0, true, version},
        {{{"Door", other}, {"Gate", version}}, 1, true, version},
        {{{"Gate", version}, {"Door", other}}, 0, true, version},
        {{{"Door", other}}, 0, false, version},
        {{{"Door", other, OST_Windows}, {"door", other}}, -1, false, version},
        {{{"Door2", GUIDvalue()}, {"Door", other}}, 1, false, GUIDvalue()},
        {{}, -1, false, version},
    };
    const auto add = [](ADocument* doc, const Candidate& candidate) {
        auto* family = new Family(doc);
        doc->addElement(family);
        family->setName(candidate.name);
        family->setFamilyCategoryId(candidate.category);
        family->setFamDocGUID(candidate.version);
        getOrCreateFamilyMgr(doc)->addLoadedFamily(family->getId());
        return family;
    };
    for (const Row& row : rows) {
        ADocument source, target;
        Family* door = nullptr;
        Arr<ElementId> ids;
        World::changeIn(&source, [&] {
            initStyleSettings(&source, UnitSystem::Metric);
            door = add(&source, {"Door", row.own});
        });
        World::changeIn(&target, [&] {
            initStyleSettings(&target, UnitSystem::Metric);
            for (const Candidate& candidate : row.loaded)
                ids.append(add(&target, candidate)->getId());
        });
        PasteHelper::MatchType::Enum match{};
        const ElementId found = door->getPasteHelper()->getMatchingElementInOtherDocument(&target, nullptr, &match);
        // ids has the order of row.loaded, and is not indexed when the row expects -1.
        EXPECT_EQ(found, row.expected < 0 ? ElementId() : ids[row.expected]) << &row - rows;
        EXPECT_EQ(match == PasteHelper::MatchType::SameVersion, row.isSameVersion) << &row - rows;
    }
}

}  // namespace
