// In older documents, tags are stored in the doors and windows themselves. Creates a tag element in every view that
// displayed the tag.
#include "Annora/IndependentTag.h"
#include "Instances/FamInstTagOrigins.h"
#include "Instances/FamilyInstance.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/Outline.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Project/SymbolIdMgr.h"
#include "TovelDB/Views/CategoryTableInterface.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbol.h"
#include "Upgrades/DoorWindowTagHeads.h"

#include <cmath>

namespace {

// Windows were also tagged in elevations that face them.
bool wasTaggedIn(const FamilyInstance& instance, const DBView& view) {
    if (view.getViewType() == ViewType::Section) {
        XYZ right;
        view.getViewDirections(&right, nullptr, nullptr);
        // The window's x axis must run along the view's right direction, either way round: seen
        // from the front or the back the product is 1 or -1, and both count. A window turned by 60
        // degrees gives 0.5 and gets no tag.
        if (instance.getCategoryId() != OST_Windows ||
            !almostEqual(std::abs(vecDot(instance.getTrf().mapVector({1, 0, 0}), right)), 1.0))
            return false;
    }
    Outline box;
    // The box itself isn't needed, only the fact that there is one. The instance must have
    // graphics with an extent and must also be drawn in this view.
    return instance.getGRep() && instance.getGRep()->getBBox(&box) && view.getGRep(&instance);
}

void addTag(const FamilyInstance& instance, const DBView& view, ElementId tagTypeId) {
    ADocument* doc = instance.getDocument();
    XYZ head;
    // The order matters, since head is only meaningful after a successful call. One infinite or
    // NaN coordinate makes the sum non-finite, so a single test covers all three.
    if (!wasTaggedIn(instance, view) || getDefHeadPosForDoorWindowInst(&instance, &view, &head, true) != Err_Success ||
        !std::isfinite(head.x + head.y + head.z))
        return;
    doc->addElement(
        new IndependentTag(doc, view.getId(), HostOrLinkElementId(instance.getId()), head, false, 0, tagTypeId));
}

// Many documents of this age have no separate tags for doors, but tags for several categories.
FamilySymbol* findTagType(const ADocument& doc, const SymbolIdMgr& defaults, ElementId category) {
    auto* type = doc.getElementAs<FamilySymbol>(defaults.getDefFamilySymId(getTagForCategory(category)));
    return type || category != OST_Doors
               ? type
               : doc.getElementAs<FamilySymbol>(defaults.getDefFamilySymId(OST_MultiCategoryTags));
}

}  // namespace

void DLLAccess_TarnholdImpl::upgradeDoorWindowTagHeads(ADocument* doc) {
    const TagOriginsByInstance origins = getUpgradeNotes<TagOriginsByInstance>(doc);
    const SymbolIdMgr* defaults = getSymbolIdMgr(doc);
    // Returns before the notes are cleared, so they stay as they are in family documents and in
    // documents without default types.
    if (doc->getOwnerFamilyId().isValid() || origins.empty() || !defaults)
        return;
    for (ElementId category : {OST_Doors, OST_Windows}) {
        FamilySymbol* tagType = findTagType(*doc, *defaults, category);
        if (!tagType)
            continue;
        // Changes the tag type itself, before tags of it are added, so that leaders get no
        // arrowhead.
        tagType->addParamElementId(LEADER_ARROWHEAD, ElementId());
        for (const auto& [id, origin] : origins) {
            const auto* instance = doc->getElementAs<FamilyInstance>(id);
            if (!instance || instance->getCategoryId() != category)
                continue;
            // wasTaggedIn has no test for other kinds of view, so this condition is what limits
            // the tags to floor plans and sections.
            for (const DBView* view : doc->getAllDBViews())
                if (view->getViewType() == ViewType::FloorPlan || view->getViewType() == ViewType::Section)
                    addTag(*instance, *view, tagType->getId());
        }
    }
    // With the notes gone, a second call finds no origins and returns early instead of adding the
    // tags again.
    getUpgradeNotes<TagOriginsByInstance>(doc).clear();
}
