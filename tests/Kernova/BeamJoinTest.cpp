// Joins of framing: all members store the same list, both in memory and in files, and structural members are joined to
// their supports.
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CDUtil.h"
#include "Kernova/Curves/DocumentJoinHandler.h"
#include "Kernova/Curves/Joins.h"
#include "Kernova/Curves/StructChangedElems.h"
#include "Ostrel/ReportSinks.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Files/SqlDatabase.h"
#include "World.h"
#include "tests/support/Beam.h"
#include "tests/support/NeutralModule.h"
#include "tests/support/TempFile.h"

namespace {

// Three beams start at the origin and run along +x, +y and -x, so end 0 of each lies at one
// corner. The constructor only draws them; each test does its own joining, with the family module
// it wants in place.
struct BeamJoinTest : World {
    Beam* beams[3] = {};

    BeamJoinTest() {
        change([&] {
            const XYZ ends[] = {{5, 0, 0}, {0, 5, 0}, {-5, 0, 0}};
            for (int i = 0; i < 3; ++i)
                beams[i] = draw(new Beam(&doc, {0, 0, 0}, ends[i]));
        });
    }
    EndInfo startOf(int beam) const { return EndInfo(beams[beam]->getId(), 0); }
    // Looks the beam up by id in the given document, so the same ends can be checked in a reopened
    // copy.
    static Arr<EndInfo> membersAt(const ADocument& doc, const EndInfo& end) {
        return doc.getElementAs<Beam>(end.getElementId())->getMembersAt(end.getEnd());
    }
    // Each member must hold the complete list, itself included, in the same order.
    void expectJoin(const ADocument& document, const Arr<EndInfo>& members) const {
        for (const EndInfo& member : members)
            EXPECT_EQ(membersAt(document, member), members);
    }
};

TEST_F(BeamJoinTest, AllMembersOfAJoinShareOneList) {
    // Nothing refers to this object again: constructing it puts it in charge of the questions that
    // joining asks, for as long as it lives.
    const NeutralModule anyMayJoin;
    const Arr<EndInfo> inOrder{startOf(0), startOf(1), startOf(2)}, reordered{startOf(2), startOf(0), startOf(1)};
    change([&] { autoJoin(&doc, true, {}); });
    expectJoin(doc, inOrder);
    // The new order must reach the lists of all three beams, not just that of the first.
    change([&] { EXPECT_EQ(setJoinOrder(&doc, reordered), Err_Success); });
    expectJoin(doc, reordered);

    // The notices are shared by all drivers, and the joining above may have left some behind.
    BeamDriver::s_notices.clear();
    const ElementId gone = beams[0]->getId();
    change([&] { doc.deleteElementAndChildren(gone); });
    // Beam 0 stood in the middle of the order 2, 0, 1, so 2, 1 remains.
    const Arr<EndInfo> left{startOf(2), startOf(1)};
    expectJoin(doc, left);
    // The order of the notices does not matter, so they are sorted before comparing. Both
    // remaining beams must be told, once each.
    std::sort(BeamDriver::s_notices.begin(), BeamDriver::s_notices.end());
    EXPECT_EQ(BeamDriver::s_notices, (Arr<EndInfo>{startOf(1), startOf(2)}));
    ASSERT_TRUE(doc.getTransactions().undo());
    expectJoin(doc, reordered);

    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    // The result of open is a temporary that lasts until this statement ends, so the document
    // lives through the check.
    expectJoin(*DocumentFile::open(file.path).document, reordered);
    // An undamaged file must load without any repair being reported.
    EXPECT_TRUE(ReportSinks::getUnclaimed().empty());
}

TEST_F(BeamJoinTest, JoinsRecordOnWhichSideOtherCurvesEnd) {
    const NeutralModule anyMayJoin;
    Beam *through = nullptr, *left = nullptr, *right = nullptr;
    change([&] {
        // Seen along this beam, from x = 20 to 30, the left one arrives from y = 5 and the right
        // one from y = -5. Both touch its side with their end 1.
        through = draw(new Beam(&doc, {20, 0, 0}, {30, 0, 0}));
        left = draw(new Beam(&doc, {25, 5, 0}, {25, 0, 0}));
        right = draw(new Beam(&doc, {28, -5, 0}, {28, 0, 0}));
        autoJoin(&doc, true, {});
    });
    // Finds the entry of the through beam in the list at the member's end. Its number is 2 for a
    // curve arriving from the left and 3 for one from the right; -1 means that they are not
    // joined.
    const auto sideOf = [&](const ADocument& document, const Beam* member) {
        for (const EndInfo& info : membersAt(document, EndInfo(member->getId(), 1)))
            if (info.getElementId() == through->getId())
                return info.getEnd();
        return -1;
    };
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    const Owner<ADocument> opened = DocumentFile::open(file.path).document;
    for (ADocument* document : {&doc, opened.get()}) {
        EXPECT_EQ(sideOf(*document, left), 2);
        EXPECT_EQ(sideOf(*document, right), 3);
        Transaction transaction({}, document, AString("Reverse"));
        // Swapping the ends leaves the joints in place but exchanges left and right, so 2 becomes
        // 3 and 3 becomes 2. Only the through beam is edited and nothing is joined again, so the
        // change itself must update the lists of the others.
        CDUtil::setLineEnds(document->getElement(through->getId()), {30, 0, 0}, {20, 0, 0});
        ASSERT_EQ(transaction.commit(), Err_Success);
        EXPECT_EQ(sideOf(*document, left), 3);
        EXPECT_EQ(sideOf(*document, right), 2);
        ASSERT_TRUE(document->getTransactions().undo());
        EXPECT_EQ(sideOf(*document, left), 2);
    }
}

TEST_F(BeamJoinTest, InconsistentJoinRecordsAreRepairedOnLoad) {
    const NeutralModule anyMayJoin;
    Beam* crossing = nullptr;
    change([&] {
        // Starts at x = 3 on the first beam, which runs from 0 to 5, and leaves to its left. That
        // is why the list below has side 2 of that beam.
        crossing = draw(new Beam(&doc, {3, 0, 0}, {3, 9, 0}));
        autoJoin(&doc, true, {});
    });
    const Arr<EndInfo> corner{startOf(0), startOf(1), startOf(2)};
    const Arr<EndInfo> onSide{EndInfo(beams[0]->getId(), 2), EndInfo(crossing->getId(), 0)};
    ASSERT_EQ(crossing->getMembersAt(0), onSide);
    // Builds the statement that empties one list in the stored record of one beam. The other
    // records still mention the joint, so the file contradicts itself.
    const auto forget = [](const Beam* beam, const char* joins) {
        return "UPDATE elements SET fields = json_set(unpack(fields), '$.m_oDriver.\"@base\"." + std::string(joins) +
               "', json('[]')) WHERE id = " + std::to_string(beam->getId().getInt());
    };
    // In the first three cases the lost list can be rebuilt from what other records say, so the
    // corner comes back whole. In the last the beam itself is gone, and the corner must shrink to
    // the two that are left.
    struct Case {
        std::string damage;
        Arr<EndInfo> corner;
    } cases[] = {
        {forget(beams[1], "m_controlJoins"), corner},
        {forget(beams[0], "m_sideJoins"), corner},
        {forget(crossing, "m_controlJoins"), corner},
        {"DELETE FROM elements WHERE id = " + std::to_string(beams[1]->getId().getInt()), {startOf(0), startOf(2)}},
    };
    for (const Case& test : cases) {
        const TempFile file;
        ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
        // The damage is done to the file, never to the open document, so each case starts from
        // intact joins. The database object is a temporary and is gone before the file is opened
        // as a document.
        SqlDatabase(file.path, SqlDatabase::OpenExisting).exec(test.damage.c_str());
        const DocumentFile::OpenResult opened = DocumentFile::open(file.path);
        ASSERT_TRUE(opened.document) << test.damage << opened.message.c_str();
        expectJoin(*opened.document, test.corner);
        EXPECT_EQ(membersAt(*opened.document, onSide[1]), onSide) << test.damage;
        EXPECT_EQ(opened.document->getElement(beams[0]->getId())->getCurveDriver()->getNumSideJoins(), 1);
        // Claiming a report takes it away. The first claim must find the warning and the second
        // nothing, so several repaired ends still give one warning.
        EXPECT_TRUE(claimReport("lists of joins")) << test.damage;
        EXPECT_FALSE(claimReport("lists of joins")) << "one warning for all";
        // The result is not checked, so a case passes whether or not such a report came.
        claimReport("family members");
    }
}

// Records the calls to the family module, in order.
struct WatchingModule : NeutralModule {
    std::vector<std::string> calls;
    // Notes the target and then the elements offered for it. The iteration has to be set up for
    // the target before the first call of next.
    void joinStructuralEnd(ADocument*, const ElemRecAccess& target, StructChangedElems& changedElements, bool*,
                           kvo::Set<EndInfo>*, kvo::Map<int, Arr<ElementId>>*) override {
        std::string call = "target " + std::to_string(target.id().getInt()) + ":";
        changedElements.initIterForElement(target, 1.25);
        while (const Element* element = changedElements.next())
            call += " " + std::to_string(element->getId().getInt());
        calls.push_back(call);
    }
    void updateJoinCleanupAtEnd(ADocument*, Element* instance, int end, ElementId other, int otherEnd, bool*) override {
        calls.push_back("join " + std::to_string(instance->getId().getInt()) + "." + std::to_string(end) + " " +
                        std::to_string(other.getInt()) + "." + std::to_string(otherEnd));
    }
    // Adds one join for each instance asked, which makes the number passed on to the apply call
    // below predictable.
    void collectJoinCleanupAutoJoins(ADocument*, Element* instance, Arr<CDAutoJoin>* joins) override {
        calls.push_back("collect " + std::to_string(instance->getId().getInt()));
        joins->push_back(CDAutoJoin(instance->getId(), instance->getId(), -1, -1, false, 8, -1));
    }
    void applyJoinCleanupAutoJoins(ADocument*, const Arr<CDAutoJoin>& joins, const AutoJoinFilter*, bool*) override {
        calls.push_back("apply " + std::to_string(joins.size()));
    }
};

TEST_F(BeamJoinTest, JoiningConsultsTheFamilyModule) {
    // Touches none of the others, so it must not turn up in the calls when only the first beam is
    // asked for.
    change([&] { draw(new Beam(&doc, {50, 0, 0}, {60, 0, 0})); });
    DocumentJoinHandler* joins = DocumentJoinHandler::get(&doc);
    const auto name = [&](int i) { return std::to_string(beams[i]->getId().getInt()); };
    WatchingModule module;
    change([&] {
        const Arr<ElementId> ids{beams[0]->getId()};
        EXPECT_EQ(joins->forceAutojoin(&ids), Err_Success);
    });
    const std::string all = name(0) + " " + name(1) + " " + name(2);
    // The beam asked for is compared with all at the corner, itself included; the other two only
    // with that beam. Then each of the three pairs is joined once, and collecting for the beam
    // asked for comes before applying.
    EXPECT_EQ(module.calls, (std::vector<std::string>{
                                "target " + name(0) + ": " + all, "target " + name(1) + ": " + name(0),
                                "target " + name(2) + ": " + name(0), "join " + name(0) + ".0 " + name(1) + ".0",
                                "join " + name(0) + ".0 " + name(2) + ".0", "join " + name(1) + ".0 " + name(2) + ".0",
                                "collect " + name(0), "apply 1"}));

    // Without a list, joins everything that has changed since the last call.
    change([&] { EXPECT_EQ(joins->forceAutojoin(), Err_Success); });
    module.calls.clear();
    // Moves the free end only, from x = -5 to -6; the corner stays as it is.
    change([&] { beams[2]->getCurveDriverForWrite()->setLineEnd(beams[2], 1, {-6, 0, 0}); });
    change([&] { EXPECT_EQ(joins->forceAutojoin(), Err_Success); });
    EXPECT_EQ(module.calls[module.calls.size() - 2], "collect " + name(2));
    EXPECT_EQ(module.calls.back(), "apply 1");
    module.calls.clear();
    // Nothing has been edited since, and the joining before must not have queued new work for
    // itself.
    change([&] { EXPECT_EQ(joins->forceAutojoin(), Err_Success); });
    EXPECT_TRUE(module.calls.empty());
}

// Refuses a pair of elements or of positions.
struct RefusingModule : NeutralModule {
    Arr<ElementId> pair;
    Arr<EndInfo> positions;
    // The comparison depends on the order, so the cases also settle which element is passed first.
    // An empty pair never equals two ids, and so refuses nothing.
    bool canAttachElements(const Element* first, const Element* second, bool) override {
        return Arr<ElementId>{first->getId(), second->getId()} != pair;
    }
    bool canAttachElementsAtEnds(const Element* first, int position, const Element* second, int other) override {
        return Arr<EndInfo>{EndInfo(first->getId(), position), EndInfo(second->getId(), other)} != positions;
    }
};

TEST_F(BeamJoinTest, FamilyModuleCanRefuseAJoin) {
    Beam *through = nullptr, *ending = nullptr, *next = nullptr;
    change([&] {
        // The second beam ends on the side of the first at x = 25, and the third starts at its end
        // 1, x = 30. One refusal can thus be seen to leave the other joint alone.
        through = draw(new Beam(&doc, {20, 0, 0}, {30, 0, 0}));
        ending = draw(new Beam(&doc, {25, 5, 0}, {25, 0, 0}));
        next = draw(new Beam(&doc, {30, 0, 0}, {40, 0, 0}));
    });
    const ElementId a = through->getId(), b = ending->getId(), c = next->getId();
    // Side 2 is the left of the through beam, where the ending one arrives. The last row refuses
    // two ends that do not meet, so both joints must still be made.
    const struct {
        Arr<ElementId> pair;
        Arr<EndInfo> positions;
        bool joinsSide, joinsEnd;
    } cases[] = {
        {{a, b}, {}, false, true},
        {{a, c}, {}, true, false},
        {{}, {EndInfo(a, 2), EndInfo(b, 1)}, false, true},
        {{}, {EndInfo(a, 1), EndInfo(c, 0)}, true, false},
        {{}, {EndInfo(a, 0), EndInfo(c, 0)}, true, true},
    };
    for (const auto& test : cases)
        for (ElementId asking : {a, ElementId()}) {  // one of them, or all
            RefusingModule module;
            module.pair = test.pair;
            module.positions = test.positions;
            change([&] { autoJoin(&doc, !asking.isValid(), {asking}); });
            // A joined end lists itself and its partners, so more than one entry means a joint.
            EXPECT_EQ(ending->getMembersAt(1).size() > 1, test.joinsSide);
            EXPECT_EQ(next->getMembersAt(0).size() > 1, test.joinsEnd);
            // Takes the joints back, or the next round would find them already made. In every row
            // at least one joint is allowed, so there is a change to undo and the drawn beams
            // stay.
            ASSERT_TRUE(doc.getTransactions().undo());
        }
}

}  // namespace
