// The owner family of a family document: members, parameters, types and bindings. Plain elements take the place of
// planes and solids.
#include "Ostrel/Millimetres.h"
#include "Ostrel/ReportSinks.h"
#include "Ostrel/StdMessage.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamParamSwapper.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Files/SqlDatabase.h"
#include "TovelDB/Parameters/Expression.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FamilySizeTableManager.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/FormulaHelper.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Parameters/ParamValues.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/MaterialElem.h"
#include "TovelDB/Views/StyleSettings.h"
#include "tests/support/TempFile.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstring>
#include <fstream>

namespace {

// Checks that a family's members, parameter values, formulas, types and bindings stay consistent
// through edits, undo, abandoned transactions, and saving and reopening. The fixture makes one
// family the owner of the document, and its helpers add members, length parameters and formulas to
// it. Tests call these helpers inside a transaction of their own and read results through get(),
// which sees the current type. Some tests damage the document or its saved file on purpose and
// check what opening it repairs or keeps. Global parameters are tested on a separate document
// without a family.
class FamilyDocuments : public testing::Test {
protected:
    FamilyDocuments() {
        m_family = new FamilyBase(&m_doc);
        initStyleSettings(&m_doc, UnitSystem::Metric);
        m_doc.addElement(m_family);
        // The family is added first, because the document refers to its owner by id.
        m_doc.setOwnerFamilyId(m_family->getId());
        m_family->setFamilyCategoryId(OST_GenericModel);
    }

    Element* addMember(const char* name) {
        auto* element = new MaterialElem(&m_doc, name);
        m_doc.addElement(element);
        addNewElementToFamily(&m_doc, m_family, element->getId());
        return element;
    }
    // Returns 0 for an element that is not a member, which cannot be mistaken for an index because
    // those start at 1.
    int getIndex(const Element* element) {
        int index = 0;
        return m_family->getContents().lookupIndex(element->getId(), &index) ? index : 0;
    }
    // The order matters: the element gets its id by joining the document, the definition is built
    // with that id, and only then does the family take the parameter with its first value. Values
    // are in feet, so millimetres have to be multiplied by kMm.
    ElementId addLength(const char* name, double value) {
        auto* element = new ParamElemFamily(&m_doc, m_family->getId(), false);
        const ElementId id = m_doc.addElement(element);
        auto* definition = new ParamDefValue(id, UnitType::Length);
        definition->setName_(name);
        element->acquireParamDef(definition);
        EXPECT_EQ(Err_Success, m_family->addUserParam(id, ParamStorage(value)));
        return id;
    }
    // Parses the text against the family's current parameters and the document's units, then hands
    // the result to the family. A text that cannot be parsed gives Err_Failure and leaves the
    // message untouched, so a filled message shows that the family itself refused the formula.
    Err setFormula(ElementId id, const char* text, StdMessage* message = nullptr) {
        Owner<Expression> expression;
        const FamilyFormulaParseHelper helper(&m_doc, *m_family->getDefaultParams());
        if (!parseExpression(helper, getAUnits(&m_doc), text, FormulaUnits::length(), &expression))
            return Err_Failure;
        // The expression is still owned here and goes away on return, so the family cannot keep
        // this pointer.
        return m_family->setExpression(id, expression.get(), message);
    }
    // Reads the default parameters, which hold the values of the current type, so the result
    // changes with setCurrentType().
    double get(ElementId id) {
        ParamStorage value;
        EXPECT_EQ(Err_Success, m_family->getDefaultParams()->getParam(&m_doc, id, &value));
        return value.getDbl();
    }

