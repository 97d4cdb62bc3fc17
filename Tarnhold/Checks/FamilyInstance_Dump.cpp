// Writes an instance as text, for debugging.
#define A_SOURCE "Elem\\FamInst"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Family/FamRef.h"
#include "Family/GridFamRef.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Mullara/DLLAccess_Mullara.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "Types/FamilySymbol.h"

#include <iterator>

namespace {

// Without a master nothing is written, not even the family, whose id is read from the master.
void dumpTypes(const FamilyInstance& instance, ADumpContext& out) {
    const FamilySymbol* master = instance.getMasterFamilySymbol();
    if (!master)
        return;
    // A buffer used twice: the master's name is printed before the computed symbol's name
    // overwrites it.
    AString name;
    master->getName(&name);
    out.printf("   FamilySymbol Master id = %d, %s\n", master->getId().getInt(), name.c_str());
    // Three cases are told apart: no computed symbol, the master itself, or a separate symbol with
    // its own id and name.
    const FamilySymbol* computed = instance.getComputedSymbol();
    if (!computed)
        out.printf("   FamilySymbol Slave  id = -1, WHICH IS UNEXPECTED!!!\n");
    else if (computed == master)
        out.printf("   FamilySymbol Slave  id = same as master\n");
    else
        out.printf("   FamilySymbol Slave  id = %d, %s\n", computed->getId().getInt(),
                   computed->getName(&name).c_str());
    out.printf("   Family              id = %d\n", master->getSymbolFamilyId().getInt());
}

void dumpHosts(const FamilyInstance& instance, ADumpContext& out) {
    // An id of -1 in the output means that there is no host element.
    const Element* host = instance.getHostElem();
    out.printf("    getHostElem() = %d, getOwnerElemId() = %d\n", host ? host->getId().getInt() : -1,
               instance.getOwnerElemId().getInt());
    out.printf("    getFreeFamilyHostId() = %d\n", instance.getFreeFamilyHostId().getInt());
    if (const PointOnFaceDriver* driver = instance.getPointOnFaceDriver()) {
        out.printf("    m_oPOFDriver:\n");
        const auto indent = out.addIndent(6);
        driver->dump(out);
    }
    if (instance.isMultiHost())
        out.printf("    isMultiHost\n");
    // Not tied to isMultiHost, so extra hosts show up even if that flag is off.
    for (int i = 0; i < instance.getNumExtraHosts(); ++i)
        out.printf("      extraHostId[%d] =  %d\n", i, instance.getExtraHostIds()[i].getInt());
    const Arr<ElementId>& chosen = instance.getExplicitHostIds();
    // The heading appears only if there are explicit hosts; for an empty list the loop below
    // writes nothing either.
    if (!chosen.empty())
        out.printf("    %d explicit hosts: ", chosen.size());
    for (int i = 0; i < chosen.size(); ++i)
        out.printf("      explicitHostIds[%d] =  %d\n", i, chosen[i].getInt());
}

void dumpGridPlace(const FamilyInstance& instance, ADumpContext& out) {
    // Only the first reference is looked at, since it carries the place on the grid.
    const GridPlace* place = getGridPlace(instance.getFamilyRef(0));
    // A mullion without a place is passed over silently, whereas a curtain panel without one
    // raises a warning below. Other instances write nothing.
    if (isMullion(&instance)) {
        if (place)
            out.printf("Driver Id = %d, Edge Tag = %d\n", place->hostId.getInt(), place->getLineTag());
    } else if (!isCurtainPanel(&instance)) {
        return;
    } else if (place) {
        // Looks up the grid line in one direction from the panel's place. It is called twice, once
        // for each direction, to fill the single line of output.
        const auto getLine = [&](GridDirection::Enum direction) {
            return DLLAccess_Mullara::getInstance().getLineId(*place, instance.getDocument(), direction).getInt();
        };
        out.printf("Driver id = %d; Gridlines : isConstV=0 -> %d, isConstV=1 -> %d\n", place->hostId.getInt(),
                   getLine(GridDirection::Upright), getLine(GridDirection::Level));
    } else {
        A_WARN("Unexpected fam ref type for a curtain panel");
    }
}

void dumpCurve(const FamilyInstance& instance, ADumpContext& out) {
    // Two levels of detail follow: any curve driver is dumped, but the joins need a
    // FamInstCurveDriver.
    if (!instance.getCurveDriver())
        return;
    CurveDriver::dumpMe(out, instance.getCurveDriver());
    const FamInstCurveDriver* driver = instance.getFamInstCurveDriver();
    if (!driver)
        return;
    out.printf("\tStructRef Info:\n");
    // The four slots are written whether or not something is joined there, so positions can be
    // compared between dumps.
    for (int i = 0; i < 4; ++i)
        out.printf("\t\tid %d joins: %d\n", i, driver->getStructRef(i).getInt());
}

void dumpReferences(const FamilyInstance& instance, ADumpContext& out) {
    // This number includes empty slots, which the loop skips. With 3 references and slot 1 null,
    // the output says 3 but lists 0 and 2.
    out.printf("   Has %d FamilyRefs\n", instance.getNumRefs());
    const auto indent = out.addIndent(6);
    for (int i = 0; i < instance.getNumRefs(); ++i)
        if (const FamilyRef* ref = instance.getFamilyRef(i)) {
            out.printf("%d) %s:\n", i, ref->getRuntimeClass()->getName());
            ref->dump(out);
        }
}

}  // namespace

