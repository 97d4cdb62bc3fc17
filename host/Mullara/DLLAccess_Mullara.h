// Curtain grids, as other modules reach them. The last object made answers; its end brings the one before it back.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Transactions/FailureDefinition.h"

class ADocument;
class Atom;
class Element;
class Family;
class FamilyRef;
class FamilySymbol;
class GCurve;
class Pick;
class RegenStep;
class Trf;

class DLLAccess_Mullara {
public:
    DLLAccess_Mullara() : m_previous(s_pInstance) { s_pInstance = this; }
    virtual ~DLLAccess_Mullara() { s_pInstance = m_previous; }
    DLLAccess_Mullara(const DLLAccess_Mullara&) = delete;
    static DLLAccess_Mullara& getInstance() { return *s_pInstance; }

    // ---- Types
    // New types of families that curtain grids place; the caller owns them. Null: an ordinary type will do.
    virtual FamilySymbol* createCurtainPanelType(const Family*) const { return nullptr; }
    virtual FamilySymbol* createMullionType(const Family*) const { return nullptr; }
    virtual bool isCurtainPanelType(const Element* /*type*/) const { return false; }
    virtual bool isReservedPanelType(const Element* /*type*/) const { return false; }  // users cannot choose it
    virtual bool isMullionType(const Element* /*type*/) const { return false; }
    virtual bool isCornerMullionType(const Element* /*type*/) const { return false; }
    virtual bool isMullionTypeWithoutProfile(const Element* /*type*/) const { return false; }
    virtual ElementId getProfileTypeId(const Element* /*mullionType*/) const { return ElementId(); }
    // How far a mullion's profile lies beside its line; false when it lies on it.
    virtual bool getProfileOffset(const Element* /*mullionType*/, double* /*across*/, double* /*along*/) const {
        return false;
    }
    // A change of type goes on only when the grid is ready. It may name another type, or none and why.
    virtual bool isReadyForTypeChoice(const ADocument*, const Element* /*instance*/, ElementId) const { return true; }
    virtual Element* getTypeForChange(Element* /*instance*/, Element* target, ElementId* /*grid*/,
                                      FailureDefinitionId* /*failure*/) const {
        return target;
    }
    virtual void onTypeChanged(Element* /*instance*/, ElementId /*grid*/, ElementId* /*extra*/) {}
    virtual void onTypeUsed(const Element* /*type*/, ElementId /*instance*/) {}

    // ---- Where panels and mullions stand
    virtual bool computesTrf(const Element* /*instance*/) const { return false; }
    virtual Err computeTrf(const Element* /*instance*/, Trf*, Arr<Atom>* /*parents*/) const {
        return Err_NotApplicable;
    }
    // A panel in a cell: the grid knows its origin and its X axis. With an array it names what these depend on.
    virtual bool placesInGridCell(const Element* /*instance*/) const { return false; }
    virtual Err getGridCellAxis(const Element* /*instance*/, XYZOut /*origin*/, XYZOut /*x*/,
                                Arr<Atom>* /*parents*/) const {
        return Err_NotApplicable;
    }
    virtual bool isFlipped(const Element* /*instance*/) const { return false; }
    virtual bool hasMirroredHand(const Element* /*instance*/) const { return false; }
    virtual Err moveMullion(Element*, const double* /*vector*/, Arr<Atom>* /*atoms*/) { return Err_Success; }
    virtual bool shouldSuppressMullionTrf(const Element*, const Arr<Pick>& /*moved*/, const Pick&) const {
        return false;
    }
    virtual bool getPanelSize(const Element*, double* /*width*/, double* /*height*/) const { return false; }

    // ---- Who belongs to a grid
    virtual bool isGridMember(const Element*) const { return false; }
    virtual bool isGridHeldPanel(const Element*) const { return false; }
    virtual bool isControlledByCurtainGrid(const Element*, bool* /*flag*/) const { return false; }
    virtual ElementId getPanelCarrierId(const Element* /*hostPanel*/) const { return ElementId(); }
    virtual RegenStep* createRegenStep(ElementId /*instance*/) const { return nullptr; }  // the caller's
    virtual Err makeConsistent(ADocument*, Element* /*instance*/) { return Err_Success; }

    // ---- References of panels and mullions
    virtual bool isPanelRef(const FamilyRef*) const { return false; }
    virtual bool isMullionRef(const FamilyRef*) const { return false; }
    virtual bool mustExist(const Element* /*host*/, const FamilyRef*) const { return false; }
    virtual bool isHidden(const ADocument*, const FamilyRef*) const { return false; }
    virtual ElementId getHostOfRef(const FamilyRef*) const { return ElementId(); }
    virtual ElementId getElementOfRef(const FamilyRef*) const { return ElementId(); }
    virtual int getGridTagOfPanelRef(const FamilyRef*) const { return -1; }
    virtual int getGridTagOfMullionRef(const FamilyRef*) const { return -1; }
    virtual const FamilyRef* getMullionFamRef(const Element*) const { return nullptr; }
    virtual int getMullionGridLine(const FamilyRef*) const { return -1; }
    virtual int getPanelGridLine(const FamilyRef*, bool /*isConstV*/) const { return -1; }
    virtual int getMullionEdge(int* /*segment*/, ElementId /*instance*/, int, int* /*tag*/) const { return -1; }
    virtual bool updateForDeletion(FamilyRef*, const kvo::Closure1<ElementId, bool>& /*isDeleted*/, ADocument*,
                                   ElementId /*instance*/) {
        return false;
    }
    virtual const GCurve* getProfileCurve(const FamilyRef*) const { return nullptr; }
    virtual double getProfileAngle(const FamilyRef*) const { return 0.0; }

private:
    static DLLAccess_Mullara* s_pInstance;
    DLLAccess_Mullara* m_previous;
};
