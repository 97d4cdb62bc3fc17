// A loaded family whose contents are in a project is saved as a separate family document.
#include "Checks/FamilyMemberRefs.h"
#include "Family/FamilyMgr.h"
#include "Loading/FamilySaving.h"
#include "Loading/FamilySeparation.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/ReportSinks.h"
#include "TovelDB/DLLAccess_SeparateAllLoadedFamilies.h"
#include "TovelDB/Document/ContentTable.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/ContentDocAccessor.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Families/FamilySorter.h"
#include "TovelDB/Families/LoadedFamilySaver.h"
#include "TovelDB/Families/NestedFamilyTypeReference.h"
#include "TovelDB/Families/SeparatedFamilies.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Parameters/UnitsElem.h"
#include "TovelDB/Project/ProgressNotifier.h"
#include "TovelDB/Search/DebugDump.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/DBViewType.h"
#include "TovelDB/Views/DocumentPreviewSettings.h"
#include "Types/FamilySymbol.h"
#include "tests/Family/BoardFamily.h"

namespace {

// Saves loaded families out of a project into documents of their own, or separates them, using a
// small project that the fixture builds. The project has a board with two types and a nested knob,
// whose type is the value of a board parameter. The tests run an operation, sometimes after
// damaging the project on purpose, and then inspect both the new documents and what stays in the
// project. Edits to the project go through change, and reports raised on the way are claimed by
// the test. The last two tests don't use this fixture: they check which nested families become
// shared and how growth in size is reported.
struct SavedOutFamily : BoardFamily {
    Family* knob = nullptr;  // nested; the board has a parameter for its type
    ElementId knobType, knobParam;

