// Creates parts from other elements and keeps them up to date. Its method determines the parts; as long as a key
// recurs, the part remains the same element.
#pragma once

#include "Ostrel/HostOrLinkElementId.h"
#include "Sectil/DPartData.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"

class GeomGenerator;
class LocalGeomGenerator;
class PartMakerMethod;

class PartMaker : public Element {
    A_CLASS(PartMaker)
public:
    PartMaker(const ControlledDocAccess& doc, PartMakerMethod* method,
              ElementId = ElementId());  // takes ownership of the method
    ~PartMaker() override;

    void addToSourceElements_(const HostOrLinkElementId& source);
    const kvo::Set<HostOrLinkElementId>& getSourceElementIds_() const { return m_sources; }
    const PartMakerMethod* getPartMakerMethod_() const;
    PartMakerMethod* getPartMakerMethodForWrite_();
    // Assigns the ids of all part faces.
    const GeomGenerator* getUpdateDPartsGenerator() const;

    Arr<ElementId> getPartIds() const;
    const DPartData* findDataOfPart(ElementId partId) const;
    ElementId findSourceOfPart(ElementId partId) const;  // the first one if there are several
    // Copies of divided elements are divided, too, and get their own parts.
    static void forgetPartsOfOriginals(Element* copy, const kvo::Set<ElementId>& originals);
    static void removeForeignParts(ADocument* doc, const kvo::Set<ElementId>& copies);
    static void keepOwnParts(const Element& former, Element* copy, const kvo::Set<ElementId>& twins);
    static void divideLikeOriginal(const Element* before, const Element& original, Element* copy);

    // Element
    PartitionHelper* getPartitionHelper() override;
    const PartitionHelper* getPartitionHelper() const override;
    void getAllAtoms(Arr<Atom>* atoms) const override;
    void getDetermRegenSteps(Arr<RegenStep*>* steps) const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;

protected:
    PartMaker();

private:
    friend class UpdateDPartsStep;
    void updateParts();  // updates the data only; elements are added and deleted afterwards
    void addMissingParts();

    kvo::Set<HostOrLinkElementId> m_sources;
    OwnerArr<DPartData> m_parts;
    Owner<LocalGeomGenerator> m_oGenerator;
};
