// Makes parts from other elements and keeps them up to date. Its method says what becomes a part; a part stays the same
// element for as long as its key comes back.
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
              ElementId = ElementId());  // takes the method over
    ~PartMaker() override;

    void addToSourceElements_(const HostOrLinkElementId& source);
    const kvo::Set<HostOrLinkElementId>& getSourceElementIds_() const { return m_sources; }
    const PartMakerMethod* getPartMakerMethod_() const;
    PartMakerMethod* getPartMakerMethodForWrite_();
    // Names the faces of all parts.
    const GeomGenerator* getUpdateDPartsGenerator() const;

    Arr<ElementId> getPartIds() const;
    const DPartData* findDataOfPart(ElementId partId) const;
    ElementId findSourceOfPart(ElementId partId) const;  // the first, when it is made of several
    // What was copied is divided as well, into parts of its own.
    static void forgetPartsOfOriginals(Element* copy, const kvo::Set<ElementId>& originals);
    static void leavePartsOfOriginals(ADocument* doc, const kvo::Set<ElementId>& copies);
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
    void updateParts();  // their data; elements are added and deleted afterwards
    void addMissingParts();

    kvo::Set<HostOrLinkElementId> m_sources;
    OwnerArr<DPartData> m_parts;
    Owner<LocalGeomGenerator> m_oGenerator;
};
