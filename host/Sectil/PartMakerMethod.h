// Determines how a part maker creates parts from its sources. There is a method for each kind of source.
#pragma once

#include "Ostrel/HostOrLinkElementId.h"
#include "Sectil/DPartData.h"
#include "TovelDB/Document/CellInterface.h"
#include "TovelDB/Transactions/FailureDefinition.h"

class ControlledConstDocAccess;
class DPart;
class GeomGenerator;
class Pick;

// PartMaker::updateParts() calls beforeRegenAllDPartDataChecksImpl_(), regenerateAllDPartData_()
// and afterRegenAllDPartDataChecksImpl_() in this order. If the first returns true, the other two
// are skipped and the maker keeps its former data.
class PartMakerMethod : public Cell {
    A_CLASS(PartMakerMethod)
public:
    struct AllowedSources {
        enum Enum : int { Any = 0, OneElement = 1 };
    };
    struct FaceOrigin {
        enum Enum : int { Unknown = 0, SourceFace = 2 };
    };
    ~PartMakerMethod() override;
    // Derived methods are registered under this base class, so that a maker finds its method
    // without knowing the kind.
    const ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }

    virtual AllowedSources::Enum getAllowedSources_() const = 0;
    virtual bool canMakePartsFromElementImpl_(const HostOrLinkElementId& source) const = 0;
    virtual kvo::Set<HostOrLinkElementId> getSourceElementIdsForDPart_(const DPartKey& key) const = 0;
    // The phases of the sources and the content of links needn't be added, as UpdateDPartsStep
    // does this itself.
    virtual void getParentsForUpdateDPartsStep_(Arr<Atom>* parents) const = 0;
    virtual bool beforeRegenAllDPartDataChecksImpl_() { return false; }  // true if no parts must be created
    // Keys and body indexes should recur from one update to the next, since isSamePart() compares
    // both to decide which element a part keeps.
    virtual OwnerArr<DPartData> regenerateAllDPartData_(GeomGenerator& generator, bool&) = 0;
    virtual void afterRegenAllDPartDataChecksImpl_() {}
    virtual HostOrLinkElementId getMaterialOfDPart_(const DPartKey&) const { return HostOrLinkElementId(); }
    virtual Arr<Atom> getMaterialChangedAtomsOfDPart_(const DPartKey&) const { return {}; }
    virtual FaceOrigin::Enum getFaceOriginByTag_(const DPartKey&, int /*faceTag*/, Pick*, int* /*sourceFace*/, int*,
                                                 int*, AString* /*description*/,
                                                 const ControlledConstDocAccess*) const {
        return FaceOrigin::Unknown;
    }
    virtual ElementId getDPartBaseLevelIdFromSourceImpl_(const DPart*) const { return ElementId(); }

protected:
    PartMakerMethod() = default;
};
