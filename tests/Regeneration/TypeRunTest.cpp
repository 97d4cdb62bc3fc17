// Regenerates a type's family with the values of the type and checks the contributions of its members. Storing them in
// the type is tested elsewhere.
#include "Gathra/ElementGroup.h"
#include "LoadedBoard.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/ObjectText.h"
#include "Ostrel/ReportSinks.h"
#include "Regeneration/BaseFamilySymbolGStep.h"
#include "Regeneration/FamSymParExecDataImpl.h"
#include "Regeneration/FamSymParExecResultImpl.h"
#include "Regeneration/FamSymRegenArgsHiData.h"
#include "Regeneration/ReplayItemsHolder.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ContentTable.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Files/SqlDatabase.h"
#include "TovelDB/Regeneration/RegenLog.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/FailureIds.h"

namespace {

// Runs only the computing part of a type's regeneration and looks at the raw contributions.
// prepare collects what the run needs, run executes it inside a change and returns the result, and
// expectBoard compares that with the expected board. Other tests go through a normal change and
// check the stored type instead. Many compare textOf before and after, because the family is
// regenerated with the values of a type and must look untouched afterwards.
struct TypeRunTest : LoadedBoard {
    // Must be called inside a change, as run does. The step is a local object that serves only for
    // this call, and the data can be empty if preparing failed.
    Owner<FamSymParExecData> prepare(FamilySymbol* type) {
        BaseFamilySymbolGStep step(type);
        unsigned version = BaseFamilySymbolGStep::kCurrentVersion;
        Owner<FamSymParExecData> data;
        EXPECT_EQ(type->regenPrep(&step, &version, nullptr, nullptr, nullptr, nullptr, nullptr, &data), Err_Success);
        return data;
    }
    Owner<FamSymParExecResultImpl> run(FamilySymbol* type) {
        Owner<FamSymParExecResultImpl> result;
        change([&] {
            // The result is taken over from its base class pointer and outlives the data, which is
            // destroyed at the end of the block.
            if (const Owner<FamSymParExecData> data = prepare(type))
                result.reset(static_cast<FamSymParExecResultImpl*>(data->execute().release()));
        });
        EXPECT_TRUE(result);
        return result;
    }
    // The board is width x width / 3 x 20 mm. The depth is read from the values the family has
    // worked out, so its formula is checked along with the shape.
    void expectBoard(FamilySymbol* type, double width) {
        const Owner<FamSymParExecResultImpl> result = run(type);
        ASSERT_EQ(result->m_errStatus.m_symErr, Err_Success);
        const FamSymRegenArgs& args = *result->m_oHiData;
        ASSERT_EQ(args.m_geoms.size(), 1);
        EXPECT_NEAR(args.m_geoms[0]->computeVolume(), width * width / 3 * 20 * kMm, 1e-9);
        EXPECT_NEAR(args.m_outline.getMax().x, width, 1e-9);
        ParamStorage value;
        EXPECT_EQ(args.m_defaultParams->getParam(&doc, depth, &value), Err_Success);
        EXPECT_NEAR(value.getDbl(), width / 3, 1e-9);
    }
    // Writes out every element of the document, so comparing two texts finds a change in any of
    // them.
    static std::string textOf(const ADocument& document) {
        std::string text;
        for (ElementId id : document.getAllElementIds())
            text += ObjectWriter().write(*document.getElement(id));
        return text;
    }
    // The separate document of the family, found by its GUID. Tests call separate() before they
    // use it.
    ADocument* getContentDoc() { return doc.getContentTable()->getDocument(table->getFamilyDocument()->getGUID()); }
};

TEST_F(TypeRunTest, ComputingTypesLeavesTheFamilyUnchanged) {
    // Comes before the text is taken, since setting the width is itself a change of the project.
    change([&] { EXPECT_EQ(setWidth(small, 900 * kMm), Err_Success); });
    const std::string before = textOf(doc);
    expectBoard(small, 900 * kMm);
    expectBoard(large, 1200 * kMm);
    EXPECT_EQ(textOf(doc), before);
}

TEST_F(TypeRunTest, GroupCopiesMatchInEveryType) {
    change([&] {
        // While this object exists, new elements belong to the family. It has to live until the
        // group and its copy are made.
        const FamIdSetter family(&doc, table->getId());
        ElementGroup::create(&doc, {boardId}, "Board")->place(Trf::translation({0, 5, 0}));
    });
    const Owner<FamSymParExecResultImpl> result = run(large);
    // The board and its copy. Both must follow the type's width of 1200 mm, although only the
    // board itself was drawn with parameters.
    ASSERT_EQ(result->m_oHiData->m_geoms.size(), 2);
    for (const auto& geometry : result->m_oHiData->m_geoms)
        EXPECT_NEAR(geometry->computeVolume(), 1200 * 400 * 20 * kMm * kMm * kMm, 1e-9);
}

TEST_F(TypeRunTest, SeparatedFamilyRegeneratesTypesInItsDocument) {
    separate();
    const std::string before = textOf(*getContentDoc());
    expectBoard(small, 600 * kMm);
    change([&] { EXPECT_EQ(setWidth(small, 900 * kMm), Err_Success); });
    expectBoard(small, 900 * kMm);
    expectBoard(large, 1200 * kMm);
    EXPECT_EQ(textOf(*getContentDoc()), before);
}

TEST_F(TypeRunTest, OnlyTheChangedTypeIsRegenerated) {
    for (const bool hasOwnDocument : {false, true}) {
        if (hasOwnDocument)
            separate();
        const RegenLog log(&doc);
        EXPECT_EQ(change([&] { EXPECT_EQ(setWidth(small, 900 * kMm), Err_Success); }), Err_Success);
        EXPECT_NEAR(volumeOf(small), 900 * 300 * 20 * kMm * kMm * kMm, 1e-9);
        EXPECT_NEAR(volumeOf(large), 1200 * 400 * 20 * kMm * kMm * kMm, 1e-9);
        for (const Atom& atom : log.getExecuted())
            EXPECT_NE(atom.getElementId(), large->getId());
        // Back to 600 mm. Otherwise the second turn would set a width that the type already has,
        // and nothing would be regenerated.
        ASSERT_TRUE(doc.getTransactions().undo());
        EXPECT_NEAR(volumeOf(small), 600 * 200 * 20 * kMm * kMm * kMm, 1e-9);
    }
}

TEST_F(TypeRunTest, ResultIsTheSameForEveryContentAccessMode) {
    separate();
    change([&] { EXPECT_EQ(setWidth(small, 900 * kMm), Err_Success); });
    for (const char* way : {"FamSymRegenMultiProcess", "FamSymRegenUseTransientAccessor", "FamSymRegenIncrementalOff",
                            "ElemDepsForceRedo4SeparatedFams"}) {
        // Active for one turn only, so the modes are tried one at a time.
        const DebugModes::ScopedDebugMode on(way);
        expectBoard(small, 900 * kMm);
    }
}

// The slave differs from its master in its instance parameters.
TEST_F(TypeRunTest, SlaveReusesTheStateOfItsMaster) {
    separate();
    FamilySymbol* slave = nullptr;
    change([&] {
        // The parameters become instance parameters in the family's defaults and in both types, so
        // that all three agree before the slave is made.
        for (FamilyParams* params :
             {table->getDefaultParamsForWrite(), small->getParamsForWrite(), large->getParamsForWrite()})
            for (ElementId id : {FURNITURE_WIDTH, depth, FURNITURE_HEIGHT})
                params->setInstanceParam(id, true);
        small->markTouchedAfterParamChange();
    });
    change([&] { slave = addType("", 600 * kMm, small->getId()); });
    // Sets one value of the slave and counts the datum planes regenerated in the family's
    // document. The count shows how much of the master's state was reused: no plane for the
    // height, two for the width.
    const auto countMovedPlanes = [&](ElementId param, double value) {
        const RegenLog log(getContentDoc());
        const DoubleParameterValue stored(value);
        EXPECT_EQ(change([&] { slave->setParameterValue(param, &stored); }), Err_Success);
        return std::count_if(log.getExecuted().begin(), log.getExecuted().end(),
                             [](const Atom& atom) { return atom.getType() == AtomType::DatumPlane; });
    };
    EXPECT_EQ(countMovedPlanes(FURNITURE_HEIGHT, 1), 0);
    EXPECT_EQ(countMovedPlanes(FURNITURE_WIDTH, 900 * kMm), 2);
    EXPECT_NEAR(volumeOf(slave), 900 * 300 * 20 * kMm * kMm * kMm, 1e-9);
    EXPECT_NEAR(volumeOf(small), 600 * 200 * 20 * kMm * kMm * kMm, 1e-9);

    change([&] { small->setActive(false, &doc); });  // only the slave is used
    EXPECT_EQ(change([&] { setWidth(slave, 600 * kMm); }), Err_Success);
    EXPECT_NEAR(volumeOf(slave), 600 * 200 * 20 * kMm * kMm * kMm, 1e-9);
}

// The family's document doesn't contain this handle, so it is copied there for the run.
TEST_F(TypeRunTest, TypeValuesCanReferToProjectTypes) {
    ElementId handle;
    FamilySymbol *round = nullptr, *square = nullptr;
    change([&] {
        auto* param = draw(new ParamElemFamily(&doc, table->getId(), false));
        // The id is stored in handle here and needed again for addUserParam, so the parameter
        // element must already be in the document.
        auto* definition = new ParamDefFamType(handle = param->getId(), OST_Furniture);
        definition->setName_("Handle");
        param->acquireParamDef(definition);
        table->addUserParam(handle, ElementId());
    });
    // Separated after the parameter is added but before the project gets its handle types, so the
    // family's document knows the parameter and not its values.
    separate();
    change([&] {
        auto* family = draw(new Family(&doc));
        family->setFamilyCategoryId(OST_Furniture);
        family->setName("Handle");
        getOrCreateFamilyMgr(&doc)->addLoadedFamily(family->getId());
        round = draw(family->createSymbol());
        square = draw(family->createSymbol());
    });
    const std::string before = textOf(*getContentDoc());
    // The second choice checks that a new value replaces the first. The handle has no effect on
    // the board, which stays 600 mm wide.
    for (const FamilySymbol* chosen : {round, square}) {
        const ElementIdParameterValue value(chosen->getId());
        EXPECT_EQ(change([&] { EXPECT_EQ(small->setParameterValue(handle, &value), Err_Success); }), Err_Success);
        ParamStorage stored;
        EXPECT_EQ(small->getParams().getParam(&doc, handle, &stored), Err_Success);
        EXPECT_EQ(stored.getElemId(), chosen->getId());
        expectBoard(small, 600 * kMm);
    }
    EXPECT_EQ(textOf(*getContentDoc()), before);
}

// The length of the board was locked in the family. The lock must be removed, but only for this type.
TEST_F(TypeRunTest, FamilyFailuresAreResolvedAndReported) {
    separate();
    ADocument* contentDoc = getContentDoc();
    const auto* sketch =
        contentDoc->getElementAs<VarSketch>(contentDoc->getElementTable().getIds(VarSketch::s_GetARunTimeClass())[0]);
    changeIn(contentDoc, [&] {
        Drawing(contentDoc).addDimension(sketch->getCurveElem(3), sketch->getCurveElem(1), {1, 0, 0}, sketch, true);
    });
    const std::string before = textOf(*contentDoc);
    const auto widen = [&] { return change([&] { setWidth(small, 900 * kMm); }); };
    {
        // With this mode on, the conflict isn't resolved and the change fails. The same widening
        // can then be tried again from the old width.
        const DebugModes::ScopedDebugMode off("NestedFamErrorPostProcessingOff");
        EXPECT_EQ(widen(), Err_Failure);
    }
    // Removes what the failed attempt has shown, so that the single message counted below belongs
    // to the second one.
    doc.getFailures()->clearShown();
    EXPECT_EQ(widen(), Err_Success);
    EXPECT_NEAR(volumeOf(small), 900 * 300 * 20 * kMm * kMm * kMm, 1e-9);
    ASSERT_EQ(doc.getFailures()->getShown().size(), 1u);
    EXPECT_EQ(doc.getFailures()->getShown()[0].id, GeneralFailures::ErrorInSymbolFamilyResolved);
    // The lock is still there in the family, even though the type has become wider than it allows.
    EXPECT_EQ(textOf(*contentDoc), before);
}

// The family reports that it can't follow the values. The type must not get the shape of another type instead.
TEST_F(TypeRunTest, FailedTypeKeepsItsPreviousShape) {
    // Setting the width is accepted. The failure comes from the regeneration at the end of the
    // change.
    EXPECT_EQ(change([&] { EXPECT_EQ(setWidth(small, 0), Err_Success); }), Err_Failure);
    EXPECT_NEAR(volumeOf(small), 600 * 200 * 20 * kMm * kMm * kMm, 1e-9);
    EXPECT_FALSE(small->isSymbolInvalid());
}

// A file whose family has lost a line opens without its types. A message lists them, and the file isn't changed.
TEST_F(TypeRunTest, TypesLostToDamageAreListed) {
    ElementId line;
    // Any line of the family will do; the last one found is used.
    for (ElementId id : table->getContents().getIds())
        if (doc.getElementAs<CurveElem>(id))
            line = id;
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    // Deletes the row directly in the file. The temporary database object is gone at the end of
    // the statement, before the file is opened as a document.
    SqlDatabase(file.path, SqlDatabase::OpenExisting)
        .exec(("DELETE FROM elements WHERE id = " + std::to_string(line.getInt())).c_str());
    const DocumentFile::OpenResult opened = DocumentFile::open(file.path);
    ASSERT_TRUE(opened.document);
    EXPECT_FALSE(opened.document->getElement(small->getId()));
    EXPECT_TRUE(std::any_of(opened.leftOut.begin(), opened.leftOut.end(),
                            [](const AString& text) { return text.contains("Small"); }));
    // Saving is refused, because it would replace the file with a document that lacks the types.
    EXPECT_EQ(DocumentFile::save(opened.document.get()), Err_InvalidInput);
    ReportSinks::clear();  // reports about repaired data
}

}  // namespace
