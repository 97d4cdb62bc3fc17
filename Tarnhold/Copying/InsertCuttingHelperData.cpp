#define A_SOURCE "CopyPaste\\InsertCuttingHelperData"
#include "Copying/InsertCuttingHelperData.h"

#include "Copying/KrnCuttingEnvironmentUtil.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Instances/DecalElement.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Outline.h"
#include "Pictal/GArc.h"
#include "Placement/InsertFit.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Pasting/ElementCutting.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// ---- Access ------------------------------------------------------------------------------------------------------

using Access = InsertDataAccessToElemsInADocOrCutting;

Access::InsertDataAccessToElemsInADocOrCutting(const ADocument* doc, const ElementCutting* cutting)
    : m_pDocument(doc), m_pCutting(cutting) {
    A_ASSERT(doc && cutting);
}
Access::InsertDataAccessToElemsInADocOrCutting(const ADocument* doc, const kvo::Set<ElementId>& elementIds,
                                               const kvo::Set<ElementId>& parentIds)
    : m_pDocument(doc), m_elementIds(elementIds), m_parentIds(parentIds) {
    A_ASSERT(doc);
}

const kvo::Set<ElementId>& Access::getElementIds() const {
    return m_pCutting ? m_pCutting->cutElements() : m_elementIds;
}
const kvo::Set<ElementId>& Access::getCutParentIds() const {
    return m_pCutting ? m_pCutting->cutParents() : m_parentIds;
}
const kvo::Set<ElementId>& Access::getTotalParentIds() const {
    return m_pCutting ? m_pCutting->origTotalParents() : m_parentIds;
}

const Element* Access::getElementFromCutting(ElementId id) const {
    return m_pCutting ? m_pCutting->getCopy(id) : getElementFromDocument(id);
}
const Element* Access::getElementFromDocument(ElementId id) const { return m_pDocument->getElement(id); }
const Element* Access::getElement(ElementId id) const {
    const Element* element = getElementFromDocument(id);
    return element ? element : getElementFromCutting(id);
}
bool Access::haveCopyOfElement(ElementId id) const { return !m_pCutting || m_pCutting->getCopy(id); }

void Access::getFamInstLocation(Trf& trf, const FamilyInstance* instance, XYZOut point) const {
    FamInstUtil::getLocation(trf, instance, point);
}

bool Access::isHosting(const Element* element) const {
    if (!element || asKindOf<const HostObj>(element))
        return element != nullptr;
    const auto* type = asKindOf<const ElementType>(getElement(element->getTypeId()));
    const auto* family = asKindOf<const FamilyBase>(type ? getElement(type->getSymbolFamilyId()) : nullptr);
    return isHostingFamilyInstance(element, type, family);
}

// ---- Measuring ---------------------------------------------------------------------------------------------------

namespace {

constexpr double kNoLevel = 1.0e6;  // the elevation of a missing level

struct Span {
    double from = 0.0;
    double to = 0.0;
    bool isSet = false;
    void widen(double start, double end) {
        from = isSet ? std::min(from, start) : start;
        to = isSet ? std::max(to, end) : end;
        isSet = true;
    }
};

}  // namespace

class InsertMeasurer {
public:
    InsertMeasurer(const Access& access, InsertCuttingHelperData* data) : m_access(access), m_data(data) {
        for (const ElementId id : access.getElementIds())
            if (const auto* instance = asKindOf<const FamilyInstance>(access.getElement(id));
                instance && !access.isHosting(instance))
                m_inserts.push_back(instance);
        findCommonHost();
    }

