// An element's part in a family: what it contributes to the family's types, how it may change there, and how a copy of
// it in another document keeps up with the original. Element::getFamilyHelper returns one, or null for an element that
// takes no part. The defaults answer no, nothing or the invalid id.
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
            Unknown = 0,       // left out: no type or family to judge
            NotBent = 1,       // left unbent, with a failure
            FailsToBend = 2,   // the type cannot be bent
            ViewSpecific = 3,  // left unbent, or the type cannot be bent, as the element's view decides
            Bendable = 4,      // bent with the family
            ControlIcon = 5,
        };
    };

    virtual ~FamilyHelper() = default;

    // ---- How the element is seen in the family's types -----------------------------------------------------------
    virtual FamElemVisType::Enum getVisType() const { return FamElemVisType::None; }
    virtual FamElemVisibility getFamElemVisibility() const;
    virtual void setFamElemVisibility(const FamElemVisibility&, bool) {}
    virtual Err getPlaneNorm(double (&)[3]) const { return Err_Failure; }  // of a planar element
    virtual bool isNeverCutInPlanOrRCPViews() const { return false; }
    virtual bool supportsVisibleProperty() const { return false; }
    virtual bool isUserCreated() const { return false; }
    // An element that uses a nested type without keeping it active.
    virtual bool dontActivateParentSymbols() const { return false; }
    virtual Err setCategoryId(ElementId) { return Err_Failure; }

    // ---- Saving the family into a document of its own ------------------------------------------------------------
    virtual void addDeletionParentsToIgnoreForFamSave(kvo::Set<ElementId>*) const {}
    virtual void updateAfterCopyForFamSave(bool) {}

    // ---- Regeneration of a type ----------------------------------------------------------------------------------
    virtual void addFamSymGStepParentAtoms(const FamilyParams*, Arr<Atom>* atoms) const;
    // Err_Skipped: the element is left out. Err_NotApplicable: it contributes nothing. Others end the regeneration.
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

    // ---- Constraints inside the element, for the dimension driver ------------------------------------------------
    // Err_Success when a reference of the family stands for the given one along the direction.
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

    // ---- A copy in another document and its original -------------------------------------------------------------
    virtual void addSyncToOriginalParents(Arr<ElementId>*) const {}
    virtual void syncToOriginalElem(const ADocument* /*source*/, ElementId, const kvo::Map<ElementId, ForeignElemRef>&,
                                    ADocument* /*target*/, kvo::Map<ElementId, ForeignElemRef>*, kvo::Set<ElementId>*) {
    }

    // ---- Nested instances ---------------------------------------------------------------------------------------
    // Posts an error when the element carries an annotation that does not lie in its plane. The base finds none.
    static void postErrIfHeadOnElemHasBadNormal(const Element*) {}
    // What an element shows of itself in a type that is bent: the same as in one that is not.
    static void adjustVisibilityForBending(const GeometryBender*, FamElemVisibility*) {}

    // ---- For all elements ----------------------------------------------------------------------------------------
    // After the parameters that an element lists may have changed: what it has no more follows nothing from now on.
    static void onPossibleListParamChange(Element* element, bool);
    // View-specific elements, such as detail lines, do not bend with a type.
    static bool isNonBendableViewSpecific(const Element* element);
};
