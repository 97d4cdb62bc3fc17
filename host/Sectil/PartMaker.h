// Makes parts from other elements and keeps them up to date. Not built yet: it holds its sources and its method.
#pragma once

#include "Ostrel/HostOrLinkElementId.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"

class GeomGenerator;
class PartMakerMethod;

class PartMaker : public Element {
    A_CLASS(PartMaker)
public:
    PartMaker(const ControlledDocAccess& doc, PartMakerMethod* method,
              ElementId = ElementId());  // takes the method over

    void addToSourceElements_(const HostOrLinkElementId& source);
    const kvo::Set<HostOrLinkElementId>& getSourceElementIds_() const { return m_sources; }
    const GeomGenerator* getUpdateDPartsGenerator() const { return nullptr; }

    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;

protected:
    PartMaker() = default;

private:
    kvo::Set<HostOrLinkElementId> m_sources;
};
