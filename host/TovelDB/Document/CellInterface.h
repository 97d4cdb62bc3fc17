// Cells extend elements with data and behaviour. The base Element forwards regeneration, deletion, parameters and so on
// to its cells. Cells in an element's list derive from Cell; those that it stores in separate members, such as its
// curve driver, derive from CellInterface.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/TrueFalseMaybe.h"
#include "TovelDB/Document/Atom.h"

class ADocument;
class CellInterface;
class DBView;
class DeletionParentsArgs;
class DependencySets;
class Element;
class FailureMessage;
class GRep;
class ParameterValue;
class RegenStep;
class RegenStepRepository;
class UpdateForDeletionArgs;

// Visits the cells that are embedded in other cells.
class CellInterfaceVisitor {
public:
    virtual ~CellInterfaceVisitor() = default;
    virtual void visit(const CellInterface& cell) = 0;
    bool isStopped() const { return m_isStopped; }
    void stop() { m_isStopped = true; }

private:
    bool m_isStopped = false;
};

// Required for writing to a cell.
class DataAccessToken {
public:
    explicit DataAccessToken(Element* element) : m_element(element) {}
    void preTouchElement() const;

private:
    Element* m_element;
};

class CellInterface : public AObject {
    A_CLASS(CellInterface)
public:
    CellInterface() = default;
    ~CellInterface() override;

    // ---- The element of the cell; null if it belongs to none -----------------------------------------------------
    Element* getElement_() const { return m_pElement; }
    void setElement_(Element* element) { m_pElement = element; }
    ElementId ownerId() const;
    ADocument* getDocument_() const;
    Element* getOtherElement_(ElementId id) const;
    DataAccessToken getDataAccessToken() const { return DataAccessToken(m_pElement); }
    void preTouchElement() const { getDataAccessToken().preTouchElement(); }

    // ---- Deletion and copying -----------------------------------------------------------------------------------
    virtual void addDeletionParents(const Element*, DeletionParentsArgs*, kvo::Set<ElementId>* /*parents*/,
                                    DependencySets*, kvo::Set<ElementId>* /*referenced*/) const {}
    // True if the cell no longer has a purpose and should be removed.
    virtual bool updateForDeletion(Element*, UpdateForDeletionArgs*, const kvo::Closure1<ElementId, bool>&,
                                   ADocument*) {
        return false;
    }
    virtual void onMakePermanent(Element*, ADocument*) {}
    virtual void addCopyChildren(const Element*, DeletionParentsArgs*, kvo::Set<ElementId>*,
                                 const kvo::Set<ElementId>&) const {}
    virtual void getAllMasterIds(const Element*, kvo::Set<ElementId>*) const {}

    // ---- Regeneration -------------------------------------------------------------------------------------------
    virtual void getDetermRegenSteps(const Element*, Arr<RegenStep*>*) const {}
    virtual void getAllAtoms(const Element*, Arr<Atom>*) const {}
    virtual bool propagateStep(const Element*, const Atom&, RegenStepRepository*, bool, int) const { return false; }
    virtual void getNonDetermPropChildren(const Element*, kvo::Set<ElementId>*) const {}
    virtual void getDependencyParents(const Element*, kvo::Set<ElementId>*) const {}
    virtual void addAppearanceParents(const Element*, Arr<Atom>*) const {}
    virtual void addFinishParents(const Element*, Arr<Atom>*) const {}
    virtual Err onFinishStep(Element*) { return Err_Success; }
    virtual void visitEmbeddedCells(CellInterfaceVisitor&) const {}
    virtual bool existingElemIsValidInDocumentProtectedVirtual() const { return true; }

    // ---- Parameters: Err_NotFound means that the cell doesn't have the parameter ------------------------------
    void listParams(Arr<ElementId>* ids) const { listParams_(ids); }
    virtual void listParams_(Arr<ElementId>*) const {}
    virtual void listAdditionalParamsToCopy_(Arr<ElementId>*) const {}
    virtual void listAllParams_(Arr<ElementId>* ids) const { listParams_(ids); }
    virtual Owner<ParameterValue> getParameterValue_(ElementId paramId) const;  // null if the cell doesn't have it
    virtual Owner<ParameterValue> getOrRequestParamValueImpl_(ElementId paramId) const;
    virtual Err setParameterValue_(ElementId, const ParameterValue*) { return Err_NotFound; }
    virtual Err getParameterValueAtoms_(ElementId, Arr<Atom>*) const { return Err_NotFound; }
    virtual TrueFalseMaybe isValidParameterValue_(ElementId paramId, const ParameterValue* value,
                                                  Owner<FailureMessage>* failure) const;
    virtual TrueFalseMaybe isParameterModifiable_(ElementId paramId) const;
    virtual bool paramNeedsRegenToUpdateOtherParams_(ElementId) const { return false; }
    virtual void getAtomsMappedToParameters_(kvo::Map<ElementId, Arr<Atom>>*) const {}

    virtual Err postRegenCheck_(ADocument*, const kvo::Set<ElementId>&) { return Err_Success; }

private:
    Element* m_pElement = nullptr;
};

class Cell : public CellInterface {
    A_CLASS(Cell)
public:
    ~Cell() override;
    // Cells are sorted by key. Within a key, compareVirtual decides, then the order in which they were added.
    virtual int getCellSortKeyVirtual() const { return 0; }
    virtual int compareVirtual(const Cell*) const { return 0; }
    // The class of which an element can have only one cell; null if several are allowed.
    virtual const ARuntimeClass* getUniqueCellClassVirtual() const { return nullptr; }
};
