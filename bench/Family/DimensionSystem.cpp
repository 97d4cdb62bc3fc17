// Speed targets for dimension systems: those of usual sizes are rebuilt quickly, and only if something in them has
// changed.
#include "Family/Family.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Kernova/Drawing.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/GeomRef.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Regeneration/RegenLog.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/Transaction.h"
#include "bench/Ratio.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

namespace {

// A row of planes with a dimension between neighbours. The first dimension is labelled, the others are locked.
class PlaneRow {
public:
    // A row of n dimensions needs n + 1 planes, which stand at x = 0 to n. They are added first,
    // because each dimension refers to the plane after its own index.
    explicit PlaneRow(int numDimensions) {
        change([&] {
            DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&m_doc, AString(), OST_Furniture);
            for (int i = 0; i <= numDimensions; ++i) {
                const double x = i;
                m_planes.push_back(new RefPlane(&m_doc, ElementId(), ElementId(), {0, 0, 1}, {x, 0, 0}, {x, 1, 0}));
                m_doc.addElement(m_planes.back());
            }
            for (int i = 0; i < numDimensions; ++i)
                addDimension(i);
        });
    }

    // Returns the atoms that were regenerated.
    std::vector<Atom> changeLock() {
        // Switches the lock of the last dimension on or off, so each call is a real change to the
        // system. The row needs at least two dimensions, as the last one would otherwise be the
        // labelled one.
        return change([&] { m_last->setSegLocked(m_evaluator, 0, !m_last->isSegLocked(m_evaluator, 0)); });
    }
    // Changes a plane that the system refers to, but nothing that matters for the distances. It is
    // the counterpart to changeLock: no rebuilding may follow.
    std::vector<Atom> rename() {
        return change([&] { m_planes.back()->setDatumName("Last"); });
    }

private:
    template <class Work>
    std::vector<Atom> change(Work work) {
        // The log is created before the transaction and read after the commit, so that it covers
        // the regeneration that the commit causes.
        RegenLog log(&m_doc);
        Transaction transaction({}, &m_doc, "Change");
        work();
        if (transaction.commit())
            std::abort();
        return log.getExecuted();
    }

    void addDimension(int index) {
        const Arr<GeomRef> ends{m_planes[index]->getWholeElementGeomRef(),
                                m_planes[index + 1]->getWholeElementGeomRef()};
        // Each call replaces the remembered dimension, which leaves the one with the highest index
        // for changeLock.
        m_last = LinearConstraint::create(&m_doc, ends, {1, 0, 0}, {0, 0, 1}, ElementId());
        if (index == 0)
            m_last->setSegParamId(m_evaluator, 0, addParameter());
        else
            m_last->setSegLocked(m_evaluator, 0, true);
    }

    // Adds elements, so it has to be called within a change, as the constructor does through
    // addDimension.
    ElementId addParameter() {
        FamilyBase* family = m_doc.getOwnerFamilyBase();
        auto* parameter = new ParamElemFamily(&m_doc, family->getId(), false);
        Owner<ParamDef> definition(new ParamDefValue(ElementId(), UnitType::Length, AllowedValues::Entered));
        definition->setName_("Length");
        // The definition is handed over here, so its name has to be set before.
        parameter->acquireParamDef(std::move(definition));
        const ElementId id = m_doc.addElement(parameter);
        // The value equals the distance of 1 between neighbouring planes, so labelling the
        // dimension doesn't move them. The id exists only after the parameter has been added to
        // the document.
        family->addUserParam(id, ParamStorage(1.0));
        return id;
    }

    ADocument m_doc;
    ElementEvaluator m_evaluator;
    std::vector<RefPlane*> m_planes;
    LinearConstraint* m_last = nullptr;
};

// A row of planes in which each distance has its own parameter, plus two planes held together by a lock.
class LabelledRow {
public:
    explicit LabelledRow(int numLengths) {
        change([&] {
            DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&m_doc, AString(), OST_Furniture);
            m_doc.getOwnerFamilyBase()->setIsParametric(true);
            const RefPlane* last = m_drawing.addPlane(0, 0);
            for (int i = 0; i < numLengths; ++i) {
                const RefPlane* next = m_drawing.addPlane(0, i + 1);
                // Each length starts with 1, the distance at which the planes are drawn, so the
                // row is consistent from the start.
                const ElementId length = m_drawing.addParameter(AString::format("Length %d", i), 1);
                m_drawing.addDimension(last, next, {1, 0, 0})->setSegParamId(m_drawing.evaluator, 0, length);
                last = next;
            }
            // The loop variable is a reference into the array, so the subtraction gives its index,
            // 0 or 1. With 50 lengths the row ends at x = 50, and these two planes stand at 51 and
            // 52, joined to it by no dimension.
            for (RefPlane*& plane : m_apart)
                plane = m_drawing.addPlane(0, numLengths + 1 + (&plane - m_apart));
            lock();
        });
    }
    // Adds another lock between the same two planes and undoes it, so that the constraints don't
    // pile up over the rounds. The undoing is part of the measured time.
    void lockAgain() {
        change([&] { lock(); });
        m_doc.getTransactions().undo();
    }

