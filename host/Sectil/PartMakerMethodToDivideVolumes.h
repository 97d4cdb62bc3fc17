// Makes the bodies of any elements into parts. The gaps by which profiles would divide them are only kept: nothing is
// divided.
#pragma once

#include "Sectil/PartMakerMethod.h"

class PartMakerMethodToDivideVolumes : public PartMakerMethod {
    A_CLASS(PartMakerMethodToDivideVolumes)
public:
    PartMakerMethodToDivideVolumes() = default;

    kvo::Set<double>& getGapWidthsFW();
    ElementId getProfileTypeId() const { return m_profileTypeId; }
    void setProfileTypeId(ElementId id);
    // One hidden instance of the profile for each width.
    const kvo::Set<ElementId>& getProfileInsts() const { return m_profileInstances; }
    kvo::Set<ElementId>& getProfileInstsFW();

    // PartMakerMethod
    AllowedSources::Enum getAllowedSources_() const override { return AllowedSources::Any; }
    bool canHandleMultipleSourceElements_() const override { return true; }
    bool canMakePartsFromElementImpl_(const HostOrLinkElementId& source) const override;
    kvo::Set<HostOrLinkElementId> getSourceElementIdsForDPart_(const DPartKey& key) const override;
    void getParentsForUpdateDPartsStep_(Arr<Atom>* parents) const override;
    OwnerArr<DPartData> regenerateAllDPartData_(GeomGenerator& generator, bool& flag) override;

    // Cell
    void addDeletionParents(const Element* element, DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                            DependencySets* dependencies, kvo::Set<ElementId>* referenced) const override;
    bool updateForDeletion(Element* element, UpdateForDeletionArgs* args,
                           const kvo::Closure1<ElementId, bool>& isDeleted, ADocument* doc) override;

private:
    kvo::Set<double> m_gapWidths;
    ElementId m_profileTypeId;
    kvo::Set<ElementId> m_profileInstances;
};
