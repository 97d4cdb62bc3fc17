// The interface to structure for other modules. The most recently created object is active; when it is destroyed, the
// previous one takes over.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/VecOps.h"

class ADocument;
class AnalyticalModel;
class Atom;
class CopyWatchProperties;
class DBView;
class Element;
class EndInfo;
class FamInstUserData;
class TrimExtendAdapter;

class DLLAccess_Trussel {
public:
    DLLAccess_Trussel() : m_previous(s_pInstance) { s_pInstance = this; }
    virtual ~DLLAccess_Trussel() { s_pInstance = m_previous; }
    DLLAccess_Trussel(const DLLAccess_Trussel&) = delete;
    static DLLAccess_Trussel& getInstance() { return *s_pInstance; }

    // ---- Types
    virtual void onTypeCreated(Element* /*type*/) {}  // called for every new column and framing type
    // The cross-section of a type, which is stored with the type. Returns a copy, or null. Setting null removes it.
    virtual Owner<AObject> getStructuralSection(const ADocument* doc, ElementId typeId) const;
    virtual void setStructuralSection(ADocument* doc, ElementId typeId, const AObject* section);

    // ---- Additional data of framing, columns and foundations; the caller owns the objects
    virtual FamInstUserData* createFramingUserData(Element* /*instance*/) { return nullptr; }
    virtual FamInstUserData* createColumnUserData(Element* /*instance*/) { return nullptr; }
    virtual FamInstUserData* createFoundationUserData(Element* /*instance*/) { return nullptr; }
    virtual bool isFramingUserData(const FamInstUserData*) const { return false; }
    virtual bool isColumnUserData(const FamInstUserData*) const { return false; }
    virtual bool isFoundationUserData(const FamInstUserData*) const { return false; }

    // ---- Order at a joint: the primary member continues through it
    virtual bool isPrimaryAtEnd(const Element*, int /*end*/, bool = true) const { return false; }
    // An order set by the user is kept when the joint is recreated.
    virtual void makePrimaryAtEnd(Element*, int /*end*/, bool /*byUser*/ = true) {}
    virtual void makeSecondaryAtEnd(Element*, int /*end*/, bool /*byUser*/ = true) {}
    virtual void updateColumn(Element*) {}  // called before the order at its ends is determined

    // ---- Beam systems and trusses
    virtual bool placesItself(const Element*) const { return false; }  // its position is determined by its system
    virtual bool isTrussOwner(const Element*) const { return false; }
    virtual bool isStructuralHost(const Element*) const { return false; }
    virtual bool isMemberOfHost(const Element* /*host*/, ElementId) const { return false; }
    virtual bool isJoistSystemBeam(const Element*, bool* /*isHeld*/) const { return false; }
    virtual bool isMemberOfSystem(const Element*) const { return false; }
    virtual void releaseFromSystem(Element*, int /*end*/) {}  // -1: both ends
    virtual void setBeamSystemMemberLocked(Element* /*system*/, ElementId, bool /*lock*/) {}
    virtual void setTrussMemberLocked(Element* /*truss*/, ElementId, bool /*lock*/) {}

    // ---- Automatic curve joins
    virtual bool joinsItself(const Element*) const { return false; }
    virtual void joinToColumn(ADocument*, Element*, Element* /*column*/, kvo::Set<EndInfo>* /*joined*/,
                              bool* /*changed*/) {}
    virtual bool isCurveElement(const Element*) const { return false; }
    virtual bool getPlaneOfCurveElement(const Element*, XYZOut /*normal*/, XYZOut /*origin*/) const { return false; }

    // ---- Mitres
    // Both ends must be joined. They share the corner, and both lead, until one of them is made primary or secondary.
    virtual Err makeMiter(Element* /*member*/, int /*end*/, Element* /*other*/, int /*otherEnd*/) {
        return Err_NotApplicable;
    }
    virtual bool isMiterCandidate(const Element*, int /*end*/, bool = true) const { return false; }
    virtual bool usesLogicalJoins(const Element* /*joined*/) const { return false; }
    // The corners between two leading members.
    virtual Err computeMiter(const Element* member, int end, const Element* other, int otherEnd,
                             Arr<XYZ>* points) const;

    // ---- Slanted columns
    virtual Err isColumnStyleAllowed(const Element*, int* answer) const {  // whether it may be slanted; -1 if not
        *answer = -1;
        return Err_NotApplicable;
    }
    virtual bool isEndCutSquare(const Element*, int /*end*/) const { return false; }
    virtual void onColumnConverted(Element*, int /*end*/) {}  // -1: both ends
    virtual void notifyColumnAttached(Element*) {}
    // Adds the steps that cut off the ends of a new slanted column; non-zero on failure.
    virtual int addColumnEndCell(Element* /*column*/) { return 0; }
    virtual Err removeColumnTrimCell(Element* /*column*/) { return Err_Success; }
    // The end plane of the column. The flags are only changed if the column is cut differently, or if a failure was
    // already posted.
    virtual Err getColumnEndPlane(const Element* /*column*/, int /*end*/, XYZOut /*normal*/, XYZOut /*origin*/,
                                  bool* /*cuts*/, bool* /*hasFailed*/) const {
        return Err_NotApplicable;
    }
    virtual Err cutColumnEnd(Element* /*column*/, int /*end*/, bool /*cuts*/, bool* /*didNothing*/) {
        return Err_Success;
    }

    // ---- Controls, owned by the caller
    virtual bool hidesControls(const ADocument*) const { return false; }
    // At an end (0, 1), at the midpoint of an arc (2), or at a quarter point of a closed curve (3 to 6).
    virtual Element* createEndControl(ADocument*, ElementId /*instance*/, int /*place*/) { return nullptr; }
    virtual Element* createDragControl(ADocument*, const DBView*, ElementId /*instance*/, int /*tag*/) {
        return nullptr;
    }
    virtual Element* createSizedControl(ADocument*, ElementId /*instance*/, double /*size*/) { return nullptr; }
    virtual TrimExtendAdapter* createTrimExtendAdapter(const Element* member) const;
    virtual TrimExtendAdapter* createTrimExtendAdapterFw(Element* member) const;

    // ---- Changes to members
    virtual bool fixesJustification(const Element*) const { return false; }
    virtual void onMemberReplaced(Element* /*old*/, Element* /*by*/) {}
    virtual void onMemberAboutToSplit(ADocument*, Element*) {}
    virtual void onMemberSplit(ADocument*, Element*, Element* /*copy*/) {}
    virtual void updateForDeletion(Element*, const kvo::Closure1<ElementId, bool>& /*isDeleted*/) {}
    virtual bool isConstChild(const Element*, const Atom&) const { return false; }
    virtual void setBeamEndExtended(Element*, int /*end*/, bool) {}
    virtual void updateBeamEnd(Element*, int /*end*/) {}

    // ---- Analysis and links
    virtual void addAnalyticalCell(AnalyticalModel*) {}
    virtual Err getAnalyticalOrderParents(const Element*, kvo::Set<ElementId>*) const { return Err_NotApplicable; }

private:
    static DLLAccess_Trussel* s_pInstance;
    DLLAccess_Trussel* m_previous;
};
