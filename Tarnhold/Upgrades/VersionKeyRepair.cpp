// Families are compared by their version key. In older documents they may have the key of a change instead. Creates new
// keys, and uses the same key for all copies of a shared family.
#define A_SOURCE "Elem\\FixCorruptFamVerGUIDsUpgrader"
#include "Copying/VersionKey.h"
#include "Family/Family.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Files/Upgrade.h"
#include "Upgrades/AllOfClass.h"

namespace {

// New keys of the project's shared families, for their copies in other families.
struct NewVersionKeys {
    kvo::Map<GUIDvalue, GUIDvalue> byContentDoc;
    kvo::Set<GUIDvalue> oldOnes;  // of shared families without a separate document

    void note(const Family& family, const GUIDvalue& oldKey) {
        if (!family.getFamilyDocument())
            oldOnes.insert(oldKey);
        else if (!family.getFamilyDocument()->getGUID().isValid())
            A_WARN("Shared Family w/o a Content Doc key");
        else if (!byContentDoc.emplace(family.getFamilyDocument()->getGUID(), family.getFamDocGUID()).second)
            A_WARN("Different shared families claim the same Content Doc.");
    }
};

void renewVersionKeys(ADocument& doc, NewVersionKeys* keys) {
    for (Family* family : getAll<Family>(doc)) {
        const bool hasNone = !family->getFamDocGUID().isValid();  // older families had no keys
        if (family->getId() == doc.getOwnerFamilyId() || (!hasNone && !hasCorruptVersionKey(*family)) ||
            (hasNone && (family->isInPlace() || family->isAdHoc())))
            continue;
        if (family->isInPlace() || family->isAdHoc()) {
            A_WARN("In-place family with corrupt version key - OK, but unexpected.");
            continue;
        }
        if (family->isShared() && doc.isContentDocument())
            continue;
        const GUIDvalue oldKey = family->getFamDocGUID();
        family->setFamDocGUID(GUIDvalue::createNew());
        if (family->isShared())
            keys->note(*family, oldKey);
    }
}

void takeOverVersionKeys(ADocument& contentDoc, const NewVersionKeys& keys) {
    for (Family* family : getAll<Family>(contentDoc)) {
        if (!family->isShared() || family->getId() == contentDoc.getOwnerFamilyId())
            continue;
        if (!family->getFamilyDocument()) {
            A_WARN("Shared fam w/o fam document");
        } else if (const GUIDvalue* key = kvo::find(keys.byContentDoc, family->getFamilyDocument()->getGUID())) {
            family->setFamDocGUID(*key);
        } else if (keys.oldOnes.count(family->getFamDocGUID())) {
            A_WARN("Non-separated shared family with bad version GUID");
            family->setFamDocGUID(GUIDvalue::createNew());
        }
    }
}

// Shared by the project and all documents of its families.
NewVersionKeys& getNewVersionKeys(const ADocument& doc) {
    const ADocument* top = &doc;
    while (top->isContentDocument())
        top = top->getMainDocument();
    return getUpgradeNotes<NewVersionKeys>(top);
}

}  // namespace

static const Upgrade kRenew("FixCorruptFamVerGUIDsP1", ReleaseVersion::Release9, "d746208f-848f-4668-8ae2-edd41b5f4d38",
                            [](ADocument& doc) { renewVersionKeys(doc, &getNewVersionKeys(doc)); });

static const Upgrade kTakeOver(
    "FixCorruptFamVerGUIDsP2", ReleaseVersion::Release9, "c1883ea5-0382-4f72-99c9-b69cd5cb4148",
    [](ADocument& doc) {
        const NewVersionKeys& keys = getNewVersionKeys(doc);
        if (doc.isContentDocument() && !keys.byContentDoc.empty())
            takeOverVersionKeys(doc, keys);
    },
    "FixCorruptFamVerGUIDsP1");

static const Upgrade kForget(
    "FixCorruptFamVerGUIDsP3", ReleaseVersion::Release9, "89d811ed-8d57-46fc-b2c2-439e3a09e7e5",
    [](ADocument& doc) { getNewVersionKeys(doc) = {}; }, "FixCorruptFamVerGUIDsP2");
