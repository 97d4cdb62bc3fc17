// A window that gets wider or higher may reach into the next one: by another type, by a value of its type or one of its
// own, or with a new version of its family. All of these are seen in what it looked like before.
#include "Instances/FamilyInstance.h"
#include "Ostrel/VecOps.h"
#include "Placement/InsertFit.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/RegisterCommitCheck.h"
#include "Types/FamilySymbol.h"

namespace {

// Along the wall or upwards. Its depth follows that of the wall.
bool isLarger(const FamilySymbol& type, const FamilySymbol& former) {
    XYZ low, high, formerLow, formerHigh;
    if (&type == &former || !type.isActive() || !former.isActive() || !type.getBBox(&low, &high) ||
        !former.getBBox(&formerLow, &formerHigh))
        return false;
    const XYZ size = high - low, formerSize = formerHigh - formerLow;
    return size.x > formerSize.x + kVecTolerance || size.z > formerSize.z + kVecTolerance;
}

bool isInsertType(const Element* element) {
    const auto* type = asKindOf<FamilySymbol>(element);
    return type && !type->isStandAlone();
}

// Once for all that a change has made larger, when the types have their new shapes.
class TellWidenedInsertsCB : public AfterExecutionCallback {
public:
    Err operator()(ADocument* doc) const override {
        const FormerElements formerElements = CommitRounds::getFormerElements(*doc);
        const auto findFormer = [&](ElementId id) {
            const Element* const* former = kvo::find(formerElements, id);
            return former ? *former : doc->getElement(id);
        };
        kvo::Set<ElementId> changed;
        for (const auto& [id, former] : formerElements) {
            changed.insert(id);
            const auto *type = doc->getElementAs<FamilySymbol>(id), *formerType = asKindOf<FamilySymbol>(former);
            if (type && formerType && isInsertType(type) && isLarger(*type, *formerType))
                changed.merge(ElemDepFunctions::getUsers(doc, id));
        }
        for (const ElementId id : changed) {
            auto* instance = doc->getElementAs<FamilyInstance>(id);
            const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
            const auto* former = isInsertType(type) ? asKindOf<FamilyInstance>(findFormer(id)) : nullptr;
            const auto* formerType =
                former ? asKindOf<FamilySymbol>(findFormer(former->getComputedSymbolId())) : nullptr;
            if (formerType && isLarger(*type, *formerType))
                placeAnInstanceUtils::warnOfOverlapAfterwards(instance);
        }
        return Err_Success;
    }
    bool replaces(const AfterExecutionCallback&) const override { return true; }
};

void tellWidenedInserts(ADocument* doc) {
    if (doc->getOwnerFamilyBase())
        return;
    for (const auto& [id, former] : CommitRounds::getFormerElements(*doc)) {
        const auto* instance = former ? doc->getElementAs<FamilyInstance>(id) : nullptr;
        if (former && isInsertType(instance ? instance->getComputedSymbol() : doc->getElement(id))) {
            doc->postAfterExecutionCallback(new TellWidenedInsertsCB, nullptr);
            return;
        }
    }
}
const RegisterCommitCheck kTellWidenedInserts(tellWidenedInserts);

}  // namespace
