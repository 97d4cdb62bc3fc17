// Families whose instances are placed by points of their own, one after the other. The owner family of a document lists
// its adaptive elements in one cell; a loaded family keeps what instances need of them in another.
//
// While a family has no placement points, it has one base point at its origin, with the number 0.
#pragma once

#include "Kernova/FamilyContent/AdaptiveData.h"
#include "TovelDB/Document/CellInterface.h"

class ControlledConstDocAccess;
class ElementType;
class GeomRef;

class AdaptiveLoadedFamBaseCell : public Cell {
    A_CLASS(AdaptiveLoadedFamBaseCell)
public:
    // Where the elements stand in the family as it was drawn.
    Err getAUIDToAdaptiveGeomDataMap(AdaptiveGeomDataMap* map) const;
    // By number: the place 0 belongs to the base point, and without one it is invalid. What is left over at the end is
    // invalid too, so there is one entry more than elements. Also the number of placement points.
    Err getElementPlacementOrder(Arr<AUID>* order, int* numPlacementPoints) const;
    int numElementsInCell() const { return m_data.size(); }
    const OwnerArr<AdaptiveElementData>& getData() const { return m_data; }
    const ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }
    void fieldsReplaced_() override;

private:
    friend class AdaptiveOwnerFamBaseCell;
    AdaptiveLoadedFamBaseCell() = default;

    OwnerArr<AdaptiveElementData> m_data;  // in the order of getFamAUIDs
    AdaptiveGeomDataMap m_geomData;
};

// By element id. Those that ask for one element answer -1, 0 or false for others, and those that change it fail with
// Err_InvalidInput.
class AdaptiveOwnerFamBaseCell : public Cell {
    A_CLASS(AdaptiveOwnerFamBaseCell)
public:
    AdaptiveOwnerFamBaseCell() = default;
    Arr<ElementId> getElementIds() const;  // placement points by number, then shape handles
    void clearElementIds();                // the points become plain ones
    const OwnerArr<AdaptiveElementData>& getData() const { return m_data; }  // in that order

    int getElementIndexInDataArr(ElementId id) const;
    bool getElementIsUsedForPlacement(ElementId id) const { return getElementPlacementNum(id) > 0; }
    int getElementPlacementNum(ElementId id) const;
    // The others move up or down, so that the numbers stay 1 to n.
    Err setElementPlacementNum(ElementId id, int number);
    AdaptivePointConstraintType::Enum getElementConstraintType(ElementId id) const;
    Err setElementConstraintType(ElementId id, AdaptivePointConstraintType::Enum type);
    AdaptivePointOrientationType::Enum getElementOrientationType(ElementId id) const;
    Err setElementOrientationType(ElementId id, AdaptivePointOrientationType::Enum type);
    int getNumPlacementPoints() const;

    // A placement point comes last, with the next number. One that is adaptive already keeps its identity.
    Err addElement(ElementId id, bool isUsedForPlacement);
    Err removeElement(ElementId id);
    void onNameChanged(ElementId id, const AString& name);

    // What the loaded family gets. The elements are read where they stand now.
    void generateLoadedFamCell(Owner<AdaptiveLoadedFamBaseCell>* cell,
                               const kvo::Map<ElementId, ElementId>* small2Big) const;

    const ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }
    void fieldsReplaced_() override;
    void addDeletionParents(const Element* element, DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                            DependencySets* dependencies, kvo::Set<ElementId>* referenced) const override;
    bool updateForDeletion(Element* element, UpdateForDeletionArgs* args,
                           const kvo::Closure1<ElementId, bool>& isDeleted, ADocument* doc) override;

private:
    AdaptivePointElementData* getPoint(ElementId id) const;
    void renumber(int numPlacementPoints);

    OwnerArr<AdaptiveElementData> m_data;
};

// Makes the document's owner family one of these; it has no points yet.
void addAdaptiveOwnerFamCell(ADocument* doc);
const AdaptiveOwnerFamBaseCell* getAdaptiveOwnerFamBaseCell(const FamilyBase* family);  // null for other families
AdaptiveOwnerFamBaseCell* getAdaptiveOwnerFamBaseCellFW(FamilyBase* family);
const AdaptiveLoadedFamBaseCell* getAdaptiveLoadedFamBaseCell(const FamilyBase* family);
inline bool hasAdaptiveLoadedFamBaseCell(const FamilyBase* family) { return getAdaptiveLoadedFamBaseCell(family); }
Err getNamesFromAdaptiveLoadedFamBaseCell(const FamilyBase* family, Arr<AString>* names);  // as getFamAUIDs

// The outputs, which may be null: whether there are points besides the base point, and how many.
bool isOwnerFamilyAdaptiveComponent(const FamilyBase* family, bool* hasPoints, int* numPoints);
bool isLoadedFamilyAdaptiveComponent(const FamilyBase* family, bool* hasPoints, int* numPoints);
bool isAdaptiveComponentSymbol(const ElementType* type);  // of a loaded family

// All three fail for families that are not adaptive. The first counts the base point.
Err getNumberOfAdaptivePoints(const FamilyBase* family, int* number);
Err getNumberOfPlacementPoints(const FamilyBase* family, int* number);
Err getNumberOfShapeHandlePoints(const FamilyBase* family, int* number);

// ---- In the family's document --------------------------------------------------------------------------------------

bool isValidElemForMakingAdaptive(const Element* element);  // points; the family need not be adaptive
Err makeAdaptiveElement(Element* element, bool isAdaptive, bool isUsedForPlacement);
// 1 to the number of placement points, which may be asked for.
bool isValidPlacementNumber(const ControlledConstDocAccess& doc, int number, int* numPlacementPoints);

// ---- In the project ------------------------------------------------------------------------------------------------

// Where the point is that drives an element of an instance; null when it is gone.
Owner<AdaptiveGeomData> getAdaptiveGeomDataFromGeomRef(const ControlledConstDocAccess& doc, const GeomRef& ref);
