// Copying and pasting of types.
#include "Family/Family.h"
#include "Ostrel/MakeOnce.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "Types/FamilySymbol.h"

namespace {

class FamilySymbolPasteHelper : public ElementTypePasteHelper {
public:
    explicit FamilySymbolPasteHelper(FamilySymbol* type) : ElementTypePasteHelper(type), m_type(type) {}

    // The elements that an in-place family depends on are copied with it.
    void addDesiredRefs(kvo::Set<ElementId>* refs) override {
        if (!m_type->isInplaceFamSym())
            return;
        // Null references and those without a valid id are skipped. `refs` is passed twice, so
        // that both kinds of parents end up in one set.
        for (const FamilyRef* ref : m_type->getFamilyRefs())
            if (ref && ref->getRefId().isValid())
                ref->addDeletionParents(nullptr, m_type->getDocument(), refs, nullptr, refs);
    }
    Err updateAfterPasteInto(ADocument* doc, const kvo::Set<ElementId>&, const kvo::Set<ElementId>&,
                             UpdateAfterPasteArgs*) override {
        // Concerns slave types whose master needs a tracker. Touching the SlaveType atom under
        // this type's id has the link to the master processed again after the paste.
        const FamilySymbol* master = m_type->isASlave() ? m_type->getMasterSymbol() : nullptr;
        if (master && master->needsFamilySlaveTracker())
            doc->markAtomTouched(AtomType::SlaveType, m_type->getId());
        return Err_Success;
    }
    bool alsoCopyGRepAcrossDocuments() const override { return true; }
    // A slave may keep a name that is already in use; other types need a unique one.
    bool needsUniqueNameOnPaste(const ADocument*) const override { return !m_type->isASlave(); }

protected:
    // An invalid id tells the caller that the type isn't a slave and has no master to look for.
    ElementId getMasterSymbolIdFromSlaveSymbolOnPasteImpl() const override {
        return m_type->isASlave() ? m_type->getMasterSymbolId() : ElementId();
    }

private:
    // Not owned; the type itself holds this helper.
    FamilySymbol* m_type;
};

}  // namespace

// Made on the first call and then reused; the const overload below goes through this one.
PasteHelper* FamilySymbol::getPasteHelper() { return makeOnce<FamilySymbolPasteHelper>(m_oPasteHelper, this); }
const PasteHelper* FamilySymbol::getPasteHelper() const { return const_cast<FamilySymbol*>(this)->getPasteHelper(); }
