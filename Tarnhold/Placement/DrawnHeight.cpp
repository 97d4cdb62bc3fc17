#include "Placement/DrawnHeight.h"

#include "Family/Family.h"
#include "Formex/Geometry.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Forms/ComplexOpening.h"
#include "Kernova/Forms/Opening.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/ContentDocAccessor.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

#include <cmath>

namespace {

bool isWallMounted(const FamilyInstance& instance, const FamilySymbol& type) {
    return asKindOf<VWall>(instance.getHost()) && !instance.getSuperInstanceId().isValid() && !type.isStandAlone() &&
           type.getCategoryId() != OST_Windows && type.getCategoryId() != OST_Doors;
}

// False if the type has only openings of nested parts.
bool hasOwnOpening(const FamilySymbol& type) {
    const Family* family = type.getSymbolFamily();
    const FamilyDocument* record = family ? family->getFamilyDocument() : nullptr;
    const Owner<ContentDocAccessorConst> accessor =
        record ? record->getSmallDocConstAccessor(type.getDocument()) : nullptr;
    const ADocument* content = accessor ? FamilyDocument::getSmallDocCached(accessor) : nullptr;
    return !content || family->canCutWithUnattachedVoids() ||
           !content->getElementTable().getIds(Opening::s_GetARunTimeClass()).empty() ||
           !content->getElementTable().getIds(ComplexOpening::s_GetARunTimeClass()).empty();
}

bool hasOpening(const FamilySymbol& type) { return type.getNumCuts() + type.getNumComplexCuts() > 0; }

// The lower edge of its opening. Types with an outline as their opening have their origin there.
double getLowerEdge(const FamilySymbol& type) {
    Outline box;
    for (int i = 0; i < type.getNumComplexCuts() && type.getNumCuts() == 0; ++i) {
        const Geometry* cut = nullptr;
        type.getComplexCutInfo(i, nullptr, &cut, nullptr, nullptr, nullptr);
        if (cut)  // missing in damaged files
            cut->addToBBox(&box);
    }
    return box.isEmpty() ? type.getDefaultElevation() : box.getMin().z;
}

// Components with an opening keep the height of its lower edge or, so that ducts stay in place at a fire damper, of
// their first connector. An opening of a nested part doesn't move the whole component.
double getRise(const FamilySymbol& before, const FamilySymbol& type) {
    const double rise = type.getDefaultElevation() - before.getDefaultElevation();
    if (!hasOpening(before) || !hasOpening(type))
        return rise;
    for (const ConnectorData& old : before.getConnectorData())
        for (const ConnectorData& connector : type.getConnectorData())
            if (connector.getConnectorIdx() == old.getConnectorIdx())
                return rise + old.getConnectorTrf().getOrigin().z - connector.getConnectorTrf().getOrigin().z;
    const double change = getLowerEdge(type) - getLowerEdge(before);
    return std::fabs(change) <= kVecTolerance || hasOwnOpening(type) ? rise - change : rise;
}

// The groups of a type are updated from the one that was modified. Its members have already followed their types, and
// the others take over their height.
bool isUpdatedWithGroup(const FamilyInstance& instance, const FormerElements& former) {
    const Element* group = instance.getDocument()->getElement(instance.getGroupId());
    return group && former.count(group->getId()) && !instance.getFamilyId().isValid() &&
           !group->getGroupHelper()->isBeingModified();
}

}  // namespace

void followDrawnHeight(FamilyInstance* instance) {
    ADocument& doc = *instance->getDocument();
    const FamilySymbol* type = instance->getComputedSymbol();
    if (!type || !isWallMounted(*instance, *type))
        return;
    const DocTransactions::LatestChanges scope(&doc.getTransactions());  // earlier ones have already been handled
    const FormerElements former = CommitRounds::getFormerElements(doc);
    const auto* before = findFormer<FamilyInstance>(former, doc, instance->getId());
    const auto* typeBefore = before ? findFormer<FamilySymbol>(former, doc, before->getComputedSymbolId()) : nullptr;
    if (!typeBefore || before->getElevation() != instance->getElevation() || isUpdatedWithGroup(*instance, former))
        return;
    const double rise = getRise(*typeBefore, *type);
    if (std::fabs(rise) > kVecTolerance)
        instance->setElevation(instance->getElevation() + rise);
}

double getRiseInWall(const FamilyInstance& instance, const FamilySymbol& otherType) {
    const FamilySymbol* type = instance.getComputedSymbol();
    return type && isWallMounted(instance, *type) ? getRise(otherType, *type) : 0.0;
}