    SavedOutFamily() {
        // The distance between left and right becomes the width parameter. This is what lets the
        // later checks recognise a type by the volume of the board.
        label(refTo(left), refTo(right), {1, 0, 0}, {0, 0, 1}, FURNITURE_WIDTH);
        change([&] {
            addBaseLevelAndPlanView(&doc, nullptr, false);
            doc.addElement(new UnitsElem(&doc, AUnits(UnitSystem::Imperial)));
            knob = new Family(&doc);
            knob->setFamilyCategoryId(OST_Furniture);
            doc.addElement(knob);
            knob->setName("Knob");
            knobType = doc.addSymbol(knob->createSymbol(), ElementId());
            doc.getElementAs<FamilySymbol>(knobType)->setName("Round");
            // The value of this parameter is a family type, so the knob's type has to exist before
            // the parameter is added to the board with knobType as its value.
            auto* param = new ParamElemFamily(&doc, table->getId(), false);
            knobParam = doc.addElement(param);
            auto* definition = new ParamDefFamType(knobParam, OST_Furniture);
            definition->setName_("Handle");
            param->acquireParamDef(definition);
            table->addUserParam(knobParam, knobType);
        });
        // The types are created in a second step, after the document has become a project and the
        // board a loaded family in it. Large comes last and is the current type when a test
        // starts.
        change([&] {
            turnIntoProject("Board");
            table->setFamDocGUID(GUIDvalue::createNew());
            for (const double width : {3.0, 5.0}) {
                FamilySymbol* type = table->createSymbol();
                doc.addSymbol(type, ElementId());
                type->setName(width < 4 ? "Small" : "Large");
                type->getParamsForWrite()->setParam(FURNITURE_WIDTH, width);
            }
        });
    }
    template <class T>
    static T* getOnly(const ADocument& document) {
        // A wrong count is recorded as a failure but doesn't stop the test. With several elements
        // the first is returned, with none a null pointer, so callers that go on to use the result
        // check it first.
        const std::vector<ElementId> ids = document.getElementTable().getIds(T::s_GetARunTimeClass());
        EXPECT_EQ(1u, ids.size());
        return ids.empty() ? nullptr : document.getElementAs<T>(ids[0]);
    }
    // The knob family contains nothing except a type.
    static void expectReportsOfKnob() {
        // A test that saves or separates the knob has to claim these two reports, one for the
        // missing units and one for the missing view.
        EXPECT_TRUE(claimReport("No UnitsElem in family!"));
        EXPECT_TRUE(claimReport("Uugh - could not find a preview-worthy view"));
    }
    // The opened family must have both types, and the board must follow them.
    static void expectBoardFollowsTypes(ADocument* familyDoc) {
        // An ASSERT here leaves just this function, and the calling test goes on. The function
        // also modifies the document it is given: afterwards the values of Large are applied.
        Family* opened = getOwnerFamily(familyDoc);
        ASSERT_TRUE(opened);
        const FamilyTypeTable& types = *opened->getFamilyTypeTable();
        ASSERT_EQ(2, types.size());
        const auto* copy = getOnly<ExtrusionElem>(*familyDoc);
        ASSERT_TRUE(copy);
        for (const char* name : {"Small", "Large"}) {
            int row = -1;
            ASSERT_TRUE(types.exists(name, &row));
            // Taken by value, because the family that owns the table is modified in the next step.
            const FamilyParams params = types[row].m_params;
            changeIn(familyDoc, [&] {
                EXPECT_EQ(Err_Success, Family::applyParams(familyDoc, opened->getId(), params, nullptr, nullptr));
            });
            // The volume is twice the width: 3 gives 6 for Small, and 5 gives 10 for Large. A copy
            // that had lost its link between parameter and geometry would keep one volume for both
            // types.
            EXPECT_NEAR(*name == 'L' ? 10 : 6, volumeOf(copy), 1e-9);
        }
    }
};

TEST_F(SavedOutFamily, SavedOutFamilyFollowsItsParameters) {
    // Saving must leave the project as it was, so the types and the number of elements are
    // recorded first and compared after the call.
    const FamilyTypeTable typesBefore = *table->getFamilyTypeTable();
    const size_t numBefore = doc.getAllElementIds().size();
    Owner<ADocument> saved;
    // Starts as true, so that the check below also proves that exec has set it.
    bool hasProblems = true;
    ProjectRef scratch;
    ASSERT_EQ(Err_Success, LoadedFamilySaver(&doc, table->getId()).exec(scratch, true, &saved, &hasProblems));
    EXPECT_FALSE(hasProblems);
    EXPECT_EQ(numBefore, doc.getAllElementIds().size());
    EXPECT_EQ(typesBefore.size(), table->getFamilyTypeTable()->size());

    const auto* preview =
        asKindOf<const DocumentPreviewSettings>(AppInfo::getAppInfo(saved.get(), AppInfoType::PreviewSettings));
    ASSERT_TRUE(preview);
    // The preview settings must refer to a plan view that exists in the new document. An id
    // carried over from the project unchanged could point to nothing there, or to another element.
    EXPECT_TRUE(saved->getElementAs<DBViewPlan>(preview->getPreviewDBViewID()));

    Family* family = getOwnerFamily(saved.get());
    ASSERT_TRUE(family);
    int index = 0, copiedIndex = 0;
    // The board must have the same position among the contents of the family before and after
    // saving. The ids differ between the two documents, so each is looked up in its own family.
    EXPECT_TRUE(table->getContents().lookupIndex(board->getId(), &index));
    EXPECT_TRUE(family->getContents().lookupIndex(getOnly<ExtrusionElem>(*saved)->getId(), &copiedIndex));
    EXPECT_EQ(index, copiedIndex);
    expectBoardFollowsTypes(saved.get());
    // The fixture gives the project imperial units, and the family document must have taken them
    // over, in a single units element.
    EXPECT_EQ(UnitSystem::Imperial, getOnly<UnitsElem>(*saved)->getUnits().getUniversalUnitSystem_());
    kvo::Set<std::pair<int, AString>> viewTypes;
    for (ElemIter it(*saved, DBViewType::s_GetARunTimeClass()); !it.isDone(); it.increment()) {
        const auto* type = static_cast<const DBViewType*>(it.getElement());
        AString name;
        // The insertion fails for a second view type with the same view family and name, which
        // would mean that a type was copied next to an equal one that the new document already
        // had.
        EXPECT_TRUE(viewTypes.insert({type->getViewFamily(), type->getName(&name)}).second) << name.c_str();
    }
}

TEST_F(SavedOutFamily, SeparatingAFamilyCanBeUndone) {
    // The ids and the number of members are recorded before separation, because it removes the
    // board's contents from the project and the last checks need them to recognise the restored
    // state.
    const ElementId boardId = board->getId(), tableId = table->getId();
    const size_t numMembers = table->getContents().size();
    DLLAccess_SeparateAllLoadedFamilies* separation = DLLAccess_SeparateAllLoadedFamilies::getInstance();
    // The families are sorted by dependency before they are separated, with the same instance for
    // both calls. The board refers to a type of the knob, so the order of the two matters.
    ASSERT_EQ(Err_Success, separation->sortFamiliesByDependency(&doc));
    ASSERT_EQ(Err_Success, separation->separateAllLoadedFamilies(&doc, false));
    expectReportsOfKnob();
    EXPECT_EQ(nullptr, doc.getElement(boardId));
    // What the family keeps in the project is the nested type and the parameter that refers to it.
    // Its geometry is found in the content document.
    EXPECT_EQ((Arr<ElementId>{knobType, knobParam}), table->getContents().getIds());
    ASSERT_TRUE(isFamilySeparated(table));
    EXPECT_FALSE(table->isFamilyContentDocCorrupt());
    const ADocument* contentDoc =
        ContentDocAccessorMutable(&doc, table->getFamilyDocument()->getGUID()).getContentDoc();
    // The content document must have as many members as the family had in the project before, so
    // nothing was dropped on the way.
    EXPECT_EQ(numMembers, static_cast<size_t>(getOwnerFamily(contentDoc)->getContents().size()));
    EXPECT_NEAR(10, volumeOf(getOnly<ExtrusionElem>(*contentDoc)), 1e-9);  // the current type is Large
    // These are Small and Large. Round no longer counts, since its id now belongs to a reference,
    // as checked below.
    EXPECT_EQ(2u, doc.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass()).size());

