// Copied elements can be pasted repeatedly, and each copy has everything that belongs to it.
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Forms/Opening.h"
#include "Kernova/Pasting/KrnCuttingEnvironment.h"
#include "Kernova/Pasting/SketchPlaneHosts.h"
#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/Pasting/FindNewHostArgs.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Pasting/PastingFailures.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "Wallix/WallOpening.h"
#include "tests/Kernova/World.h"
#include "tests/Wallix/Inserts.h"
#include "tests/support/FailureRecorder.h"
#include "tests/support/NeutralModule.h"

#include <algorithm>

namespace {

// An insert that follows its host.
class HostedInsert : public Insert {
    A_CLASS(HostedInsert)
public:
    // All inserts share this switch, so a test that turns it off affects later ones until
    // PasteTest's destructor turns it on again.
    static inline bool s_findsHosts = true;
    HostedInsert(ADocument* doc, ElementId type, ElementId host) : Insert(doc, type, host) {}
    // The host decides where the insert is, so the transform is marked as touched along with the
    // change of host. preTouch has to come before the field is written.
    void setHostId(ElementId host) {
        preTouch();
        m_hostId = host;
        markAtomTouched(AtomType::InstanceTransform);
    }
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override {
        parents->insert(m_hostId);
        Insert::addDeletionParents(args, parents, dependencies, referenced);
    }
    // The helper is created on first use and then kept, and the insert owns it. It reaches the
    // insert through getElement.
    PasteHelper* getPasteHelper() override {
        struct Helper : PasteHelper {
            using PasteHelper::PasteHelper;
            // Names the host as something the insert can't be copied without. If the host is not
            // copied too, a placeholder stands in for it, and replaceDummyParents later swaps that
            // for a real host.
            void addDummyParents(kvo::Set<ElementId>* ids, const AddDummyParentsArgs&) const override {
                ids->insert(static_cast<HostedInsert*>(getElement())->getHostId());
            }
            Err replaceDummyParents(ADocument*, const kvo::Set<ElementId>& dummies, FindNewHostArgs* args) override {
                auto* insert = static_cast<HostedInsert*>(getElement());
                // A host that was pasted along with the insert is not a placeholder, so the insert
                // keeps it.
                if (!dummies.count(insert->getHostId()))
                    return Err_Success;
                // Asks for the element that the placeholder was made from, which is the wall the
                // insert was copied out of when pasting into the same document.
                const ElementId host = args->getSameDocOriginalParentId(insert->getHostId(), true);
                if (s_findsHosts && host.isValid())
                    insert->setHostId(host);
                else
                    args->setFailedToFindNewHost();
                return Err_Success;
            }
        };
        if (!m_oPasteHelper)
            m_oPasteHelper.reset(new Helper(this));
        return m_oPasteHelper.get();
    }
    // The cast is needed because the other overload may have to create the helper first.
    const PasteHelper* getPasteHelper() const override { return const_cast<HostedInsert*>(this)->getPasteHelper(); }

private:
    HostedInsert() = default;
};
A_CLASS_DEF(HostedInsert, Insert, A_CREATE)
A_FIELDS(HostedInsert, 1)

// Accepts every paste. The family module looks for new hosts unless a test makes it fail.
struct PastingModule : NeutralModule {
    explicit PastingModule(DLLAccess_Tarnhold* familyModule) : real(familyModule) {}
    DLLAccess_Tarnhold* real;
    // Any value but Err_Success is returned in place of remapping the hosts. The test in
    // remapHostObjsAfterPaste relies on Err_Success being zero.
    Err fails = Err_Success;
    Owner<CuttingEnvironment> newCuttingEnvironment(ADocument* doc, const DBView* view, ElementCutting* cutting,
                                                    Arr<ElementId>*, const CuttingEnvRequest*,
                                                    CuttingEnvOptionsOut*) override {
        return Owner<CuttingEnvironment>(new KrnCuttingEnvironment(doc, view, cutting));
    }
    Err remapHostObjsAfterPaste(ADocument* doc, ElementCutting* cutting, RemapHostObjsOptions* options,
                                const DBView* view) override {
        return fails ? fails : real->remapHostObjsAfterPaste(doc, cutting, options, view);
    }
};

struct PasteTest : World {
    // getInstance is called before this module is constructed, so the module that it forwards to
    // is a different one and calls can't come back to itself.
    PastingModule module{DLLAccess_Tarnhold::getInstance()};
    Level* floor = nullptr;
    VWall* wall = nullptr;
    Opening* opening = nullptr;
    LinearConstraint* length = nullptr;

