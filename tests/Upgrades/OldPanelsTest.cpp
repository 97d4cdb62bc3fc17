// Panels of older documents are still placed by their corners.
#include "Adaptive/FlexGeomFamRef.h"
#include "Pictal/Pick.h"
#include "TovelDB/Helpers/DeletePicks.h"
#include "tests/Adaptive/PanelProject.h"
#include "tests/support/OldDocument.h"

namespace {

// Turns the file of a panel project into the form of older documents, opens it, and checks that
// panels and their types keep their shape. OldDocument has to write the file first; then the
// stored text is rewritten through FileDamage, and only after that is the document opened. The
// panel in doc stays as it was and gives the ids and the placement to compare with. The tests
// cover complete lists of corners, lists with one corner missing, and positions stored in a type.
struct OldPanelsTest : PanelProject {
    FamilySymbol* type = loadPanel("Panel", kSquare);
    FamilyInstance* panel = place(type);

    // Replaces the first value stored under the name, and its key. The value starts after the
    // name, two quotes and a colon, hence the 3: for "m_csysId" with its 8 letters that is 11
    // characters after begin. If the name is missing, the test fails and the text stays unchanged.
    static void replaceValue(std::string& text, const std::string& name, const std::string& oldName,
                             const std::string& value) {
        const size_t begin = text.find('"' + name + "\":");
        ASSERT_NE(begin, text.npos) << name;
        const size_t end = FileDamage::findEnd(text, begin + name.size() + 3);
        text.replace(begin, end - begin, '"' + oldName + "\":" + value);
    }
    // Stores the corners by position instead of id, and removes the point for the axes.
    void forgetNames(const OldDocument& old, int numCorners) {
        std::string corners;
        for (int i = 1; i <= numCorners; ++i)
            corners += (i > 1 ? "," : "") + std::string("{\"@v\":1,\"m_elementId\":") +
                       std::to_string(corner(panel, i)->getId().getInt()) +
                       ",\"m_geomTag\":-1,\"m_subTag\":-1,\"m_inSymbol\":false,\"m_intermediateTags\":[],\"m_next\":[],"
                       "\"m_foreignId\":-1}";
        FileDamage::rewrite(old.file.path, panel->getId(), [&](std::string text) {
            // The list has no keys, so a corner is known only by its place in it. That is why they
            // are written in the order of their numbers.
            replaceValue(text, "m_geomRefMap", "m_geomRefs", '[' + corners + ']');
            replaceValue(text, "m_csysId", "m_csysId", "-1");
            return text;
        });
        // All four points get the old form even if the list above is shorter, so a missing corner
        // is still in the document but isn't referred to.
        for (int i = 1; i <= 4; ++i)
            FileDamage::rewrite(old.file.path, corner(panel, i)->getId(), makeOldMember);
    }
    // Takes the group membership out of the newer object and wraps it in the older one as its
    // base. It is copied before the replacement, because it lies inside the replaced part.
    static std::string makeOldMember(std::string text) {
        const size_t begin = text.find("{\"@class\":\"PointAdaptiveInstanceMembership\""),
                     base = text.find("{\"@class\":\"GroupMembership\"", begin);
        EXPECT_NE(base, text.npos);
        const std::string group = text.substr(base, FileDamage::findEnd(text, base) - base);
        return text.replace(begin, FileDamage::findEnd(text, begin) - begin,
                            "{\"@class\":\"FlexGeomRefMembership\",\"@v\":3,\"@base\":" + group + '}');
    }
    static size_t countPoints(const ADocument& in) {
        return in.getElementTable().getIds(PointElement::s_GetARunTimeClass()).size();
    }
};

TEST_F(OldPanelsTest, OldPanelsFollowTheirCorners) {
    ASSERT_TRUE(panel);
    // The volumes fit a panel 0.1 thick on a 4 by 4 square: 16 * 0.1 = 1.6. With the third corner
    // at (6, 7) the area is 26, which gives 2.6.
    EXPECT_EQ(moveCorner(panel, 3, {6, 7, 0}), Err_Success);
    for (const int number : {2346, OldDocument::kLastNumber}) {
        OldDocument old(doc, number);
        forgetNames(old, 4);
        ADocument* opened = old.open();
        ASSERT_TRUE(opened);
        EXPECT_TRUE(old.opened.leftOut.empty());
        auto* same = opened->getElementAs<FamilyInstance>(panel->getId());
        ASSERT_TRUE(same);
        EXPECT_NEAR(volumeOfAll(same), 2.6, 1e-6);
        EXPECT_TRUE(same->getTrf().isEqual(panel->getTrf(), 1e-9));
        old.expectDone();

        // Back at (4, 4), the corner restores the square. This shows that the opened panel still
        // follows its points instead of just keeping its old shape.
        EXPECT_EQ(World::changeIn(opened, [&] { corner(same, 3)->setPosition({4, 4, 0}); }), Err_Success);
        EXPECT_NEAR(volumeOfAll(same), 1.6, 1e-6);
        EXPECT_EQ(countPoints(*opened), 6u) << "the old axes and the new ones";
        EXPECT_EQ(World::changeIn(opened, [&] { deletePicks(opened, {Pick(same->getId())}); }), Err_Success);
        EXPECT_EQ(countPoints(*opened), 0u) << "they go with it";
    }
}

// It is unknown which corner is missing.
TEST_F(OldPanelsTest, OldPanelWithAMissingCornerStaysInPlace) {
    OldDocument old(doc, OldDocument::kLastNumber);
    forgetNames(old, 3);
    const ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    // Three stored corners don't fit a type with four, so the upgrade can't match them.
    EXPECT_TRUE(claimReport("Invalid size of array"));
    while (claimReport("Could not find CSys Element"))  // the axes are missing, too
        continue;
    const auto* same = opened->getElementAs<FamilyInstance>(panel->getId());
    ASSERT_TRUE(same);
    EXPECT_TRUE(same->getTrf().isEqual(panel->getTrf(), 1e-9));
    EXPECT_NEAR(volumeOfAll(same), 1.6, 1e-6);
    old.expectDone();
}

// A later change recreates its points at the positions in its type.
TEST_F(OldPanelsTest, OldPanelWithAMissingCornerKeepsItsShape) {
    EXPECT_EQ(moveCorner(panel, 3, {6, 7, 0}), Err_Success);
    OldDocument old(doc, OldDocument::kLastNumber);
    forgetNames(old, 3);
    ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    auto* same = opened->getElementAs<FamilyInstance>(panel->getId());
    ASSERT_TRUE(same);
    // Forces everything to be computed again, which opening alone doesn't prove to work for such a
    // panel. The third corner must come back at its moved position, not at the one in the square.
    EXPECT_EQ(World::changeIn(opened, [&] { markAllAtomsTouched(opened); }), Err_Success);
    while (claimReport("Invalid size of array") || claimReport("Could not find CSys Element"))
        continue;
    EXPECT_NEAR(volumeOfAll(same), 2.6, 1e-6);
    ASSERT_TRUE(corner(same, 3));
    EXPECT_LT(vecDist(corner(same, 3)->getPosition(), {6, 7, 0}), 1e-6);
}

// Slaves used to store their corners by position.
TEST_F(OldPanelsTest, OldPanelTypesKeepTheirShape) {
    FamilySymbol* spare = nullptr;
    // Copied while the panel still exists, as it is deleted next.
    Owner<FamilyRef> ref(panel->getComputedSymbol()->getFamilyRef(0)->copy());
    EXPECT_EQ(change([&] { deletePicks(&doc, {Pick(panel->getId())}); }),
              Err_Success);  // it would use any free type
    {
        const ADocument::LoadingScope unnoticed(&doc);
        spare = new FamilySymbol(type->getSymbolFamily(), type->getId(), false, false);
        doc.addElement(spare);
        spare->getRefsForWrite()->append(std::move(ref));
    }
    // Each corner becomes nine numbers for the unchanged axes and three for the origin. A corner
    // at (1, 1) gives an origin of 2,1,0. The doubled x differs from the square of the type, so
    // the check can tell that the positions came from the file.
    std::string places;
    for (const XYZ& corner : kSquare)
        places +=
            AString::format("%s[1,0,0,0,1,0,0,0,1,%g,%g,0]", places.empty() ? "" : ",", 2 * corner.x, corner.y).str();
    OldDocument old(doc, OldDocument::kLastNumber);
    FileDamage::rewrite(old.file.path, spare->getId(), [&](std::string text) {
        replaceValue(text, "m_locationMap", "m_locations", '[' + places + ']');
        return text;
    });
    const ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    const auto* same = opened->getElementAs<FamilySymbol>(spare->getId());
    ASSERT_TRUE(same);
    Arr<FamilyPointLocation> found = getFamilyPointLocations(same);
    ASSERT_EQ(found.size(), 4);
    // An exact comparison works because %g keeps short coordinates as they are.
    for (int i = 0; i < 4; ++i)
        EXPECT_EQ(found[i].getLocation()->getOrigin(), XYZ(2 * kSquare[i].x, kSquare[i].y, 0));
    old.expectDone();
}

}  // namespace
