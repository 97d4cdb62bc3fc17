// How an element behaves in a family: what it contributes to the family's types, which changes are allowed, and how its
// copies in other documents follow it. Element::getFamilyHelper returns null if the element can't be in a family. The
// defaults return false, nothing or an invalid id.
#pragma once

#include "Formex/GeometryEnumerations.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"

class ADocument;
class Atom;
class DBView;
class Element;
class FailureDefinitionId;
class FamElemVisibility;
class FamSymDepObj;
class FamSymRegenArgs;
class FamSymRegenData;
class FamilyParams;
class ForeignElemRef;
class GeomRef;
class GeomRefExpr;
class GeometryBender;
class ParamExpr;
class XYZ;

class FamilyHelper {
public:
    struct BendBehavior {
        enum Enum : int {
            Unknown = 0,       // skipped, because there is no type or family to check
            NotBent = 1,       // left straight, and a failure is posted
            FailsToBend = 2,   // the whole type can't be bent
            ViewSpecific = 3,  // either of the above, depending on the element's view
            Bendable = 4,      // bent with the family
            ControlIcon = 5,
        };
    };

    virtual ~FamilyHelper() = default;

    // ---- Appearance in the family's types ------------------------------------------------------------------------
    virtual FamElemVisType::Enum getVisType() const { return FamElemVisType::None; }
    virtual FamElemVisibility getFamElemVisibility() const;
    virtual void setFamElemVisibility(const FamElemVisibility&, bool) {}
    virtual Err getPlaneNorm(double (&)[3]) const { return Err_Failure; }  // for planar elements
    virtual bool isNeverCutInPlanOrRCPViews() const { return false; }
    virtual bool supportsVisibleProperty() const { return false; }
    virtual bool isUserCreated() const { return false; }
    // Whether the element uses a nested type without keeping it active.
    virtual bool dontActivateParentSymbols() const { return false; }
    virtual Err setCategoryId(ElementId) { return Err_Failure; }

    // ---- Saving the family as a separate document ----------------------------------------------------------------
    virtual void addDeletionParentsToIgnoreForFamSave(kvo::Set<ElementId>*) const {}
    virtual void updateAfterCopyForFamSave(bool) {}

    // ---- Regeneration of a type ----------------------------------------------------------------------------------
    virtual void addFamSymGStepParentAtoms(const FamilyParams*, Arr<Atom>* atoms) const;
    // Err_Skipped: the element is left out. Err_NotApplicable: it has no geometry. Other errors stop the regeneration.
    virtual Err generateModelGNodes4FamSym(FamSymRegenArgs*) { return Err_NotApplicable; }
    virtual Owner<FamSymRegenData> createFamSymRegenData(FamSymRegenArgs*) const;
    virtual bool contributesToFamSym() const { return getVisType() != FamElemVisType::None; }
    virtual bool isSharedFamilyRelated() const { return false; }
    virtual bool skipMyParentInFamilySort(ElementId /*parent*/) const { return false; }
    virtual BendBehavior::Enum shouldBendInFamSym(const GeometryBender*, FailureDefinitionId*) const {
        return BendBehavior::Unknown;
    }

    // ---- Editing -------------------------------------------------------------------------------------------------
    virtual bool allowFamilyChange() const { return true; }
    virtual bool allowTypeChange() const { return true; }

    // ---- Constraints within the element, for the dimension driver ------------------------------------------------
    // Err_Success if a reference of the family corresponds to the given one in this direction.
    virtual Err getRelatedInternalRef(const GeomRef&, const double* /*direction*/, GeomRef*) const {
        return Err_Failure;
    }
    virtual Err getInternalRefConstraints(const kvo::Map<GeomRef, Arr<XYZ>>&, Arr<GeomRefExpr>*) const {
        return Err_Success;
    }
    virtual Err getInternalParamConstraints(Arr<std::pair<GeomRefExpr, ParamExpr>>*) const { return Err_Success; }
    virtual void getParamAtoms(ElementId /*paramId*/, Arr<Atom>*) const {}
    virtual void getInternalFixedRefs(kvo::Set<GeomRef>*) const {}
    virtual Err evalRefAlongDir(const GeomRef&, const double (&)[3], XYZ* /*point*/, Arr<Atom>* /*parents*/) const {
        return Err_Failure;
    }

    virtual ElementId getFamilyIdForEditing() const { return ElementId(); }
    virtual bool structFramingIsBeam() const { return false; }
    virtual OwnerArr<FamSymDepObj> getFamSymDepObjs() const;

    // ---- Synchronising copies with their original in another document --------------------------------------------
    virtual void addSyncToOriginalParents(Arr<ElementId>*) const {}
    virtual void syncToOriginalElem(const ADocument* /*source*/, ElementId, const kvo::Map<ElementId, ForeignElemRef>&,
                                    ADocument* /*target*/, kvo::Map<ElementId, ForeignElemRef>*, kvo::Set<ElementId>*) {
    }

    // ---- Nested instances ---------------------------------------------------------------------------------------
    // For annotations that aren't in the plane of their element, which would be an error. Does nothing, because there
    // are none.
    static void postErrIfHeadOnElemHasBadNormal(const Element*) {}
    // Does nothing, because bending doesn't change the visibility of elements.
    static void adjustVisibilityForBending(const GeometryBender*, FamElemVisibility*) {}

    // ---- Common to all elements ----------------------------------------------------------------------------------
    // Call this when the set of an element's parameters may have changed; removes the bindings of missing ones.
    static void onPossibleListParamChange(Element* element, bool);
    // View-specific elements, such as detail lines, aren't bent with a type.
    static bool isNonBendableViewSpecific(const Element* element);
};
