// Category-specific behaviour of instances, such as framing, columns, foundations or masses. Modules that implement a
// category derive from this class and register theirs. The defaults here do nothing.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Document/WriteAccess.h"

#include <functional>

class ADocument;
class AnalyticalModel;
class Atom;
class ControlledConstDocAccess;
class DBView;
class DBView3d;
class DBViewPlan;
class DBViewSection;
class DeletionParentsArgs;
class Element;
class FamilyInstance;
class FindNewHostArgs;
class GCurve;
class GGroup;
class GNode;
class GRep;
class GView;
class GenericCutterBase;
class GeomRef;
class NeedAutoJoinData;
class ParameterValue;
class Pick;
class RegenStep;
class RegenStepRepository;
class UpdateForDeletionArgs;

// The enumerators sit in a struct so that they need its name, as in
// SpotElevationLocation::Location0, while they still convert to int.
struct SpotElevationLocation {
    enum Enum : int {
        Location0 = 0,  // first spot elevation of category user data
        Location1 = 1,  // second spot elevation of category user data
    };
};

// Derived classes override just the hooks that their category needs, since each hook has a default
// body. Many hooks take the instance as an argument; this base class has no fields and stores no
// link to it. The neutral result differs from hook to hook: it can be false, true, null, a
// default-constructed id or an error code, so check the default before you rely on a result.
class FamInstUserData : public AObject {
    A_CLASS(FamInstUserData)
public:
    using Access = WriteAccess<FamInstUserData>;  // for functions that may change the data or the instance
    using BuildGroup = std::function<Owner<GGroup>(const DBView*, const Element*)>;

    // Pure virtual, which keeps this class abstract although the hooks have bodies. It still needs
    // its definition in the .cpp file, because the destructors of derived classes call it.
    ~FamInstUserData() override = 0;

    // ---- Regeneration -------------------------------------------------------------------------------------------
    virtual void getDetermRegenSteps(const FamilyInstance*, Arr<RegenStep*>*) const {}
    virtual void getAllAtoms(const FamilyInstance*, Arr<Atom>*) const {}
    virtual void getParents(const FamilyInstance*, Arr<Atom>*) const {}  // for the finish step
    virtual void onFinish(FamilyInstance*, OwnerArr<GGroup>&, const Access&) {}
    virtual void addAppearanceParents(const FamilyInstance*, Arr<Atom>*) const {}
    virtual void getComputeTrfParents(const FamilyInstance*, Arr<Atom>*) const {}
    // Override this together with overridesPropagateStep, which also defaults to false.
    virtual bool propagateStep(const FamilyInstance*, const Atom&, RegenStepRepository*, bool, int) const {
        return false;
    }
    virtual bool overridesPropagateStep() const { return false; }  // propagateStep is only called if this returns true
    virtual void getNonDetermPropChildren(const FamilyInstance*, kvo::Set<ElementId>*) const {}
    virtual void getDependencyParents(const FamilyInstance*, kvo::Set<ElementId>*) const {}
    // Unlike the hooks next to it, this one defaults to true, and it gets a writable document and
    // instance without an Access argument.
    virtual bool preGoodSymbol(ADocument*, FamilyInstance*) { return true; }
    virtual void postRegenUpdateIfNeeded(ADocument*, FamilyInstance*, const kvo::Set<ElementId>&, const Access&) {}
    virtual bool shouldUseRegenDependenciesForAutoJoin(const NeedAutoJoinData&) const { return false; }
    virtual void updateForAddJoinStep(ElementId, const Access&) {}
    virtual void updateForRemJoinStep(ElementId, bool, const Access&) {}
    virtual bool regenerateEvenIfIsDummy() const { return false; }
    // The default drops the value, and regenerateEvenIfIsDummy stays false. A class that supports
    // the flag must override both and store it.
    virtual void setRegenerateEvenIfIsDummy(bool, const Access&) {}

