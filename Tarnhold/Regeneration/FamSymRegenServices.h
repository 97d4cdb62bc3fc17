// Helper functions shared by the preparation, execution and finish of a type's regeneration.
#pragma once

#include "Formex/GeometryEnumerations.h"
#include "Kernova/FamilyContent/FamSymHandleMgr.h"
#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "TovelDB/Transactions/FailureDefinition.h"

#include <functional>
#include <utility>

class ADocument;
class CompoundStructure;
class FailuresAccessor;
class FamSymRegenArgs;
class Family;
class FamilyParams;
class FamilySymbol;
class Plane;

// ---- References ----------------------------------------------------------------------------------------------------

// The index of the family's dummy reference that the element is or, for an in-place family, is represented by. Returns
// -1 if there is none.
int findDummyRefIndexInFamily(ElementId id, const Family* family);
int findDummyRefIndexInFamily(const ADocument* doc, ElementId id, ElementId familyId);

// Warns about cuts through elements that an in-place family doesn't list as parents of its content.
void checkCutRefsAgainstInPlaceParents(const Family* family, const FamilySymbol* type,
                                       const kvo::Set<ElementId>& inPlaceParents);

// Removes references to family members by index from the contributions, so that they aren't remapped as if they were
// element ids. The destructor restores them.
class RegenArgsRefRestorer {
public:
    explicit RegenArgsRefRestorer(FamSymRegenArgs* args);
    ~RegenArgsRefRestorer();
    RegenArgsRefRestorer(const RegenArgsRefRestorer&) = delete;
    RegenArgsRefRestorer& operator=(const RegenArgsRefRestorer&) = delete;

private:
    void exchange();
    FamSymRegenArgs* m_args;
    Arr<GeomRef> m_refPlaneRefs;
    FamSymHandleMgr m_handleMgr;
};

// ---- Ids that strict remapping doesn't change ----------------------------------------------------------------------

std::function<bool(ElementId)> isValidInCoreDocument(const ADocument* doc);
std::function<bool(ElementId)> isCoreIdOf(const ADocument* doc);

bool hasInvalidElement(const ADocument* doc, const kvo::Set<ElementId>& ids);
// Whether the face already has a different material.
bool conflictsWithMaterialMap(const kvo::Map<int, ElementId>& materials, const std::pair<const int, ElementId>& entry);

// ---- Graphics ------------------------------------------------------------------------------------------------------

// How the notes of an annotation family behave when its instances are rotated. Outputs may be null.
void decodeTextRotationMode(TextRotationMode::Enum mode, bool* movesOrigin, bool* rotates = nullptr,
                            bool* isPerNote = nullptr, bool* mirrors = nullptr, bool* staysReadable = nullptr);

// If there is no closure plane, returns the default: through the origin, facing along Y.
void getClosurePlaneOrDefault(const Plane* plane, Plane* out);
// Whether the layers outside a host's core wrap round an opening.
bool hostLayersNeedClosure(const CompoundStructure& structure, bool force, bool forceToo);
// The tag of the preview dimension driven by a parameter.
int paramIdToPreviewTag(ElementId paramId);
void warnGetBBoxStatusNotHandled();  // only the first time

// ---- Failures ------------------------------------------------------------------------------------------------------

// Records the texts of all pending failures of one severity.
void recordFailureTexts(const FailuresAccessor& failures, FailureSeverity::Enum severity, Arr<AString>* texts);

// For in-place types: after the transaction, passes the new handles to the family and its instance.
void postResetGeomRefHandles(FamilySymbol* type, const FamilyParams& handles);
