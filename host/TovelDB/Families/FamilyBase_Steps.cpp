// The content document of a loaded family holds copies of project elements, such as the types of a shared nested
// family. These steps update the copies when an original changes.
#include "Ostrel/ForeignElemRef.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Families/ContentDocAccessor.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Regeneration/ReplicaElemDepAdder.h"

#include <algorithm>

namespace {

// Brings the copies in a family's content document up to date. executeOrGetParents works in two
// ways: given a list, it names the atoms of the originals as parents; without one, it syncs the
// copies whose originals have regenerating atoms. Both ways use addReplicaAtoms, so an atom that
// is a parent of the step also identifies its original.
class UpdateReplicasStep : public RegenStep {
public:
    explicit UpdateReplicasStep(ElementId familyId) : RegenStep(AtomType::FamilyReplica, familyId) {}

    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        auto* family = doc->getElementAs<FamilyBase>(getElementId());
        if (!family || !family->getFamilyDocument())
            return Err_Success;
        if (parents) {
            for (const auto& [originalId, copyId] : family->getFamilyDocument()->getBig2SmallMap())
                addReplicaAtoms(doc, originalId, parents);
            return Err_Success;
        }
        const Arr<ElementId> changed = findChangedOriginals(doc, *family->getFamilyDocument(), getRegeneratingAtoms());
        return changed.size() > 0 ? update(doc, family, changed) : Err_Success;
    }

    // Avoids opening the content document if none of its originals has changed.
    bool isAboutToDoNothing(const ControlledConstDocAccess& doc, const kvo::Set<Atom>*,
                            Owner<IsAboutToDoNothingData>*) const override {
        const auto* family = doc->getElementAs<FamilyBase>(getElementId());
        return !family || !family->getFamilyDocument() ||
               findChangedOriginals(doc, *family->getFamilyDocument(), getRegeneratingAtoms()).size() == 0;
    }
    bool usePretouchAsStepDidNothingCriterion(const ControlledConstDocAccess&) const override { return false; }

private:
    void addReplicaAtoms(const ControlledConstDocAccess& doc, ElementId originalId, Arr<Atom>* atoms) const {
        // If the map contains the family itself, that entry adds no atoms. The step then doesn't
        // get its own family as a parent through the map, nor treat it as a changed original.
        if (originalId != getElementId())
            ReplicaElemDepAdder::addAtoms(doc, originalId, atoms);
    }

    // One regenerating atom is enough, and an original is listed once however many of its atoms
    // match.
    Arr<ElementId> findChangedOriginals(const ControlledConstDocAccess& doc, const FamilyDocument& familyDocument,
                                        const kvo::Set<Atom>& regenerating) const {
        Arr<ElementId> changed;
        for (const auto& [originalId, copyId] : familyDocument.getBig2SmallMap()) {
            Arr<Atom> atoms;
            addReplicaAtoms(doc, originalId, &atoms);
            if (std::any_of(atoms.begin(), atoms.end(),
                            [&](const Atom& atom) { return regenerating.count(atom) != 0; }))
                changed.append(originalId);
        }
        return changed;
    }

    // Works inside a driven transaction: syncs the copies, regenerates the content document, then
    // records new copies and commits. If the regeneration fails, the transaction is rolled back
    // and the error returned.
    Err update(ADocument* project, FamilyBase* family, const Arr<ElementId>& changed) const {
        const Owner<ContentDocAccessorMutable> accessor =
            family->getFamilyDocument()->getSmallDocMutableAccessor(project);
        ADocument* contentDoc = FamilyDocument::getSmallDocPermanent(accessor);
        if (!contentDoc)
            return Err_Success;  // a damaged family keeps its last graphics
        FamilyDocument::startDrivenTransactionIfNeeded(project, contentDoc, family->getName());
        // The helpers all get the same pairs, because new ones are collected apart in newCopies.
        // These are added to the family's map only after the regeneration has succeeded; otherwise
        // the map could name copies that the rollback has removed.
        const kvo::Map<ElementId, ForeignElemRef> copies = family->getFamilyDocument()->getBig2SmallMap();
        kvo::Map<ElementId, ForeignElemRef> newCopies;
        kvo::Set<ElementId> coreIds;
        for (ElementId originalId : changed) {
            // The changed ids are keys of this map, so at() finds each of them. The copy itself
            // may be gone or have no helper, and is then skipped.
            Element* copy = contentDoc->getElement(copies.at(originalId).id());
            if (FamilyHelper* helper = copy ? copy->getFamilyHelper() : nullptr)
                helper->syncToOriginalElem(project, originalId, copies, contentDoc, &newCopies, &coreIds);
        }
        const Err err = contentDoc->regenerate(RegenerateOptions("Update copies of project elements"));
        if (err != Err_Success) {
            family->getFamilyDocumentFW()->rollBackDrivenTransaction(project, family->getName());
            return err;
        }
        if (!newCopies.empty())
            family->getFamilyDocumentFW()->addBig2SmallPairs(project, newCopies, false);
        if (!coreIds.empty())
            family->getFamilyDocumentFW()->addCoreIds(coreIds);
        return family->getFamilyDocumentFW()->commitDrivenTransaction(project, family->getName());
    }
};

}  // namespace

void FamilyBase::getDetermRegenSteps(Arr<RegenStep*>* steps) const {
    if (getFamilyDocument()) {
        // Carries only a dependency: FamilyContents gets the FamilyDocument atom as its parent, so
        // steps that depend on the contents also follow a change of the document.
        auto* contentsFollowDocument = new DoNothingStep(AtomType::FamilyContents, getId());
        contentsFollowDocument->addParent(Atom(AtomType::FamilyDocument, getId()));
        steps->append(contentsFollowDocument);
        steps->append(new UpdateReplicasStep(getId()));
    }
    Element::getDetermRegenSteps(steps);
}