    // ---- Deletion, moving and pasting ---------------------------------------------------------------------------
    virtual void addDeletionParents(DeletionParentsArgs*, const FamilyInstance*, kvo::Set<ElementId>* /*parents*/,
                                    kvo::Set<ElementId>* /*referenced*/) const {}
    // Returns true if the data has become meaningless and should be removed.
    virtual bool updateForDeletionIfNeeded(UpdateForDeletionArgs*, FamilyInstance*,
                                           const kvo::Closure1<ElementId, bool>& /*isDeleted*/, ADocument*,
                                           const Access&) {
        // By default the data is kept, whatever is deleted. A class that stores element ids must
        // override this, or the ids of deleted elements remain in it.
        return false;
    }
    virtual void preMoveUpdateIfNeeded(ADocument*, const Arr<const Pick*>&, kvo::Set<ElementId>*, const Pick&,
                                       const Access&) {}
    virtual void checkAndDropAttachement(ElementId /*column*/, const Access&) {}
    virtual void addDesiredRefsOrDummyParentsForPasteHelper(kvo::Set<ElementId>*, bool) const {}
    virtual Err findNewHostForElementForPasteHelper(ADocument*, const kvo::Set<ElementId>&, FindNewHostArgs*,
                                                    const Access&) {
        // Success here doesn't mean that a host was found: the default leaves its arguments as
        // they are.
        return Err_Success;
    }

    // ---- Parameters ---------------------------------------------------------------------------------------------
    virtual Err listParams(const FamilyInstance*, Arr<ElementId>*) const { return Err_Success; }
    virtual void filterParams(const FamilyInstance*, Arr<ElementId>*) const {}
    // Err_NotFound if it isn't one of these parameters.
    virtual Owner<ParameterValue> getParameterValue(const FamilyInstance*, ElementId paramId) const;
    virtual Err setParameterValue(FamilyInstance*, ElementId, const ParameterValue*, const Access&) {
        // The code has the same meaning as in getParameterValue: the parameter isn't one of this
        // data's. A class that adds a parameter in listParams needs a matching branch in both
        // functions.
        return Err_NotFound;
    }
    virtual Err getParameterValueAtoms_(const FamilyInstance*, ElementId, Arr<Atom>*) const { return Err_NotFound; }
    virtual void getAtomsMappedToParameters_(const FamilyInstance*, kvo::Map<ElementId, Arr<Atom>>*) const {}
    // True by default, so a class with a read-only parameter must say so here.
    virtual bool isParameterModifiable(const FamilyInstance*, ElementId) const { return true; }

    // ---- Queries ------------------------------------------------------------------------------------------------
    virtual void add2AllMasterIds(const FamilyInstance*, kvo::Set<ElementId>*) const {}
    // The default leaves isHeld unwritten, so a caller must initialise its variable before the
    // call. The same goes for the visible flags of the graphics hooks below.
    virtual bool isTrussMember(const FamilyInstance*, bool* /*isHeld*/) const { return false; }
    virtual void getTrussMemberIds(const FamilyInstance*, kvo::Set<ElementId>&) const {}
    // Default arguments come from the static type of the call, so an override should repeat the
    // nullptr. It must also check the pointer before it writes through it.
    virtual bool useTopReference(const FamilyInstance*, double* = nullptr) const { return false; }
    virtual bool fromProjectSettings(const FamilyInstance*) const { return false; }
    virtual Err getSpotElevation(const FamilyInstance*, SpotElevationLocation::Enum, bool, double, double*) const {
        return Err_NotImplemented;
    }
    virtual void getGeomRefsFor3DSnapping(const Element*, Arr<GeomRef>&) const {}
    // The parameter is a reference to an array of exactly two GeomRefs, so the compiler rejects
    // arrays of other sizes and no count is needed.
    virtual void getGeomRefsForTempDim(const FamilyInstance*, GeomRef (&)[2]) const {}

