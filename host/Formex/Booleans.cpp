// Unites, subtracts and intersects solids. Simple cases don't need the solid kernel; its results for all others are
// checked.
#include "Formex/BadInput.h"
#include "Formex/CurveLoop.h"
#include "Formex/GeomEdit.h"
#include "Formex/KernelModel.h"
#include "Formex/KernelSeries.h"
#include "Formex/OpenShells.h"
#include "Formex/SolidQueries.h"
#include "Formex/SolidUpdate.h"
#include "Formex/Solids.h"
#include "Formex/ThroughCut.h"
#include "Ostrel/Trf.h"
#include "Ostrel/VecOps.h"

#include <BRepAlgoAPI_BooleanOperation.hxx>
#include <Standard_Failure.hxx>

#include <algorithm>
#include <span>

namespace {
// Indexed by BooleanOperation::Enum, so the order must be that of union, difference and
// intersection.
constexpr BOPAlgo_Operation kOperations[] = {BOPAlgo_FUSE, BOPAlgo_CUT, BOPAlgo_COMMON};

// The volume must be positive, so a solid whose faces point inwards is rejected as well as an
// empty one.
bool isSolid(const Geometry& geometry) {
    return geometry.hasFaces() && !geometry.isGeometryOpen() && geometry.computeVolume() > 0;
}
Outline boxOf(const Geometry& geometry) {
    Outline box;
    geometry.addToBBox(&box);
    return box;
}
// Whether the geometry consists of faces without common edges.
bool isLoneFaces(const Geometry& geometry) {
    // One edge with a face on both sides is enough to say no. Geometry without faces isn't a shell
    // either.
    for (int i = 0; i < geometry.getNumEdges(); ++i)
        if (geometry.getEdge(i)->getFace(0) && geometry.getEdge(i)->getFace(1))
            return false;
    return geometry.hasFaces();
}

// Records for each face and edge of an operand what became of it in the result, so that the pieces
// can be traced to their source. A deleted shape leaves no record, an unchanged one stands for
// itself, and a face that was cut in two gets two records with the same operand and index. The
// operation must have been built before.
void traceParts(BRepAlgoAPI_BooleanOperation& operation, const KernelModel& model, int operand, KernelResult* result) {
    auto trace = [&](const TopoDS_Shape& shape, auto add) {
        if (operation.IsDeleted(shape))
            return;
        const TopTools_ListOfShape& pieces = operation.Modified(shape);
        if (pieces.IsEmpty())
            add(shape);
        for (const TopoDS_Shape& piece : pieces)
            add(piece);
    };
    for (int i = 0; i < int(model.getFaces().size()); ++i)
        for (const TopoDS_Shape& shape : model.getShapesOfFace(i))
            trace(shape, [&](const TopoDS_Shape& piece) { result->addFaceSource(piece, {operand, i}); });
    for (int i = 0; i < int(model.getEdges().size()); ++i)
        for (const TopoDS_Shape& shape : model.getShapesOfEdge(i))
            trace(shape, [&](const TopoDS_Shape& piece) { result->addEdgeSource(piece, {operand, i}); });
}

// Checks the volume against the limits set by the operands, because the kernel doesn't report every failure.
bool isPlausible(double volume, double target, double other, BooleanOperation::Enum operation) {
    // For volumes of 10 and 4, a union must have 10 to 14, a difference 6 to 10 and an
    // intersection 0 to 4. The slack grows with the operands: here it is 0.000014 plus the fixed
    // tolerance.
    const double slack = 1e-6 * (target + other) + kVecTolerance;
    switch (operation) {
        case BooleanOperation::Union:
            return volume >= std::max(target, other) - slack && volume <= target + other + slack;
        case BooleanOperation::Difference:
            return volume >= target - other - slack && volume <= target + slack;
        default:
            return volume >= -slack && volume <= std::min(target, other) + slack;
    }
}

// For open shells combined with a solid.
SolidUpdate trimShells(const Geometry& target, const Geometry& other, BooleanOperation::Enum operation) {
    const KernelModel models[2] = {KernelModel(target), KernelModel(other)};
    TopTools_ListOfShape arguments, tools;
    addParts(models[0].getShape(), &arguments);
    addParts(models[1].getShape(), &tools);
    BRepAlgoAPI_BooleanOperation run;
    run.SetArguments(arguments);
    run.SetTools(tools);
    run.SetOperation(kOperations[operation]);
    run.SetFuzzyValue(target.getEpsCntrl().getVertexEps());
    // The input shapes must stay unmodified, because traceParts looks up their faces and edges
    // after the run.
    run.SetNonDestructive(true);
    run.Build();
    // combineByKernel catches this and treats it like any other failure of the kernel.
    if (!hasSucceeded(run))
        throw Standard_Failure("The shells can't be trimmed");
    KernelResult result({models[0], models[1]});
    for (int operand = 0; operand < 2; ++operand)
        traceParts(run, models[operand], operand, &result);
    SolidUpdate update;
    update.made = result.read(run.Shape());
    update.faceSources = result.getFaceSources();
    update.edgeSources = result.getEdgeSources();
    return update;
}

// Whether the solid has corners inside the other one, or outside it.
bool hasCorners(const Geometry& solid, const Geometry& other, bool inside, double eps = TessEpsCntrl().getVertexEps()) {
    // The classification 1 counts as inside and 0 as outside. Any other value matches neither
    // question, so a corner in between is no evidence for either.
    for (int i = 0; i < solid.getNumEdges(); ++i)
        if (classifyPointInSolid(other, solid.getEdge(i)->getVertex(0), eps) == (inside ? 1 : 0))
            return true;
    return false;
}

// Whether both solids contain the space directly behind a flat face of the first. They may overlap even if all corners
// of the overlap are on their surfaces.
bool shareRoom(const Geometry& solid, const Geometry& other) {
    constexpr double deep = 1e-3;
    for (int i = 0; i < solid.getNumFaces(); ++i) {
        const Face& face = *solid.getFace(i);
        XYZ center;
        // A nonzero error means that there is no center to start from, so the face is skipped like
        // a curved one.
        if (!face.isPlanar() || face.evaluateAtCenterOfEnvelope(&center))
            continue;
        // The point is 0.002 behind the face but is tested with a tolerance of 0.001, so the face
        // itself doesn't blur the answer. It is also tested against its own solid, because the
        // center of the envelope may be in a hole and a thin solid may end before the point.
        const XYZ behind = center - 2 * deep * face.getNormal(center);
        if (classifyPointInSolid(solid, behind, deep) == 1 && classifyPointInSolid(other, behind, deep) == 1)
            return true;
    }
    return false;
}

// Whether an empty result is plausible.
bool canBeEmpty(const Geometry& target, const Geometry& other, BooleanOperation::Enum operation) {
    // A difference can only vanish if no corner of the target is outside the other solid.
    // Otherwise, any corner inside the other solid or any shared space speaks against an empty
    // result.
    return operation == BooleanOperation::Difference
               ? !hasCorners(target, other, false)
               : !hasCorners(target, other, true) && !hasCorners(other, target, true) && !shareRoom(other, target);
}

// Whether one solid extends well into the other.
bool overlap(const Geometry& target, const Geometry& other) {
    // Corners less than 0.001 deep don't count, so solids that merely touch aren't taken for
    // overlapping ones.
    constexpr double deep = 1e-3;
    return hasCorners(other, target, true, deep) || hasCorners(target, other, true, deep) || shareRoom(other, target);
}

// A cut has failed if it changed nothing although the solids overlap.
bool hasMissed(const Geometry& made, const Geometry& target, const Geometry& other, BooleanOperation::Enum operation) {
    // The number of faces is compared first because it is cheap; the corners are classified only
    // if the volume is unchanged too.
    return operation == BooleanOperation::Difference && made.getNumFaces() == target.getNumFaces() &&
           almostEqual(made.computeVolume(), target.computeVolume()) && overlap(target, other);
}

bool canStand(const Geometry& made, const Geometry& target, const Geometry& other, BooleanOperation::Enum operation) {
    if ((!made.hasFaces() && !canBeEmpty(target, other, operation)) || hasMissed(made, target, other, operation))
        return false;
    // A volume of zero is accepted only together with a result that has no faces, which has passed
    // canBeEmpty above.
    const double volume = made.computeVolume();
    return !made.isGeometryOpen() && (volume > 0 || !made.hasFaces()) &&
           isPlausible(volume, target.computeVolume(), other.computeVolume(), operation);
}

// The same for several solids that are apart from each other. `shared` contains the volume that each of them shares
// with the target.
bool canAllStand(const Geometry& made, const Geometry& target, std::span<const Geometry* const> others,
                 const std::vector<double>& shared, BooleanOperation::Enum operation) {
    const double volume = target.computeVolume(), madeVolume = made.computeVolume();
    double sum = 0;
    for (std::size_t i = 0; i < others.size(); ++i) {
        const double other = others[i]->computeVolume();
        // Each shared volume must be possible as an intersection of its own. If it is zero
        // although the solids overlap, the kernel has missed this one, which the total alone might
        // hide.
        if (!isPlausible(shared[i], volume, other, BooleanOperation::Intersection) ||
            (almostEqual(shared[i], 0) && overlap(target, *others[i])))
            return false;
        sum += other;
    }
    // The solids are apart, so their volumes add up: cutting 5 and 7 out of 100 must leave 88 to
    // 100. An empty result is refused here, and the caller then tries smaller groups.
    return !made.isGeometryOpen() && madeVolume > 0 && isPlausible(madeVolume, volume, sum, operation);
}

void nameCopied(Geometry* copy, const Geometry& solid, GeomGenerator* generator, int index) {
    // A solid from the same generator keeps its names. Without a generator there is nothing to
    // name the copy for.
    if (generator && solid.getGenerator() != generator)
        *copy = *solid.copy(GeomCopyData(generator, index));
}

// Whether there is a gap between the solids along the normal of a flat face. In buildings that aren't parallel to the
// axes, boxes often overlap where solids are far apart.
bool haveGap(const Geometry& a, const Geometry& b, double eps) {
    std::vector<XYZ> normals;
    for (const Geometry* solid : {&a, &b})
        for (int i = 0; i < solid->getNumFaces(); ++i) {
            const Face& face = *solid->getFace(i);
            // The loops limit a face. Without any, it has no extent that could matter here.
            if (!face.isPlanar() || !face.getNumLoops())
                continue;
            const XYZ normal = face.getNormal({});
            // A parallel direction would give the same answer again, so it is tried only once.
            if (std::ranges::any_of(normals, [&](const XYZ& other) { return vecsAreParallel(normal, other) != 0; }))
                continue;
            normals.push_back(normal);
            const Reach reach = a.getReach(normal), other = b.getReach(normal);
            // Reaches of 0 to 3 and 5 to 8 leave a gap, because 5 is more than 3 plus the
            // tolerance. One such direction proves that the solids are apart.
            if (reach.low > other.high + eps || other.low > reach.high + eps)
                return true;
        }
    // This doesn't prove contact. It only means that none of these normals separates the solids,
    // so the kernel has to decide.
    return false;
}

// Handles cases that don't need the kernel. With `isQuestion`, nothing is changed.
bool combineQuickly(Geometry* target, const Geometry& solid, BooleanOperation::Enum operation,
                    const BooleanOptions& options, bool isQuestion = false) {
    if (options.forceKernel)
        return false;
    const double eps = target->getEpsCntrl().getVertexEps();
    // If even the boxes are apart, the solids are too. Otherwise, a prism cut is tried before the
    // search for a gap, and only solids without a gap are left to the kernel.
    if (boxOf(*target).intersects(boxOf(solid), eps)) {
        if (operation == BooleanOperation::Difference && !target->isGeometryOpen() &&
            cutByPrism(target, solid, options, isQuestion))
            return true;
        if (!haveGap(*target, solid, eps))
            return false;
    }
    // From here on the solids are known to be apart. A difference then leaves the target as it is,
    // a union adds a copy, and an intersection removes everything.
    if (isQuestion)
        return true;
    if (operation == BooleanOperation::Union) {
        Owner<Geometry> copy(new Geometry(solid));
        nameCopied(copy.get(), solid, target->getGenerator(), options.index);
        target->acquireGeometry(std::move(copy));
    } else if (operation == BooleanOperation::Intersection) {
        // The empty result is applied like one of the kernel, with the same options.
        SolidUpdate nothing;
        nothing.made.reset(new Geometry);
        nothing.apply(target, &solid, options);
    }
    return true;
}

// `source` names the new faces; `solid` may be a moved copy of it.
bool combineByKernel(Geometry* target, const Geometry& solid, const Geometry& source, BooleanOperation::Enum operation,
                     const BooleanOptions& options, bool isShell) {
    for (const bool isRetry : {false, true})
        try {
            SolidUpdate update = isShell ? trimShells(*target, solid, operation)
                                         : KernelSeries(*target, {&solid}, isRetry).combine(operation);
            // Shells enclose no volume, so the checks for solids don't apply to them. The target
            // is only changed after the check, so a rejected result leaves it ready for the next
            // attempt.
            if (isShell || canStand(*update.made, *target, solid, operation)) {
                update.apply(target, &source, options);
                return true;
            }
        } catch (const Standard_Failure&) {
        }
    return false;
}
}  // namespace