    // The knob is now in the board's document, and has its own document. The project keeps a reference to its type.
    EXPECT_EQ(2u, doc.getContentTable()->getGUIDs().size());
    const auto* reference = doc.getElementAs<NestedFamilyTypeReference>(knobType);
    ASSERT_TRUE(reference);
    EXPECT_EQ("Round", reference->getSymName());
    // The reference leads to the real type through an id that is valid in the board's content
    // document, not in the project.
    const auto* type = contentDoc->getElementAs<FamilySymbol>(reference->getForeignElemRef().id());
    ASSERT_TRUE(type);
    EXPECT_FALSE(type->getSymbolFamily()->isFamilyContentDocCorrupt());
    ParamStorage value;
    // The parameter has another id in the content document. The map of the family document
    // translates the project's id into that one, and the value found there must be the nested
    // type, not the id it had in the project.
    EXPECT_EQ(Err_Success,
              getOwnerFamily(contentDoc)
                  ->getDefaultParams()
                  ->getParam(contentDoc, table->getFamilyDocument()->getBig2SmallMap().at(knobParam).id(), &value));
    EXPECT_EQ(type->getId(), value.getElemId());

    // When saved from the project, the family has the types of the project.
    Owner<ADocument> saved;
    ProjectRef scratch;
    ASSERT_EQ(Err_Success, LoadedFamilySaver(&doc, tableId).exec(scratch, true, &saved, nullptr));
    expectBoardFollowsTypes(saved.get());

