// Says how copies of one cut find their place in a target: what stands there for the levels, views and planes that they
// depend on, and where they are moved. The family module makes most environments; see newCuttingEnvironment.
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
    // What takes the place of the plane on which the cut was drawn.
    virtual ElementId getSketchPlaneIdForPaste(ADocument* doc, const DBView* view) const = 0;
    // The whole paste: new elements, moved to where they belong. Options that a kind of environment does not need it
    // passes over. The first transform moves the copies; that of the view is kept with it. Both outputs may be null.
    virtual Err doInitialPasteWithTrf(ADocument* doc, WeakPointer<DBView> view, double* point,
                                      ClipboardType::Enum clipboard, bool mayCreateLevels,
                                      const kvo::Map<ElementId, ElementId>* initialIds, const PreservationFlags& flags,
                                      const Trf& trf, const Trf& viewTrf, ElementId sketchPlaneId,
                                      const CopyPasteOptions& options, Arr<ElementId>* pastedIds,
                                      kvo::Map<ElementId, ElementId>* newToOld) = 0;
    virtual Err finishPaste(ADocument* doc, const DBView* view) = 0;
    // Where copies would best go, without any choice of the user. Err_NotApplicable: it has no idea.
    virtual Err suggestedOrigin(Trf* trf) const = 0;
    virtual Err mapParents(ADocument* doc, const DBView* view, bool mayCreateLevels, ElementId sketchPlaneId,
                           const kvo::Set<ElementId>& parents, ParentMappingForPaste* mapping) = 0;
    virtual Err moveToNewPlane(ADocument* doc, const DBView* view, const Trf& trf) = 0;
    virtual Err doTranslationIfAny(ADocument* doc, const DBView* view, bool) = 0;
    virtual void setLevelId(ElementId levelId) = 0;

protected:
    // Of the view that all of the cut belongs to. Each output may be null; Err_Failure when there is no such view.
    virtual Err getViewTypeAndPlane(ViewType::Enum* type, double* origin, double* horizontal, double* vertical,
                                    double* project) const = 0;
};

// With what the module makes an environment.
struct CuttingEnvRequest {
    const kvo::Set<ElementId>* ignoredParents = nullptr;  // these are left alone
    unsigned retryPass = 0;                               // the cut was widened as asked, and this is the next try
    bool symbolCut = false;                               // types are copied for their own sake
    kvo::Map<ElementId, kvo::Set<ElementId>>* sketchParentMap = nullptr;
};
