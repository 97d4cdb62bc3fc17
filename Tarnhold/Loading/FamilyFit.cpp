// Decides whether a document can take in a family, and whether elements use a family that is
// already there. A refusal is explained by a FailureMessage: famCompatibleWithFamDoc hands it to
// its caller, while checkFamilyCompatibleForLoad, which builds on it, and wouldHoldItself post it
// to the receiving document. isFamInUse is independent of these checks and posts nothing.
#define A_SOURCE "Elem\\FamilyUI"
#include "Loading/FamilyFit.h"

#include "Family/Family.h"
#include "Ferrox/DLLAccess_Ferrox.h"
#include "Loading/FamilyLoadFailures.h"
#include "Loading/FamilyLookup.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/StdMessage.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Document/ProjectRef.h"
#include "TovelDB/Families/FamilyCategories.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/FailureMessage.h"

bool famCompatibleWithFamDoc(const Family* family, const ADocument* doc, Owner<FailureMessage>& failure,
                             const FamilyBase* outerFamily, const AString* shownName) {
    ResourceId reason;
    if (isFamilyCompatibleWithDoc(doc, family, &reason))
        return true;
    // A refusal without a reason text is still a refusal: it warns, and the failure is built
    // anyway.
    if (!reason.isValid())
        A_WARN("Where is the error message?");
    const AString& name = shownName ? *shownName : family->getName();
    const AString reasonText = StdMessage(reason).getText();
    // The choice of id and the number of strings go together: three for a nested family, two
    // otherwise.
    failure.reset(
        new FailureMessage(outerFamily ? FamilyLoadFailures::NestedDoesNotFit : FamilyLoadFailures::DoesNotFit));
    if (outerFamily)
        failure->setMessageStrings(name, outerFamily->getName(), reasonText);
    else
        failure->setMessageStrings(name, reasonText);
    return false;
}

bool checkFamilyCompatibleForLoad(const Family* family, ADocument* doc, const FamilyBase* outerFamily,
                                  const AString* shownName) {
    Owner<FailureMessage> failure;
    if (famCompatibleWithFamDoc(family, doc, failure, outerFamily, shownName)) {
        // Names are compared without case. A shared "Bolt" inside "BOLT" is refused; a "Bolt" that
        // isn't shared passes.
        if (!outerFamily || !family->isShared() || outerFamily->getName().compareNoCase(family->getName()) != 0)
            return true;
        failure.reset(new FailureMessage(FamilyLoadFailures::SharedFamilyOfSameName));
        failure->setMessageString(outerFamily->getName());
    }
    // Both refusals arrive here with a failure set, either by the first check or by the reset
    // above.
    doc->postFailure(std::move(failure));
    return false;
}

// A family is identified by its file name, and shared families by their names, at any depth.
bool wouldHoldItself(ADocument* host, const ADocument* familyDoc, const AString& familyName) {
    const FamilyBase* own = host->getOwnerFamilyBase();
    ProjectRef document;
    document.referTo(host);
    // Stays empty for a project, an in-place family or an ad hoc family. Then isOwn is false for
    // each family, and only the comparison of the two documents counts.
    const AString ownName =
        own && !own->isInPlace() && !own->isAdHoc() ? FamilyUtil::getFamilyName(document) : AString();
    // The test for an empty name must come before the category test: a name that isn't empty
    // implies that `own` isn't null.
    const auto isOwn = [&](const FamilyBase& family, const AString& name) {
        return family.isShared() && !ownName.isEmpty() && name.compareNoCase(ownName) == 0 &&
               family.getFamilyCategoryId() == own->getFamilyCategoryId();
    };
    bool isInside = host == familyDoc;
    for (ElementId id : familyDoc->getElementTable().getIds(FamilyBase::s_GetARunTimeClass())) {
        const auto* family = familyDoc->getElementAs<FamilyBase>(id);
        // The owner family of the document is judged by the name passed in, nested ones by their
        // own names.
        isInside = isInside || isOwn(*family, isOwnerFamilyBase(family) ? familyName : family->getName());
    }
    if (!isInside)
        return false;
    Owner<FailureMessage> failure(new FailureMessage(FamilyLoadFailures::HoldsItself));
    failure->setMessageString(familyName);
    host->postFailure(std::move(failure));
    return true;
}

bool isFamInUse(const ADocument* doc, const FamilyBase* family) {
    // Candidates are two steps down: dependents of the family, then dependents of those. The set
    // makes sure that an element reached through two types is examined once.
    kvo::Set<ElementId> users;
    for (ElementId typeId : ElemDepFunctions::getChildren(doc, family->getId()))
        for (ElementId id : ElemDepFunctions::getChildren(doc, typeId))
            users.insert(id);
    const DLLAccess_Ferrox& rebar = DLLAccess_Ferrox::getInstance();
    for (ElementId id : users) {
        const Element* user = doc->getElement(id);
        if (!user || user->isTransient() || asKindOf<const ElementType>(user))
            continue;
        // Being a dependent isn't proof of use. The element must name a type of this family among
        // its masters, or a rebar shape that comes from it.
        kvo::Set<ElementId> typeIds;
        user->getAllMasterIds(&typeIds);
        for (ElementId typeId : typeIds) {
            const auto* type = doc->getElementAs<ElementType>(typeId);
            if (type &&
                (type->getSymbolFamilyId() == family->getId() || (rebar.getFamilyOfShape(type) == family->getId())))
                return true;
        }
    }
    return false;
}

// The `::` is needed, because without it the member function would call itself.
bool DLLAccess_TarnholdImpl::isFamInUse(ADocument* doc, FamilyBase* family) { return ::isFamInUse(doc, family); }
