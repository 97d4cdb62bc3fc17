#include "Regeneration/FamilySymbolFailures.h"

#include "Family/Family.h"
#include "FramingEnds/StructSetbackFamRef.h"
#include "Instances/FamilyInstance.h"
#include "Mullara/DLLAccess_Mullara.h"
#include "Ostrel/Journal.h"
#include "Ostrel/VecOps.h"
#include "Regeneration/FamSymParExecResult.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementNames.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/FailureResolution.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Types/FamilySymbol.h"

namespace {

struct FailedType {
    ADocument* doc;
    ElementId categoryId;
    AString name;             // of the type, or of the family if it is placed with its contents
    kvo::Set<ElementId> ids;  // the type and everything deleted with it
    FailureDefinitionId failure;
    AString dumpName;  // of the file that the family was written to, if any
    bool isDeleted = false;
    bool isDumped = false;
    bool isNamedByFamily = false;
    bool isFamilyCorrupt = false;

    explicit FailedType(const FamilySymbol& type)
        : doc(type.getDocument()), categoryId(type.getCategoryId()), ids({type.getId()}) {
        makeSymbolName(doc, ElemRecAccess(&type), true, &name);
        type.getChildrenToDeleteWithThisSymbol(type.getADocument(), &ids);
    }

    void post() const {
        if (!doc)
            return;
        if (isDeleted && isDumped)
            post(FamilyFailures::DeletingBadFamTypeDumped, {name, dumpName}, ids, nullptr);
        else if (isDeleted)
            post(FamilyFailures::DeletingBadFamType, {name}, ids, nullptr);
        else if (categoryId == OST_Truss && !isFamilyCorrupt && !isDumped)
            postForTrusses();
        else
            postWithDeletion();
    }

private:
    // Names the trusses instead of the types of their members, which the user doesn't know.
    void postForTrusses() const {
        kvo::Set<ElementId> trusses;
        for (ElementId id : ids) {
            const auto* instance = doc->getElementAs<FamilyInstance>(id);
            const Element* owner = instance ? doc->getElement(instance->getOwnerElemId()) : nullptr;
            if (owner && DLLAccess_Trussel::getInstance().isTrussOwner(owner))
                trusses.insert(owner->getId());
        }
        post(FamilyFailures::UnableGenerateTrussByFamilyAndOrientation, {}, trusses, &trusses);
    }
    void postWithDeletion() const {
        kvo::Set<ElementId> toDelete;
        for (ElementId id : ids)
            if (doc->getElementAs<FamilyInstance>(id) || doc->getElementAs<FamilySymbol>(id))
                toDelete.insert(id);
        if (isNamedByFamily)
            post(RegenFailures::CannotRegenFamily, {name}, ids, &toDelete);
        else if (isDumped)
            post(FamilyFailures::CannotMakeTypeFamilySaved, {name, dumpName}, ids, &toDelete);
        else
            post(failure == FailureDefinitionId() ? FamilyFailures::CannotMakeTypeCB : failure, {name}, ids, &toDelete);
    }
    void post(const FailureDefinitionId& id, std::vector<AString> texts, const kvo::Set<ElementId>& shown,
              const kvo::Set<ElementId>* toDelete) const {
        Owner<FailureMessage> message(new FailureMessage(id, shown));
        message->setMessageStringList(std::move(texts));
        message->setShouldIgnoreAtoms(isDeleted);
        if (toDelete)
            message->addResolution(FailureResolutionType::DeleteElements, new DeleteElements(*toDelete));
        doc->postFailure(std::move(message));
    }
};

// Whether the joins of a member leave it no length.
bool isCutAway(const FamilySymbol& type) {
    constexpr double kShortest = 1e-3;  // of a line
    const Family* family = type.getSymbolFamily();
    double length = 0.0, cut = 0.0;
    for (int i = 0; family && i < type.getNumRefs(); ++i)
        if (const auto* end = asKindOf<const StructSetbackSymFamRef>(type.getFamilyRef(i))) {
            length = end->getLength();
            cut += end->getCut(*family);
        }
    return length > 0.0 && cut > length - kShortest;
}

}  // namespace

Err reportFailedRegen(FamilySymbol* type, const FamSymParExecErrStatus& status) {
    FailedType failed(*type);
    failed.failure = status.m_errorMsgId;
    if (failed.failure == FailureDefinitionId() && isCutAway(*type))
        failed.failure = FamilyFailures::SetbackTooLarge;
    failed.isDumped = type->shouldDumpOnFailure(&failed.dumpName) && type->dumpFamily(failed.dumpName) == Err_Success;

    ADocument* doc = failed.doc;
    const ADocument* familyDoc = type->getADocument();
    const bool isPartOfTrial = familyDoc && familyDoc->getRegenStepRepository()->getRegeneratingFamilyId().isValid();
    if (isPartOfTrial)  // copies are updated later, and would fail in the same way
        DLLAccess_Replico::getInstance().addCopiesOf(familyDoc, &failed.ids);
    if (doc && doc->isLoading() && !DLLAccess_Mullara::getInstance().isCurtainPanelType(type) && !isPartOfTrial) {
        for (ElementId id : failed.ids)
            doc->deleteElementDeferred(id);
        failed.isDeleted = true;
    } else if (status.m_bDidPostError) {
        return status.m_bShouldAbort ? Err_Failure : Err_Success;
    } else if (const Family* family = type->getSymbolFamily(); family && (family->isInPlace() || family->isAdHoc())) {
        failed.name = family->getName();
        failed.isNamedByFamily = true;
    }
    failed.post();
    return Err_Success;
}

Err reportCorruptFamily(FamilySymbol* type) {
    FYI::fyiComment(AString::format("Family %s is corrupt and needs to be reloaded", type->getFamilyName().c_str()));
    FailedType failed(*type);
    failed.failure = FamilyFailures::CannotRegenerateCorruptFamily;
    failed.isFamilyCorrupt = true;
    failed.post();
    return Err_Success;
}