// Writes the base class's part first, then flags, types, hosts, grid place, curve, parameters and
// references. The helpers above leave out what doesn't apply, so a missing section tells something
// about the instance too.
void FamilyInstance::dumpElem(ADumpContext& out, bool full) const {
    InsertableInst::dumpElem(out, full);
    // The stored flag and the result of flippedY() can differ. The raw value is added only then,
    // so its presence in the output marks the difference.
    const AString raw = m_flippedY == flippedY() ? AString() : AString::format("(rawFlippedY:%d)", m_flippedY);
    out.printf("   flippedX:%d, flippedY:%d%s, isWorkPlaneFlipped:%d\n", m_flippedX, flippedY(), raw.c_str(),
               m_workPlaneFlipped);
    out.printf("   hostId=%-5d m_instDormant=%d\n", getHostId().getInt(), m_instDormant);
    dumpTypes(*this, out);
    if (m_superInstanceId.isValid())
        out.printf("    getSuperInstanceId() = %d\n", m_superInstanceId.getInt());
    if (!m_subInstTable.empty()) {
        out.printf("    %d subinstances: ", int(m_subInstTable.size()));
        // Each entry reads as id(index), for instance 4711(2).
        for (const auto& [id, index] : m_subInstTable)
            out.printf("%d(%d), ", id.getInt(), index);
        out.printf("\n");
    }
    dumpHosts(*this, out);
    dumpGridPlace(*this, out);
    dumpCurve(*this, out);
    // The value of the structural type is the position in this array, so the names must stay in
    // the order of that enumeration. A name inserted in the middle would mislabel those after it.
    static constexpr const char* uses[] = {"NonStructural", "Beam", "Brace", "Column", "Footing", "UnknownFraming"};
    const int use = getStructTypeFromSymbol_(getMasterFamilySymbol(), this);
    // Six names cover the values 0 to 5; a value of 6 writes no line instead of reading past the
    // end.
    if (use >= 0 && use < int(std::size(uses)))
        out.printf("    StructType: %s\n", uses[use]);
    // The count is left out in the debug mode that is also passed to the dump below.
    if (!DebugModes::DebugFamGeomRefHandles)
        out.printf("%d Instance FamilyParams\n", m_pInstParams->getNumNamedParams());
    m_pInstParams->dump(out, getDocument(), DebugModes::DebugFamGeomRefHandles);
    dumpReferences(*this, out);
    if (const ElementId model = getAnalyticalModelId(); model.isValid())
        out.printf("\nAnalytical Model Element Id: %d\n", model.getInt());
    out.printf("\n");
}
