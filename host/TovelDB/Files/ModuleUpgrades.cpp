// Registers the upgrades that the family module provides as operations on whole documents.
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Files/Upgrade.h"

namespace {

// The operation is a template argument, so each instantiation is an ordinary function without
// state. Its address can be passed as a function pointer, although the operations are member
// functions that need an object.
template <void (DLLAccess_Tarnhold::*operation)(ADocument* doc)>
void call(ADocument& doc) {
    // Looks the module up at each call. If getInstance returns null, the document stays as it is
    // and call returns normally.
    if (DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance())
        (module->*operation)(&doc);
}

using Module = DLLAccess_Tarnhold;
// Only the address of an instantiation of call is passed here, so the module needn't exist yet
// while these static objects are constructed.
const Upgrade kMasterTypes("makeMasterSymbolIdsConsistent", {60, 1}, call<&Module::makeMasterSymbolIdsConsistent>);
const Upgrade kDummyRefs("upgradeInstanceDummyRefs", {60, 2}, call<&Module::upgradeInstanceDummyRefs>);
const Upgrade kInstanceRefs("upgradeInstanceRefs", {60, 3}, call<&Module::upgradeInstanceRefs>);
const Upgrade kFreeHosts("upgradeFreeFamilyHostIds", {60, 4}, call<&Module::upgradeFreeFamilyHostIds>);
const Upgrade kOffsetPositions("upgradeUseOffsetPos", {60, 5}, call<&Module::upgradeUseOffsetPos>);
const Upgrade kTypeNames("setDefaultSymbolName", {63, 1}, call<&Module::setDefaultSymbolName>);
const Upgrade kTagArrows("addAnnotationSymbolParams", {63, 2}, call<&Module::addAnnotationSymbolParams>);
const Upgrade kPanels("makeCurtainPanelSymbolsConsistent", {63, 3}, call<&Module::makeCurtainPanelSymbolsConsistent>);
const Upgrade kOpenings("upgradeComplexOpenings", {63, 4}, call<&Module::upgradeComplexOpenings>);
const Upgrade kViewNames("upgradeElevationViewNames", {63, 5}, call<&Module::upgradeElevationViewNames>);
const Upgrade kGroupedHosts("fixInstancesOfGroupedHosts", {63, 6}, call<&Module::fixInstancesOfGroupedHosts>);
const Upgrade kSurrogates("fixFamilySurrogateIds", {63, 7}, call<&Module::fixFamilySurrogateIds>);
// A single number stands where just one entry of the list has it, as with 226 and 2651. The others
// share their first number and count up in the second, such as {63, 1} to {63, 7}.
const Upgrade kTagHeads("upgradeDoorWindowTagHeads", 226, call<&Module::upgradeDoorWindowTagHeads>);
const Upgrade kTypes("makeSymbolsConsistent", {2650, 1}, call<&Module::makeSymbolsConsistent>);
const Upgrade kElevations("upgradeInstanceElevationSteps", {2650, 2}, call<&Module::upgradeInstanceElevationSteps>);
const Upgrade kSketchPlanes("upgradeSketchPlaneRefs", {2650, 3}, call<&Module::upgradeSketchPlaneRefs>);
const Upgrade kSmoothEdges("upgradeComplexCuts", 2651, call<&Module::upgradeComplexCuts>);

}  // namespace
