// Speed targets for connected pipes: the time for a change depends only on the elements that follow it, and for a long
// run it is proportional to the number of pieces.
#include "Connectors/FamilyInstanceConnectorManager.h"
#include "Ductory/ConnectorElem.h"
#include "Ductory/MEPCurve.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Drawing.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "bench/Change.h"
#include "bench/Ratio.h"

#include <cmath>
#include <cstdlib>
#include <vector>

namespace {

// Parallel rows of pipes with a fitting between each two.
struct Rows {
    ADocument doc;
    Drawing drawing{&doc};
    const FamilySymbol* type = nullptr;
    std::vector<FamilyInstance*> pieces;
    std::vector<MEPCurve*> pipes;
    // The step of the last move in y. Its sign flips with each move, so the first piece swings
    // between two places instead of drifting away from its row.
    double way = 0.5;

    Rows(int numRows, int numPieces) {
        change(&doc, [&] {
            initStyleSettings(&doc, UnitSystem::Metric);
            type = drawPiece();
        });
        // A second change, because the pieces are placed by the id of the type, which the first
        // one has to commit.
        change(&doc, [&] {
            for (int row = 0; row < numRows; ++row)
                lay(10.0 * row, numPieces);
        });
    }
    const FamilySymbol* drawPiece() {
        auto* family = drawing.draw(new Family(&doc));
        family->setFamilyCategoryId(OST_PipeFitting);
        {
            // This scope covers the outline, the box and the connectors, which are the content of
            // the family. It ends before the symbol is drawn.
            const FamIdSetter content(&doc, family->getId());
            VarSketch* outline = drawing.addSketch(drawing.addSketchPlane(drawing.addLevel(0)),
                                                   {{-0.5, 0, 0}, {0.5, 0, 0}, {0.5, 0.2, 0}, {-0.5, 0.2, 0}});
            ExtrusionElem::create(&doc, outline, 0, 1);
            // The order matters: lay joins connector 0 to the pipe on the side of the smaller x,
            // and connector 1 to the following pipe.
            for (const double x : {-0.5, 0.5})
                ConnectorElem::create(&doc, {x, 0, 0}, {x, 0, 0}, ConnectorDomainType::Piping);
            ConnectorElem::computeAndSetFamilyData(family, family);
        }
        return drawing.draw(family->createSymbol());
    }
    // Draws numPieces fittings and one pipe more, joined in a single chain. With one piece, the
    // first pipe runs from x = 0 to 9.5, the fitting covers 9.5 to 10.5, and the second pipe runs
    // from 10.5 to 19.5.
    void lay(double y, int numPieces) {
        Connector* last = addPipe({0, y, 0}, {9.5, y, 0}, nullptr);
        for (int i = 1; i <= numPieces; ++i) {
            XYZ at(10.0 * i, y, 0);
            pieces.push_back(drawing.draw(FamilyInstance::create(&doc, at.data(), type->getId())));
            ConnectorManager* connectors = pieces.back()->getConnectorManagerForWrite();
            last->addRef(connectors->getAt(0));
            last = addPipe({at.x + 0.5, y, 0}, {at.x + 9.5, y, 0}, connectors->getAt(1));
        }
    }
    // Joins the start of the new pipe to the given connector, which is null for the first pipe of
    // a row. Returns the connector at the far end, where the caller attaches the next piece.
    Connector* addPipe(const XYZ& from, const XYZ& to, Connector* before) {
        pipes.push_back(drawing.draw(new MEPCurve(&doc, ConnectorDomainType::Piping, from, to)));
        if (before)
            before->addRef(pipes.back()->getEndConnector(0));
        return pipes.back()->getEndConnector(1);
    }

    void moveFirst() {
        // Flips the sign before use, so the first step is -0.5 and the second 0.5.
        const XYZ step(0, way = -way, 0);
        // This is the pipe after the first fitting of the first row, so there must be at least one
        // row with one piece.
        const double before = pipes[1]->getEnd(1).y;
        change(&doc, [&] { pieces[0]->move(step.data(), nullptr); });
        // The far end must have moved by the whole step. This shows that the pipe was shifted
        // along with the fitting, and not merely bent at the near end.
        if (std::abs(pipes[1]->getEnd(1).y - before - step.y) > 1e-9)
            std::abort();
    }
};

void movePieceAmongMany(benchmark::State& state) {
    // That makes 10002 elements against 102, while the moved fitting has two pipes joined to it in
    // both.
    Rows many(3334, 1), few(34, 1);  // a row has three elements
    reportRatio(
        state, 1.2, [&] { many.moveFirst(); }, [&] { few.moveFirst(); }, 20);
}
BENCHMARK(movePieceAmongMany)->Iterations(3);

void followAlongRun(benchmark::State& state) {
    // A run of 500 pieces has 501 pipes, 1001 elements in total, against 101 in the short one. The
    // limit of 15 therefore leaves room for about one and a half times the cost per element.
    Rows run(1, 500), tenth(1, 50);
    reportRatio(
        state, 15, [&] { run.moveFirst(); }, [&] { tenth.moveFirst(); }, 1);
}
BENCHMARK(followAlongRun)->Iterations(3);

}  // namespace