    PasteTest() {
        change([&] {
            floor = addLevel(0);
            auto* type = draw(new BasicWallType(&doc, 0.5, WallFunction::Exterior));
            type->setName("Masonry");
            wall = makeNewWall(WallClass::Basic, &doc, GLine({0, 0, 0}, {20, 0, 0}), type->getId(), floor->getId(), 10);
        });
        // A second change, because the dimension refers to the end faces of the wall, which has to
        // be finished first. The wall holds 20 * 0.5 * 10 = 100, and the opening takes 2 * 4 * 0.5
        // = 4 out of it, which leaves 96.
        change([&] {
            opening = createWallOpening(wall, {4, 0, 2}, {6, 0, 6});
            length =
                LinearConstraint::create(&doc, {endOf(wall, 0), endOf(wall, 1)}, {1, 0, 0}, {0, 0, 1}, ElementId());
        });
    }
    // The clipboards and the switch are not part of the fixture and would otherwise carry over to
    // the next test.
    ~PasteTest() override {
        clearClipboards();
        HostedInsert::s_findsHosts = true;
    }

    static GeomRef endOf(const VWall* wall, int end) {
        return GeomRef(wall->getId(), wall->getEndFace_(end)->getTag());
    }
    // Pastes the elements clipboard without a view, moved by `shift`. Callers that don't need the
    // new ids may leave out `pasted`. It has to run within a change of the target.
    Err paste(ADocument* target, const XYZ& shift, Arr<ElementId>* pasted = nullptr) {
        PasteOptions options;
        options.trf = Trf::translation(shift);
        return pasteFromClipboard(target, nullptr, options, pasted);
    }
    // Returns the first match in the order of the ids, or null if there is none.
    template <class T>
    static T* findAmong(const ADocument& in, const Arr<ElementId>& ids) {
        for (const ElementId id : ids)
            if (T* found = in.getElementAs<T>(id))
                return found;
        return nullptr;
    }
};

TEST_F(PasteTest, EachPastedWallHasItsOwnOpeningAndDimension) {
    // The opening is not in the list, but each copy of the wall must still have one.
    ASSERT_EQ(copyToClipboard(&doc, nullptr, {wall->getId(), length->getId()}), Err_Success);
    const std::size_t before = doc.getAllElementIds().size();
    Arr<ElementId> pasted[2];
    for (int i : {0, 1})
        EXPECT_EQ(change([&] {
                      // The copies are placed at y = 10 and y = 20, so neither meets the original
                      // or the other copy.
                      EXPECT_EQ(paste(&doc, {0, 10.0 * (i + 1), 0}, &pasted[i]), Err_Success);
                  }),
                  Err_Success);

    VWall* copies[2] = {findAmong<VWall>(doc, pasted[0]), findAmong<VWall>(doc, pasted[1])};
    auto* secondLength = findAmong<LinearConstraint>(doc, pasted[1]);
    auto* firstOpening = findAmong<Opening>(doc, pasted[0]);
    ASSERT_TRUE(copies[0] && copies[1] && secondLength && firstOpening);
    EXPECT_TRUE(vecAlmostEqual(copies[1]->getCurve()->getEnd(1), {20, 20, 0}));
    for (const VWall* each : {wall, copies[0], copies[1]})
        EXPECT_NEAR(volumeOf(each), 96, 1e-6);
    EXPECT_EQ(copies[0]->getTypeId(), wall->getTypeId());

    // The next two changes each touch one copy only. The checks after them show that the copies
    // share neither openings nor dimensions with each other or with the original.
    EXPECT_EQ(change([&] { doc.deleteElementAndChildren(firstOpening->getId()); }), Err_Success);
    EXPECT_EQ(change([&] { copies[1]->getCurveDriverForWrite()->setLineEnd(copies[1], 1, {30, 20, 0}); }), Err_Success);
    EXPECT_NEAR(volumeOf(copies[0]), 100, 1e-6);
    EXPECT_NEAR(volumeOf(wall), 96, 1e-6);
    EXPECT_NEAR(valueOf(secondLength), 30, 1e-6);
    EXPECT_NEAR(valueOf(length), 20, 1e-6);
    const Owner<ADocument> opened = reopen();
    EXPECT_NEAR(volumeOf(opened->getElement(copies[0]->getId())), 100, 1e-6);
    // The longer wall holds 30 * 0.5 * 10 = 150 and still has its opening of 4.
    EXPECT_NEAR(volumeOf(opened->getElement(copies[1]->getId())), 146, 1e-6);
    EXPECT_NEAR(valueOf(opened->getElementAs<LinearConstraint>(secondLength->getId())), 30, 1e-6);

    // Four changes were made since `before` was taken: two pastes, one deletion and one new wall
    // end.
    for (int i = 0; i < 4; ++i)
        ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_EQ(doc.getAllElementIds().size(), before) << "one undo takes back one paste";
}

TEST_F(PasteTest, OpeningPastedAloneStaysInItsWall) {
    ASSERT_EQ(copyToClipboard(&doc, nullptr, {opening->getId()}), Err_Success);
    Arr<ElementId> pasted;
    // The copy is moved by 6 along the wall, from 4..6 to 10..12. It doesn't overlap the first
    // opening, so the wall loses another 4 and holds 92.
    EXPECT_EQ(change([&] { EXPECT_EQ(paste(&doc, {6, 0, 0}, &pasted), Err_Success); }), Err_Success);
    const auto* copy = findAmong<Opening>(doc, pasted);
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->getHostId(), wall->getId());
    EXPECT_NEAR(volumeOf(wall), 92, 1e-6);
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_NEAR(volumeOf(wall), 96, 1e-6);
}

