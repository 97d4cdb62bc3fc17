// Pairs each view that copied elements belong to with a view of the target document and records
// the pairs in the paste mapping. LevelCutDBViewInfo takes a snapshot of a view, which
// mapDBViewParents later looks up by id. Plans are then searched through the mapped level and the
// area scheme, other views by their direction towards the viewer. If a plan already serves another
// parent, a new plan is created for the same level, and dropEmptyViews can remove it after the
// paste if nothing landed in it. A failure is posted to the document as well as returned.
#define A_SOURCE "CopyPaste\\LevelCutDBViewInfo"
#include "Copying/ViewMapping.h"

#include "Kernova/Datums/Level.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/NamingHelper.h"
#include "TovelDB/Pasting/ParentMappingForPaste.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Views/DBViewType.h"
#include "TovelDB/Views/FindViews.h"

static const RegisterFailureDefinition kNonStory = defineFailure(
    FamilyFailures::CantCopySelectionToNonStory, FailureSeverity::Error, {"String_Family_CpCantPasteNonstory", 6147});

namespace {

Err fail(ADocument* doc, const FailureDefinitionId& failure) {
    doc->postError(Owner<FailureMessage>(new FailureMessage(failure)));
    return Err_Failure;
}

}  // namespace

// Origin and directions are recorded for every view. The level and the area scheme are filled in
// only for floor and ceiling plans, so for other views these ids stay invalid.
LevelCutDBViewInfo::LevelCutDBViewInfo(const DBView* view)
    : m_viewId(view->getId()), m_viewType(view->getViewType()), m_origin(view->getDeprecatedViewOrigin()) {
    view->getViewDirections(&m_viewDirs[0], &m_viewDirs[1], &m_viewDirs[2]);
    if (!isPlanOfLevel(m_viewType))
        return;
    if (const auto* level = asKindOf<const Level>(view->getGenElement())) {
        m_levelElevation = level->getElevation();
        m_levelId = level->getId();
    }
    if (const auto* plan = asKindOf<const DBViewPlan>(view))
        m_areaSchemeId = plan->getAreaSchemeId_();
}

namespace {

bool isOfLevel(const DBView& view, ViewType::Enum type, ElementId levelId) {
    // A view of another type, or one without a generating element, doesn't match, even if
    // `levelId` is invalid.
    const Element* level = view.getViewType() == type ? view.getGenElement() : nullptr;
    return level && level->getId() == levelId;
}

}  // namespace

ElementId findDBViewByLevel(const ADocument* doc, ViewType::Enum type, ElementId levelId) {
    for (const DBView* view : doc->getAllDBViews())
        if (isOfLevel(*view, type, levelId))
            return view->getId();
    return ElementId();
}

ElementId findDBViewByLevelAndAreaScheme(const ADocument* doc, ViewType::Enum type, ElementId levelId,
                                         ElementId areaSchemeId) {
    // The first pass accepts only the given scheme, the second one any valid scheme. With plans of
    // schemes 7 and 5 on the level, a request for 5 finds the second plan in the first pass, and a
    // request for 9 gets the plan of 7 in the second.
    for (const bool mayBeOther : {false, true}) {
        // Without a valid scheme both passes run over an empty array, which leaves only the search
        // by level at the end.
        for (const DBView* view : areaSchemeId.isValid() ? doc->getAllDBViews() : Arr<DBView*>()) {
            if (!isOfLevel(*view, type, levelId))
                continue;
            const auto* plan = asKindOf<const DBViewPlan>(view);
            if (!plan)
                A_WARN("found a case of a non-plan DBView with a valid area measure elem id.");
            else if (plan->getAreaSchemeId_() == areaSchemeId || (mayBeOther && plan->getAreaSchemeId_().isValid()))
                return plan->getId();
        }
    }
    return findDBViewByLevel(doc, type, levelId);
}

