/*
 * Checks that the hooks give usable answers with no user interface installed, that an installed
 * function replaces the default, and that setting null brings the default back.
 */
#include "Module/UserInterfaceHooks.h"

#include <gtest/gtest.h>

namespace {

AString s_asked;
bool refuse(const AString& text) {
    s_asked = text;
    return false;
}

TEST(UserInterfaceHooks, DefaultHooksAnswerWithoutAUserInterface) {
    EXPECT_EQ(getUIIFunInst_askTargetPositionInvalidDummy(false)("Remove?"), 2);
    EXPECT_FALSE(
        getUIIFunInst_confirmSaveLoadedFamily(false)(nullptr, ElementId(), "", ElementId(), true, ElementId()));
    getUIIFunInst_reportNoReloadOfInplaceFam(false)();

    setUIIFunInst_confirmMakeFamilyEditable(refuse);
    EXPECT_FALSE(getUIIFunInst_confirmMakeFamilyEditable(false)("Door"));
    EXPECT_EQ(s_asked, "Door");
    // With true the default answers, so `refuse` isn't asked and `s_asked` stays "Door".
    EXPECT_TRUE(getUIIFunInst_confirmMakeFamilyEditable(true)("Window"));

    setUIIFunInst_confirmMakeFamilyEditable(nullptr);
    EXPECT_TRUE(getUIIFunInst_confirmMakeFamilyEditable(false)("Window"));
    EXPECT_EQ(s_asked, "Door");
}

}  // namespace