    // Damage: a value that refers to a missing element.
    change([&] {
        // Each type in the project now gives the knob parameter the id 99999, for which there is
        // no element.
        for (ElementId id : doc.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass()))
            doc.getElementAs<FamilySymbol>(id)->getParamsForWrite()->setParam(knobParam, ElementId(99999));
    });
    ASSERT_EQ(Err_Success, LoadedFamilySaver(&doc, tableId).exec(scratch, true, &saved, nullptr));
    // The number of these reports isn't fixed by the test, so they are claimed until none is left.
    while (claimReport("Where is the value element?")) {
    }
    const FamilyParams& defaults = *getOwnerFamily(saved.get())->getDefaultParams();
    for (int i = 0; i < defaults.getNumNamedParams(); ++i) {
        defaults.getNamedParam(saved.get(), i, &value);
        // An element value that can't be resolved must be stored as an invalid id. If 99999 were
        // kept, it could later match an unrelated element of the new document.
        EXPECT_TRUE(value.getStorageType() != StorageTypeEnum::STU_ELEMENTID || value.getElemId() == ElementId());
    }

    // Undoes step by step until the board is back in the project. The check for remaining steps
    // ends the loop if it doesn't come back, and the checks below then fail.
    while (doc.getTransactions().getNumUndoSteps() > 0 && !doc.getElement(boardId))
        doc.getTransactions().undo();
    EXPECT_FALSE(isFamilySeparated(doc.getElementAs<FamilyBase>(tableId)));
    EXPECT_TRUE(doc.getContentTable()->getGUIDs().empty());
    // The same id has changed its class twice: from a type to a reference by separation, and back
    // to a type by undoing it.
    EXPECT_TRUE(doc.getElementAs<FamilySymbol>(knobType));
    EXPECT_EQ(numMembers, static_cast<size_t>(doc.getElementAs<FamilyBase>(tableId)->getContents().size()));
}

// Damage: the knob in the board's document uses that same document as its content document.
TEST_F(SavedOutFamily, SelfReferencingContentDocumentIsTolerated) {
    ASSERT_EQ(separateAllLoadedFamilies(&doc, false), Err_Success);
    expectReportsOfKnob();
    const GUIDvalue guid = table->getFamilyDocument()->getGUID();
    ADocument* contentDoc = ContentDocAccessorMutable(&doc, guid).getContentDoc();
    const ADocument::LoadingScope unnoticed(contentDoc);
    // Families without a family document have no GUID to replace and are skipped. For the others,
    // following the GUID now leads back to the document they are in, so a search through nested
    // documents would go round in circles unless it noticed.
    for (ElementId id : contentDoc->getElementTable().getIds(Family::s_GetARunTimeClass()))
        if (auto* family = contentDoc->getElementAs<Family>(id); family->getFamilyDocument())
            family->getFamilyDocumentFW()->setGUID(guid);
    // The update must cope with the loop whether or not the manager already lists the GUID for the
    // board, and must return false in both cases.
    for (const bool isListed : {true, false})
        change([&] {
            getFamilyMgrForWrite(&doc)->setLoadedFamilyGUIDs(table->getId(),
                                                             isListed ? Arr<GUIDvalue>{guid} : Arr<GUIDvalue>());
            EXPECT_FALSE(updateFamilyMgrAfterSeparation(&doc));
        });
}

