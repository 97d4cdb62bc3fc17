// A type's callbacks for regeneration.
#include "Family/Family.h"
#include "Family/FamilySubstitutionMarkerCell.h"
#include "Ostrel/MakeOnce.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Regeneration/RegenHelper.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "Types/FamilySymbol.h"

namespace {

class FamilySymbolRegenHelper : public ElementTypeRegenHelper {
public:
    explicit FamilySymbolRegenHelper(FamilySymbol* type) : ElementTypeRegenHelper(type) {}

    bool shouldRegenerateImmediately(const Atom& atom) const override {
        const Family* family = getType()->getSymbolFamily();
        return (family && family->isInUserInaccessibleFamily()) ||
               ElementTypeRegenHelper::shouldRegenerateImmediately(atom);
    }
    // The type was marked because its family was about to be replaced. That hasn't happened, so the type stays.
    Err preRegenUpdate(ADocument* doc) override {
        if (const Cell* marker = getFamilySubstitutionMarkerCell(getType()))
            getType()->removeCell(marker);
        return ElementTypeRegenHelper::preRegenUpdate(doc);
    }
    bool needToStealGRep(const RegenStepRepository* repository) const override {
        const ADocument* doc = getType()->getDocument();
        return repository->isAtomTouched(getType()->getFirstGStepAtom(), doc) ||
               repository->isAtomTouched(getType()->getLastGStepAtom(), doc);
    }
    bool canTakeSnapshot() const override { return getType()->isInplaceFamSym() && !getType()->isSymbolInvalid(); }
    bool canChangeCategory() const override { return true; }

private:
    FamilySymbol* getType() const { return static_cast<FamilySymbol*>(getElement()); }
};

}  // namespace

RegenHelper* FamilySymbol::getRegenHelper() { return makeOnce<FamilySymbolRegenHelper>(m_oRegenHelper, this); }
const RegenHelper* FamilySymbol::getRegenHelper() const { return const_cast<FamilySymbol*>(this)->getRegenHelper(); }
