// Indexes for finding elements: types by category, and the slaves of a master with their instances.
#include "FamilyStandIns.h"
#include "StandIns.h"
#include "TovelDB/Copying/RemapElemsFamilyUtils.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Families/SlaveTrackerCell.h"
#include "TovelDB/Parameters/UnitsElem.h"
#include "TovelDB/Search/ElementTracking.h"
#include "TovelDB/Transactions/DocTransactions.h"

#include <gtest/gtest.h>

namespace {

using IdSet = kvo::Set<ElementId>;

// Steps run during the commit, so a check placed after this call sees indexes that are up to date.
void change(ADocument& doc, const std::function<void()>& work) {
    Transaction transaction({}, &doc, AString("Change"));
    work();
    EXPECT_EQ(Err_Success, transaction.commit());
}

// The test sets the changed elements. Slaves and instances are the stand-ins that refer to the master.
class TrackerStandIn : public SlaveTrackerCell {
    A_CLASS(TrackerStandIn)
public:
    TrackerStandIn() = default;
    // Static, so that a test can set them without reaching the cell. They outlive a test and have
    // to be reset before they are relied on.
    static inline IdSet s_changed;
    static inline int s_numUpdates = 0;

    // Does not compare masters: a TypeStandIn that is a slave of anything counts. Ids of other
    // elements give false.
    bool isSlaveOfMaster(ElementId id) const override {
        const auto* type = getDocument_()->getElementAs<TypeStandIn>(id);
        return type && type->isASlave();
    }
    // An id that is not an InsertStandIn gives the invalid ElementId, which means that it is no
    // instance.
    ElementId getSlaveIdOfInstance(ElementId id) const override {
        const auto* insert = getDocument_()->getElementAs<InsertStandIn>(id);
        return insert ? insert->getSlaveId() : ElementId();
    }
    // This is the atom that StandIn::setValue marks, so setting a value on the owner is enough to
    // make the tracker update.
    void addTrackerParentAtoms(Arr<Atom>* atoms) const override { atoms->append(Atom(AtomType::Param, ownerId(), 0)); }
    // Instances and unprocessed slaves are both answered with the same unsorted set. Which id
    // belongs where is decided by isSlaveOfMaster and getSlaveIdOfInstance.
    void getChangedInstanceIds(const void*, IdSet* ids) const override { *ids = s_changed; }
    void getUnprocessedSlaveIds_(IdSet* ids) const override { *ids = s_changed; }
    void checkAfterUpdate(const SlaveTrackerUpdateContext*) const override { ++s_numUpdates; }
};
A_CLASS_DEF(TrackerStandIn, SlaveTrackerCell, A_CREATE)
A_FIELDS(TrackerStandIn, 0)

}  // namespace

TEST(Tracking, MasterTracksItsSlavesAndInstances) {
    ADocument doc;
    auto* owner = new StandIn(&doc);
    ElementId master, slave, insert;
    change(doc, [&] {
        // Without this flag a StandIn offers only its rows, of which there are none here, and
        // leaves out the steps of the Element base class.
        owner->hasFinish = true;
        owner->addCell(new TrackerStandIn);
        doc.addElement(owner);
        master = doc.addElement(new TypeStandIn(&doc, ElementId(), "Bright"));
        slave = doc.addElement(new TypeStandIn(&doc, ElementId(), "Bright", {}, master));
        insert = doc.addElement(new InsertStandIn(&doc, master, slave));
    });
    const auto tracker = [&] { return owner->getCells().getUniqueCell<SlaveTrackerCell>(); };
    // All three ids are reported as changed. The master is neither a slave nor an insert, so it
    // must end up in neither set. The counter is reset because the first transaction may have
    // updated the tracker already.
    TrackerStandIn::s_changed = {master, slave, insert};
    TrackerStandIn::s_numUpdates = 0;
    change(doc, [&] { owner->setValue(1); });
    EXPECT_EQ(1, TrackerStandIn::s_numUpdates);
    EXPECT_EQ(IdSet{slave}, tracker()->getSlaveIds());
    EXPECT_EQ(IdSet{insert}, tracker()->getInstanceIds());

    change(doc, [&] { doc.deleteElementAndChildren(insert); });
    EXPECT_EQ(IdSet{slave}, tracker()->getSlaveIds());  // kept without instances
    EXPECT_TRUE(tracker()->getInstanceIds().empty());
    doc.getTransactions().undo();
    EXPECT_EQ(IdSet{insert}, tracker()->getInstanceIds());

    // Emptied before the cell is cleared; otherwise an update that follows could put the same ids
    // straight back.
    TrackerStandIn::s_changed.clear();
    change(doc, [&] { owner->getCellsForWrite().getUniqueCellFW<SlaveTrackerCell>()->clear_(); });
    EXPECT_TRUE(tracker()->getSlaveIds().empty());
}