TEST_F(SavedOutFamily, SavedOutFamilyOmitsForeignElements) {
    // Damage: a member that depends on an element of the project.
    change([&] {
        // This level isn't added to the family, while the sketch that stands on it is. The sketch
        // is therefore a member that can't be copied without bringing in something foreign.
        Level* outside =
            Level::create(&doc, ElementId(), ElementId(), {0, 1, 0}, {0, 0, 9}, {1, 0, 9}, "Roof", 1, false);
        VarSketch* stray = addSketch(addSketchPlane(outside), {{0, 0, 9}, {1, 0, 9}, {1, 1, 9}, {0, 1, 9}});
        addNewElementToFamily(&doc, table, stray->getId());
    });
    Owner<ADocument> saved;
    ProjectRef scratch;
    ASSERT_EQ(Err_Success, LoadedFamilySaver(&doc, table->getId()).exec(scratch, true, &saved, nullptr));
    // A third level would be Roof, pulled in by the stray sketch.
    EXPECT_EQ(2u, saved->getElementTable().getIds(Level::s_GetARunTimeClass()).size());  // those of the family
    // Called for its check of the count: the board itself must still be there, once.
    getOnly<ExtrusionElem>(*saved);
}

// Two kinds of damage. Either the defaults lack a parameter that every family of the category has; it is added again,
// but at a different position than in the new document. Or a member depends on an element of the project, and can't be
// copied.
struct DamagedFamily : SavedOutFamily, testing::WithParamInterface<bool> {};
TEST_P(DamagedFamily, FamilyKeepsItsContentWhenSeparationFails) {
    change([&] {
        // With false, the height parameter is deleted from the defaults, and the return leaves
        // just the lambda. With true, the stray sketch is added instead.
        if (!GetParam()) {
            table->getDefaultParamsForWrite()->deleteParamRaw(FURNITURE_HEIGHT);
            return;
        }
        VarSketch* stray = addSketch(addSketchPlane(addLevel(9)), {{0, 0, 9}, {1, 0, 9}, {1, 1, 9}, {0, 1, 9}});
        addNewElementToFamily(&doc, table, stray->getId());
    });
    // Recorded after the damage, so the comparison below covers the stray sketch as well.
    const Arr<ElementId> members = table->getContents().getIds();
    doc.getFailures()->clearShown();
    // The call succeeds although the board can't be separated. The failure shows in the reports,
    // in the message to the user and in the unchanged family.
    EXPECT_EQ(Err_Success, separateAllLoadedFamilies(&doc, false));
    expectReportsOfKnob();
    for (const char* text : {"Failed to separate", "that are not separated?"})
        EXPECT_TRUE(claimReport(text)) << text;
    // The report is claimed in both cases, and must exist just for the missing parameter. The
    // stray sketch fails in another way.
    EXPECT_EQ(claimReport("Param Type mismatch"), !GetParam());
    EXPECT_FALSE(isFamilySeparated(table));
    EXPECT_EQ(members, table->getContents().getIds());
    // One message, and it names the board. The knob doesn't add one of its own.
    ASSERT_EQ(1u, doc.getFailures()->getShown().size());
    EXPECT_TRUE(doc.getFailures()->getShown()[0].text.contains("Board"));
}
INSTANTIATE_TEST_SUITE_P(Damages, DamagedFamily, testing::Bool());

TEST_F(SavedOutFamily, FamilyReferringToOutsideElementsIsReported) {
    change([&] { table->setIsSavable(true); });
    doc.getFailures()->clearShown();
    // A run on the undamaged project comes first and must find nothing. Its messages would also be
    // counted below, as the list isn't cleared again.
    change([&] { EXPECT_EQ(0, fixIllegalMemberRefsInAllFams(&doc, false, true)); });
    const ElementId sketchId = sketch->getId();
    change([&] {
        Level* outside =
            Level::create(&doc, ElementId(), ElementId(), {0, 1, 0}, {0, 0, 9}, {1, 0, 9}, "Roof", 1, false);
        VarSketch* stray = addSketch(addSketchPlane(outside), {{0, 0, 9}, {1, 0, 9}, {1, 1, 9}, {0, 1, 9}});
        addNewElementToFamily(&doc, table, stray->getId());
        EXPECT_EQ(1, fixIllegalMemberRefsInAllFams(&doc, false, false));
    });
    ASSERT_EQ(1u, doc.getFailures()->getShown().size());
    // The board's regular sketch is a member without outside references, so the message must not
    // list it beside the stray one.
    EXPECT_FALSE(doc.getFailures()->getShown()[0].elements.count(sketchId));
}