private:
    template <class Work>
    void change(Work work) {
        Transaction transaction({}, &m_doc, "Change");
        work();
        if (transaction.commit())
            std::abort();
    }
    void lock() { m_drawing.addDimension(m_apart[0], m_apart[1], {1, 0, 0}, nullptr, true); }

    ADocument m_doc;
    Drawing m_drawing{&m_doc};
    RefPlane* m_apart[2] = {};
};

// Stairs in which each step is attached to its own plane, so every dimension from a plane to a step drives. The
// dimensions between neighbouring steps follow, and so does the automatic one of the first step.
class Stairs {
public:
    explicit Stairs(int numSteps) {
        Drawing drawing(&m_doc);
        Transaction transaction({}, &m_doc, "Draw");
        DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&m_doc, AString(), OST_Furniture);
        m_doc.getOwnerFamilyBase()->setIsParametric(true);
        std::vector<XYZ> points;
        for (int i = 0; i < numSteps; ++i) {
            const double x = i;
            // Two points make the upright edge of a step at x = i. Step 3 gives (3, 3) and (3, 4),
            // which are points 6 and 7.
            points.insert(points.end(), {{x, x, 0}, {x, x + 1, 0}});
        }
        points.push_back({numSteps - 1.0, -1, 0});
        points.push_back({0, -1, 0});
        const VarSketch* outline = drawing.addSketch(drawing.addSketchPlane(drawing.addLevel(0)), points);
        for (int i = 0; i < numSteps; ++i) {
            // Curve 2 * i starts at point 2 * i and is therefore the upright edge of step i. The
            // odd curves in between are the treads.
            const CurveElem* step = outline->getCurveElem(2 * i);
            // The plane is drawn at the same x as the step, so the locked distance is 0 and the
            // step moves with its plane.
            drawing.addDimension(drawing.addPlane(0, i), step, {1, 0, 0}, nullptr, true);
            // The first step has no neighbour before it. The dimension is not locked, since the
            // planes already determine both steps and it can only follow them.
            if (i > 0)
                drawing.addDimension(outline->getCurveElem(2 * i - 2), step, {1, 0, 0}, outline, false);
        }
        if (transaction.commit())
            std::abort();
    }
    // Rolled back, so that each round starts from the same state and the document doesn't grow.
    void rebuild() {
        Transaction transaction({}, &m_doc, "Rebuild");
        static_cast<Family*>(m_doc.getOwnerFamilyBase())->redoFamDrivenDims(nullptr);
        transaction.rollBack();
    }
    // With 200 steps there are 199 dimensions between neighbours, and the automatic one of the
    // first step makes 200.
    int countDriven() const {
        kvo::Set<ElementId> driven;
        static_cast<const Family*>(m_doc.getOwnerFamilyBase())->getDrivenDimSet(&driven);
        return static_cast<int>(driven.size());
    }

private:
    ADocument m_doc;
};

// Tells by the type of the regenerated atoms whether the dimension system was among them.
bool rebuilds(const std::vector<Atom>& atoms) {
    return std::any_of(atoms.begin(), atoms.end(),
                       [](const Atom& atom) { return atom.getType() == AtomType::DrivenDimsRedo; });
}

void RebuildOfDimensionSystem(benchmark::State& state) {
    PlaneRow small(100), large(400);
    // Makes sure that the change to be measured really causes a rebuild. Without one, the
    // comparison below would say nothing about its speed.
    if (!rebuilds(large.changeLock()))
        state.SkipWithError("The system does not follow a change");
    if (rebuilds(large.rename()))
        state.SkipWithError("An unchanged system is rebuilt");
    // The large row has four times the dimensions. A limit of 12 lets the time grow faster than
    // their number, but not with its square, which would give 16.
    reportRatio(
        state, 12, [&] { large.changeLock(); }, [&] { small.changeLock(); }, 5);
}
BENCHMARK(RebuildOfDimensionSystem)->Iterations(3);

// Checks whether a new constraint leaves any parameter only a single possible value.
void LockAmongManyLabels(benchmark::State& state) {
    LabelledRow small(50), large(200);
    // Four times the labels with a limit of 5 means that the time may grow little faster than
    // their number.
    reportRatio(
        state, 5, [&] { large.lockAgain(); }, [&] { small.lockAgain(); }, 5);
}
BENCHMARK(LockAmongManyLabels)->Iterations(3);

void RebuildOfDrivenSketch(benchmark::State& state) {
    Stairs small(50), large(200);
    // Checked before the timing, because rebuilding would have less to do if some dimensions
    // weren't driven.
    if (large.countDriven() != 200)
        state.SkipWithError("The steps do not follow their planes");
    reportRatio(
        state, 12, [&] { large.rebuild(); }, [&] { small.rebuild(); }, 1);
}
BENCHMARK(RebuildOfDrivenSketch)->Iterations(3);

}  // namespace