ElementId addPlan(ADocument* doc, ElementId levelId, bool isCeilingPlan, const AString& name, double scale) {
    const ElementId type = DBViewType::getDefDBViewTypeId(
        doc, isCeilingPlan ? ViewFamily::CeilingPlan : getDefaultPlanlikeViewFamily(doc), true);
    if (!type.isValid())
        A_WARN("Default DBViewType is not found");
    auto* plan = new DBViewPlan(doc, type, levelId, isCeilingPlan);
    doc->addElement(plan);
    plan->setName_(NamingHelper::createHelper(plan)->uniqifyName(doc, name));
    plan->setViewFrameInfo(scale, nullptr, nullptr, nullptr, nullptr);
    return plan->getId();
}

Err mapDBViewParents(ADocument* doc, const kvo::Set<ElementId>& parents, bool isSameDocument, bool arePlansKept,
                     const kvo::Set<LevelCutDBViewInfo>& views, const LevelCutLevelInfoSet& levels,
                     ParentMappingForPaste* mapping, kvo::Set<ElementId>* newViews) {
    // Targets that are taken so far, including those from earlier mappings met in the loop.
    kvo::Set<ElementId> used;
    for (const ElementId id : parents) {
        // The set is ordered by m_viewId alone, so an info that holds nothing but the id finds the
        // full one.
        const auto view = views.find(LevelCutDBViewInfo(id));
        if (view == views.end())
            continue;
        ElementId found;
        // An existing destination is kept, but counts as taken, so that a later plan of the same
        // level gets a view of its own.
        if (!mapping->getDestinationId(id, &found) || found.isValid()) {
            if (found.isValid())
                used.insert(found);
            continue;
        }
        // A view that no longer exists in the document falls through to the searches below.
        if (isSameDocument && (arePlansKept || !isPlanOfLevel(view->m_viewType)) && doc->getElement(id)) {
            found = id;
        } else if (isPlanOfLevel(view->m_viewType)) {
            const auto level = levels.findId(view->m_levelId);
            if (level == levels.end())
                return fail(doc, FamilyFailures::CantPasteSelection);
            const ElementId levelId = level->m_mappedLevelId;
            found = findDBViewByLevelAndAreaScheme(doc, view->m_viewType, levelId, view->m_areaSchemeId);
            const auto* target = doc->getElementAs<Level>(levelId);
            // This message is for a level that is missing or can't have plans. If the level has
            // views but none that matches, the general error below is posted.
            if (!found.isValid() && (!target || !target->hasViews()))
                return fail(doc, FamilyFailures::CantCopySelectionToNonStory);
            if (used.count(found)) {  // by annotations from another plan of the same level
                // Example: plans P1 and P2 of one level both lead to plan T. P1 gets T, and P2
                // gets a new plan with the type and scale of T and a unique variant of its name.
                const auto* taken = doc->getElementAs<DBView>(found);
                found = addPlan(doc, levelId, taken->getViewType() == ViewType::CeilingPlan, taken->getName(),
                                taken->getViewScale_());
                if (newViews)
                    newViews->insert(found);
            }
        } else {
            found = findDBViewByDir(doc, view->m_viewType, view->m_viewDirs[2], used);
        }
        if (!found.isValid()) {
            A_WARN("mapDBViewParents can't find a dbview");
            // Pairs added for earlier parents stay in the mapping, and plans created for them stay
            // in the document.
            return fail(doc, FamilyFailures::CantPasteSelection);
        }
        mapping->addMapping(id, found);
        used.insert(found);
    }
    return Err_Success;
}

void dropEmptyViews(ADocument* doc, const kvo::Set<ElementId>& newViews) {
    // Before the paste a new plan may have no children yet, so an early call could drop a view
    // that is still needed. Views that are already gone are skipped.
    for (const ElementId id : newViews)
        if (Element* view = doc->getElement(id); view && ElemDepFunctions::getChildren(doc, id).empty())
            view->setMoribund(true);
}
