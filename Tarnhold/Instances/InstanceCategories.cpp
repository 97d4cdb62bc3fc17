// Answers questions about an element mainly from its category, in three independent groups. The
// tracking checks combine category traits with the instance's connectors, and one dispatcher picks
// between the space and the room check. The analytical functions share one lookup table: the style
// function first maps the physical category, then asks the category table for styles. The
// structural functions take an element record and test its class along with its category, since a
// category alone doesn't tell which class of element it belongs to.
#define A_SOURCE "Elem\\FamInstUtil"
#include "Instances/InstanceCategories.h"

#include "Connectors/MEPConnectorUtilsFamily.h"
#include "Instances/CategoryTraits.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/IsOneOf.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Views/CategoryTableInterface.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/WallixKinds.h"

// ---- Rooms and spaces ------------------------------------------------------------------------------------------

bool needsRoomTracking(const FamilyInstance* instance) {
    // Null and family content are ruled out before the category is read, so callers may pass null.
    return instance && !instance->isInAFamily() && hasTrait(instance->getCategoryId(), CategoryTrait::NeedsRoom);
}

// True as soon as one connector is both a family connector and electrical. Connectors of other
// domains don't count, so an instance with only pipe connectors gets false.
static bool hasWires(const ConnectorManager& connectors) {
    for (int i = 0; i < connectors.numConnectors(); ++i)
        if (MEPConnectorUtils::isFamilyConnector(connectors.getAt(i)) &&
            connectors.getAt(i)->getDomainType() == ConnectorDomainType::Electrical)
            return true;
    return false;
}

bool needsSpaceTracking(const FamilyInstance* instance) {
    if (!instance || instance->isInAFamily())
        return false;
    // Three ways lead to true: the category needs a space outright, it needs one if connected and
    // there is a connector manager, or a family connector is electrical. The last applies whatever
    // the category. Without a connector manager only the first remains.
    const ElementId category = instance->getCategoryId();
    const ConnectorManager* connectors = instance->getConnectorManager();
    return hasTrait(category, CategoryTrait::NeedsSpace) ||
           (connectors && (hasTrait(category, CategoryTrait::NeedsSpaceIfConnected) || hasWires(*connectors)));
}

bool needsSpaceOrRoomTracking(const FamilyInstance* instance, HylEnums::MEPInstanceToMatchMaker which) {
    switch (which) {
        case HylEnums::Space:
            return needsSpaceTracking(instance);
        case HylEnums::Room:
            return needsRoomTracking(instance);
    }
    // Reached only for a value outside the two enumerators, which then counts as not tracked.
    return false;
}

// ---- Analysis --------------------------------------------------------------------------------------------------

Err mapPhysicalToAnalyticalCategory(ElementId physical, ElementId* analytical, ElementId* analyticalGeometry) {
    const struct {
        ElementId physical, analytical, geometry;
    } rows[] = {{OST_Floors, OST_FloorAnalytical, OST_FloorsAnalyticalGeometry},
                {OST_StructuralColumns, OST_ColumnAnalytical, OST_ColumnAnalyticalGeometry},
                {OST_StructuralFoundation, OST_IsolatedFoundationAnalytical, OST_FootingAnalyticalGeometry},
                {OST_StructuralFraming, OST_BeamAnalytical, OST_FramingAnalyticalGeometry},
                {OST_Walls, OST_WallAnalytical, OST_WallsAnalyticalGeometry}};
    // The outputs are written only when a row matches, so on failure they keep their old values.
    // For example, OST_Walls gives OST_WallAnalytical for the curves and
    // OST_WallsAnalyticalGeometry for the shape.
    for (const auto& row : rows) {
        if (row.physical != physical)
            continue;
        if (analytical)
            *analytical = row.analytical;
        if (analyticalGeometry)
            *analyticalGeometry = row.geometry;
        return Err_Success;
    }
    A_WARN("Unexpected category for mapping from Physical to Analytical");
    return Err_NotApplicable;
}

void getAnalyticalCategoryStyleIds(const CategoryTableInterface& categories, ElementId physical, ElementId* projection,
                                   ElementId* cut, ElementId* curves) {
    // Unlike the mapping, this function needs all three output pointers to be valid. Projection
    // and cut styles come from the geometry category, while the curve style is the projection
    // style of the analytical category. An unmapped category also triggers the warning of the
    // mapping.
    ElementId analytical, geometry;
    if (mapPhysicalToAnalyticalCategory(physical, &analytical, &geometry) != Err_Success)
        return;
    *projection = categories.getGStyleId(geometry, GStyleType::Projection);
    *cut = categories.getGStyleId(geometry, GStyleType::Cut);
    *curves = categories.getGStyleId(analytical, GStyleType::Projection);
}

// ---- Structure -------------------------------------------------------------------------------------------------

StructuralType::Enum getStructuralTypeOfRecord(const ElemRecAccess& record) {
    // This test must stay ahead of the cast below, which is unchecked.
    if (!record.isElementKindOf(FamilyInstance::s_GetARunTimeClass()))
        return StructuralType::NonStructural;
    // Columns and footings are decided from the record alone, without asking for the element. The
    // instance's own structural type isn't consulted for them.
    if (record.categoryId() == OST_StructuralColumns)
        return StructuralType::Column;
    if (record.categoryId() == OST_StructuralFoundation)
        return StructuralType::Footing;
    const auto* instance = static_cast<const FamilyInstance*>(record.getElement());
    // Framing without a curve driver counts as non-structural. With one, anything that isn't a
    // beam is reported as a brace.
    if (record.categoryId() != OST_StructuralFraming || !instance->getCurveDriver())
        return StructuralType::NonStructural;
    return instance->getStructType() == StructuralType::Beam ? StructuralType::Beam : StructuralType::Brace;
}

bool elementCanAutoJoinGeometry(const ElemRecAccess& record) {
    const bool isInstance = record.isElementKindOf(FamilyInstance::s_GetARunTimeClass());
    const ElementId category = record.categoryId();
    // Columns and masses qualify only as family instances.
    if (category == OST_Columns || category == OST_Mass)
        return isInstance;
    const ElementId concrete[] = {
        OST_StructuralFoundation, OST_StructuralFraming, OST_StructuralColumns, OST_Walls, OST_Floors,
        OST_StructConnections};
    // For these categories the class must also fit: a family instance, a wall foundation or a
    // floor. An element in OST_Walls therefore doesn't pass by its category alone.
    return isOneOf(category, concrete) && (isInstance || record.isElementKindOf(WallFoundation::s_GetARunTimeClass()) ||
                                           record.isElementKindOf(Floor::s_GetARunTimeClass()));
}
