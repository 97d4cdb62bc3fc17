// Types of a line-based family that only differ in length are made from one another by stretching, with the same result
// as regenerating the family.
#include "CurveDrivers/FamilyCurveRef.h"
#include "LoadedBoard.h"
#include "Ostrel/DebugMode.h"
#include "Pictal/GRep.h"
#include "Regeneration/StretchableSymMgr.h"
#include "TovelDB/Files/DocumentUpgradeRun.h"
#include "TypeText.h"

namespace {

// A bar of 2000 x 40 x 40 mm along the x axis, with a line drawn across each end. It can have a stub of fixed length.
struct Handrail : ProjectWithFamily {
    // The type with a width of 40 mm from which the rails of each length are derived. Set at the
    // end of the constructor.
    FamilySymbol* master = nullptr;

    // The family is drawn and loaded in the same document. Drawing is finished as one change
    // before the next one loads the family, sets its default stretch line and adds the type.
    explicit Handrail(bool hasStub = false) {
        change([&] { drawRail(hasStub); });
        change([&] {
            load("Handrail");
            table->computeAndSetDefaultStretchLine(table);
            master = addType("40 mm", 40 * kMm);
        });
    }
    void drawRail(bool hasStub) {
        const double length = 2000 * kMm, half = 20 * kMm;
        table->setCurveBased(true);
        table->setIsModel(true);
        table->addUserParam(FURNITURE_WIDTH, 2 * half);
        table->addUserParam(FAMILY_LINE_LENGTH_PARAM, length);
        table->getDefaultParamsForWrite()->setInstanceParam(FAMILY_LINE_LENGTH_PARAM, true);
        const auto addCurve = [&](const SketchPlane* plane, const XYZ& from, const XYZ& to,
                                  CurveElem::Type::Enum type) {
            return CurveElem::create(&doc, Owner<GCurve>(new GLine(from, to)), plane->getId(), type);
        };
        const SketchPlane* plane = addSketchPlane(addLevel(0));
        const CurveElem* axis = addCurve(plane, {0, 0, 0}, {length, 0, 0}, CurveElem::Type::Reference);
        table->updateDummyRefId(axis->getId());
        // Placeholder 0 stands for the line on which a rail is placed; addRailTo supplies the real
        // line as its first reference.
        table->setDummyRef(0, new FamilyCurveRef(axis->getId()));

        RefPlane* sides[] = {addPlane(0, 0), addPlane(0, length), addPlane(1, -half), addPlane(1, half)};
        VarSketch* outline = addSketch(plane, {{0, -half, 0}, {length, -half, 0}, {length, half, 0}, {0, half, 0}});
        const int lines[] = {3, 1, 0, 2};
        for (int side = 0; side < 4; ++side)
            addDimension(sides[side], outline->getCurveElem(lines[side]), vecGetBasis(side / 2), outline, true);
        ExtrusionElem::create(&doc, outline, 0, 40 * kMm);
        for (int end = 0; end < 2; ++end)
            addCurve(addSketchPlane(sides[end]), {end * length, -half, 0}, {end * length, half, 0},
                     CurveElem::Type::Symbolic);
        // The stub's sketch isn't tied to any plane, so it stays 20 mm long whatever the length of
        // the rail. Scaling the whole rail along its axis would therefore give the wrong shape.
        if (hasStub)
            ExtrusionElem::create(&doc, addSketch(plane, {{0, 0, 0}, {half, 0, 0}, {half, half, 0}, {0, half, 0}}), 0,
                                  1);
        // These two labels make the planes follow the parameters. The planes were drawn at the
        // parameters' values, 2000 mm and 40 mm apart.
        label(sides[0], sides[1], FAMILY_LINE_LENGTH_PARAM);
        label(sides[2], sides[3], FURNITURE_WIDTH);
    }
    // The slave for a rail of this length.
    FamilySymbol* addRail(double length, bool mirrored = false) { return addRailTo(&doc, length, mirrored); }
    FamilySymbol* addRailTo(ADocument* project, double length, bool mirrored = false) {
        const GLine line({0, 0, 0}, {length, 0, 0});
        OwnerArr<FamilyRef> refs;
        refs.append(FamilySymCurveRef::create(&line, 0, 0));
        FamilyParams params;
        params.addParam(project, FAMILY_LINE_LENGTH_PARAM, ParamStorage(length));
        // A reopened document has its own objects, so the type is looked up there by id instead of
        // using master directly.
        auto* type = project->getElementAs<FamilySymbol>(master->getId());
        return project->getElementAs<FamilySymbol>(
            type->getAppropriateSymbolId(refs, params, mirrored, false, project, nullptr));
    }
    StretchVerdict::Enum getVerdict() const {
        const StretchableSymMgr* verdicts = StretchableSymMgr::find(&doc);
        // A document without a manager has no verdict yet, which counts as undecided.
        return verdicts ? verdicts->getStretchVerification(master->getId()) : StretchVerdict::Undecided;
    }
    // Rail i must be 2100 + 100 * i mm long, so the list has to be in the order in which the
    // lengths were added. The first rail at width 40 has 2100 * 40 * 40 cubic mm.
    void expectRails(const std::vector<FamilySymbol*>& rails, double width, int numStretched) {
        for (size_t i = 0; i < rails.size(); ++i) {
            ASSERT_TRUE(rails[i]->getGeometry());
            EXPECT_NEAR(volumeOf(rails[i]), (2100 + 100 * int(i)) * width * 40 * kMm * kMm * kMm, 1e-9);
            // Counts down for each stretched rail. The sum ends at 0 only if the number is exact,
            // so too many stretched rails fail as well as too few.
            numStretched -= rails[i]->getStretchCount() > 0;
        }
        EXPECT_EQ(numStretched, 0);
    }
};

TEST_F(Handrail, OnlyTwoOfManyLengthsAreRegenerated) {
    std::vector<FamilySymbol*> rails;
    const auto addRails = [&] {
        // This gives 60 lengths, of which two are regenerated and 58 stretched.
        for (int length = 2100; length <= 8000; length += 100)
            rails.push_back(addRail(length * kMm));
    };
    EXPECT_EQ(change(addRails), Err_Success);
    expectRails(rails, 40, 58);
    EXPECT_EQ(getVerdict(), StretchVerdict::Stretchable);

    // If the width changes, all of them must be regenerated.
    EXPECT_EQ(change([&] { setWidth(master, 60 * kMm); }), Err_Success);
    expectRails(rails, 60, 58);
    const Owner<ADocument> opened = reopen();
    FamilySymbol* longer = nullptr;
    // The reopened document can stretch at once, without regenerating a rail of its own first. The
    // width is 60 there, because it was changed before reopening.
    changeIn(opened.get(), [&] { longer = addRailTo(opened.get(), 9000 * kMm); });
    EXPECT_GT(longer->getStretchCount(), 0u);
    EXPECT_NEAR(volumeOf(longer), 9000 * 60 * 40 * kMm * kMm * kMm, 1e-9);

    // Takes back the change of width in doc, so the rails have to return to their earlier volumes
    // and stretch counts.
    ASSERT_TRUE(doc.getTransactions().undo());
    expectRails(rails, 40, 58);
    change([&] { doc.deleteElementAndChildren(master->getId()); });
    EXPECT_EQ(StretchableSymMgr::find(&doc)->getStretchVerification(master->getId()), StretchVerdict::Undecided);
}

TEST_F(Handrail, StretchedTypeMatchesARegeneratedOne) {
    for (const bool mirrored : {false, true}) {
        FamilySymbol* rail = nullptr;
        change([&] {
            for (const double length : {2100 * kMm, 2200 * kMm, 5000 * kMm})
                rail = addRail(length, mirrored);
        });
        // The first two lengths are regenerated, so the third is the one made by stretching, and
        // rail points to it.
        EXPECT_EQ(rail->getStretchCount(), 1u);
        const std::string stretched = describe(*rail);
        // Ends with each pass of the loop, so stretching is on again when the mirrored rails are
        // made.
        const DebugModes::ScopedDebugMode off("FamSymStretchingOff");
        change([&] { rail->markTouchedAfterParamChange(); });
        EXPECT_EQ(stretched, describe(*rail));
    }
}

struct HandrailWithStub : Handrail {
    // TEST_F creates its fixture without arguments, so the variant with a stub needs a class of
    // its own.
    HandrailWithStub() : Handrail(true) {}
};

TEST_F(HandrailWithStub, TypesWithFixedLengthPartsAreNotStretched) {
    std::vector<FamilySymbol*> rails;
    change([&] {
        for (const double length : {2100 * kMm, 2200 * kMm, 2300 * kMm})
            rails.push_back(addRail(length));
    });
    // Three lengths are enough to show this: in the plain handrail the third one is already
    // stretched.
    for (const FamilySymbol* rail : rails)
        EXPECT_EQ(rail->getStretchCount(), 0u);
    EXPECT_EQ(getVerdict(), StretchVerdict::NotStretchable);
}

// The check happens before anything is regenerated.
TEST_F(Handrail, OldDocumentsRecheckWhetherTypesStretch) {
    const ADocument::LoadingScope unnoticed(&doc);
    // Both flags are set to the opposite of what is expected below, so the test fails if the
    // upgrade leaves either one alone.
    master->setMayBeStretchable(false);
    master->setConfirmedStretchable(true);
    DocumentUpgradeState stored = DocumentUpgradeState::current();
    stored.documentNumber = 1995;
    EXPECT_TRUE(DocumentUpgradeRun(stored).exec({WeakPointer<ADocument>(&doc)}).failed.empty());
    // The type may be stretched again but no longer counts as confirmed, so the old result isn't
    // relied on.
    EXPECT_TRUE(master->getMayBeStretchable());
    EXPECT_FALSE(master->getConfirmedStretchable());
}

}  // namespace