TEST_F(SavedOutFamily, DumpListsElementsThatDependOnMembers) {
    ElementId dimensionId;
    change([&] {
        for (Family* each : {table, knob})
            each->setIsSavable(true);
        // The dimension refers to two reference planes of the board but isn't a member itself,
        // which is why the dump is expected to show it with family -1.
        dimensionId = addDimension(left, right, {1, 0, 0})->getId();
    });
    // Cleared first, so that the text searched below comes from this dump alone.
    ReportSinks::clear();
    DLLAccess_SeparateAllLoadedFamilies::getInstance()->dumpFamilyStructure(&doc);
    const std::string dump = ReportSinks::getDumpText().str();
    const auto has = [&](const AString& text) { return dump.find(text.str()) != std::string::npos; };
    EXPECT_TRUE(has(AString::format("   Total Child: %d LinearConstraint, family -1\n", dimensionId.getInt()))) << dump;
    EXPECT_TRUE(has(AString::format("      TP::CurrentFam: %d RefPlane", left->getId().getInt()))) << dump;
    // The knob is savable too, yet the dump must not analyse it: nothing outside depends on its
    // contents.
    EXPECT_FALSE(has(AString::format("Analyzing Family %d", knob->getId().getInt()))) << dump;
}

// Damage: the board contains its knob, and the knob a type of the board. Reloading the board doesn't help.
TEST_F(SavedOutFamily, FamilyContainingItselfIsDeleted) {
    const ElementId tableId = table->getId();
    change([&] {
        for (ElementId id : doc.getElementTable().getIds(UnitsElem::s_GetARunTimeClass()))
            doc.getElementAs<UnitsElem>(id)->setUnits(AUnits(UnitSystem::Metric));
        // Round was created first, so index 1 is a type of the board. The board already contains
        // the knob's type, and this closes the circle.
        addNewElementToFamily(&doc, knob, doc.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass())[1]);
    });
    Arr<ElementId> sorted;
    // Sorting needs a family that can go first, and a circle has none. The failure here shows that
    // the damage is real before it is repaired.
    EXPECT_NE(Err_Success, FamilySorter::sort(&doc, &sorted, true, nullptr));
    doc.getFailures()->clearShown();
    // Starts as a failure, so that a lambda that doesn't run can't pass as a success.
    Err result = Err_Failure;
    change([&] { result = fixFamilyDependencyCycles(&doc, &sorted); }, true);
    EXPECT_EQ(Err_Success, result);
    EXPECT_EQ(Err_Success, FamilySorter::sort(&doc, &sorted, true, nullptr));
    // The circle is broken by deleting the board, after which the remaining families can be
    // sorted.
    EXPECT_FALSE(doc.getElement(tableId));
    while (claimReport("Why are we copying symbol family?")) {  // reported for each new type
    }
}

TEST_F(SavedOutFamily, CancellingSeparationChangesNothing) {
    // Installs itself while it exists and is removed by its destructor, so later tests don't
    // inherit the cancellation. Position 0 returns true and work goes on; position 1 returns false
    // and cancels.
    struct CancelsAtSecondFamily : ProgressNotifier {
        CancelsAtSecondFamily() { installProgressNotifier(this); }
        ~CancelsAtSecondFamily() override { installProgressNotifier(nullptr); }
        bool setPosition(int position) override { return position < 1; }
    } notifier;
    const std::vector<ElementId> before = doc.getAllElementIds();
    EXPECT_EQ(Err_Cancelled, separateAllLoadedFamilies(&doc, false));
    // The knob's reports prove that work on it had begun before the cancellation, so the checks
    // below test that this work was taken back.
    expectReportsOfKnob();
    EXPECT_EQ(before, doc.getAllElementIds());
    EXPECT_FALSE(isFamilySeparated(knob));
    EXPECT_TRUE(doc.getContentTable()->getGUIDs().empty());
}

