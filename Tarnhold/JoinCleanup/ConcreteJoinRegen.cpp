// Regenerates one end of a concrete member: finds the elements that still meet it, where it has to stop, and its new
// faces there.
#define A_SOURCE "Elem\\StructJoinCleanup"
#include "Formex/Geometry.h"
#include "Formex/GeometryOwner.h"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/ConcreteJoinEnds.h"
#include "JoinCleanup/ConcreteJoinGStep.h"
#include "JoinCleanup/ConcreteJoinOrder.h"
#include "JoinCleanup/ConcreteJoinTarget.h"
#include "JoinCleanup/ConcreteJoins.h"
#include "JoinCleanup/JoinRegeneration.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "Kernova/Curves/CDJoinInfo.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Regeneration/GRepAccessSetter.h"

// The members may have been rotated since they were joined. If the user has defined the order, it determines which two
// members form the corner.
static ConcreteJoinGStep::BeamJoinType findPresentType(const ConcreteJoinGStep& step, const ADocument* doc,
                                                       const Arr<EndInfo>& joined) {
    using BeamJoinType = ConcreteJoinGStep::BeamJoinType;
    CDJoinInfo join;
    join.setMembers(joined);
    const Arr<EndInfo> members = getCleanedMembers(doc, join);
    const bool isKept =
        step.getBeamJoinType() == BeamJoinType::None || (step.getUserDefinedJoinLocally() && members.size() > 2);
    const BeamJoinType present = isKept ? BeamJoinType::None : classifyBeamJoinType(doc, members);
    return present == BeamJoinType::None ? step.getBeamJoinType() : present;
}

Err ConcreteJoinGStep::regen(Element* element) {
    if (!element)
        return A_WARNED(Err_InvalidInput, "Invalid input for ConcreteJoinGStep::regen.");
    auto* inst = asKindOf<FamilyInstance>(element);
    if (element != getElement() || !inst || !inst->getCurveDriver())
        return A_WARNED(Err_Failure, element != getElement() ? "Expected pParent == getMyElement()."
                                                             : "Parent of ConcreteJoinGStep is not a FamInst");
    const bool hasCarrier = inst->hasCarrier(m_end);
    Arr<EndInfo> joined;
    if (!findJoinedElements(inst, hasCarrier, &joined))
        return Err_Success;
    std::vector<EndFaces> endFaces;
    findEndFaces(inst, m_end, &endFaces);
    GeometryOwner target(Owner<Geometry>(new Geometry), Owner<GeomGenerator>(new LocalGeomGenerator));
    double setback = 0.0;
    int tagCounter = 0;
    const BeamJoinType type = findPresentType(*this, inst->getDocument(), joined);
    if (buildConcreteJoinTargetGeom(inst, m_end, type, joined, target.get(), &setback, &tagCounter))
        return Err_Success;  // the end stays as in the type
    if (!target->hasFaces() && isJointSeparating(inst, m_end, joined))
        return Err_Success;  // it is regenerated later without the member that has left
    if (extendEndToTargetGeom(inst, m_end, *target, endFaces, this, setback, &tagCounter))
        return reportFailedEnd(inst, m_end, getFilteredElemsAtControlJoin(inst, m_end, {}));
    GRepAccessSetter::computeAndSetBBox(inst);
    return Err_Success;
}
