/*
 * Divides a target and other solids into cells that don't overlap, and builds the result of a
 * boolean operation from them. The constructor does the expensive division once and records for
 * each cell which operands contain it. After that, combine only decides per cell whether it
 * belongs to the body, drops the faces between chosen cells and has KernelResult convert the rest.
 * getSharedVolumes uses the same cells, so both methods can be called repeatedly and in any order.
 */
#include "Formex/KernelSeries.h"

#include "Ostrel/Matrix.h"

#include <BOPAlgo_Alerts.hxx>
#include <BRepAlgoAPI_BuilderAlgo.hxx>
#include <BRepGProp.hxx>
#include <BRep_Builder.hxx>
#include <GProp_GProps.hxx>
#include <NCollection_DataMap.hxx>
#include <Standard_Failure.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_ShapeMapHasher.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Compound.hxx>
#include <TopoDS_Iterator.hxx>
#include <TopoDS_Shell.hxx>
#include <TopoDS_Solid.hxx>

#include <algorithm>

using opencascade::handle;

// Any other warning counts as a failure, even if the kernel has produced a shape.
bool hasSucceeded(const BRepAlgoAPI_Algo& operation) {
    for (const handle<Message_Alert>& alert : operation.GetReport()->GetAlerts(Message_Warning))
        if (!alert->IsKind(STANDARD_TYPE(BOPAlgo_AlertUnableToOrientTheShape)))
            return false;
    return !operation.HasErrors() && operation.IsDone();
}

// Opens only the outermost compound; a compound inside it is appended as a whole.
void addParts(const TopoDS_Shape& shape, TopTools_ListOfShape* parts) {
    if (shape.ShapeType() != TopAbs_COMPOUND)
        parts->Append(shape);
    else
        for (TopoDS_Iterator part(shape); part.More(); part.Next())
            parts->Append(part.Value());
}

namespace {
struct SpaceCell {
    TopoDS_Shape solid;
    bool isInBody;
    std::vector<bool> isInOther;

    // Applies one operand to the cell. The calls for all operands build on each other: in a
    // difference, a cell in the target and in the second solid stays in the body after the first
    // call and leaves it with the second.
    void take(int other, BooleanOperation::Enum operation) {
        isInBody = operation == BooleanOperation::Union        ? isInBody || isInOther[other]
                   : operation == BooleanOperation::Difference ? isInBody && !isInOther[other]
                                                               : isInBody && isInOther[other];
    }
};
}  // namespace

struct KernelSeries::Data {
    std::vector<std::unique_ptr<KernelModel>> models;  // the target first
    BRepAlgoAPI_BuilderAlgo parted;
    std::vector<SpaceCell> cells;

    std::vector<TopoDS_Shape> piecesOf(const TopoDS_Shape& shape) {
        const TopTools_ListOfShape& pieces = parted.Modified(shape);
        // The kernel lists no modified pieces for a shape that it left as it was, so the shape is
        // its own only piece. A deleted shape has none.
        if (pieces.IsEmpty() && !parted.IsDeleted(shape))
            return {shape};
        return {pieces.begin(), pieces.end()};
    }
    void findCells();
    void addSources(int operand, KernelResult* result);
};

void KernelSeries::Data::findCells() {
    // The map's hasher ignores orientation. A piece that several operands have in common is
    // therefore found again and becomes one cell with several flags; two overlapping boxes give
    // three cells.
    NCollection_DataMap<TopoDS_Shape, int, TopTools_ShapeMapHasher> known;
    for (std::size_t operand = 0; operand < models.size(); ++operand) {
        TopTools_ListOfShape parts;
        addParts(models[operand]->getShape(), &parts);
        for (const TopoDS_Shape& part : parts)
            for (const TopoDS_Shape& piece : piecesOf(part)) {
                if (!known.IsBound(piece)) {
                    known.Bind(piece, int(cells.size()));
                    cells.push_back({piece, false, std::vector<bool>(models.size() - 1)});
                }
                SpaceCell& cell = cells[known.Find(piece)];
                if (operand == 0)
                    cell.isInBody = true;
                else
                    cell.isInOther[operand - 1] = true;
            }
    }
}

// Registers the pieces into which the kernel has divided the operand's faces and edges, each with
// the index of its origin.
void KernelSeries::Data::addSources(int operand, KernelResult* result) {
    const KernelModel& source = *models[operand];
    for (int i = 0; i < int(source.getFaces().size()); ++i)
        for (const TopoDS_Shape& shape : source.getShapesOfFace(i))
            for (const TopoDS_Shape& piece : piecesOf(shape))
                result->addFaceSource(piece, {operand, i});
    for (int i = 0; i < int(source.getEdges().size()); ++i)
        for (const TopoDS_Shape& shape : source.getShapesOfEdge(i))
            for (const TopoDS_Shape& piece : piecesOf(shape))
                result->addEdgeSource(piece, {operand, i});
}

