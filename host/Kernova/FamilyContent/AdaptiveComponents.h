// Families whose instances are placed by a sequence of points. In the family's own document, one cell lists the
// adaptive elements; a loaded family keeps what its instances need in another cell.
//
// A family without placement points has a single base point at its origin, with the number 0.
#pragma once

#include "Kernova/FamilyContent/AdaptiveData.h"
#include "TovelDB/Document/CellInterface.h"

class ControlledConstDocAccess;
class ElementType;
class GeomRef;

class AdaptiveLoadedFamBaseCell : public Cell {
    A_CLASS(AdaptiveLoadedFamBaseCell)
public:
    // The positions of the elements as drawn in the family.
    Err getAUIDToAdaptiveGeomDataMap(AdaptiveGeomDataMap* map) const;
    // The AUIDs by placement number. Index 0 is the base point, or invalid if there is none. The array has one more
    // entry than there are elements; unused entries at the end are invalid. Also returns the number of placement
    // points.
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

// Elements are identified by id. For other elements, getters return -1, 0 or false, and setters fail with
// Err_InvalidInput.
class AdaptiveOwnerFamBaseCell : public Cell {
    A_CLASS(AdaptiveOwnerFamBaseCell)
public:
    AdaptiveOwnerFamBaseCell() = default;
    Arr<ElementId> getElementIds() const;  // placement points by number, then shape handles
    void clearElementIds();                // the points become ordinary ones
    const OwnerArr<AdaptiveElementData>& getData() const { return m_data; }  // in the order of getElementIds

    int getElementIndexInDataArr(ElementId id) const;
    bool getElementIsUsedForPlacement(ElementId id) const { return getElementPlacementNum(id) > 0; }
    int getElementPlacementNum(ElementId id) const;
    // The others are renumbered, so that the numbers remain 1 to n.
    Err setElementPlacementNum(ElementId id, int number);
    AdaptivePointConstraintType::Enum getElementConstraintType(ElementId id) const;
    Err setElementConstraintType(ElementId id, AdaptivePointConstraintType::Enum type);
    AdaptivePointOrientationType::Enum getElementOrientationType(ElementId id) const;
    Err setElementOrientationType(ElementId id, AdaptivePointOrientationType::Enum type);
    int getNumPlacementPoints() const;

    // A new placement point gets the next number. An element that is already adaptive keeps its identity.
    Err addElement(ElementId id, bool isUsedForPlacement);
    Err removeElement(ElementId id);
    void onNameChanged(ElementId id, const AString& name);

    // Creates the cell for the loaded family from the current positions of the elements.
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

// Makes the document's owner family adaptive. It has no points yet.
void addAdaptiveOwnerFamCell(ADocument* doc);
const AdaptiveOwnerFamBaseCell* getAdaptiveOwnerFamBaseCell(const FamilyBase* family);  // null for other families
AdaptiveOwnerFamBaseCell* getAdaptiveOwnerFamBaseCellFW(FamilyBase* family);
const AdaptiveLoadedFamBaseCell* getAdaptiveLoadedFamBaseCell(const FamilyBase* family);
inline bool hasAdaptiveLoadedFamBaseCell(const FamilyBase* family) { return getAdaptiveLoadedFamBaseCell(family); }
Err getNamesFromAdaptiveLoadedFamBaseCell(const FamilyBase* family, Arr<AString>* names);  // like getFamAUIDs

// Both outputs may be null: whether there are points besides the base point, and how many.
bool isOwnerFamilyAdaptiveComponent(const FamilyBase* family, bool* hasPoints, int* numPoints);
bool isLoadedFamilyAdaptiveComponent(const FamilyBase* family, bool* hasPoints, int* numPoints);
bool isAdaptiveComponentSymbol(const ElementType* type);  // for types of loaded families

// These fail for families that aren't adaptive. The first one includes the base point.
Err getNumberOfAdaptivePoints(const FamilyBase* family, int* number);
Err getNumberOfPlacementPoints(const FamilyBase* family, int* number);
Err getNumberOfShapeHandlePoints(const FamilyBase* family, int* number);

// ---- In the family's document --------------------------------------------------------------------------------------

bool isValidElemForMakingAdaptive(const Element* element);  // true for points, even if the family isn't adaptive
Err makeAdaptiveElement(Element* element, bool isAdaptive, bool isUsedForPlacement);
// Valid numbers are 1 to the number of placement points. The output may be null.
bool isValidPlacementNumber(const ControlledConstDocAccess& doc, int number, int* numPlacementPoints);

// ---- In the project ------------------------------------------------------------------------------------------------

// The position of the point that drives an element of an instance; null if it has been deleted.
Owner<AdaptiveGeomData> getAdaptiveGeomDataFromGeomRef(const ControlledConstDocAccess& doc, const GeomRef& ref);
