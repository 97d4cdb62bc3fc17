// Maintains the descriptions of nested instances and gives the host read access to them. One group
// of methods reports the elements that a description depends on, tests its values for deleted ones
// and drops references that are lost; another turns it into its mirror image. The host obtains the
// indices of a type's descriptors and fetches one by index, wrapped in an adapter that points into
// the type.
#define A_SOURCE "Elem\\FamSubInstDescriptorInterface"
#include "Types/FamSubInstDescriptor.h"

#include "Kernova/Instances/SubInstDescriptorInterface.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Atom.h"
#include "Types/FamilySymbol.h"

A_CLASS_DEF(FamSubInstGStepAdder, AObject, A_ABSTRACT)
A_FIELDS(FamSubInstGStepAdder, 1)
A_RECORD_DEF(FamSubInstDescriptor)
A_FIELDS(FamSubInstDescriptor, 2, A_F(m_oGCurve), A_F(m_oGStepAdder), A_F(m_refs), A_F(m_instParams), A_F(m_relTrf),
         A_F(m_masterSymId), A_F(m_visibility), A_F(m_eStructType), A_F(m_bFlippedX), A_F(m_bFlippedY))

FamSubInstGStepAdder::~FamSubInstGStepAdder() = default;

// The special members are defined here because the header only declares GCurve, and destroying or
// replacing its Owner needs the complete class.
FamSubInstDescriptor::FamSubInstDescriptor() = default;
FamSubInstDescriptor::FamSubInstDescriptor(FamSubInstDescriptor&&) noexcept = default;
FamSubInstDescriptor& FamSubInstDescriptor::operator=(FamSubInstDescriptor&&) = default;
FamSubInstDescriptor::~FamSubInstDescriptor() = default;

void FamSubInstDescriptor::addParents(DeletionParentsArgs* args, const ControlledDocAccess& doc,
                                      kvo::Set<ElementId>* parents) const {
    if (m_masterSymId.isValid())
        parents->insert(m_masterSymId);
    m_instParams.addDeletionParentsOrCheck(parents);
    for (const FamilyRef* ref : m_refs)
        if (ref)
            ref->addDeletionParents(args, doc, parents, nullptr, parents);
}

bool FamSubInstDescriptor::namesDeleted(const kvo::Closure1<ElementId, bool>& isDeleted) const {
    // With a predicate in place of a set, the call that collects parents in addParents only checks
    // them. References and the type of the part aren't examined here.
    return m_instParams.addDeletionParentsOrCheck(nullptr, &isDeleted);
}

void FamSubInstDescriptor::updateForDeletion(UpdateForDeletionArgs* args, const ControlledDocAccess& doc,
                                             ElementId ownerId, const kvo::Closure1<ElementId, bool>& isDeleted) {
    m_instParams.updateForDeletionAndTouch(doc, isDeleted, Atom(), nullptr);
    // Runs backwards because removeAt moves later entries down. If entry 1 of 0 to 2 is removed,
    // the old entry 2 takes its place, and that one has already been handled.
    for (int i = m_refs.size() - 1; i >= 0; --i) {
        // The set is new for each reference, so a deleted parent of one doesn't cause the others
        // to be dropped.
        kvo::Set<ElementId> parents;
        m_refs[i]->addDeletionParents(nullptr, doc, &parents, nullptr, nullptr);
        bool isLost = false;
        for (ElementId id : parents)
            isLost = isLost || isDeleted(id);
        // A reference is asked to update itself only if all its parents survive. It is also
        // removed if that update returns true.
        if (isLost || m_refs[i]->updateForDeletion(args, ownerId, isDeleted, doc))
            m_refs.removeAt(i);
    }
}

void FamSubInstDescriptor::mirror(const Trf& trf) {
    // For a reflection, the two factors cancel each other's change of handedness. With a mirror
    // plane at x = 0, a pure shift by (5, 0, 0) becomes a shift by (-5, 0, 0) and contains no
    // reflection. Mirroring twice with the same reflection restores the description.
    m_relTrf = trf * m_relTrf * trf;  // must not be mirrored itself; the flip expresses that
    m_bFlippedY = !m_bFlippedY;
    // The curve is in outer coordinates, so it is mapped once and not from both sides like the
    // relative transform.
    if (m_oGCurve)
        m_oGCurve->transform(trf);
}

// ---- Access for the host ---------------------------------------------------------------------------------------

namespace {
class FamSubInstDescriptorInterface : public SubInstDescriptorInterface {
public:
    explicit FamSubInstDescriptorInterface(const FamSubInstDescriptor* descriptor) : m_descriptor(descriptor) {}
    // Points into the descriptor, so neither this pointer nor the adapter may be used after the
    // type has dropped or replaced it.
    const Trf* getRelTrf() const override { return &m_descriptor->m_relTrf; }
    ElementId getMasterSymId() const override { return m_descriptor->m_masterSymId; }
    bool isFlippedX() const override { return m_descriptor->m_bFlippedX; }
    bool isFlippedY() const override { return m_descriptor->m_bFlippedY; }

private:
    const FamSubInstDescriptor* m_descriptor;  // belongs to the type
};
}  // namespace

// The indices are the keys under which the type stores its descriptors. Pass them on as they are;
// they need not be consecutive. An element that isn't a FamilySymbol gives an empty list and a
// warning.
Arr<int> DLLAccess_TarnholdImpl::getFamSubInstDescriptors(const Element* element) {
    Arr<int> indices;
    const auto* type = asKindOf<FamilySymbol>(element);
    if (!type) {
        A_WARN("Not a FamilySymbol");
        return indices;
    }
    for (const auto& [index, descriptor] : type->getSubInstData())
        indices.append(index);
    return indices;
}

Owner<SubInstDescriptorInterface> DLLAccess_TarnholdImpl::getFamSubInstDescriptor(const Element* element, int index) {
    const auto* type = asKindOf<FamilySymbol>(element);
    if (!type)
        A_WARN("Not a FamSym");
    // An unknown index gives null without a warning, unlike an element of the wrong class. The
    // caller owns the adapter but not the descriptor behind it.
    const FamSubInstDescriptor* descriptor = type ? kvo::find(type->getSubInstData(), index) : nullptr;
    return Owner<SubInstDescriptorInterface>(descriptor ? new FamSubInstDescriptorInterface(descriptor) : nullptr);
}