Err booleanSolidsCopySecondOperand(Geometry* target, const Geometry& solid, BooleanOperation::Enum operation,
                                   const BooleanOptions& options) {
    // The operand is read while the target changes, so they must not be the same object.
    if (!target || target == &solid || operation < BooleanOperation::Union ||
        operation > BooleanOperation::Intersection)
        return badInput("a boolean");
    // Lone faces are trimmed in every operation, but other open geometry only in a difference or
    // an intersection.
    const bool isShell = isLoneFaces(*target) || (operation != BooleanOperation::Union && isAllOpen(*target));
    // A mixture of closed solids and open shells is taken apart, and each part comes back through
    // this function alone. In a union the shells are kept unchanged, since they have no volume to
    // unite.
    if (!isShell && target->isGeometryOpen() && !isAllOpen(*target)) {
        const auto combine = [&](Geometry* part) {
            return booleanSolidsCopySecondOperand(part, solid, operation, options);
        };
        const auto keep = [](Geometry*) { return Err_Success; };
        return changeSolidsAndShells(target, combine,
                                     operation == BooleanOperation::Union ? GeometryChange(keep) : combine);
    }
    // The second operand must be a closed solid even if the target is a shell.
    if (!isSolid(solid) || (!isShell && !isSolid(*target)))
        return Err_BadOperand;
    if (combineQuickly(target, solid, operation, options))
        return Err_Success;
    if (combineByKernel(target, solid, solid, operation, options, isShell))
        return Err_Success;
    // The kernel may fail if curved faces touch or intersect within a plane, or if many edges meet at a point. Moving
    // the solid slightly helps.
    const double eps = target->getEpsCntrl().getVertexEps();
    // There are up to eight attempts, the smaller distance first. With a tolerance of 0.001, the
    // first one moves the solid by (0.003, -0.002, 0.01). The directions are oblique to the axes,
    // so that faces along the axes don't just slide within their own planes.
    for (const double nudge : {10 * eps, 100 * eps})
        for (const XYZ& way : {XYZ(0.3, -0.2, 1), XYZ(1, 0.3, 0.2), XYZ(-1, -0.3, -0.2), XYZ(-0.2, 1, 0.3)}) {
            // Each attempt starts with a fresh copy, so the moves don't add up. The unmoved solid
            // is still passed as the source of names.
            Geometry moved(solid);
            if (!isShell && !moved.transform(Trf::translation(nudge * way)) &&
                combineByKernel(target, moved, solid, operation, options, false))
                return Err_Success;
        }
    return Err_ModelingFailed;
}

