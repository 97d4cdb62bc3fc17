// Types in the family editor: the family always has the shape of its current type.
#include "Authoring/FamilyTypeAPI.h"
#include "Ostrel/Millimetres.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "tests/Family/BoardFamily.h"

#include <utility>

namespace {

// A board with the types S, M and L, which are 300, 450 and 600 mm wide and 500 mm deep. M is current.
struct EditedTypesTest : BoardFamily {
    // Ids of the parameters "Breadth" and "Depth". They are the keys under which each type stores
    // its values.
    ElementId width, depth;

    EditedTypesTest() {
        // These two planes are tied to sketch curves 0 and 2, so that the depth label between them
        // can move the ends of the board along Y.
        RefPlane* ends[2] = {};
        change([&] {
            ends[0] = addPlane(1, 0);
            ends[1] = addPlane(1, 2);
            addDimension(ends[0], sketch->getCurveElem(0), {0, 1, 0}, sketch, true);
            addDimension(ends[1], sketch->getCurveElem(2), {0, 1, 0}, sketch, true);
            width = addParameter("Breadth", 3);
            depth = addParameter("Depth", 2);
        });
        label(refTo(left), refTo(right), {1, 0, 0}, {0, 0, 1}, width);
        label(refTo(ends[0]), refTo(ends[1]), {0, 1, 0}, {0, 0, 1}, depth);
        change([&] {
            for (const auto& [name, value] : {std::pair("S", 300.0), std::pair("M", 450.0), std::pair("L", 600.0)})
                EXPECT_EQ(addType(name, {{width, value * kMm}, {depth, 500 * kMm}}), Err_Success);
        });
        // M is chosen explicitly once all three types exist, so the tests do not depend on which
        // type is current after adding.
        change([&] { EXPECT_EQ(choose("M"), Err_Success); });
        expect(&doc, "M", 450, 500);
    }
    // Must be called inside a change. The 0 is an index hint that counts when no type has the
    // name, so a misspelt name selects the first type instead of failing.
    Err choose(const AString& name) {
        const FamilyTypePair* type = nullptr;
        EXPECT_EQ(FamilyTypeAPI::getFamilyType(&doc, name, 0, &type), Err_Success);
        return FamilyTypeAPI::setCurrentFamilyType(&doc, *type);
    }
    // Checks the name of the current type and also the bounding box of the board, so a type that
    // is current but not applied to the geometry is noticed. The document is a parameter because
    // reopened copies are checked too; the board is found there by its id. A failed ASSERT leaves
    // only this helper, and the calling test goes on.
    void expect(const ADocument* document, const char* name, double breadth, double length) const {
        SCOPED_TRACE(name);
        const FamilyTypePair* current = nullptr;
        int index = -1;
        ASSERT_EQ(FamilyTypeAPI::getCurrentFamilyType(document, &current, index), Err_Success);
        EXPECT_EQ(current->m_name, name);
        Outline box;
        ASSERT_TRUE(document->getElement(board->getId())->getBBox(&box));
        EXPECT_NEAR(box.getMax().x - box.getMin().x, breadth * kMm, 1e-9);
        EXPECT_NEAR(box.getMax().y - box.getMin().y, length * kMm, 1e-9);
    }
    int count() const { return table->getFamilyTypeTable()->size(); }
};

TEST_F(EditedTypesTest, DeletingTheCurrentTypeAppliesAnother) {
    // With M gone, S becomes current and the board must shrink from 450 to 300 mm in the same
    // change. One undo brings back both the type and its shape, and redo removes them again.
    ASSERT_EQ(change([&] { EXPECT_EQ(FamilyTypeAPI::deleteCurrentFamilyType(&doc), Err_Success); }), Err_Success);
    expect(&doc, "S", 300, 500);
    expect(reopen().get(), "S", 300, 500);
    ASSERT_TRUE(doc.getTransactions().undo());
    expect(&doc, "M", 450, 500);
    ASSERT_TRUE(doc.getTransactions().redo());

    // setValue writes to the current type only. S becomes 250 mm deep, while L still has 500 when
    // it is chosen next, and S shows 250 again once L is deleted.
    ASSERT_EQ(change([&] { EXPECT_EQ(table->setValue(depth, 250 * kMm), Err_Success); }), Err_Success);
    expect(&doc, "S", 300, 250);
    ASSERT_EQ(change([&] { EXPECT_EQ(choose("L"), Err_Success); }), Err_Success);
    expect(&doc, "L", 600, 500);
    ASSERT_EQ(change([&] { EXPECT_EQ(FamilyTypeAPI::deleteCurrentFamilyType(&doc), Err_Success); }), Err_Success);
    expect(&doc, "S", 300, 250);
    // M and L are gone by now, so S is the last type and the deletion must be refused.
    change([&] { EXPECT_EQ(FamilyTypeAPI::deleteCurrentFamilyType(&doc), Err_Failure) << "a family keeps a type"; });
    EXPECT_EQ(count(), 1);
}

TEST_F(EditedTypesTest, ATypeWithInvalidGeometryCannotBeSelected) {
    change([&] {
        FamilyTypePair* type = nullptr;
        ASSERT_EQ(FamilyTypeAPI::getFamilyTypeForWrite(&doc, "S", 0, &type), Err_Success);
        // The negative width goes straight into the stored values of S, which is not current, so
        // the geometry is not touched until S is chosen.
        type->m_params.setParam(width, -1.0);
        EXPECT_NE(choose("S"), Err_Success);
    });
    // The failed choice must leave M both current and in shape. The edits that follow show that
    // the family can still be changed and that another type can still be chosen.
    expect(&doc, "M", 450, 500);
    change([&] { EXPECT_EQ(table->setValue(depth, 250 * kMm), Err_Success); });
    expect(&doc, "M", 450, 250);
    change([&] { EXPECT_EQ(choose("L"), Err_Success); });
    expect(&doc, "L", 600, 500);
}

TEST_F(EditedTypesTest, TypeNamesMustBeUniqueAndNotEmpty) {
    FamilyTypePair* type = nullptr;
    ASSERT_EQ(change([&] {
                  EXPECT_EQ(FamilyTypeAPI::createNewFamilyType(&doc, "L", &type), Err_AlreadyPresent);
                  EXPECT_EQ(FamilyTypeAPI::createNewFamilyType(&doc, "", &type), Err_InvalidInput);
                  EXPECT_EQ(FamilyTypeAPI::createNewFamilyType(&doc, "XL", &type), Err_Success);
                  // Only the width is set here. The new type is already current and brings a depth
                  // of 500 mm along, as the next check shows.
                  type->m_params.setParam(width, 900 * kMm);
              }),
              Err_Success);
    expect(&doc, "XL", 900, 500);
    change([&] {
        EXPECT_EQ(FamilyTypeAPI::renameCurrentFamilyType(&doc, "S"), Err_AlreadyPresent);
        EXPECT_EQ(FamilyTypeAPI::renameCurrentFamilyType(&doc, ""), Err_InvalidInput);
        // Even the type's own present name counts as taken.
        EXPECT_EQ(FamilyTypeAPI::renameCurrentFamilyType(&doc, "XL"), Err_AlreadyPresent);
        EXPECT_EQ(FamilyTypeAPI::renameCurrentFamilyType(&doc, "Huge"), Err_Success);
    });
    expect(reopen().get(), "Huge", 900, 500);

    const FamilyTypePair* found = nullptr;
    // XL was renamed to Huge, so no type has this name. Hint 0 then yields the first entry, while
    // hint 9 lies beyond the four types S, M, L and Huge and finds nothing.
    EXPECT_EQ(FamilyTypeAPI::getFamilyType(&doc, "XL", 0, &found), Err_Success);
    EXPECT_EQ(found, &(*table->getFamilyTypeTable())[0]) << "nobody has the name, so the hint counts";
    EXPECT_EQ(FamilyTypeAPI::getFamilyType(&doc, "XL", 9, &found), Err_NotFound);
    // An index of -1 means that no type is current. The local index starts at 0, so the check
    // below proves that the call wrote the -1.
    change([&] { table->getFamilyTypeTableForWrite()->setIndex(-1); });
    int index = 0;
    EXPECT_EQ(FamilyTypeAPI::getCurrentFamilyType(&doc, &found, index), Err_NotFound);
    EXPECT_EQ(index, -1);
    change([&] { EXPECT_EQ(FamilyTypeAPI::deleteCurrentFamilyType(&doc), Err_NotFound); });
    // A document that was never set up as a family is reported as invalid input, unlike a family
    // without a current type.
    ADocument project;
    EXPECT_EQ(FamilyTypeAPI::getCurrentFamilyType(&project, &found, index), Err_InvalidInput);
}

}  // namespace
