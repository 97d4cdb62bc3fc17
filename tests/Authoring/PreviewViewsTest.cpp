// The user chooses the view that previews a document or a family.
#include "Authoring/PreviewViews.h"
#include "Family/Family.h"
#include "Ostrel/ReportSinks.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/DocumentPreviewSettings.h"
#include "TovelDB/Views/StyleSettings.h"
#include "tests/Kernova/World.h"

namespace {

TEST(PreviewViews, ThePreviewViewCanBeSetAndReset) {
    ADocument doc;
    initStyleSettings(&doc, UnitSystem::Metric);
    ASSERT_TRUE(DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&doc, AString(), OST_Furniture));
    const Family* family = getOwnerFamily(&doc);
    Arr<DBView*> views;
    getAllDBViewsForPreviewImage(family, &views);
    // Two views are needed below: the second choice is undone, and the first must then be back.
    ASSERT_GT(views.size(), 1);
    // Looks up the settings on each call, since an undo may replace them. Without settings the
    // choice is an invalid id.
    const auto getChoice = [&] {
        const auto* settings =
            asKindOf<const DocumentPreviewSettings>(AppInfo::getAppInfo(&doc, AppInfoType::PreviewSettings));
        return settings ? settings->getPreviewDBViewID() : ElementId();
    };
    for (const DBView* view : {views[0], views[1]}) {
        ASSERT_TRUE(isViewValidForPreview(&doc, family->getId(), view->getId()));
        EXPECT_EQ(updateDocumentPreviewSettings(family, view->getId()), Err_Success);
        EXPECT_EQ(getChoice(), view->getId());
    }
    // Each update is an undo step of its own, so a single undo takes back the second choice and
    // leaves the first.
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_EQ(getChoice(), views[0]->getId());
    // The ids are wrong on purpose: the family's id is passed as a view, then a view's id as the
    // family. The expected report is claimed right afterwards, before the next call causes
    // another.
    EXPECT_FALSE(isViewValidForPreview(&doc, ElementId(), family->getId()));
    EXPECT_FALSE(isViewValidForPreview(&doc, views[0]->getId(), views[0]->getId()));
    EXPECT_TRUE(claimReport("Bad family id!"));
    bool isFinal = false;
    EXPECT_FALSE(isDBViewBetterMatch4FSP(&doc, ElementId(), family->getId(), ElementId(), &isFinal));
    EXPECT_TRUE(claimReport("Bad DBView!"));
}

}  // namespace