    void measure(ElementId baseLevelId) {
        for (const FamilyInstance* insert : m_inserts)
            addToGroup(*insert);
        if (const auto* base = findLevel(baseLevelId)) {
            m_baseId = baseLevelId;
            m_baseElevation = base->getElevation();
        }
        setGroup();
        for (const ElementId id : m_access.getElementIds())
            if (const auto* decal = asKindOf<const DecalElement>(m_access.getElement(id)))
                m_data->m_insertData[id].m_positionOffset = getFrame(*decal);
        for (const FamilyInstance* insert : m_inserts)
            setRecord(*insert, &m_data->m_insertData[insert->getId()]);
    }

private:
    const Element* findHost(const FamilyInstance& insert) const {
        const Element* host = insert.getHostId().isValid() ? m_access.getElement(insert.getHostId()) : nullptr;
        return host ? host : insert.getHost();
    }
    const Level* findLevel(ElementId id) const {
        return id.isValid() ? asKindOf<const Level>(m_access.getElement(id)) : nullptr;
    }

    void findCommonHost() {
        for (const FamilyInstance* insert : m_inserts) {
            const Element* host = findHost(*insert);
            if (m_host && host != m_host) {
                m_host = nullptr;
                break;
            }
            m_host = host;
        }
        const auto* wall = asKindOf<const VWall>(m_host);
        m_arc = wall ? asKindOf<const GArc>(wall->getCurve_()) : nullptr;
        double ends[2];
        if (m_arc && !m_arc->getEndParams(ends))
            m_arcMiddle = 0.5 * (ends[0] + ends[1]);
    }

    // Shifts an angle by full turns, so that it is close to the middle of the arc.
    double getParam(const FamilyInstance& insert) const {
        constexpr double period = 2 * std::numbers::pi;
        const double param = insert.getHostParam();
        return m_arc ? param + period * std::round((m_arcMiddle - param) / period) : param;
    }

    void addToGroup(const FamilyInstance& insert) {
        const ElementId levelId = insert.getAssocLevelId();
        const Level* level = findLevel(levelId);
        if (levelId.isValid() && !level)
            A_WARN("Couldn't find associated level.");
        const double levelElevation = level ? level->getElevation() : kNoLevel;
        if (level && levelElevation < m_baseElevation) {
            m_baseElevation = levelElevation;
            m_baseId = levelId;
        }
        XYZ point;
        Trf location;
        m_access.getFamInstLocation(location, &insert, &point);
        m_points.addPoint(point);
        double width = 0.0, height = 0.0;
        if (const auto* type = asKindOf<const FamilySymbol>(m_access.getElement(insert.getComputedSymbolId()))) {
            const bool isPanel = isSymbolCurtainWallPanel(type);
            m_data->m_elevationForced |=
                type->isDefaultElevationForced() || (type->getCategoryId() == OST_Doors && !isPanel);
            m_data->m_maxDepth = std::max(m_data->m_maxDepth, type->getMinDepth());
            height = type->getMinHeight();
            XYZ low, high;
            if (type->getBBox(&low, &high))
                width = type->getMinWidth() / (m_arc ? m_arc->getRadius() : 1.0);
            addHostType(type->getFamilyHostType(0));
            const auto* wall = asKindOf<const VWall>(isPanel || isSymbolMullion(type) ? findHost(insert) : nullptr);
            m_flipBalance += insert.getRawFlippedY() != (wall && wall->isFlipped_(true)) ? -1 : 1;
        }
        const double bottom = insert.getElevation() + levelElevation;
        m_heights.widen(bottom, bottom + height);
        const double param = getParam(insert);
        m_widths.widen(param - 0.5 * width, param + 0.5 * width);
    }

    void addHostType(FamHost::FamilyHosts hostType) {
        if (m_data->m_hostType == -1)
            m_data->m_hostType = hostType;
        else if (m_data->m_hostType != hostType)
            A_WARN("different hostTypes");
    }

    void setGroup() {
        Trf frame;
        const XYZ center = m_points.isEmpty() ? XYZ() : m_points.getCenter();
        m_middle = 0.5 * (m_widths.from + m_widths.to);
        KrnCuttingEnvironmentUtil::getTrfAtParam(frame, m_host, m_middle, center.data());
        m_data->setPseudoOrigin(frame);
        m_data->m_bottomOffset = m_heights.isSet ? m_heights.from - m_baseElevation : 0.0;
        m_data->m_heightSpan = m_heights.to - m_heights.from;
        m_data->m_widthSpan = (m_widths.to - m_widths.from) * (m_arc ? m_arc->getRadius() : 1.0);
        m_data->m_mostlyUnflipped = m_flipBalance >= 0;
    }