Err booleanSolidsAbsorbSecondOperand(Geometry* target, Owner<Geometry> solid, BooleanOperation::Enum operation,
                                     const BooleanOptions& options) {
    return solid ? booleanSolidsCopySecondOperand(target, *solid, operation, options) : badInput("a boolean");
}

// ---- Several operands ---------------------------------------------------------------------------------------------

namespace {
// Applies the operands to the target in their given order. run gathers neighbours that can go to
// the kernel together, takeInSeries hands them over and halves the group on failure, and takeOne
// handles single operands and stores their result. The target and the operands belong to the
// caller and must outlive the object.
class Series {
public:
    Series(Geometry* target, std::vector<SecondOperand>* operands, BooleanOperation::Enum operation,
           const BooleanOptions& options)
        : m_target(target), m_operands(*operands), m_operation(operation), m_options(options) {}

    void run() {
        // Once the target has no faces left, the remaining operands aren't processed and keep the
        // result they came with.
        for (std::size_t next = 0; next < m_operands.size() && m_target->hasFaces();) {
            // These own the solids made from outlines, while `solids` only points to them. They
            // must live until the group has been taken.
            std::vector<Owner<Geometry>> cutters;
            std::vector<const Geometry*> solids;
            std::vector<Outline> boxes;
            std::size_t count = 0;                              // up to the last solid that needs the kernel
            const bool isLast = next + 1 == m_operands.size();  // there is nothing left to combine it with
            while (!isLast && next + solids.size() < m_operands.size()) {
                const SecondOperand& operand = m_operands[next + solids.size()];
                const Geometry* solid = findKernelOperand(operand, &cutters);
                const bool needsKernel = solid != nullptr;
                // A solid that doesn't need the kernel may join a group but never starts one.
                if (!needsKernel && count && canJoin(operand))
                    solid = operand.solid;
                if (!solid || !isApart(*solid, &boxes))
                    break;
                solids.push_back(solid);
                // With operands that need the kernel, don't, do and don't, four solids are
                // gathered but the count stays at 3. The fourth is looked at again in the next
                // round and can then be cut the quick way.
                count = needsKernel ? solids.size() : count;
            }
            if (count > 0)
                takeInSeries(next, std::span(solids).first(count));
            else
                takeOne(m_operands[next]);
            // At least one operand is consumed in each round, or the loop would never end when
            // nothing could be gathered.
            next += std::max<std::size_t>(count, 1);
        }
    }

private:
    BooleanOptions optionsFor(const SecondOperand& operand) const {
        BooleanOptions options = m_options;
        options.index = operand.index;
        return options;
    }
    void takeOne(SecondOperand& operand) {
        const BooleanOptions options = optionsFor(operand);
        // A solid takes precedence over an outline. An outline can only be subtracted: without
        // limits it cuts right through the target, and with them a cutter is made first.
        if (operand.solid)
            operand.result = booleanSolidsCopySecondOperand(m_target, *operand.solid, m_operation, options);
        else if (!operand.outline || m_operation != BooleanOperation::Difference)
            operand.result = badInput("a boolean");
        else if (!hasEnds(operand))
            operand.result = cutThrough(m_target, *operand.outline, operand.direction, options);
        else if (const Owner<Geometry> cutter = makeCutterOf(operand))
            operand.result = booleanSolidsCopySecondOperand(m_target, *cutter, m_operation, options);
        else
            operand.result = Err_InvalidInput;
    }
    Owner<Geometry> makeCutterOf(const SecondOperand& operand) const {
        // A copy, because prepareOutline gets a pointer to it and may adjust it, while the operand
        // must stay as it is.
        XYZ direction = operand.direction;
        const Owner<CurveLoop> outline = prepareOutline(*m_target, *operand.outline, &direction);
        return outline ? makeCutter(*m_target, *outline, direction, operand.from, operand.to) : nullptr;
    }
    static bool hasEnds(const SecondOperand& operand) {
        // A single finite limit is enough to require a cutter.
        return std::isfinite(operand.from) || std::isfinite(operand.to);
    }

