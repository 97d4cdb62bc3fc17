#include "Formex/BadInput.h"
#include "Formex/GeomEdit.h"
#include "Formex/KernelModel.h"
#include "Formex/KernelResult.h"
#include "Formex/SolidUpdate.h"
#include "Formex/Solids.h"
#include "Formex/ThroughCut.h"

#include <BRepAlgoAPI_BooleanOperation.hxx>
#include <Standard_Failure.hxx>
#include <TopoDS_Iterator.hxx>

#include <algorithm>

namespace {
constexpr BOPAlgo_Operation c_operations[] = {BOPAlgo_FUSE, BOPAlgo_CUT, BOPAlgo_COMMON};

bool isSolid(const Geometry& geometry) {
    return geometry.hasFaces() && !geometry.isGeometryOpen() && geometry.computeVolume() > 0;
}
// Faces that share no edge.
bool isLoneFaces(const Geometry& geometry) {
    for (int i = 0; i < geometry.getNumEdges(); ++i)
        if (geometry.getEdge(i)->getFace(0) && geometry.getEdge(i)->getFace(1))
            return false;
    return geometry.hasFaces();
}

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

// No result can be smaller or larger than its operands allow. The kernel does not always say that it failed.
bool isPlausible(double volume, double target, double other, BooleanOperation::Enum operation) {
    const double slack = 1e-6 * (target + other) + 1e-9;
    switch (operation) {
        case BooleanOperation::Union: return volume >= std::max(target, other) - slack && volume <= target + other + slack;
        case BooleanOperation::Difference: return volume >= target - other - slack && volume <= target + slack;
        default: return volume >= -slack && volume <= std::min(target, other) + slack;
    }
}

// The kernel takes bodies that touch only when each is an operand by itself.
TopTools_ListOfShape partsOf(const TopoDS_Shape& shape) {
    TopTools_ListOfShape parts;
    if (shape.ShapeType() != TopAbs_COMPOUND)
        parts.Append(shape);
    else
        for (TopoDS_Iterator part(shape); part.More(); part.Next())
            parts.Append(part.Value());
    return parts;
}

Err runKernel(const Geometry& target, const Geometry& other, BooleanOperation::Enum operation, SolidUpdate* update) {
    try {
        KernelModel models[2] = {KernelModel(target), KernelModel(other)};
        const TopTools_ListOfShape arguments = partsOf(models[0].getShape()), tools = partsOf(models[1].getShape());
        BRepAlgoAPI_BooleanOperation run;
        run.SetArguments(arguments);
        run.SetTools(tools);
        run.SetOperation(c_operations[operation]);
        run.SetFuzzyValue(target.getEpsCntrl().getVertexEps());
        run.SetNonDestructive(true);
        run.Build();
        if (run.HasErrors() || run.HasWarnings() || !run.IsDone())
            return Err_ModelingFailed;
        KernelResult result({&models[0], &models[1]});
        for (int operand = 0; operand < 2; ++operand)
            traceParts(run, models[operand], operand, &result);
        update->made = result.read(run.Shape());
        update->faceSources = result.getFaceSources();
        update->edgeSources = result.getEdgeSources();
        return Err_Success;
    } catch (const Standard_Failure&) {
        return Err_ModelingFailed;
    }
}

void nameCopied(Geometry* copy, const Geometry& solid, GeomGenerator* generator, int index) {
    if (generator && solid.getGenerator() != generator)
        *copy = *solid.copy(GeomCopyData(generator, index));
}
}  // namespace

Err booleanSolidsCopySecondOperand(Geometry* target, const Geometry& solid, BooleanOperation::Enum operation,
                                   const BooleanOptions& options) {
    if (!target || target == &solid || operation < BooleanOperation::Union || operation > BooleanOperation::Intersection)
        return badInput("a boolean");
    const bool isFace = isLoneFaces(*target);
    if (!isSolid(solid) || (!isFace && !isSolid(*target)))
        return Err_BadOperand;

    Outline box, otherBox;
    target->addToBBox(&box);
    solid.addToBBox(&otherBox);
    if (!box.intersects(otherBox, target->getEpsCntrl().getVertexEps()) && !options.forceKernel) {
        if (operation == BooleanOperation::Union) {
            Owner<Geometry> copy(new Geometry(solid));
            nameCopied(copy.get(), solid, target->getGenerator(), options.index);
            target->acquireGeometry(std::move(copy));
        } else if (operation == BooleanOperation::Intersection) {
            SolidUpdate nothing;
            nothing.made.reset(new Geometry);
            nothing.apply(target, &solid, options);
        }
        return Err_Success;
    }
    if (!isFace && !options.forceKernel && operation == BooleanOperation::Difference && cutByPrism(target, solid, options))
        return Err_Success;

    SolidUpdate update;
    if (Err err = runKernel(*target, solid, operation, &update))
        return err;
    if (!isFace && (update.made->isGeometryOpen() ||
                    !isPlausible(update.made->computeVolume(), target->computeVolume(), solid.computeVolume(), operation)))
        return Err_ModelingFailed;
    update.apply(target, &solid, options);
    return Err_Success;
}

Err booleanSolidsAbsorbSecondOperand(Geometry* target, Owner<Geometry> solid, BooleanOperation::Enum operation,
                                     const BooleanOptions& options) {
    return solid ? booleanSolidsCopySecondOperand(target, *solid, operation, options) : badInput("a boolean");
}