TEST(Tracking, TypesAreFoundByTheirCurrentCategory) {
    ADocument doc;
    ElementId type, other;
    const ElementId doors(-2000023), windows(-2000014);
    change(doc, [&] {
        for (ElementId* id : {&type, &other}) {
            auto* element = new TypeStandIn(&doc, ElementId(), "Oak");
            element->setCategoryId(doors);
            *id = doc.addElement(element);
        }
        // The index is asked for only after both types were added, so it has to know elements that
        // are older than the request.
        ElementTracking::getOrCreate(&doc);
    });
    const auto find = [&](ElementId category) {
        IdSet ids;
        ElementTracking::getOrCreate(&doc)->getOpenedElemsOfType(category, ElemOrSymbol::Symbol, &ids);
        return ids;
    };
    EXPECT_EQ((IdSet{type, other}), find(doors));
    change(doc, [&] {
        // preTouch must come before the new category, or undo could not restore the old one. The
        // index is then told explicitly, so that it moves the type from doors to windows.
        doc.getElement(type)->preTouch();
        doc.getElement(type)->setCategoryId(windows);
        ElementTracking::getOrCreate(&doc)->onElementChangeCategory(type);
        doc.deleteElementAndChildren(other);
    });
    EXPECT_EQ(IdSet{type}, find(windows));
    EXPECT_TRUE(find(doors).empty());
    // One undo reverts both the category and the deletion, and the index has to follow both: two
    // types under doors, none under windows.
    doc.getTransactions().undo();
    EXPECT_EQ((IdSet{type, other}), find(doors));
    EXPECT_TRUE(find(windows).empty());
}

// When a new version of a family replaces the old one, its elements take over the ids that others refer to.
TEST(Tracking, ReplacementElementTakesOverTheOldId) {
    ADocument doc;
    FamilyStandIn *before = nullptr, *after = nullptr;
    ElementId oldMember, newMember, user;
    change(doc, [&] {
        for (FamilyStandIn** family : {&before, &after}) {
            *family = new FamilyStandIn(&doc);
            doc.addElement(*family);
        }
        oldMember = doc.addElement(new TypeStandIn(&doc, ElementId(), "Old"));
        newMember = doc.addElement(new TypeStandIn(&doc, ElementId(), "New"));
        user = doc.addElement(new InsertStandIn(&doc, oldMember));
        // The order matters for the index checked below: newMember is the second element added to
        // the new family, after user. The user is put into both families.
        addNewElementToFamily(&doc, before, oldMember);
        addNewElementToFamily(&doc, after, user);
        addNewElementToFamily(&doc, after, newMember);
        addNewElementToFamily(&doc, before, user);
    });
    Arr<ElementId> toDelete;
    change(doc, [&] {
        // The pair reads from new to old: the element known as newMember gets the id oldMember.
        // The displaced element is then found under newMember, which is why that id is returned
        // for deletion.
        RemapElemsFamilyUtils::swapElemIdsOfSomeNestedFamSyms(&doc, after, nullptr, {{newMember, oldMember}},
                                                              &toDelete);
    });
    AString name;
    EXPECT_EQ("New", doc.getElement(oldMember)->getName(&name));
    // The user was not edited. It still holds the same id, which now leads to the new type.
    EXPECT_EQ(oldMember, doc.getElement(user)->getTypeId());
    EXPECT_EQ(Arr<ElementId>{newMember}, toDelete);
    int index = 0;
    EXPECT_TRUE(after->getContents().lookupIndex(oldMember, &index));
    EXPECT_EQ(2, index);  // the index used by the geometry of the new version
    EXPECT_EQ(after->getId(), doc.getElement(oldMember)->getFamilyId());
    // The displaced element stays with the old family under its swapped id.
    EXPECT_TRUE(before->containsElementId(newMember));
    // Deleting the displaced element must not take the user along, although the user was created
    // with it as its type.
    change(doc, [&] { doc.deleteElementsAndChildren(toDelete); });
    EXPECT_EQ(oldMember, doc.getElement(user)->getTypeId());
}

TEST(Tracking, FirstUniqueElementIsUsedUntilDeleted) {
    ADocument doc;
    ElementId units[2];
    change(doc, [&] {
        for (ElementId& id : units)
            id = doc.addElement(new UnitsElem(&doc, AUnits()));
    });
    EXPECT_EQ(units[0], doc.getUniqueElement(UniqueElementKind::Units)->getId());
    change(doc, [&] { doc.deleteElementAndChildren(units[0]); });
    EXPECT_EQ(units[1], doc.getUniqueElement(UniqueElementKind::Units)->getId());
    // The first element has to win again after it comes back, so the answer may not stay with the
    // one that stood in for it.
    doc.getTransactions().undo();
    EXPECT_EQ(units[0], doc.getUniqueElement(UniqueElementKind::Units)->getId());
}
