// Determines how the copies of an ElementCutting fit into a target: which levels, views and planes replace the ones
// they depend on, and where they are moved. The family module creates most environments; see newCuttingEnvironment.
#pragma once

#include "Formex/GeometryEnumerations.h"
#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/WeakPointer.h"
#include "TovelDB/Copying/CopyingEnumerations.h"
#include "TovelDB/Pasting/PasteArguments.h"
#include "TovelDB/Views/DBView.h"

class ADocument;
class Element;
class ParentMappingForPaste;
class Trf;

class CuttingEnvironment : public AObject {
    A_CLASS(CuttingEnvironment)
public:
    // The replacement for the sketch plane of the cut elements.
    virtual ElementId getSketchPlaneIdForPaste(ADocument* doc, const DBView* view) const = 0;
    // Performs the whole paste: creates the elements and moves them to their position. Each kind of environment ignores
    // options that it doesn't need. `trf` moves the copies; `viewTrf` is stored with it. Both outputs may be null.
    virtual Err doInitialPasteWithTrf(ADocument* doc, WeakPointer<DBView> view, double* point,
                                      ClipboardType::Enum clipboard, bool mayCreateLevels,
                                      const kvo::Map<ElementId, ElementId>* initialIds, const PreservationFlags& flags,
                                      const Trf& trf, const Trf& viewTrf, ElementId sketchPlaneId,
                                      const CopyPasteOptions& options, Arr<ElementId>* pastedIds,
                                      kvo::Map<ElementId, ElementId>* newToOld) = 0;
    virtual Err finishPaste(ADocument* doc, const DBView* view) = 0;
    // A suggested position for the copies if the user doesn't choose one. Err_NotApplicable if there is none.
    virtual Err suggestedOrigin(Trf* trf) const = 0;
    virtual Err mapParents(ADocument* doc, const DBView* view, bool mayCreateLevels, ElementId sketchPlaneId,
                           const kvo::Set<ElementId>& parents, ParentMappingForPaste* mapping) = 0;
    virtual Err moveToNewPlane(ADocument* doc, const DBView* view, const Trf& trf) = 0;
    virtual Err doTranslationIfAny(ADocument* doc, const DBView* view, bool) = 0;
    virtual void setLevelId(ElementId levelId) = 0;

protected:
    // The type and plane of the view that all cut elements belong to. Each output may be null; Err_Failure if there is
    // no such view.
    virtual Err getViewTypeAndPlane(ViewType::Enum* type, double* origin, double* horizontal, double* vertical,
                                    double* project) const = 0;
};

// Input for creating an environment.
struct CuttingEnvRequest {
    const kvo::Set<ElementId>* ignoredParents = nullptr;  // parents to leave alone
    unsigned retryPass = 0;                               // set for the second attempt, after more elements were cut
    bool symbolCut = false;                               // types are copied on their own, not with instances
    kvo::Map<ElementId, kvo::Set<ElementId>>* sketchParentMap = nullptr;
};
