#include "Connectors/FamilyInstanceConnectorManager.h"

#include "Connectors/FamilyConnectorEnumerations.h"
#include "Ductory/MEPConnectorDataModifier.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/ADDTable.h"
#include "Pictal/GGroup.h"
#include "TovelDB/Document/BuiltInIds.h"

#include <algorithm>

A_CLASS_DEF(FamilyInstanceConnectorManager, ConnectorManager, A_CREATE)
A_FIELDS(FamilyInstanceConnectorManager, 0)

FamilyInstanceConnectorManager::~FamilyInstanceConnectorManager() = default;

Owner<GGroup> FamilyInstanceConnectorManager::generateGGroupConnectorPoints() const { return nullptr; }

// ---- Lengths ---------------------------------------------------------------------------------------------------

namespace {

ConnectorDomainType::Enum getDomainOfFitting(ElementId category) {
    if (category == OST_PipeFitting || category == OST_PipeAccessory)
        return ConnectorDomainType::Piping;
    return category == OST_CableTrayFitting || category == OST_ConduitFitting ? ConnectorDomainType::CableTrayConduit
                                                                              : ConnectorDomainType::Hvac;
}

bool hasBend(const Arr<const Connector*>& connectors) {
    Trf first, second;
    return connectors.size() >= 2 && !connectors[0]->getCoordinateSystem(&first) &&
           !connectors[1]->getCoordinateSystem(&second) && !vecsAreParallel(first.getZ(), second.getZ());
}

}  // namespace

bool FamilyInstanceConnectorManager::getMain(ConnectorDomainType::Enum domain, Arr<const Connector*>* main) const {
    Arr<Connector*> physical;
    getConnectors(&physical, ConnectorType::MaskPhysical);
    Arr<const Connector*> connectors;
    for (const Connector* connector : physical)
        if (connector->getDomainType() == domain && findConnectorModifier<MEPConnectorDataModifier>(connector))
            connectors.append(connector);
    if (connectors.empty())
        return false;
    const auto isPrimary = [](const Connector* connector) {
        return findConnectorModifier<MEPConnectorDataModifier>(connector)->isPrimary();
    };
    const auto found = std::find_if(connectors.begin(), connectors.end(), isPrimary);
    const Connector* primary = found == connectors.end() ? connectors[0] : *found;
    main->append(primary);
    if (const Connector* linked = findConnectorModifier<MEPConnectorDataModifier>(primary)->getLinked())
        main->append(linked);
    else if (connectors.size() == 2)
        main->append(connectors[0] == primary ? connectors[1] : connectors[0]);
    return true;
}

double FamilyInstanceConnectorManager::getConnectorLengthToOrigin(int position, XYZ* direction) const {
    const auto* fitting = asKindOf<FamilyInstance>(getElement_());
    if (!fitting)
        return 0.0;
    constexpr int kMeasuredToSecond = 0x61F0, kTwiceAsLongAsWide = 0x800;
    int behavior = fitting->behaviorType();
    Arr<const Connector*> main;
    if (!getMain(getDomainOfFitting(fitting->getCategoryId()), &main))
        for (int i = 0; i < std::min(numConnectors(), 2); ++i)
            main.append(getAt(i));
    bool isInline = fitting->getCategoryId() == OST_PipeAccessory && (behavior & MEPBehaviorBits::Union);
    if (isInline && hasBend(main)) {
        behavior = MEPBehaviorBits::Bit16;
        isInline = false;
    }
    const Connector* first = main.empty() ? nullptr : main[0];
    const Connector* measured = position < 0 ? first : getAt(position);
    if (measured == first && (behavior & kMeasuredToSecond) && !isInline && main.size() > 1)
        measured = main[1];
    Trf frame;
    if (!measured || measured->getCoordinateSystem(&frame) != Err_Success)
        return 0.0;
    *direction = frame.getZ();
    const auto* data = findConnectorModifier<MEPConnectorDataModifier>(measured);
    if (measured == first && (behavior & kTwiceAsLongAsWide) && data)
        return 2 * data->width();
    XYZ origin;
    fitting->getInstanceOrigin(&origin);
    return vecLength(frame.getOrigin() - origin);
}

double FamilyInstanceConnectorManager::getConnectorLengthForAnnotationScale() const {
    XYZ direction;
    return getConnectorLengthToOrigin(-1, &direction);
}
