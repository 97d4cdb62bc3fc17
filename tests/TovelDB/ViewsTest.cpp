// Categories, and views with their drawings.
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParamStorage.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/CategoryElem.h"
#include "TovelDB/Views/DBDrawing.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/DocumentPreviewSettings.h"
#include "TovelDB/Views/StyleSettings.h"
#include "TovelDB/Views/Viewport.h"
#include "tests/TovelDB/StandIns.h"
#include "tests/support/Phases.h"

#include <gtest/gtest.h>

namespace {

TEST(Categories, SubcategoriesInheritFromTheirBuiltInCategory) {
    ADocument doc;
    initStyleSettings(&doc, UnitSystem::Metric);
    const ElementId legs = doc.addElement(new CategoryElem(&doc, "Legs", OST_Furniture));
    const ElementId feet = doc.addElement(new CategoryElem(&doc, "Feet", legs));
    const ElementId notes = doc.addElement(new CategoryElem(&doc, "Notes", OST_GenericAnnotation));
    const ElementId next = doc.getNextSequentialId();
    // Ring names as its parent the id that Ring 2 is about to get, and Ring 2 names Ring. If next
    // is 50, Ring is 50 with parent 51, and Ring 2 is 51 with parent 50. The search for a built-in
    // ancestor must end despite this loop, and the type is then Model.
    const ElementId ring = doc.addElement(new CategoryElem(&doc, "Ring", ElementId(next.getInt() + 1)));
    doc.addElement(new CategoryElem(&doc, "Ring 2", ring));
    struct Row {
        ElementId m_id;
        const char* m_name;
        CategoryType::Enum m_type;
        bool m_isRemovable;
    };
    const Row rows[] = {{OST_Furniture, "Furniture", CategoryType::Model, false},
                        {legs, "Legs", CategoryType::Model, true},
                        {feet, "Feet", CategoryType::Model, true},
                        {notes, "Notes", CategoryType::Annotation, true},
                        {ring, "Ring", CategoryType::Model, true}};
    // The pointers are collected first and read in a second loop, so an earlier result must
    // survive the later lookups.
    std::vector<const CategoryInfo*> found;
    for (const Row& row : rows)
        found.push_back(getCategoryInfo(&doc, row.m_id));
    for (size_t i = 0; i < found.size(); ++i) {
        ASSERT_TRUE(found[i]) << rows[i].m_name;
        EXPECT_EQ(AString(rows[i].m_name), found[i]->m_name);
        EXPECT_EQ(rows[i].m_type, found[i]->m_type) << rows[i].m_name;
        EXPECT_EQ(rows[i].m_isRemovable, found[i]->m_isRemovable) << rows[i].m_name;
    }
    EXPECT_FALSE(getCategoryInfo(&doc, ElementId(99999)));
}

TEST(Drawings, DrawingsAreCreatedAndDeletedWithTheirViews) {
    ADocument doc;
    initStyleSettings(&doc, UnitSystem::Metric);
    Transaction transaction({}, &doc, "Draw");
    const ElementId plan = doc.addElement(new DBViewPlan(&doc, ElementId(), ElementId()));
    const ElementId sheet = doc.addElement(new DBViewDrafting(ElementId(), &doc, true));
    auto* preview = new DocumentPreviewSettings(&doc);
    AppInfo::addAppInfo(&doc, preview);
    preview->setPreviewDBViewID(plan);
    doc.addElement(new DBViewProject(&doc));
    // Only the plan and the sheet get a drawing, in the order in which they were added. The
    // project view adds none.
    const Arr<DBDrawing*> drawings = doc.getAllDBDrawings();
    ASSERT_EQ(2, drawings.size());
    EXPECT_EQ(plan, drawings[0]->getBaseViewport()->getDBViewId());
    EXPECT_EQ(sheet, drawings[1]->getBaseViewport()->getDBViewId());

    // The sheet's drawing now holds two viewports, its own and the one that shows the plan. The
    // base viewport must still be the sheet's.
    const ElementId placed = doc.addElement(new Viewport(&doc, drawings[1]->getId(), plan));
    EXPECT_EQ(2, drawings[1]->getElementIds().size());
    EXPECT_EQ(sheet, drawings[1]->getBaseViewport()->getDBViewId());
    // Deleting the plan takes its own drawing and the viewport placed on the sheet with it, and
    // clears the preview setting. The sheet's drawing then moves up to index 0.
    doc.deleteElementAndChildren(plan);
    EXPECT_FALSE(doc.isElementValid(placed));
    EXPECT_EQ(ElementId(), preview->getPreviewDBViewID());
    ASSERT_EQ(1, doc.getAllDBDrawings().size());
    EXPECT_EQ(sheet, doc.getAllDBDrawings()[0]->getBaseViewport()->getDBViewId());
    EXPECT_EQ(Err_Success, transaction.commit());
}

TEST(Views, ViewsForgetDeletedPhasesAndCategories) {
    ADocument doc;
    initStyleSettings(&doc, UnitSystem::Metric);
    Transaction transaction({}, &doc, "Delete");
    const ElementId phase = addPhase(&doc), next = addPhase(&doc);
    const ElementId category = doc.addElement(new CategoryElem(&doc, "Legs", OST_Furniture));
    auto* view = new DBViewPlan(&doc, ElementId(), ElementId());
    doc.addElement(view);
    view->setViewPhaseId(phase);
    view->hideCategoryTemporary(category);
    // The counterpart to the deleted category: this one must still be hidden at the end.
    view->hideCategoryTemporary(OST_Levels);
    view->setViewDetailLevel(ViewDetailLevel::Detailed, category);
    doc.deleteElementsAndChildren(Arr<ElementId>{phase, category});
    EXPECT_EQ(next, view->getViewPhaseId()) << "it takes over what was built in the other";
    // With no phase left to take over, the view ends up without one.
    doc.deleteElementAndChildren(next);
    EXPECT_EQ(ElementId(), AllProjectPhases::getLastPhaseId(&doc));
    EXPECT_EQ(ElementId(), view->getViewPhaseId());
    EXPECT_FALSE(view->isCategoryHidden(category));
    EXPECT_TRUE(view->isCategoryHidden(OST_Levels));
    // The Detailed setting went with the category, so the view answers with its general level
    // again.
    EXPECT_EQ(ViewDetailLevel::Middle, view->getViewDetailLevel(category));
    EXPECT_EQ(Err_Success, transaction.commit());
}

TEST(Phases, NewElementsAreCreatedInTheLastPhase) {
    ADocument doc;
    initStyleSettings(&doc, UnitSystem::Metric);
    Transaction transaction({}, &doc, "Build");
    ElementId phases[2];
    for (ElementId& phase : phases)
        phase = addPhase(&doc);
    // Sets no phase itself, so the phase that the checks read comes from adding the element.
    const auto build = [&] {
        auto* chair = new StandIn(&doc);
        chair->setCategoryId(OST_Furniture);
        doc.addElement(chair);
        return chair;
    };
    EXPECT_EQ(build()->getCreatedPhaseId(), phases[1]);
    auto* view = new DBViewPlan(&doc, ElementId(), ElementId());
    doc.addElement(view);
    view->setViewPhaseId(phases[0]);
    StandIn* chair = build();
    EXPECT_EQ(chair->getCreatedPhaseId(), phases[1]) << "whatever a view shows";
    EXPECT_FALSE(view->getCreatedPhaseId().isValid());

    // Returns the status of the write, so that the refused values below can be told apart from
    // accepted ones.
    const auto write = [&](ElementId paramId, ElementId phase) {
        return chair->setParameterValue(paramId, ParameterValue::create(ParamStorage(phase)).get());
    };
    // The chair was created in phases[1]. It may be demolished in that same phase, but not in
    // phases[0], which comes before it. An empty id is refused for the creation but accepted for
    // the demolition, where it means that the chair stays. The id of a view is refused because it
    // is no phase.
    EXPECT_EQ(write(PHASE_DEMOLISHED, phases[1]), Err_Success);
    EXPECT_EQ(chair->getParameterValue(PHASE_DEMOLISHED)->asElementId(), phases[1]);
    EXPECT_EQ(write(PHASE_CREATED, phases[1]), Err_Success);
    EXPECT_EQ(write(PHASE_DEMOLISHED, phases[0]), Err_InvalidInput);
    EXPECT_EQ(write(PHASE_CREATED, ElementId()), Err_InvalidInput);
    EXPECT_EQ(write(PHASE_DEMOLISHED, view->getId()), Err_InvalidInput);
    EXPECT_EQ(write(PHASE_DEMOLISHED, ElementId()), Err_Success);
    EXPECT_EQ(Err_Success, transaction.commit());
}

}  // namespace
