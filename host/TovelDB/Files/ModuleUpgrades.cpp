// Upgrades that the family module offers as operations on a whole document. Here they get their place among the others.
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Files/Upgrade.h"

namespace {

template <void (DLLAccess_Tarnhold::*operation)(ADocument* doc)>
void call(ADocument& doc) {
    if (DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance())
        (module->*operation)(&doc);
}

using Module = DLLAccess_Tarnhold;
const Upgrade s_masterTypes("makeMasterSymbolIdsConsistent", {60, 1}, call<&Module::makeMasterSymbolIdsConsistent>);
const Upgrade s_dummyRefs("upgradeInstanceDummyRefs", {60, 2}, call<&Module::upgradeInstanceDummyRefs>);
const Upgrade s_instanceRefs("upgradeInstanceRefs", {60, 3}, call<&Module::upgradeInstanceRefs>);
const Upgrade s_freeHosts("upgradeFreeFamilyHostIds", {60, 4}, call<&Module::upgradeFreeFamilyHostIds>);
const Upgrade s_offsetPositions("upgradeUseOffsetPos", {60, 5}, call<&Module::upgradeUseOffsetPos>);
const Upgrade s_typeNames("setDefaultSymbolName", {63, 1}, call<&Module::setDefaultSymbolName>);
const Upgrade s_tagArrows("addAnnotationSymbolParams", {63, 2}, call<&Module::addAnnotationSymbolParams>);
const Upgrade s_panels("makeCurtainPanelSymbolsConsistent", {63, 3}, call<&Module::makeCurtainPanelSymbolsConsistent>);
const Upgrade s_openings("upgradeComplexOpenings", {63, 4}, call<&Module::upgradeComplexOpenings>);
const Upgrade s_viewNames("upgradeElevationViewNames", {63, 5}, call<&Module::upgradeElevationViewNames>);
const Upgrade s_groupedHosts("fixInstancesOfGroupedHosts", {63, 6}, call<&Module::fixInstancesOfGroupedHosts>);
const Upgrade s_surrogates("fixFamilySurrogateIds", {63, 7}, call<&Module::fixFamilySurrogateIds>);
const Upgrade s_tagHeads("upgradeDoorWindowTagHeads", 226, call<&Module::upgradeDoorWindowTagHeads>);
const Upgrade s_types("makeSymbolsConsistent", {2650, 1}, call<&Module::makeSymbolsConsistent>);
const Upgrade s_elevations("upgradeInstanceElevationSteps", {2650, 2}, call<&Module::upgradeInstanceElevationSteps>);
const Upgrade s_sketchPlanes("upgradeSketchPlaneRefs", {2650, 3}, call<&Module::upgradeSketchPlaneRefs>);
const Upgrade s_smoothEdges("upgradeComplexCuts", 2651, call<&Module::upgradeComplexCuts>);

}  // namespace
