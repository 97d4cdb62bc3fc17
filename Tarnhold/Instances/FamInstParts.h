// Divides instances into parts. Every solid of an instance and of its sub-instances can be divided.
#pragma once

#include "Formex/Geometry.h"
#include "Ostrel/Trf.h"
#include "Sectil/DPartKey.h"
#include "Sectil/PartMakerMethod.h"

class FamilyInstance;

// Identifies a part by the solid it was made from.
class DPartKeyForFamilyInstance : public DPartKeyWithUniqueSource {
    A_CLASS(DPartKeyForFamilyInstance)
public:
    DPartKeyForFamilyInstance() = default;
    // The instance index comes first and the geometry tag second. Both are plain integers, so
    // swapped arguments would still compile. The source alone can't tell its solids apart: for one
    // source, index 0 with tag 5 and index 2 with tag 5 are two keys, one for a solid of the
    // source itself and one for a solid of a sub-instance.
    DPartKeyForFamilyInstance(const HostOrLinkElementId& source, int instIndex, int geomTag)
        : DPartKeyWithUniqueSource(source), m_geomTag(geomTag), m_instIndex(instIndex) {}
    int getGeomTag() const { return m_geomTag; }
    int getInstIndex() const { return m_instIndex; }

protected:
    // Returns the copy as the base type, so code that holds just a DPartKey can duplicate it
    // without knowing this class.
    Owner<DPartKey> clone_() const override;
    int specializedCompare_(const DPartKey& other, bool) const override;

private:
    int m_geomTag = 0;
    int m_instIndex = 0;  // 0: the source itself
};

class PartMakerMethodForFamilyInstance : public PartMakerMethod {
    A_CLASS(PartMakerMethodForFamilyInstance)
public:
    PartMakerMethodForFamilyInstance() = default;

    HostOrLinkElementId getSourceFamilyInstanceId() const;  // invalid unless there is exactly one source
    const FamilyInstance* getSourceFamilyInstance() const;
    // Copying or destroying an entry leaves the geometry alone, because the struct holds a plain
    // pointer and doesn't own it. An entry must therefore not be used after its geometry is gone.
    struct Solid {
        const Geometry* geometry;
        int instIndex;
        Trf trf;
    };
    // The solids come back through the array and the return value carries the error, so check it
    // before using the entries.
    Err getSourceFamInstGeometries(Arr<Solid>* solids) const;

    // One source per method matches the key, which holds a single source, and
    // getSourceFamilyInstanceId(), which has no valid answer for several.
    AllowedSources::Enum getAllowedSources_() const override { return AllowedSources::OneElement; }
    bool canMakePartsFromElementImpl_(const HostOrLinkElementId& source) const override;
    kvo::Set<HostOrLinkElementId> getSourceElementIdsForDPart_(const DPartKey& key) const override;
    void getParentsForUpdateDPartsStep_(Arr<Atom>* parents) const override;
    bool beforeRegenAllDPartDataChecksImpl_() override;
    OwnerArr<DPartData> regenerateAllDPartData_(GeomGenerator& generator, bool&) override;
    HostOrLinkElementId getMaterialOfDPart_(const DPartKey& key) const override;
    Arr<Atom> getMaterialChangedAtomsOfDPart_(const DPartKey& key) const override;
    FaceOrigin::Enum getFaceOriginByTag_(const DPartKey& key, int faceTag, Pick* pick, int* sourceFace, int* second,
                                         int* third, AString* description,
                                         const ControlledConstDocAccess* doc) const override;
    ElementId getDPartBaseLevelIdFromSourceImpl_(const DPart* part) const override;
};
