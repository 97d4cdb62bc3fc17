#include "Kernova/FamilyContent/AdaptiveComponents.h"

#include "Formex/Plane.h"
#include "Kernova/Datums/PointElement.h"
#include "Kernova/Datums/Ref.h"
#include "Ostrel/ADDTable.h"
#include "Pictal/GCurve.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"

#include <algorithm>

A_CLASS_DEF(AdaptiveLoadedFamBaseCell, Cell, A_CREATE)
A_FIELDS(AdaptiveLoadedFamBaseCell, 1, A_F(m_data), A_F(m_geomData))
A_CLASS_DEF(AdaptiveOwnerFamBaseCell, Cell, A_CREATE)
A_FIELDS(AdaptiveOwnerFamBaseCell, 2, A_F(m_data))

namespace {

// Placement points come first, followed by shape handles.
int countPlacementPoints(const OwnerArr<AdaptiveElementData>& data) {
    return static_cast<int>(std::count_if(data.begin(), data.end(), [](const AdaptiveElementData* element) {
        return element->getPlacementNumber() > 0;
    }));
}

// Repairs damaged records: placement numbers must be consecutive up to the first handle.
void repairNumbers(OwnerArr<AdaptiveElementData>* data) {
    data->removeNulls();
    const bool hasBasePoint = !data->empty() && (*data)[0]->getPlacementNumber() == 0;
    bool isPlaced = true;
    for (int i = 0; i < data->size(); ++i) {
        isPlaced = isPlaced && (*data)[i]->getPlacementNumber() >= 0 && !(hasBasePoint && i > 0);
        (*data)[i]->setPlacementNumber(isPlaced ? i + !hasBasePoint : -1);
    }
}

}  // namespace

// ---- Loaded families -----------------------------------------------------------------------------------------------

Err AdaptiveLoadedFamBaseCell::getAUIDToAdaptiveGeomDataMap(AdaptiveGeomDataMap* map) const {
    if (!map)
        return Err_InvalidInput;
    map->clear();
    for (const auto& [id, data] : m_geomData)
        map->emplace(id, data->copy());
    return Err_Success;
}

void AdaptiveLoadedFamBaseCell::fieldsReplaced_() {
    repairNumbers(&m_data);
    std::erase_if(m_geomData, [](const auto& entry) { return !entry.second; });
}

Err AdaptiveLoadedFamBaseCell::getElementPlacementOrder(Arr<AUID>* order, int* numPlacementPoints) const {
    if (!order || !numPlacementPoints)
        return Err_InvalidInput;
    order->clear();
    order->resize(m_data.size() + 1);
    for (const AdaptiveElementData* data : m_data)
        if (data->getPlacementNumber() >= 0)
            (*order)[data->getPlacementNumber()] = data->getAUID();
    *numPlacementPoints = countPlacementPoints(m_data);
    return Err_Success;
}

// ---- Families in their own document --------------------------------------------------------------------------------

void AdaptiveOwnerFamBaseCell::fieldsReplaced_() { repairNumbers(&m_data); }

Arr<ElementId> AdaptiveOwnerFamBaseCell::getElementIds() const {
    Arr<ElementId> ids;
    for (const AdaptiveElementData* data : m_data)
        ids.push_back(data->getElementId());
    return ids;
}

void AdaptiveOwnerFamBaseCell::clearElementIds() {
    if (m_data.empty())
        return;
    preTouchElement();
    m_data.clear();
}

int AdaptiveOwnerFamBaseCell::getElementIndexInDataArr(ElementId id) const {
    for (int i = 0; i < m_data.size(); ++i)
        if (m_data[i]->getElementId() == id)
            return i;
    return -1;
}

int AdaptiveOwnerFamBaseCell::getElementPlacementNum(ElementId id) const {
    const int index = getElementIndexInDataArr(id);
    return index < 0 ? -1 : m_data[index]->getPlacementNumber();
}

int AdaptiveOwnerFamBaseCell::getNumPlacementPoints() const { return countPlacementPoints(m_data); }