TEST_F(PasteTest, FailedPasteLeavesTheTargetUnchanged) {
    ASSERT_EQ(copyToClipboard(&doc, nullptr, {wall->getId()}), Err_Success);
    const std::vector<ElementId> before = doc.getAllElementIds();
    // The error comes up when hosts are remapped, after the paste has begun, so anything that was
    // already added has to be taken back.
    module.fails = Err_Cancelled;
    change([&] { EXPECT_EQ(paste(&doc, {0, 10, 0}), Err_Cancelled); });
    EXPECT_EQ(doc.getAllElementIds(), before);
    // The clipboard is not filled again after this. The paste below has to work from what was
    // copied earlier, including the opening, as the volume of 96 shows.
    change([&] { doc.deleteElementAndChildren(wall->getId()); });
    module.fails = Err_Success;
    Arr<ElementId> pasted;
    change([&] { EXPECT_EQ(paste(&doc, {0, 0, 0}, &pasted), Err_Success); });
    EXPECT_NEAR(volumeOf(findAmong<VWall>(doc, pasted)), 96, 1e-6) << "what was copied outlives its original";
}

TEST_F(PasteTest, InsertPastedAloneFindsAHostOrWarns) {
    HostedInsert* insert = nullptr;
    change([&] {
        const ElementId type = draw(new InsertType(&doc, InsertType::Door))->getId();
        insert = draw(new HostedInsert(&doc, type, wall->getId()));
        insert->followWall(10);
    });
    // The wall is not copied, so the copy of the insert first refers to a placeholder.
    ASSERT_EQ(copyToClipboard(&doc, nullptr, {insert->getId()}), Err_Success);
    Arr<ElementId> pasted;
    change([&] { EXPECT_EQ(paste(&doc, {0, 0, 0}, &pasted), Err_Success); });
    auto* copy = findAmong<HostedInsert>(doc, pasted);
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->getHostId(), wall->getId());
    // Moving the copy along its host shows that the host is usable, which comparing ids alone
    // would not.
    change([&] { copy->followWall(15); });
    EXPECT_NEAR(copy->getTrf().getOrigin().x, 15, 1e-6) << "it follows the wall itself, not a placeholder";

    const std::vector<ElementId> before = doc.getAllElementIds();
    HostedInsert::s_findsHosts = false;
    pasted.clear();
    std::vector<FailureDefinitionId> reported;
    // The transaction is opened by hand here so that the recorder can be attached before the
    // commit, when failures are reported.
    Transaction transaction({"Wallix\\PasteTest", __LINE__}, &doc, AString("Paste"));
    recordFailures(&transaction, &reported);
    // Paste and commit both succeed although nothing is left of the copy. The user only learns
    // about it from the warning checked at the end.
    EXPECT_EQ(paste(&doc, {0, 0, 0}, &pasted), Err_Success);
    EXPECT_EQ(transaction.commit(), Err_Success);
    EXPECT_TRUE(pasted.empty());
    EXPECT_EQ(doc.getAllElementIds(), before);
    EXPECT_TRUE(std::ranges::count(reported, PastingFailures::CopiesWithoutHost));
}