// The cells of the body, without the faces between them.
static TopoDS_Shape makeBody(const std::vector<SpaceCell>& cells) {
    // A face as seen from the first cell that has it. otherCell remains -1 if the face is on the
    // outside of the body.
    struct Side {
        int cell, otherCell = -1;
        TopoDS_Shape face;
    };
    std::vector<Side> sides;
    // Two neighbouring cells have their common face in opposite orientations, which this map
    // treats as the same key.
    NCollection_DataMap<TopoDS_Shape, int, TopTools_ShapeMapHasher> known;
    for (int i = 0; i < int(cells.size()); ++i)
        for (TopExp_Explorer face(cells[i].solid, TopAbs_FACE); cells[i].isInBody && face.More(); face.Next())
            if (const int* side = known.Seek(face.Current())) {
                sides[*side].otherCell = i;
            } else {
                known.Bind(face.Current(), int(sides.size()));
                sides.push_back({i, -1, face.Current()});
            }
    // Cells with a common face belong to the same solid. All unions must precede the first
    // findRoot below, or one body could be spread over several shells.
    EquivalenceRelationTracker bodies(int(cells.size()));
    for (const Side& side : sides)
        if (side.otherCell >= 0)
            bodies.unionNodes(side.cell, side.otherCell);
    BRep_Builder build;
    TopoDS_Compound all;
    build.MakeCompound(all);
    // Indexed by the root cell of each body; the entries of other cells stay null. Faces round a
    // cavity go into the same shell as the outer ones.
    std::vector<TopoDS_Shell> shells(cells.size());
    for (const Side& side : sides) {
        TopoDS_Shell& shell = shells[bodies.findRoot(side.cell)];
        if (shell.IsNull())
            build.MakeShell(shell);
        if (side.otherCell < 0)
            build.Add(shell, side.face);
    }
    for (const TopoDS_Shell& shell : shells)
        if (!shell.IsNull()) {
            TopoDS_Solid solid;
            build.MakeSolid(solid);
            build.Add(solid, shell);
            build.Add(all, solid);
        }
    return all;
}

KernelSeries::KernelSeries(const Geometry& target, const std::vector<const Geometry*>& others, bool isRetry)
    : m_data(new Data) {
    TopTools_ListOfShape arguments;
    m_data->models.push_back(std::make_unique<KernelModel>(target, isRetry));
    for (const Geometry* other : others)
        m_data->models.push_back(std::make_unique<KernelModel>(*other, isRetry));
    // Must follow the order of the models only in that all of them are converted; the history is
    // later queried by shape, not by position.
    for (const auto& model : m_data->models)
        addParts(model->getShape(), &arguments);
    BRepAlgoAPI_BuilderAlgo& parted = m_data->parted;
    parted.SetArguments(arguments);
    // Gaps up to the target's vertex tolerance are treated as contact.
    parted.SetFuzzyValue(target.getEpsCntrl().getVertexEps());
    // Keeps the kernel from changing the operands' shapes, which are still needed to look up their
    // pieces.
    parted.SetNonDestructive(true);
    parted.Build();
    if (!hasSucceeded(parted))
        throw Standard_Failure("The solids can't be separated");
    m_data->findCells();
}
// Defined here because Data is incomplete in the header.
KernelSeries::~KernelSeries() = default;

SolidUpdate KernelSeries::combine(BooleanOperation::Enum operation) const {
    const int count = int(m_data->models.size());
    std::vector<KernelResult::Operand> operands;
    for (const auto& model : m_data->models)
        operands.push_back(*model);
    KernelResult result(std::move(operands));
    // The target comes first. As the first source of a part is the one used, a face shared with
    // another solid counts as the target's.
    for (int i = 0; i < count; ++i)
        m_data->addSources(i, &result);
    // A copy, because take overwrites isInBody, which later calls need unchanged.
    std::vector<SpaceCell> cells = m_data->cells;
    for (SpaceCell& cell : cells)
        for (int other = 0; other < count - 1; ++other)
            cell.take(other, operation);
    SolidUpdate update;
    update.made = result.read(makeBody(cells));
    update.faceSources = result.getFaceSources();
    update.edgeSources = result.getEdgeSources();
    return update;
}

// The volumes are in the order of the other solids. A cell in several of them counts for each:
// with a volume of 2 and two solids, it adds 2 to both.
std::vector<double> KernelSeries::getSharedVolumes() const {
    std::vector<double> volumes(m_data->models.size() - 1);
    for (const SpaceCell& cell : m_data->cells) {
        // Skips cells that contribute nothing before their volume is computed.
        if (!cell.isInBody || std::find(cell.isInOther.begin(), cell.isInOther.end(), true) == cell.isInOther.end())
            continue;
        GProp_GProps properties;
        BRepGProp::VolumeProperties(cell.solid, properties);
        for (std::size_t i = 0; i < volumes.size(); ++i)
            volumes[i] += cell.isInOther[i] ? properties.Mass() : 0;
    }
    return volumes;
}