Err AdaptiveOwnerFamBaseCell::setElementPlacementNum(ElementId id, int number) {
    const int index = getElementIndexInDataArr(id), count = getNumPlacementPoints();
    if (index < 0 || index >= count || number < 1 || number > count)
        return Err_InvalidInput;
    if (index == number - 1)
        return Err_Success;
    preTouchElement();
    Owner<AdaptiveElementData> moved = m_data.release(index);
    m_data.removeAt(index);
    m_data.insertAt(number - 1, std::move(moved));
    renumber(count);
    return Err_Success;
}

void AdaptiveOwnerFamBaseCell::renumber(int numPlacementPoints) {
    for (int i = 0; i < m_data.size(); ++i)
        m_data[i]->setPlacementNumber(i < numPlacementPoints ? i + 1 : -1);
}

AdaptivePointElementData* AdaptiveOwnerFamBaseCell::getPoint(ElementId id) const {
    const int index = getElementIndexInDataArr(id);
    return index < 0 ? nullptr : asKindOf<AdaptivePointElementData>(m_data[index]);
}

AdaptivePointConstraintType::Enum AdaptiveOwnerFamBaseCell::getElementConstraintType(ElementId id) const {
    const AdaptivePointElementData* point = getPoint(id);
    return point ? point->getConstraintType() : AdaptivePointConstraintType::None;
}

Err AdaptiveOwnerFamBaseCell::setElementConstraintType(ElementId id, AdaptivePointConstraintType::Enum type) {
    AdaptivePointElementData* point = getPoint(id);
    if (!point)
        return Err_InvalidInput;
    preTouchElement();
    point->setConstraintType(type);
    return Err_Success;
}

AdaptivePointOrientationType::Enum AdaptiveOwnerFamBaseCell::getElementOrientationType(ElementId id) const {
    const AdaptivePointElementData* point = getPoint(id);
    return point ? point->getPointOrientType() : AdaptivePointOrientationType::InstanceAxes;
}

Err AdaptiveOwnerFamBaseCell::setElementOrientationType(ElementId id, AdaptivePointOrientationType::Enum type) {
    AdaptivePointElementData* point = getPoint(id);
    if (!point)
        return Err_InvalidInput;
    preTouchElement();
    point->setPointOrientType(type);
    return Err_Success;
}

Err AdaptiveOwnerFamBaseCell::addElement(ElementId id, bool isUsedForPlacement) {
    const auto* element = getDocument_()->getElementAs<PointElement>(id);
    if (!element)
        return Err_InvalidInput;
    int count = getNumPlacementPoints();
    const int index = getElementIndexInDataArr(id);
    const bool isPlacementPoint = index >= 0 && index < count;
    if (index >= 0 && isPlacementPoint == isUsedForPlacement)
        return Err_Success;
    preTouchElement();
    Owner<AdaptiveElementData> data;
    if (index >= 0) {
        data = m_data.release(index);
        m_data.removeAt(index);
        count -= isPlacementPoint;
        if (auto* point = asKindOf<AdaptivePointElementData>(data.get()))  // the instance can't constrain them
            point->setConstraintType(AdaptivePointConstraintType::None);
    } else {
        Owner<AdaptivePointElementData> point(new AdaptivePointElementData(AUID::createNew(), id, -1));
        point->setName(element->getPointName());
        data = std::move(point);
    }
    m_data.insertAt(isUsedForPlacement ? count : m_data.size(), std::move(data));
    renumber(count + isUsedForPlacement);
    return Err_Success;
}

Err AdaptiveOwnerFamBaseCell::removeElement(ElementId id) {
    const int index = getElementIndexInDataArr(id), count = getNumPlacementPoints();
    if (index < 0)
        return Err_Success;
    preTouchElement();
    m_data.removeAt(index);
    renumber(count - (index < count));
    return Err_Success;
}

void AdaptiveOwnerFamBaseCell::onNameChanged(ElementId id, const AString& name) {
    AdaptivePointElementData* point = getPoint(id);
    if (!point || point->getName() == name)
        return;
    preTouchElement();
    point->setName(name);
}

