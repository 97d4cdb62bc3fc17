// Small questions that preparing, executing and finishing a type regeneration share with other sources.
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

// Which placeholder of the family the element is, or stands for in an in-place family; -1 when it is none.
int findDummyRefIndexInFamily(ElementId id, const Family* family);
int findDummyRefIndexInFamily(const ADocument* doc, ElementId id, ElementId familyId);

// Warns of cuts through something that an in-place family does not name as a parent of its content.
void checkCutRefsAgainstInPlaceParents(const Family* family, const FamilySymbol* type,
                                       const kvo::Set<ElementId>& inPlaceParents);

// Takes out of the contributions the references that name members of the family by their index, so that nobody re-aims
// them as ids of elements. Its end puts them back.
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

// ---- Ids that strict remapping leaves alone ------------------------------------------------------------------------

std::function<bool(ElementId)> isValidInCoreDocument(const ADocument* doc);
std::function<bool(ElementId)> isCoreIdOf(const ADocument* doc);

bool hasInvalidElement(const ADocument* doc, const kvo::Set<ElementId>& ids);
// Whether the face has another material already.
bool conflictsWithMaterialMap(const kvo::Map<int, ElementId>& materials, const std::pair<const int, ElementId>& entry);

// ---- Graphics ------------------------------------------------------------------------------------------------------

// What the notes of an annotation family do with its instances. Each output may be null.
void decodeTextRotationMode(TextRotationMode::Enum mode, bool* movesOrigin, bool* rotates = nullptr,
                            bool* isPerNote = nullptr, bool* mirrors = nullptr, bool* staysReadable = nullptr);

// Without a closure plane the layers of a host end at the plane through the origin that faces along Y.
void getClosurePlaneOrDefault(const Plane* plane, Plane* out);
// Whether the layers at the sides of a host's core are drawn around an opening.
bool hostLayersNeedClosure(const CompoundStructure& structure, bool force, bool forceToo);
// The tag of the preview dimension that a parameter drives.
int paramIdToPreviewTag(ElementId paramId);
void warnGetBBoxStatusNotHandled();  // once

// ---- Failures ------------------------------------------------------------------------------------------------------

// Keeps the texts of the waiting failures of one severity.
void recordFailureTexts(const FailuresAccessor& failures, FailureSeverity::Enum severity, Arr<AString>* texts);

// After the transaction the family of an in-place type, and its instance, get the handles that the run has found.
void postResetGeomRefHandles(FamilySymbol* type, const FamilyParams& handles);