    void setRecord(const FamilyInstance& insert, InsertCutRecord* record) const {
        const Level* level = insert.getAssocLevelId() == m_baseId ? nullptr : findLevel(insert.getAssocLevelId());
        record->m_levelOffset = level ? level->getElevation() - m_baseElevation : 0.0;
        record->m_elevOffset = insert.getElevation() - m_data->m_bottomOffset;
        record->m_paramOffset = getParam(insert) - m_middle;
        record->m_hasParamOffsetAdjustment = m_arc != nullptr;
        if (m_arc)
            record->m_paramOffsetAdjustment = m_arc->getRadius();
        Trf location;
        m_access.getFamInstLocation(location, &insert, nullptr);
        Trf::findTrf(m_data->m_pseudoOrigin, location, &record->m_positionOffset);
        XYZ* orient = record->m_hostOrient;
        record->m_hasHostOrientInfo =
            placeAnInstanceUtils::getInsertHostAndFamInstTrfInformation(&insert, &orient[0], &orient[1], &orient[2]);
    }

    static Trf getFrame(const DecalElement& decal) {
        XYZ origin, x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
        decal.getGeometryData_(origin.data(), x.data(), y.data(), z.data(), false);
        return Trf(x, y, z, origin);
    }

    const Access& m_access;
    InsertCuttingHelperData* m_data;
    Arr<const FamilyInstance*> m_inserts;
    const Element* m_host = nullptr;  // of all inserts; null if they have several
    const GArc* m_arc = nullptr;      // of a curved wall
    double m_arcMiddle = 0.0;
    ElementId m_baseId;
    double m_baseElevation = kNoLevel;
    Outline m_points;
    Span m_heights;
    Span m_widths;
    double m_middle = 0.0;
    int m_flipBalance = 0;
};

InsertCuttingHelperData::InsertCuttingHelperData(const Access& access, bool, ElementId baseLevelId) {
    InsertMeasurer(access, this).measure(baseLevelId);
}

// ---- Queries -----------------------------------------------------------------------------------------------------

const InsertCutRecord& InsertCuttingHelperData::getRecord(ElementId id) const {
    static const InsertCutRecord none;
    const InsertCutRecord* record = kvo::find(m_insertData, id);
    return record ? *record : none;
}

double InsertCuttingHelperData::getParamOffsetAdjustmentForOrigId(ElementId id) const {
    const InsertCutRecord& record = getRecord(id);
    return record.m_hasParamOffsetAdjustment ? record.m_paramOffsetAdjustment : 1.0;
}

bool InsertCuttingHelperData::getHostOrientInfoForOrigId(ElementId id, XYZOut along, XYZOut up,
                                                         XYZOut direction) const {
    const InsertCutRecord& record = getRecord(id);
    along = record.m_hostOrient[0];
    up = record.m_hostOrient[1];
    direction = record.m_hostOrient[2];
    return record.m_hasHostOrientInfo;
}

const Trf& InsertCuttingHelperData::getPseudoOrigin() const {
    if (!m_pseudoOriginSet)
        A_WARN("Use of unset pseudo origin");
    return m_pseudoOrigin;
}

void InsertCuttingHelperData::setPseudoOrigin(const Trf& trf) {
    m_pseudoOrigin = trf;
    m_pseudoOriginSet = true;
}

Err InsertCuttingHelperData::suggestedOrigin(Trf* trf) const {
    if (!m_pseudoOriginSet || !A_ASSERT(trf))
        return Err_NotApplicable;
    *trf = m_pseudoOrigin;
    return Err_Success;
}