    // The operand as a solid for the kernel; null if it is unsuitable or there is a faster way.
    const Geometry* findKernelOperand(const SecondOperand& operand, std::vector<Owner<Geometry>>* cutters) const {
        // If the target is its own operand, it is passed on to takeOne, where it is rejected as
        // bad input.
        if (!isSolid(*m_target) || m_target == operand.solid)
            return nullptr;
        // The last argument makes this a mere question, so the target isn't changed while a group
        // is being gathered.
        if (operand.solid)
            return isSolid(*operand.solid) && !combineQuickly(m_target, *operand.solid, m_operation, m_options, true)
                       ? operand.solid
                       : nullptr;
        XYZ direction = operand.direction;
        const Owner<CurveLoop> outline =
            operand.outline ? prepareOutline(*m_target, *operand.outline, &direction) : nullptr;
        if (!outline || m_operation != BooleanOperation::Difference ||
            (!m_options.forceKernel && !hasEnds(operand) &&
             cutByOutline(m_target, *outline, direction, m_options, true)))
            return nullptr;
        // If no cutter can be made, the pointer is null, the group ends here, and takeOne reports
        // the operand as invalid.
        return cutters->emplace_back(makeCutter(*m_target, *outline, direction, operand.from, operand.to)).get();
    }

    // Solids that could be cut out without the kernel don't interrupt a series, because each new one converts the whole
    // target.
    bool canJoin(const SecondOperand& operand) const {
        return m_operation == BooleanOperation::Difference && operand.solid && isSolid(*operand.solid);
    }

