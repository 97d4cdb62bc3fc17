/*
 * Checks that the preview element of a profile type draws the curves of that type's loops, and
 * that it is deleted along with the type. The fixture supplies an empty family, the test puts two
 * loops into a new type, and the preview finds them through the type's id.
 */
#include "Authoring/ProfilePreviewElem.h"
#include "Formex/CurveLoop.h"
#include "Pictal/GRep.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "Types/FamilySymbol.h"
#include "tests/Family/FamilyWorld.h"
#include "tests/Formex/Samples.h"

#include <gtest/gtest.h>

// The family is empty; the test adds the loops to its type directly.
struct ProfilePreviewTest : testing::Test, FamilyWorld {
    // Held as a member, so it applies to doc until the fixture is destroyed.
    const RegenStepRepository::NoSteps isDrawnByHand{doc.getRegenStepRepository()};
};

TEST_F(ProfilePreviewTest, AProfilePreviewShowsAllLoopsOfItsType) {
    FamilySymbol* type = nullptr;
    ProfilePreviewElem* preview = nullptr;
    change([&] {
        family->setIsProfile(true);
        type = add(new FamilySymbol(family, ElementId(), false, false));
        type->getProfileLoopsFW().append(rectangle(0, 0, 1, 1));
        type->getProfileLoopsFW().append(makePolygon({{2, 0, 0}, {3, 0, 0}, {2, 1, 0}}, 1));
        preview = add(new ProfilePreviewElem(&doc, type->getId()));
    });
    bool isVisible = false;
    const Owner<GRep> shown(preview->generateGRep(nullptr, &isVisible));
    EXPECT_TRUE(isVisible);
    ASSERT_TRUE(shown);
    // Four sides of the rectangle and three of the triangle.
    EXPECT_EQ(shown->numSubNodes(), 7);

    // The id is read first, because preview must not be used once its type has been deleted.
    const ElementId id = preview->getId();
    change([&] { doc.deleteElementAndChildren(type->getId()); });
    EXPECT_FALSE(doc.isElementValid(id));
}
