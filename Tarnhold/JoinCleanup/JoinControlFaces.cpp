// Finds the faces that close an end of a member and lets a caller replace them. MemberEnd measures
// how far a face lies from the end of the centre curve; findEndFaces uses it on the faces that
// existed before the joins, findClosingFace on the present ones. The entries from findEndFaces
// then go to changeEnds, which swaps the faces under the name of a step, or to addToControlFaces,
// which gathers them by solid.
#define A_SOURCE "Elem\\StructJoinCleanup"
#include "JoinCleanup/JoinControlFaces.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/ConcreteJoinGStep.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GCurve.h"
#include "Pictal/GRep.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "Wallix/HostSolids.h"

// The tag of a face leads to the step that generated it. A face without a tag, or whose step is no
// longer found, doesn't count as original.
bool isFaceBeforeJoins(const Element& element, const Face& face) {
    const GeomStep* step = face.getTag() == -1
                               ? nullptr
                               : element.getGeomSteps().findGStep(element.getGeomGeneratorIdFromId(face.getTag()));
    return step && step->getGStepType() == GStepType::Element;
}

namespace {

// The end point and direction of a member's centre curve.
struct MemberEnd {
    Err find(const FamilyInstance* member, int end) {
        const FamInstCurveDriver* driver = member && isEnd(end) ? member->getFamInstCurveDriver() : nullptr;
        Owner<GCurve> middle;
        if (!driver || driver->getCenterCurve(member, middle, VCurveShiftDir::None, HCurveShiftDir::None))
            return Err_Failure;
        point = middle->getEnd(end);
        outward = end == 0 ? -middle->getTangent(0) : middle->getTangent(1);
        chord = middle->getEnd(1) - middle->getEnd(0);
        return Err_Success;
    }

    // The distance of the face from the end; negative if it doesn't close the end.
    double getDistance(const Face& face) const {
        XYZ center, foot;
        double distance = 0;
        // A result of 1 means the same direction, so a face that looks back into the member is
        // rejected too. The projection also sets `foot`, which the test below needs.
        if (!face.isFaceVisible() || !face.isPlanar() || vecsAreParallel(face.getNormal(point), outward) != 1 ||
            face.projectPntToSurf(point, nullptr, &distance, &foot))
            return -1;
        // In a semicircular member, the faces at both ends point in the same direction.
        const bool isOther = vecsAreOrthogonal(chord, outward) && !face.evaluateAtCenterOfEnvelope(&center) &&
                             vecDist(center, foot) > 0.5 * vecLength(chord) + kVecTolerance;
        // With a radius of 5 the chord is 10, and both end faces lie in one plane, so both
        // distances are 0. The centre of the other face is about 10 from the foot, over the limit
        // of 5, which rejects it.
        return isOther ? -1 : std::fabs(distance);
    }

    XYZ point, outward, chord;
};

}  // namespace

Err findEndFaces(FamilyInstance* member, int end, std::vector<EndFaces>* found) {
    MemberEnd memberEnd;
    if (const Err err = memberEnd.find(member, end))
        return err;
    double best = 1e30;
    for (Geometry* solid : findSolids(member)) {
        EndFaces nearest{solid, {}};
        for (int i = 0; i < solid->getNumFaces(); ++i) {
            Face* face = solid->getFace(i);
            const double distance = isFaceBeforeJoins(*member, *face) ? memberEnd.getDistance(*face) : -1;
            if (distance < 0)
                continue;
            // An end can consist of several faces in one plane, so equal distances are collected
            // and a nearer face discards them. Starting without a best value, distances of 3, 0.5
            // and 0.5 leave the last two.
            if (almostEqual(distance, best)) {
                nearest.faces.push_back(face);
            } else if (distance < best) {
                best = distance;
                nearest.faces = {face};
            }
        }
        if (!nearest.faces.empty())
            found->push_back(nearest);
    }
    return Err_Success;
}

const Face* findClosingFace(const FamilyInstance& member, int end) {
    MemberEnd memberEnd;
    if (!member.getGRep() || memberEnd.find(&member, end))
        return nullptr;
    const Face* closing = nullptr;
    // A face must be nearer by more than the tolerance to win, so the first of several in one
    // plane is returned.
    double best = 1e30;
    for (const Geometry* solid : findSolids(*member.getGRep()))
        for (int i = 0; i < solid->getNumFaces(); ++i)
            if (const double distance = memberEnd.getDistance(*solid->getFace(i));
                distance >= 0 && distance < best - kVecTolerance) {
                best = distance;
                closing = solid->getFace(i);
            }
    return closing;
}

void addToControlFaces(const std::vector<EndFaces>& found, kvo::Map<Geometry*, Arr<Face*>>* controlFaces) {
    for (const EndFaces& one : found)
        (*controlFaces)[one.solid].append(one.faces);
}

Err changeEnds(const std::vector<EndFaces>& ends, GeomStep* step,
               const std::function<Err(const EndFaces& end, Arr<Face*>* newFaces)>& change) {
    std::vector<std::pair<Geometry*, Owner<Geometry>>> before;
    Err err = Err_Success;
    for (const EndFaces& end : ends) {
        // The copy is made before anything changes and includes the solid that may fail, so that
        // one is restored as well.
        before.emplace_back(end.solid, new Geometry(*end.solid));
        GeomGenerator* generator = end.solid->getGenerator();
        // Read now, because the change may destroy the old faces. `faces` must not be empty;
        // findEndFaces adds no such entry.
        const ElementId style = end.faces[0]->getRenderStyleId();
        Arr<Face*> newFaces;
        // Faces made during the change belong to the step. The former generator is set again below
        // before a failure leaves the loop.
        end.solid->setGenerator(step);
        err = change(end, &newFaces);
        for (Face* face : newFaces)
            face->setRenderStyleId(style);
        if (!err && !end.solid->hasFaces())
            err = Err_Failure;
        end.solid->setGenerator(generator);
        if (err)
            break;
    }
    // The contents are copied back into the same Geometry objects, so pointers to the solids
    // remain usable.
    for (auto& [solid, old] : before)
        if (err)
            *solid = *old;
    return err;
}

Err ConcreteJoinGStep::getGeomControlFacesForWrite(FamilyInstance* inst, int end,
                                                   kvo::Map<Geometry*, Arr<Face*>>& controlFaces) const {
    if (inst && inst != getElement())
        return A_WARNED(Err_Failure, "Expected pFamInst == getMyElement().");
    std::vector<EndFaces> found;
    const Err err = findEndFaces(inst, end, &found);
    // After an error `found` is empty and the map stays as it was. A null `inst` gets past the
    // check above and fails in findEndFaces.
    addToControlFaces(found, &controlFaces);
    return err;
}