void AdaptiveOwnerFamBaseCell::generateLoadedFamCell(Owner<AdaptiveLoadedFamBaseCell>* cell,
                                                     const kvo::Map<ElementId, ElementId>*) const {
    const ADocument* doc = getDocument_();
    cell->reset(new AdaptiveLoadedFamBaseCell);
    if (getNumPlacementPoints() == 0) {
        (*cell)->m_data.append(new AdaptivePointElementData(AUID::getBasePoint(), ElementId(), 0));
        (*cell)->m_geomData.emplace(AUID::getBasePoint(), new AdaptivePointGeomData(Trf()));
    }
    for (const AdaptiveElementData* data : m_data) {
        const auto* point = doc->getElementAs<PointElement>(data->getElementId());
        if (!point)
            continue;
        Owner<AdaptiveElementData> copy = copyObject(data);
        copy->setElementId(ElementId());
        (*cell)->m_data.append(std::move(copy));
        (*cell)->m_geomData.emplace(data->getAUID(), new AdaptivePointGeomData(point->getCoordinateSystem()));
    }
}

void AdaptiveOwnerFamBaseCell::addDeletionParents(const Element*, DeletionParentsArgs*, kvo::Set<ElementId>*,
                                                  DependencySets*, kvo::Set<ElementId>* referenced) const {
    for (const AdaptiveElementData* data : m_data)
        if (referenced && data->getElementId().isValid())
            referenced->insert(data->getElementId());
}

bool AdaptiveOwnerFamBaseCell::updateForDeletion(Element*, UpdateForDeletionArgs*,
                                                 const kvo::Closure1<ElementId, bool>& isDeleted, ADocument*) {
    for (ElementId id : getElementIds())
        if (isDeleted(id))
            removeElement(id);
    return false;
}

// ---- Families ------------------------------------------------------------------------------------------------------

void addAdaptiveOwnerFamCell(ADocument* doc) {
    FamilyBase* family = doc->getOwnerFamilyBase();
    if (family && !getAdaptiveOwnerFamBaseCell(family))
        family->addCell(new AdaptiveOwnerFamBaseCell);
}

const AdaptiveOwnerFamBaseCell* getAdaptiveOwnerFamBaseCell(const FamilyBase* family) {
    return family ? family->getCells().getUniqueCell<AdaptiveOwnerFamBaseCell>() : nullptr;
}

AdaptiveOwnerFamBaseCell* getAdaptiveOwnerFamBaseCellFW(FamilyBase* family) {
    return const_cast<AdaptiveOwnerFamBaseCell*>(getAdaptiveOwnerFamBaseCell(family));  // calls `preTouch` itself
}

const AdaptiveLoadedFamBaseCell* getAdaptiveLoadedFamBaseCell(const FamilyBase* family) {
    return family ? family->getCells().getUniqueCell<AdaptiveLoadedFamBaseCell>() : nullptr;
}

Err getNamesFromAdaptiveLoadedFamBaseCell(const FamilyBase* family, Arr<AString>* names) {
    const AdaptiveLoadedFamBaseCell* cell = getAdaptiveLoadedFamBaseCell(family);
    if (!cell || !names)
        return Err_InvalidInput;
    names->clear();
    for (const AdaptiveElementData* data : cell->getData()) {
        const auto* point = asKindOf<const AdaptivePointElementData>(data);
        names->push_back(point ? point->getName() : AString());
    }
    return Err_Success;
}

namespace {

// Sets the additional outputs of the two tests. The base point doesn't count.
void describePoints(const OwnerArr<AdaptiveElementData>* data, bool* hasPoints, int* numPoints) {
    const auto counts = [](const AdaptiveElementData* element) { return element->getPlacementNumber() != 0; };
    const int count = data ? static_cast<int>(std::count_if(data->begin(), data->end(), counts)) : 0;
    if (hasPoints)
        *hasPoints = count > 0;
    if (numPoints)
        *numPoints = count;
}

}  // namespace

bool isOwnerFamilyAdaptiveComponent(const FamilyBase* family, bool* hasPoints, int* numPoints) {
    const AdaptiveOwnerFamBaseCell* cell = getAdaptiveOwnerFamBaseCell(family);
    describePoints(cell ? &cell->getData() : nullptr, hasPoints, numPoints);
    return cell;
}

