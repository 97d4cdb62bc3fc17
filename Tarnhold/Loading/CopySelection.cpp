// Determines which elements are added when others are copied into a family, grouped, or collected with their
// dependants.
#define A_SOURCE "Elem\\FamilyUtil"
#include "Annora/DBViewSchedule.h"
#include "Annora/ScheduleInstance.h"
#include "Family/Family.h"
#include "Gathra/DLLAccess_Gathra.h"
#include "Instances/ElementKinds.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/SketchGrid.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Kernova/Forms/GeomCombination.h"
#include "Kernova/Instances/ImportInstance.h"
#include "Kernova/Instances/ImportSymbol.h"
#include "Kernova/KernovaKinds.h"
#include "Kernova/Sketches/Sketch.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/DbgWarn.h"
#include "Terrane/DLLAccess_Terrane.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Families/FamSymSurrogate.h"
#include "TovelDB/Families/FamilyKinds.h"
#include "TovelDB/Families/FamilySurrogate.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/Links/CopyWatchProperties.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Transactions/PostedWarningElem.h"
#include "TovelDB/Views/DBDrawing.h"
#include "TovelDB/Views/Viewport.h"
#include "Types/FamilySymbol.h"
#include "Volumo/DLLAccess_Volumo.h"
#include "Wallix/HostObj.h"

using Access = DLLAccess_TarnholdImpl;

// ---- Into a family ----------------------------------------------------------------------------------------------

namespace {

template <class... Kinds>
bool isAnyOf(const Element* element) {
    return (asKindOf<const Kinds>(element) || ...);
}

// Elements that belong to their document, or only mark something in it.
bool staysInDocument(const Element* element) {
    const ElementId category = element->getCategoryId();
    const bool isDuringPaste = element->getDocument()->getPasteModeState() != 0;
    return isAnyOf<PostedWarningElem, ReferenceViewer, InteriorElev, InteriorElevArrow, Callout, ExtentElem, Viewport,
                   DBView, DBDrawing, SketchGrid, ParamElem, Viewer3d, CopyWatchProperties>(element) ||
           (asKindOf<const GeomCombination>(element) && !element->isInUserInaccessibleFamily()) ||
           (element->isElementViewSpecific() && (category == OST_SunStudy || asKindOf<const FaceSplitter>(element))) ||
           (!isDuringPaste && asKindOf<const PlanRegion>(element)) || isUncopyableElementType(element) ||
           (asKindOf<const FamilyInstance>(element) && category == OST_StairsRailingBaluster) ||
           category == OST_DuctSystem || category == OST_PipingSystem || element->getUniqueElementKey() >= 0;
}

// Surrogates are only copied for in-place families.
bool standsForInPlaceFamily(const Surrogate* surrogate) {
    const ADocument* doc = surrogate->getDocument();
    const auto* ofType = asKindOf<const FamSymSurrogate>(surrogate);
    const auto* ofFamily = ofType ? doc->getElementAs<const FamilySurrogate>(ofType->getFamilySurrogateId())
                                  : asKindOf<const FamilySurrogate>(surrogate);
    if (!ofFamily)
        return false;
    const auto* family = doc->getElementAs<const FamilyBase>(ofFamily->getElementIdOfKing());
    if (!family)
        A_WARN("Family is gone");
    return family && family->isInPlace();
}

bool listsRevisionsOfTitleBlock(const Element* element) {
    const auto* schedule = asKindOf<const ScheduleInstance>(element);
    return schedule && schedule->getSchedule_() && schedule->getSchedule_()->getTitleblockInstId_().isValid();
}

}  // namespace

bool Access::canCopyElementIntoFamily(const Element* element, GUIDvalue* failure) {
    if (failure)
        *failure = GUIDvalue();
    if (!element || staysInDocument(element))
        return false;
    const ADocument* doc = element->getDocument();
    if (const auto* import = asKindOf<const ImportInstance>(element))
        if (const auto* type = doc->getElementAs<const ImportSymbol>(import->getTypeId()))
            return type->getModifiable();
    if (const auto* surrogate = asKindOf<const Surrogate>(element); surrogate && !standsForInPlaceFamily(surrogate))
        return false;
    const auto* host = asKindOf<const HostObj>(element);
    if (listsRevisionsOfTitleBlock(element) || DLLAccess_Volumo::getInstance().ownsElement(doc, element->getId()) ||
        (host && host->isInfill_()) ||
        (element->isElementViewSpecific() &&
         !isNew2010FamilyElementClassContextValid(element, New2010FamilyContext::getContextForOldElements())))
        return false;
    const PasteHelper* helper = element->getPasteHelper();
    return !helper || helper->canGroupElement(nullptr);
}

// ---- Related to a selection -------------------------------------------------------------------------------------

void Access::removeDimensionTypeWarningAndInstanceIds(const ADocument* doc, kvo::Set<ElementId>* ids) {
    std::erase_if(*ids, [&](ElementId id) {
        return isAnyOf<Dimension, ElementType, PostedWarningElem, FamilyInstance>(doc->getElement(id));
    });
}

// Sketches are added for the element created from them, together with their members.
kvo::Set<ElementId> Access::collectRelatedElementIds(const ADocument* doc, const kvo::Set<ElementId>& ids) {
    kvo::Set<ElementId> related;
    for (const ElementId id : ids) {
        const Element* element = doc->getElement(id);
        if (!element)
            continue;
        if (const auto* sketch = asKindOf<const SketchBase>(element)) {
            if (sketch->isUsed() && ids.count(sketch->getUserId()))
                related.insert(id);
            continue;
        }
        const auto* around = doc->getElementAs<const SketchBase>(SketchMembership::getSketchIdOf(element));
        if (isAnyOf<FamilySymbol, Alignment>(element) || (around && around->isUsed()))
            related.insert(id);
    }
    return related;
}

bool Access::isHostWithoutHostedMembers(const Element* element, ElementId groupId) {
    const auto* host = asKindOf<const HostObj>(element);
    if (!host)
        return DLLAccess_Terrane::getInstance().canHost(element, groupId);
    const ADocument* doc = host->getDocument();
    kvo::Set<ElementId> members;
    DLLAccess_Gathra::getInstance().getMembersNotToHost(doc, groupId, &members);
    if (members.count(host->getId()))
        return false;
    for (const ElementId id : members) {
        const auto* instance = doc->getElementAs<const FamilyInstance>(id);
        if (instance && instance->getUnplacedOwnerId_() == host->getUnplacedOwnerId_() &&
            instance->getHostId() == host->getId())
            return false;
    }
    return true;
}