    ADocument m_doc;
    FamilyBase* m_family;
};

TEST_F(FamilyDocuments, MemberIndicesAreNeverReused) {
    Transaction transaction({"Test", __LINE__}, &m_doc, AString("Add members"));
    Element* first = addMember("a");
    Element* second = addMember("b");
    Element* third = addMember("c");
    EXPECT_EQ(1, getIndex(first));
    EXPECT_EQ(2, getIndex(second));
    EXPECT_EQ(3, getIndex(third));
    m_doc.deleteElementAndChildren(second->getId());
    Element* fourth = addMember("d");
    // The deleted member had index 2, yet the new one gets 4. A stored index can therefore never
    // come to mean a different element.
    EXPECT_EQ(4, getIndex(fourth));
    EXPECT_EQ(3, m_family->getContents().size());

    // A copy of the family refers to its own elements by the same indices.
    ElementIdIndexPairSet copy;
    // Only the ids are exchanged, and the indices stay as they are, including the gap at 2.
    copy.assignRemapped(
        m_family->getContents(),
        {{first->getId(), ElementId(101)}, {third->getId(), ElementId(103)}, {fourth->getId(), ElementId(104)}});
    ElementId found;
    EXPECT_EQ((kvo::Set<int>{1, 3, 4}), copy.getIndices());
    // ~-4 is 3, the index of the third member, whose id was mapped to 103.
    EXPECT_TRUE(copy.lookupId(~-4, &found));
    EXPECT_EQ(ElementId(103), found);
    EXPECT_EQ(Err_Success, transaction.commit());
}

TEST_F(FamilyDocuments, TypesFollowFormulasAndUndo) {
    ElementId width, depth, thickness;
    {
        Transaction transaction({"Test", __LINE__}, &m_doc, AString("Make parameters"));
        width = addLength("Width", 600.0 * kMm);
        depth = addLength("Depth", 0.0);
        thickness = addLength("Thickness", 25.0 * kMm);
        ASSERT_EQ(Err_Success, setFormula(depth, "Width / 3"));
        // Brings Depth to 600 / 3 = 200 mm before the two types below copy the parameters.
        EXPECT_EQ(Err_Success, m_family->recalcFormulas(nullptr, nullptr, true));
        m_family->getFamilyTypeTableForWrite()->appendOne({"Small", *m_family->getDefaultParams()},
                                                          FamilyTypeTable::MakeCurrent);
        m_family->getFamilyTypeTableForWrite()->appendOne({"Large", *m_family->getDefaultParams()},
                                                          FamilyTypeTable::MakeCurrent);
        // Large was appended last and is current, so it alone gets the width of 1200 mm and a
        // depth of 400 mm. Small keeps 600 and 200.
        EXPECT_EQ(Err_Success, m_family->setValue(width, ParamStorage(1200.0 * kMm)));
        EXPECT_EQ(Err_Success, transaction.commit());
    }
    EXPECT_NEAR(400.0 * kMm, get(depth), 1e-12);
    {
        Transaction transaction({"Test", __LINE__}, &m_doc, AString("Make a ring"));
        EXPECT_NE(Err_Success, setFormula(width, "Depth * 3"));  // would be circular
    }
    // Null means that Width has no formula: the refused one left nothing behind.
    EXPECT_EQ(nullptr, m_family->getDefaultParams()->getExpression(width));

    {
        Transaction transaction({"Test", __LINE__}, &m_doc, AString("Choose the small type"));
        // Index 0 is Small, whose depth is 200 mm.
        EXPECT_EQ(Err_Success, m_family->setCurrentType(0));
        EXPECT_NEAR(200.0 * kMm, get(depth), 1e-12);
        EXPECT_EQ(Err_Success, transaction.commit());
    }
    m_doc.getTransactions().undo();
    EXPECT_NEAR(400.0 * kMm, get(depth), 1e-12);
    // Undo also brings back the choice of type, so Large at index 1 is current again.
    EXPECT_EQ(1, m_family->getFamilyTypeTable()->getIndex());
}

TEST_F(FamilyDocuments, SwappedParametersAreAlwaysRestored) {
    Element* member = nullptr;
    ElementId width;
    {
        Transaction transaction({"Test", __LINE__}, &m_doc, AString("Make"));
        width = addLength("Width", 2.0);
        member = addMember("a");
        ASSERT_EQ(Err_Success, transaction.commit());
    }
    // This is a copy, so setting 8.0 in it leaves the family's own width at 2.0.
    FamilyParams lent = *m_family->getDefaultParams();
    lent.setParam(width, ParamStorage(8.0));
    auto change = [&](bool fails) {
        Transaction transaction({"Test", __LINE__}, &m_doc, AString("Borrow"));
        {
            // The inner block ends before the commit, so the family has its own parameters back by
            // then, while the colour set in the meantime is kept.
            const FamParamSwapper swapper(m_family, lent);
            EXPECT_EQ(8.0, get(width));
            static_cast<MaterialElem*>(member)->setColor(5);
            // Unwinding destroys the swapper first and then the uncommitted transaction. The width
            // must return to 2.0 and the colour to 0.
            if (fails)
                throw 1;
        }
        EXPECT_EQ(Err_Success, transaction.commit());
    };
    EXPECT_THROW(change(true), int);
    EXPECT_EQ(2.0, get(width));
    EXPECT_EQ(0, static_cast<MaterialElem*>(member)->getColor());

    change(false);
    EXPECT_EQ(2.0, get(width));
    EXPECT_EQ(5, static_cast<MaterialElem*>(member)->getColor());
    // Undoing the successful change must take back the colour without bringing up the borrowed
    // 8.0.
    m_doc.getTransactions().undo();
    EXPECT_EQ(2.0, get(width));
    EXPECT_EQ(0, static_cast<MaterialElem*>(member)->getColor());
}

TEST_F(FamilyDocuments, BindingWritesOnlyElementsWithDifferentValues) {
    Transaction transaction({"Test", __LINE__}, &m_doc, AString("Bind"));
    const ElementId p = addLength("p", 4.0);
    const ElementId q = addLength("q", 4.0);
    Element* same = addMember("a");
    Element* other = addMember("b");
    const ElementId depth = FURNITURE_HEIGHT;
    for (Element* element : {same, other}) {
        // One member already has the value 4.0 of p, and the other has 1.0, so only the second
        // needs a write.
        addParamValue(element, depth, ParamStorage(element == same ? 4.0 : 1.0));
        PEP::bindProp(element, depth, p);
    }
    // Adding the members and their values may have touched the same atoms, which would hide what
    // applyToFamElems() does.
    m_doc.clearRegenSteps();
    EXPECT_EQ(Err_Success, PEP::applyToFamElems(&m_doc, m_family));
    for (const Element* element : {same, other})
        EXPECT_EQ(element == other, m_doc.getRegenStepRepository()->isAtomTouched(
                                        Atom(AtomType::Param, element->getId(), depth), &m_doc));
    ParamStorage value;
    EXPECT_EQ(Err_Success, getParamValue(other, depth, &value));
    EXPECT_EQ(ParamStorage(4.0), value);
    // Each of the two members uses p once.
    EXPECT_EQ(2, PEP::countFamParamUses(m_family, p, ElementId(), nullptr));

    ElementId bound;
    for (Element* element : {same, other}) {
        // Both parameters are 4.0, so the change of binding does not alter the members' heights.
        PEP::replaceFamilyParam(element, p, q);
        EXPECT_TRUE(PEP::isBoundProp(element, depth, &bound));
        EXPECT_EQ(q, bound);
    }
    // Deleting the parameter's element must release both bindings, leave the heights at 4.0 and
    // remove q from the family's parameters.
    m_doc.deleteElementAndChildren(q);
    for (Element* element : {same, other}) {
        EXPECT_FALSE(PEP::isBoundAny(element));
        EXPECT_EQ(Err_Success, getParamValue(element, depth, &value));
        EXPECT_EQ(ParamStorage(4.0), value);
    }
    EXPECT_FALSE(m_family->getDefaultParams()->lookup(q));
    EXPECT_EQ(Err_Success, transaction.commit());
}

TEST_F(FamilyDocuments, ParameterUsesAreTrackedThroughUndoAndCopying) {
    ElementId p;
    Element* kept = nullptr;
    // Captures p by reference, so it can be defined before p has its id.
    auto count = [&] { return PEP::countFamParamUses(m_family, p, ElementId(), nullptr); };
    // Gives each step a transaction of its own, so one undo takes back exactly one step.
    auto change = [&](auto doIt) {
        Transaction transaction({"Test", __LINE__}, &m_doc, AString("Change"));
        doIt();
        EXPECT_EQ(Err_Success, transaction.commit());
    };
    Element* deleted = nullptr;
    change([&] {
        p = addLength("p", 4.0);
        // Loops over the addresses of the two pointers, so that the body can assign them.
        for (Element** element : {&kept, &deleted}) {
            *element = addMember(element == &kept ? "a" : "b");
            addParamValue(*element, FURNITURE_HEIGHT, ParamStorage(4.0));
            PEP::bindProp(*element, FURNITURE_HEIGHT, p);
        }
    });
    EXPECT_EQ(2, count());
    change([&] {
        // Binding to an empty id removes the binding. The count has to follow at once, inside the
        // open transaction.
        PEP::bindProp(kept, FURNITURE_HEIGHT, ElementId());
        EXPECT_EQ(1, count());
        m_doc.deleteElementAndChildren(deleted->getId());
        EXPECT_EQ(0, count());
    });
    // Takes back the unbinding and the deletion together, so the count goes from 0 to 2.
    m_doc.getTransactions().undo();
    EXPECT_EQ(2, count());
    change([&] {
        kvo::Map<ElementId, ElementId> copies;
        EXPECT_EQ(Err_Success, copyElementsInPlace(&m_doc, nullptr, {kept->getId()}, &copies));
        // The copy of the kept member is bound to p as well, which adds one use to the two.
        EXPECT_EQ(3, count());
    });

    const TempFile file;
    const std::string& path = file.path;
    ASSERT_EQ(Err_Success, DocumentFile::saveAs(&m_doc, path));
    const DocumentFile::OpenResult opened = DocumentFile::open(path);
    ASSERT_TRUE(opened.document) << opened.message;
    // The uses must also be known in a freshly opened document, where none of the calls above have
    // run.
    EXPECT_EQ(3, PEP::countFamParamUses(opened.document->getOwnerFamilyBase(), p, ElementId(), nullptr));

    // When a parameter is removed, bound properties keep their value and lose the binding.
    change([&] { EXPECT_EQ(Err_Success, m_family->removeUserParam(p)); });
    EXPECT_FALSE(PEP::isBoundAny(kept));
}

TEST(GlobalParameters, GlobalParametersDriveBoundElements) {
    ADocument doc;
    initStyleSettings(&doc, UnitSystem::Metric);
    Transaction transaction({"Test", __LINE__}, &doc, AString("Bind"));
    auto* global = new ParamElemGlobal(&doc);
    const ElementId id = doc.addElement(global);
    global->acquireParamDef(new ParamDefValue(id, UnitType::Length));
    // The parameter is a length and stores a double, so an integer is refused instead of being
    // converted.
    EXPECT_EQ(Err_InvalidInput, global->setValue(ParamStorage(1)));
    EXPECT_EQ(Err_Success, global->setValue(ParamStorage(2.0)));
    auto* element = new MaterialElem(&doc, "a");
    doc.addElement(element);
    addParamValue(element, FURNITURE_HEIGHT, ParamStorage(4.0));
    // An id that belongs to no parameter is refused, and the element stays free to be bound on the
    // next line.
    EXPECT_EQ(Err_NotFound, PEP::bindProp(element, FURNITURE_HEIGHT, ElementId(id.getInt() + 100)));
    EXPECT_EQ(Err_Success, PEP::bindProp(element, FURNITURE_HEIGHT, id));
    // The first round sets the 2.0 that is already there. The element started with 4.0, so it must
    // read 2.0 because of the binding, and then follow the change to 3.0.
    for (double value : {2.0, 3.0}) {
        EXPECT_EQ(Err_Success, global->setValue(ParamStorage(value)));
        ParamStorage height;
        EXPECT_EQ(Err_Success, getParamValue(element, FURNITURE_HEIGHT, &height));
        EXPECT_EQ(ParamStorage(value), height);
    }
    EXPECT_EQ(Err_Success, transaction.commit());
}

TEST_F(FamilyDocuments, FormulasLookUpSizesInFamilyTables) {
    const TempFile file;
    const std::string path = file.folder + "/Pipes.csv";
    // The stream is a temporary, so the file is written and closed at the end of the statement,
    // before it is imported. The first column names the rows, "thin" is not a number, and the
    // quoted name contains a comma.
    std::ofstream(path)
        << ",Size [length mm],Wall [length mm]\nDN20,20,2\nDN25,25,thin\nDN32,32,3\n\"DN32, old\",32,4\n";
    Transaction transaction({"Test", __LINE__}, &m_doc, AString("Make"));
    const ElementId size = addLength("Size", 32.0 * kMm);
    const ElementId wall = addLength("Wall", 0.0);
    EXPECT_NE(Err_Success, setFormula(wall, "size_lookup(\"Pipes\", \"Wall\", 1 mm, Size)"));  // the table is missing

    ASSERT_TRUE(FamilySizeTableManager::createFamilySizeTableManager(&m_doc, m_family->getId()));
    auto* tables = FamilySizeTableManager::getFamilySizeTableManagerForWrite(&m_doc, m_family->getId());
    FamilySizeTableErrorInfo error;
    EXPECT_TRUE(tables->importSizeTable(&m_doc, path, &error));
    // From here on, lookups can only use the table held by the document, and the next import has
    // to fail.
    std::remove(path.c_str());
    EXPECT_EQ(1, error.m_numBadCells);
    // Counting includes the header: DN25 is in row 3 and its wall is in column 3.
    EXPECT_NE(nullptr, std::strstr(error.m_message.c_str(), "row 3, column 3")) << error.m_message.c_str();
    EXPECT_FALSE(tables->importSizeTable(&m_doc, path, &error));
    // The size is looked up among lengths, so an angle is an invalid input, while a misspelt
    // column in the next formula is reported as not found.
    EXPECT_EQ(Err_InvalidInput, setFormula(wall, "size_lookup(\"Pipes\", \"Wall\", 1 mm, 32 deg)"));
    EXPECT_EQ(Err_NotFound, setFormula(wall, "size_lookup(\"Pipes\", \"Wal\", 1 mm, Size)"));
    // A parameter can contain the name of the table.
    auto* element = new ParamElemFamily(&m_doc, m_family->getId(), false);
    const ElementId table = m_doc.addElement(element);
    auto* definition = new ParamDefString(table);
    definition->setName_("Table");
    element->acquireParamDef(definition);
    ASSERT_EQ(Err_Success, m_family->addUserParam(table, ParamStorage("Pipes")));
    // The default is a bare 1 here, which is read in the document's metric units as 1 mm.
    ASSERT_EQ(Err_Success, setFormula(wall, "size_lookup(Table, \"Wall\", 1, Size)"));
    struct Row {
        double m_size;
        double m_wall;
    };
    // Size 32 occurs in two rows and the first one wins, with 3 and not 4. Size 20 gives 2, and 21
    // is in no row, so it falls back to the default of 1.
    for (const Row& row : {Row{32, 3}, Row{20, 2}, Row{21, 1}}) {
        EXPECT_EQ(Err_Success, m_family->setValue(size, ParamStorage(row.m_size * kMm)));
        EXPECT_NEAR(row.m_wall * kMm, get(wall), 1e-12) << row.m_size;
    }
    // Importing the table again updates all types, not only the current one.
    for (const auto& [name, millimetres] : {std::pair{"Small", 20.0}, {"Large", 32.0}}) {
        // The new type becomes the current one, so the size set next belongs to it.
        EXPECT_EQ(Err_Success, m_family->addType(name));
        EXPECT_EQ(Err_Success, m_family->setValue(size, ParamStorage(millimetres * kMm)));
    }
    std::ofstream(path) << ",Size [length mm],Wall [length mm]\nDN20,20,5\nDN32,32,6\n";
    EXPECT_TRUE(tables->importSizeTable(&m_doc, path, &error));
    for (const int row : {0, 1}) {
        ParamStorage value;
        // Reads the rows of the type table directly, because get() would show the current type
        // alone. Small has size 20 and wall 5, Large has size 32 and wall 6, hence 5 + row.
        EXPECT_EQ(Err_Success, (*m_family->getFamilyTypeTable())[row].m_params.getParam_(wall, &value));
        EXPECT_NEAR((5 + row) * kMm, value.getDbl(), 1e-12) << row;
    }
    EXPECT_EQ(Err_Success, transaction.commit());
}

TEST_F(FamilyDocuments, InconsistentFamilyMembershipIsRepairedOnOpening) {
    Element* listed = nullptr;
    Element* unlisted = nullptr;
    ElementId width;
    {
        Transaction transaction({"Test", __LINE__}, &m_doc, AString("Make"));
        width = addLength("Width", 600.0 * kMm);
        m_family->getFamilyTypeTableForWrite()->appendOne({"Small", *m_family->getDefaultParams()},
                                                          FamilyTypeTable::MakeCurrent);
        listed = addMember("a");
        unlisted = addMember("b");
        // Makes the two sides disagree in both directions: this member is still listed by the
        // family but no longer names it, while the other names the family but is no longer listed.
        listed->setFamilyId(ElementId());
        m_family->getContentsForWrite()->erase(unlisted->getId());
        ASSERT_EQ(Err_Success, transaction.commit());
    }
    const TempFile file;
    const std::string& path = file.path;
    ASSERT_EQ(Err_Success, DocumentFile::saveAs(&m_doc, path));
    const DocumentFile::OpenResult opened = DocumentFile::open(path);
    ASSERT_TRUE(opened.document) << opened.message;
    EXPECT_TRUE(claimReport("2 family members contradicted their families"));

    const FamilyBase* family = opened.document->getOwnerFamilyBase();
    ASSERT_TRUE(family);
    // The family id stored in the element decides: the list loses the first member and regains the
    // second.
    EXPECT_FALSE(family->containsElementId(listed->getId()));
    EXPECT_TRUE(family->containsElementId(unlisted->getId()));
    ASSERT_EQ(1, family->getFamilyTypeTable()->size());
    ParamStorage value;
    EXPECT_EQ(Err_Success, family->getDefaultParams()->getParam(opened.document.get(), width, &value));
    // The repair must leave the types and the parameter values alone.
    EXPECT_EQ(ParamStorage(600.0 * kMm), value);
}

TEST_F(FamilyDocuments, UnevaluableFormulaIsRefusedAndTheOldOneKept) {
    Transaction transaction({"Test", __LINE__}, &m_doc, AString("Make"));
    addLength("Width", 600.0 * kMm);
    // Gap is 0 for now, which makes the first formula below divide by zero.
    const ElementId gap = addLength("Gap", 0.0);
    const ElementId depth = addLength("Depth", 0.0);
    ASSERT_EQ(Err_Success, setFormula(depth, "Width / 2"));
    // The pointer is kept to check that the same expression object is still in place, not just an
    // equal one.
    const Expression* old = m_family->getDefaultParams()->getExpression(depth);
    struct Case {
        const char* m_text;
        Err m_err;
    };
    // The formulas fail for different reasons: a division by zero, a parameter that depends on
    // itself, and a table that does not exist.
    for (const Case& test : {Case{"Width * Width / Gap", Err_Failure}, Case{"Depth + Width", Err_InvalidInput},
                             Case{"size_lookup(\"None\", \"Wall\", 1 mm, Width)", Err_LookupTableFailed}}) {
        StdMessage message;
        EXPECT_EQ(test.m_err, setFormula(depth, test.m_text, &message)) << test.m_text;
        // setFormula() leaves the message empty when parsing fails, so this also proves that the
        // text was parsed and then refused by the family.
        EXPECT_FALSE(message.isEmpty()) << test.m_text;
        EXPECT_EQ(old, m_family->getDefaultParams()->getExpression(depth)) << test.m_text;
    }
    // Built by hand, because it refers to an id that no parameter has.
    const ParameterExpression lost(ElementId(99999));
    EXPECT_EQ(Err_InvalidInput, m_family->setExpression(depth, &lost));
    // What matters is whether the formula has a value with up-to-date inputs.
    ASSERT_EQ(Err_Success, setFormula(gap, "Width - 100 mm"));
    // Gap is now 600 - 100 = 500 mm, so the formula refused above has a value: 600 * 600 / 500 =
    // 720 mm.
    EXPECT_EQ(Err_Success, setFormula(depth, "Width * Width / Gap"));
    EXPECT_EQ(Err_Success, transaction.commit());
}

TEST_F(FamilyDocuments, BrokenFamilyParametersAreKeptOnOpening) {
    ElementId a, b, c, lost, twin;
    {
        Transaction transaction({"Test", __LINE__}, &m_doc, AString("Make"));
        a = addLength("A", 1.0);
        b = addLength("B", 0.0);
        c = addLength("C", 0.0);
        lost = addLength("Lost", 7.0);
        twin = addLength("Twin", 8.0);
        ASSERT_EQ(Err_Success, setFormula(b, "A * 2"));
        ASSERT_EQ(Err_Success, setFormula(c, "B + 1 ft"));
        // Leaves B at 1 * 2 = 2 and C at 2 + 1 = 3, which are the values saved to the file.
        EXPECT_EQ(Err_Success, m_family->recalcFormulas(nullptr, nullptr, true));
        ASSERT_EQ(Err_Success, transaction.commit());
    }
    const TempFile file;
    const std::string& path = file.path;
    ASSERT_EQ(Err_Success, DocumentFile::saveAs(&m_doc, path));
    // Edits the saved file directly. The statement has no WHERE clause, so it replaces the text in
    // all elements that contain it.
    auto replace = [&](const AString& from, const AString& to) {
        // The database is opened anew for each call and closed at its end, before the document is
        // opened from the same file.
        SqlDatabase file(path, SqlDatabase::OpenExisting);
        SqlStatement(file, "UPDATE elements SET fields = replace(unpack(fields), ?, ?)").run(from.c_str(), to.c_str());
    };
    replace(AString::format("\"m_paramId\":%d", a.getInt()),
            AString::format("\"m_paramId\":%d", b.getInt()));  // B = B * 2
    // C now claims to be 30, although its formula still gives 2 + 1. The 3 expected at the end
    // shows that the formula counts, not the stored number.
    replace("\"m_double\":3", "\"m_double\":30");
    // Two parameters are now called A, which the second claimed report is about.
    replace("\"m_name\":\"Twin\"", "\"m_name\":\"A\"");
    SqlDatabase(path, SqlDatabase::OpenExisting)
        .exec(AString::format("DELETE FROM elements WHERE id = %d", lost.getInt()).c_str());

    const DocumentFile::OpenResult opened = DocumentFile::open(path);
    ASSERT_TRUE(opened.document) << opened.message;
    // The deleted element of Lost, which the family still refers to, accounts for this one
    // contradiction.
    EXPECT_TRUE(claimReport("1 family members contradicted their families"));
    EXPECT_TRUE(claimReport("parameter of family '' 'A'"));
    ADocument* doc = opened.document.get();
    FamilyBase* family = doc->getOwnerFamilyBase();
    // This is a reference, so the checks after the recalculation see its effects.
    const FamilyParams& params = *family->getDefaultParams();
    // The name finds the original A, while the renamed twin can still be found by its id.
    EXPECT_EQ(a, params.lookup_(doc, "A"));
    EXPECT_TRUE(params.lookup(twin));

    Transaction transaction({"Test", __LINE__}, doc, AString("Recalculate"));
    // B now depends on itself, so the recalculation cannot succeed as a whole.
    EXPECT_NE(Err_Success, family->recalcFormulas(nullptr, nullptr, true));
    // Without its element Lost has no definition to check a new value against, so it is read-only
    // in effect.
    EXPECT_EQ(Err_InvalidInput, family->setValue(lost, ParamStorage(1.0)));
    EXPECT_TRUE(params.getExpression(b));
    struct Kept {
        ElementId m_id;
        double m_value;
    };
    // B keeps its last good value of 2 along with its unusable formula, and Lost keeps 7 without
    // an element. Failing to recalculate must not clear any of these values.
    for (const Kept& kept : {Kept{a, 1.0}, Kept{b, 2.0}, Kept{c, 3.0}, Kept{lost, 7.0}, Kept{twin, 8.0}}) {
        ParamStorage value;
        EXPECT_EQ(Err_Success, params.getParam(doc, kept.m_id, &value));
        EXPECT_EQ(ParamStorage(kept.m_value), value);
    }
}

}  // namespace