    // Combining solids that intersect each other takes longer than processing them one by one.
    bool isApart(const Geometry& solid, std::vector<Outline>* boxes) const {
        const Outline box = boxOf(solid);
        const double eps = m_target->getEpsCntrl().getVertexEps();
        // Boxes that meet end the group even if the solids inside them don't touch. A box is only
        // remembered if its solid is accepted.
        if (std::any_of(boxes->begin(), boxes->end(), [&](const Outline& other) { return box.intersects(other, eps); }))
            return false;
        boxes->push_back(box);
        return true;
    }

    // If the solids can't be taken together, each half of them is tried.
    void takeInSeries(std::size_t first, std::span<const Geometry* const> solids) {
        // The first half of a divided group may already have removed the whole target.
        if (!m_target->hasFaces())
            return;
        // A single solid gets the full treatment, with the quick ways, the retry and the small
        // moves.
        if (solids.size() == 1)
            return takeOne(m_operands[first]);
        if (takeTogether(first, solids))
            return;
        // A group of 5 is divided into 2 and 3, so a solid that causes trouble is soon isolated
        // while the others still go together.
        const std::size_t half = solids.size() / 2;
        takeInSeries(first, solids.first(half));
        takeInSeries(first + half, solids.subspan(half));
    }

    bool takeTogether(std::size_t first, std::span<const Geometry* const> solids) {
        try {
            const KernelSeries series(*m_target, {solids.begin(), solids.end()});
            SolidUpdate update = series.combine(m_operation);
            if (!canAllStand(*update.made, *m_target, solids, series.getSharedVolumes(), m_operation))
                return false;
            std::vector<SolidUpdate::Other> others;
            // The group consists of consecutive operands, so solid i belongs to operand first + i,
            // whose index names its faces.
            for (std::size_t i = 0; i < solids.size(); ++i)
                others.push_back({solids[i], m_operands[first + i].index});
            return update.applyAll(m_target, others, m_options);
        } catch (const Standard_Failure&) {
            return false;
        }
    }

    Geometry* m_target;
    std::vector<SecondOperand>& m_operands;
    BooleanOperation::Enum m_operation;
    BooleanOptions m_options;
};
}  // namespace

Err booleanSolidsCopySecondOperands(Geometry* target, std::vector<SecondOperand>* operands,
                                    BooleanOperation::Enum operation, const BooleanOptions& options) {
    if (!target || !operands || operation < BooleanOperation::Union || operation > BooleanOperation::Intersection)
        return badInput("a boolean");
    Series(target, operands, operation, options).run();
    // The first error is returned, but the operands after it have still been tried. The result of
    // each one tells which of them failed.
    for (const SecondOperand& operand : *operands)
        if (operand.result)
            return operand.result;
    return Err_Success;
}