    // ---- Graphics: returned groups are owned by the caller -------------------------------------------------------
    virtual GGroup* generatePlanGRep(const FamilyInstance*, const DBViewPlan*, bool* /*visible*/) const {
        return nullptr;
    }
    // Null means that this data supplies no group. The group comes as a raw pointer, so the caller
    // should put it into an owner at once, or it leaks if the caller returns early.
    virtual GGroup* generateSectionGRep(const FamilyInstance*, const DBViewSection*, bool* /*visible*/) const {
        return nullptr;
    }
    virtual GGroup* generateCutGRep(const FamilyInstance*, const DBView*, const GenericCutterBase*,
                                    bool* /*visible*/) const {
        return nullptr;
    }
    virtual GGroup* generate3dGRep(const FamilyInstance*, const DBView3d*, bool* /*visible*/) const { return nullptr; }
    virtual bool cutPlanGrepAtViewBottom() const { return false; }
    virtual void setGStyleIdForStructUsage(const FamilyInstance*, GNode*) const {}
    // Ownership passes through the Owner argument here, because the return value carries the
    // error. The default leaves the Owner as it was, so a curve that is already in it remains.
    virtual Err getCutStickSymbolCurve(const FamilyInstance*, const DBView*, Owner<GCurve>&) const {
        return Err_NotImplemented;
    }
    virtual Err getCurveForLeaderHelper(const FamilyInstance*, const DBView*, Owner<GCurve>&, double*, bool) const {
        return Err_NotImplemented;
    }
    // Builds the shape as fabricated. An empty function means that the view shows the normal one.
    virtual BuildGroup getBuildFabricationShapeForViewFn(const DBView*, const Element*) const { return {}; }
    virtual bool isFabricated(const FamilyInstance*) const { return false; }
    virtual bool canGRepBeSimplified(const FamilyInstance*, const DBView&, double, double&) const { return false; }

    // ---- Analysis -----------------------------------------------------------------------------------------------
    virtual AnalyticalModel* getAnalyticalModelForWrite(FamilyInstance*) { return nullptr; }
    // Goes with getAnalyticalModelForWrite: a class that overrides one needs the other too, or
    // readers and writers see different models.
    virtual const AnalyticalModel* getAnalyticalModel(const FamilyInstance*) const { return nullptr; }
    virtual ElementId getAnalyticalModelId() const { return ElementId(); }
    // The default discards the id, so getAnalyticalModelId still returns a default-constructed one
    // after the call.
    virtual void setAnalyticalModelId(ElementId) {}
    virtual Err determineInitialAnalyticalConstraints(FamilyInstance*, const Access&) { return Err_Success; }
    virtual void clearAnalyticalCurves(FamilyInstance*, const Access&) {}

    // ---- Controls -----------------------------------------------------------------------------------------------
    virtual void createLocationLineControl(ADocument*, const GView*, ElementId, ElementId, Arr<ElementId>*) const {}
    virtual void createJoinControls(ADocument*, const GView*, ElementId, ElementId, Arr<ElementId>*) const {}
    virtual bool addShapeHandles(const FamilyInstance*, GRep*) const { return false; }
    virtual bool isShapeHandlePick(const Pick&, int* index) const {
        // The index is set even though the answer is false, so a caller can't go on with an old
        // value. It may be null if only the answer matters.
        if (index)
            *index = -1;
        return false;
    }
    virtual void createShapeHandleControls(ADocument*, const GView*, ElementId, ElementId, Arr<ElementId>*) const {}
    // True by default, so a category that wants no such controls must override it. The default of
    // createLocationCurveOffsettingControls adds none by itself.
    virtual bool shouldCreateLocationCurveOffsettingControls(const ADocument*) const { return true; }
    virtual void createLocationCurveOffsettingControls(ADocument*, const GView*, ElementId, ElementId,
                                                       Arr<ElementId>*) const {}

    // ---- Called only by other modules of the application, never by this one or the host ----------------------------
    virtual bool addStickSymbolForBeamSetback(const FamilyInstance*, GGroup*, const DBView*) const { return false; }
    virtual Err determineNewAdjustments(const FamilyInstance*, const Pick*, int&, double*) const { return Err_Success; }
    virtual void finishCreatingSupportData(const Access&) {}
    virtual void getBaseAnalyticalModelParents(const FamilyInstance*, Arr<Atom>*) const {}
    virtual Err getBestSupportingElements(const ControlledConstDocAccess&, const ElementId&,
                                          kvo::Set<ElementId>*) const {
        // Unlike the Err_Success of determineNewAdjustments, this tells the caller that the
        // category has no answer. The set stays as it was.
        return Err_NotApplicable;
    }
    virtual const GeomRef* getGeomRefForDim(const Element*) const { return nullptr; }
    virtual ElementId getSubCategoryId(const FamilyInstance*) const { return ElementId(); }
    virtual Err getUpperOrLowerCurveForLeaderHelper(const FamilyInstance*, const DBView*, Owner<GCurve>&, bool, bool,
                                                    bool*) const {
        return Err_NotImplemented;
    }
    virtual bool updateAnalyticalSupport(const ControlledConstDocAccess&, ElementId&) { return false; }
    virtual bool usesTag(int /*tag*/) const { return false; }
};