TEST_F(PasteTest, SketchPlanesMoveFromPlaceholdersToRealHosts) {
    change([&] {
        // The placeholder is a plain copy of the wall. The planes below combine its id with a face
        // id taken from the wall, which works because both have the same faces.
        const ElementId dummy = doc.addElement(doc.copyElement(wall->getId()).release());
        doc.getElement(dummy)->setPlaceholder(true);
        SketchPlane* planes[2];
        for (SketchPlane*& plane : planes)
            plane = draw(
                new SketchPlane(&doc, newGeomOnPlaneRef(GeomRef(dummy, wall->getSideFaceId(0, false))), ElementId()));
        // The flag is also the index: planes[1] finds the real wall in the map, while planes[0]
        // has no entry for its placeholder.
        for (const bool isMapped : {true, false}) {
            const Trf frame = planes[isMapped]->getFrame();
            kvo::Map<ElementId, ElementId> map;
            if (isMapped)
                map.emplace(dummy, wall->getId());
            FindNewHostArgs args(&doc, planes[isMapped], &map, nullptr, nullptr);
            EXPECT_EQ(findNewHostForSketchPlane(planes[isMapped], &doc, {dummy}, &args), Err_Success);
            // Without a new host, the plane lets go of the placeholder and stands on its own. This
            // counts as success, and in both cases the plane must stay where it was.
            EXPECT_EQ(planes[isMapped]->getRefElemId_(), isMapped ? wall->getId() : ElementId());
            EXPECT_TRUE(planes[isMapped]->getFrame().isEqual(frame));
        }
    });
}

TEST_F(PasteTest, PastingIntoAnotherDocumentAddsMissingTypes) {
    ADocument target;
    initStyleSettings(&target, UnitSystem::Metric);
    ElementId level;
    changeIn(&target, [&] { level = Drawing(&target).addLevel(3)->getId(); });
    ASSERT_EQ(copyToClipboard(&doc, nullptr, {wall->getId()}), Err_Success);
    const std::vector<ElementId> before = target.getAllElementIds();
    // Nothing tells the paste which level of the target to use, so it is refused and must leave
    // nothing behind, not even the wall type.
    changeIn(&target, [&] { EXPECT_NE(paste(&target, {0, 0, 0}), Err_Success); });
    EXPECT_EQ(target.getAllElementIds(), before) << "a wall needs a level";
    // Pairs the level of the source with the one in the target. The paste function above has no
    // way to pass such a map, so the environment is called directly below.
    const kvo::Map<ElementId, ElementId> levels{{floor->getId(), level}};
    for (int i = 0; i < 2; ++i) {
        ElementCutting* cutting = getClipboardCutting(ClipboardType::Elements);
        KrnCuttingEnvironment environment(&doc, nullptr, cutting);
        Arr<ElementId> pasted;
        changeIn(&target, [&] {
            EXPECT_EQ(
                environment.doInitialPasteWithTrf(&target, nullptr, nullptr, ClipboardType::Elements, false, &levels,
                                                  PreservationFlags(), Trf(), Trf(), ElementId(), {}, &pasted, nullptr),
                Err_Success);
        });
        const auto* copy = findAmong<VWall>(target, pasted);
        ASSERT_TRUE(copy);
        EXPECT_NEAR(volumeOf(copy), 96, 1e-6);
        EXPECT_TRUE(target.getElementAs<BasicWallType>(copy->getTypeId()));
        int found = 0;
        // Counts the wall types after each round. A paste that brought its own type each time
        // would give 2 in the second round.
        for (const ElementId id : target.getAllElementIds())
            found += target.getElementAs<BasicWallType>(id) != nullptr;
        EXPECT_EQ(found, 1) << "the second paste uses what the first one brought";
    }
}

TEST_F(PasteTest, ClipboardIsClearedWhenItsDocumentCloses) {
    {
        // The inner block makes this document close while the clipboard still refers to it.
        ADocument closed;
        initStyleSettings(&closed, UnitSystem::Metric);
        changeIn(&closed, [&] {
            const Level* level = Drawing(&closed).addLevel(3);
            EXPECT_EQ(copyToClipboard(&closed, nullptr, {level->getId()}), Err_Success);
        });
        // The clipboard belongs to no single document: asking with `doc` returns the one that was
        // copied from.
        EXPECT_EQ(getClipboard(&doc, ClipboardType::Elements), &closed);
    }
    change([&] { EXPECT_EQ(paste(&doc, {0, 0, 0}), Err_NotFound); });
}

}  // namespace