TEST_F(FurnitureFamily, IndependentlyPlacedNestedFamiliesAreShared) {
    // Each row that expects false differs in one field from a row that expects true. For the truss
    // these are the 2d flag of the nested family, that of the owner, and the owner's category; for
    // the elevation mark it is the body flag.
    const struct {
        ElementId owner, nested;
        bool isOwner2d, is2d, isBody, isShared;
    } cases[] = {
        {OST_Truss, OST_StructuralFraming, true, false, false, true},
        {OST_Truss, OST_StructuralFraming, true, true, false, false},
        {OST_Truss, OST_StructuralFraming, false, false, false, false},
        {OST_Furniture, OST_StructuralFraming, true, false, false, false},
        {OST_Furniture, OST_ElevationMarks, false, true, false, true},
        {OST_Furniture, OST_ElevationMarks, false, true, true, false},
    };
    for (const auto& row : cases) {
        Family* nested = nullptr;
        change([&] {
            table->setFamilyCategoryId(row.owner);
            table->setIs2d(row.isOwner2d);
            nested = new Family(&doc);
            doc.addElement(nested);
            nested->setFamilyCategoryId(row.nested);
            nested->setIs2d(row.is2d);
            nested->setElevationMarkBody(row.isBody);
            shareFamiliesThatMustBeShared(&doc);
        });
        EXPECT_EQ(row.isShared, nested->isShared()) << &row - cases;
        // Removed before the next row, so that a pass deals with one nested family of its own. The
        // settings of the owner are overwritten instead.
        change([&] { doc.deleteElementAndChildren(nested->getId()); });
    }
}

// Growth is reported above 10 per cent for totals, 45 for the sizes of a class, and 50 for its number of elements.
TEST(SeparationGrowth, SizeIncreaseIsReportedInSteps) {
    // The same size is used for the class and for the total, so one number can exceed either
    // limit.
    const auto dataOf = [](int count, std::uint64_t size) {
        DebugElemCountData data;
        data.classes["Wall"] = {count, size, 0, 0};
        data.totalHeadSize = size;
        return data;
    };
    const DebugElemCountData before = dataOf(2, 100);
    // Without the debug mode, the comparison reports that it isn't enabled, even for growth as
    // large as from 100 to 900.
    debugDumpCompareElemCountData(before, dataOf(9, 900), dbgOut());
    EXPECT_TRUE(claimReport("without enabling the debug mode"));

    const DebugModes::ScopedDebugMode on("EnableVerboseMemUsageForVQTS");
    const struct {
        int count;
        std::uint64_t size;
        const char* text;
    } cases[] = {
        {3, 110, ""},
        {2, 140, "TotalSizeIncrease_35: Size increased from 100 to 140\n"},
        {2, 160,
         "HeadSizeIncrease_55:Wall: Size increased oldCount = 2, oldHeadSize = 100, oldElemSize = 0, "
         "oldGRepSize = 0 ||--|| newCount = 2, newHeadSize = 160, newElemSize = 0, newGRepSize = 0\n"},
        {4, 100, "VQTS_CompareElemCountData:CountIncrease_50:Wall: Element count increased oldCount = 2, "},
    };
    for (const auto& row : cases) {
        ReportSinks::clear();
        debugDumpCompareElemCountData(before, dataOf(row.count, row.size), dbgOut());
        const std::string dump = ReportSinks::getDumpText().str();
        // A row with an empty text expects no output at all. The search below would succeed for it
        // in any case, so this comparison is what tests it.
        EXPECT_EQ(!*row.text, dump.empty()) << dump;
        EXPECT_NE(std::string::npos, dump.find(row.text)) << dump;
    }
}

}  // namespace
