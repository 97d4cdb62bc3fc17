// Turns the solids of any elements into parts, and divides them along levels and reference planes. There can be a gap
// between adjacent parts, and a profile can determine the shape of the faces between them.
#pragma once

#include "Sectil/DivisionProfileRequest.h"
#include "Sectil/PartMakerMethod.h"
#include "Sectil/VolumeCut.h"

#include <utility>

class DatumPlane;

class PartMakerMethodToDivideVolumes : public PartMakerMethod {
    A_CLASS(PartMakerMethodToDivideVolumes)
public:
    PartMakerMethodToDivideVolumes() = default;

    const kvo::Set<ElementId>& getDividerIds() const { return m_dividerIds; }
    void addDivider(const DatumPlane* plane);  // a level or a reference plane; sketched lines aren't supported
    // True once for a copy that has lost some of its dividing elements.
    bool takeLostDividers() { return std::exchange(m_hasLostDividers, false); }
    Err setGap(double width);  // profiles with two sides have their own gap
    ElementId getProfileTypeId() const { return m_profileTypeId; }
    void setProfileTypeId(ElementId id);
    // One hidden instance of the profile per thickness.
    const kvo::Set<ElementId>& getProfileInsts() const { return m_profileInstances; }
    kvo::Set<ElementId>& getProfileInstsFW();

    // Removes the gaps between the parts from `cut`, the section of the source in a view. Parts without gaps look like
    // a single one.
    void leaveGaps(ElementId sourceId, Geometry* cut) const;

    // PartMakerMethod
    AllowedSources::Enum getAllowedSources_() const override { return AllowedSources::Any; }
    bool canMakePartsFromElementImpl_(const HostOrLinkElementId& source) const override;
    kvo::Set<HostOrLinkElementId> getSourceElementIdsForDPart_(const DPartKey& key) const override;
    void getParentsForUpdateDPartsStep_(Arr<Atom>* parents) const override;
    bool beforeRegenAllDPartDataChecksImpl_() override;  // parts stay unchanged until their profiles have been created
    OwnerArr<DPartData> regenerateAllDPartData_(GeomGenerator& generator, bool&) override;

    // Cell
    void addDeletionParents(const Element* element, DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                            DependencySets* dependencies, kvo::Set<ElementId>* referenced) const override;
    bool updateForDeletion(Element* element, UpdateForDeletionArgs* args,
                           const kvo::Closure1<ElementId, bool>& isDeleted, ADocument* doc) override;

private:
    void touchParts();
    Owner<Geometry> makeSolidOfSource(const HostOrLinkElementId& source, GeomGenerator* generator) const;
    std::vector<VolumeCut> findCuts(const Geometry& solid) const;
    const DivisionProfileRequest* findProfile(double thickness) const;
    void divide(std::vector<Owner<Geometry>>* bodies) const;

    kvo::Set<ElementId> m_dividerIds;
    double m_gap = 0.0;
    ElementId m_profileTypeId;
    kvo::Set<ElementId> m_profileInstances;
    Arr<DivisionProfileRequest> m_profiles;  // one per thickness
    bool m_hasLostDividers = false;          // not stored
};