bool isLoadedFamilyAdaptiveComponent(const FamilyBase* family, bool* hasPoints, int* numPoints) {
    const AdaptiveLoadedFamBaseCell* cell = getAdaptiveLoadedFamBaseCell(family);
    describePoints(cell ? &cell->getData() : nullptr, hasPoints, numPoints);
    return cell;
}

bool isAdaptiveComponentSymbol(const ElementType* type) {
    DLLAccess_Tarnhold* families = DLLAccess_Tarnhold::getInstance();
    const ADocument* doc = type ? type->getDocument() : nullptr;
    if (!families || !doc)
        return false;
    const ElementId familyId = families->getFamilyIdOfType(doc, ElemRecAccess(doc, type->getId()));
    return isLoadedFamilyAdaptiveComponent(doc->getElementAs<FamilyBase>(familyId), nullptr, nullptr);
}

Err getNumberOfAdaptivePoints(const FamilyBase* family, int* number) {
    const bool isAdaptive = getAdaptiveLoadedFamBaseCell(family) || getAdaptiveOwnerFamBaseCell(family);
    if (!isAdaptive || !number)
        return Err_InvalidInput;
    *number = AUID::getFamAUIDs(family).size();
    return Err_Success;
}

namespace {

Err countPoints(const FamilyBase* family, int* number, bool (*counts)(int placementNumber)) {
    if (const Err err = getNumberOfAdaptivePoints(family, number))
        return err;
    *number = 0;
    for (const AUID& id : AUID::getFamAUIDs(family))
        *number += counts(id.getAdaptiveElementData(family)->getPlacementNumber());
    return Err_Success;
}

}  // namespace

Err getNumberOfPlacementPoints(const FamilyBase* family, int* number) {
    return countPoints(family, number, [](int placementNumber) { return placementNumber > 0; });
}

Err getNumberOfShapeHandlePoints(const FamilyBase* family, int* number) {
    return countPoints(family, number, [](int placementNumber) { return placementNumber < 0; });
}

// ---- Elements ------------------------------------------------------------------------------------------------------

bool isValidElemForMakingAdaptive(const Element* element) { return asKindOf<const PointElement>(element); }

Err makeAdaptiveElement(Element* element, bool isAdaptive, bool isUsedForPlacement) {
    auto* family = element ? element->getDocument()->getElementAs<FamilyBase>(element->getFamilyId()) : nullptr;
    AdaptiveOwnerFamBaseCell* cell = getAdaptiveOwnerFamBaseCellFW(family);
    if (!cell || !isValidElemForMakingAdaptive(element))
        return Err_InvalidInput;
    return isAdaptive ? cell->addElement(element->getId(), isUsedForPlacement) : cell->removeElement(element->getId());
}

bool isValidPlacementNumber(const ControlledConstDocAccess& doc, int number, int* numPlacementPoints) {
    const AdaptiveOwnerFamBaseCell* cell = getAdaptiveOwnerFamBaseCell(doc->getOwnerFamilyBase());
    const int count = cell ? cell->getNumPlacementPoints() : 0;
    if (numPlacementPoints)
        *numPlacementPoints = count;
    return number >= 1 && number <= count;
}

// Other elements can have points, too: those of a tile are nodes of its surface, which define a plane there.
Owner<AdaptiveGeomData> getAdaptiveGeomDataFromGeomRef(const ControlledConstDocAccess& doc, const GeomRef& ref) {
    const Element* element = doc->getElement(ref.getElementId());
    if (const auto* point = asKindOf<const PointElement>(element)) {
        const Trf turnedOver({1, 0, 0}, {0, -1, 0}, {0, 0, -1}, XYZ());
        const Trf& frame = point->getCoordinateSystem();
        return Owner<AdaptiveGeomData>(new AdaptivePointGeomData(point->getZFlipped() ? frame * turnedOver : frame));
    }
    Plane plane;
    if (!element || ref.isWholeElement() || element->getPlaneFromGeomRef(ref, &plane, nullptr) != Err_Success)
        return nullptr;
    return Owner<AdaptiveGeomData>(new AdaptivePointGeomData(plane.getFrame()));
}
