// Speed targets for family documents: the time for changing a parameter depends on what uses it, not on the rest of the
// family.
#include "Family/Family.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Kernova/Sketches/VarSketch.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/StyleSettings.h"
#include "bench/Change.h"
#include "bench/Ratio.h"

#include <cstdlib>

namespace {

// Pairs of planes whose distances are labelled with separate parameters, and squares sketched on a pinned plane.
class DrawnFamily {
public:
    // Needs at least one parameter and one pair, because the labelling takes i modulo the number
    // of parameters and changeParameter() uses the first of each.
    DrawnFamily(int numParams, int numPairs, int numSquares) {
        initStyleSettings(&m_doc, UnitSystem::Metric);
        change([&] {
            m_family = new Family(&m_doc);
            m_doc.addElement(m_family);
            m_doc.setOwnerFamilyId(m_family->getId());
            m_doc.setFamilyOwned(true);
            for (int i = 0; i < numParams; ++i)
                m_paramIds.push_back(addLength(i));
            for (int i = 0; i < numPairs; ++i)
                m_dimensions.push_back(addPair(i));
            // The squares lie in this plane, at x = -10 and away from the pairs, which start at x
            // = 0. No parameter moves them, so they are the part of the family that a changed
            // length leaves as it is.
            RefPlane* pinned = addPlane(-10);
            pinned->setLocked_(true);
            auto* plane = new SketchPlane(&m_doc, newOnDatumPlaneRef(pinned), ElementId());
            m_doc.addElement(plane);
            for (int i = 0; i < numSquares; ++i)
                addSquare(plane->getId(), i * 10);
        });
        // Pair i gets parameter i modulo the number of parameters. With 200 parameters and 16
        // pairs, these are parameters 0 to 15, and the other 184 label nothing.
        change([&] {
            ElementEvaluator evaluator;
            for (size_t i = 0; i < m_dimensions.size(); ++i)
                m_dimensions[i]->setSegParamId(evaluator, 0, m_paramIds[i % m_paramIds.size()]);
        });
    }
    // Changes the first parameter, which its planes must follow. A type only regenerates what its new values change;
    // editing the family itself regenerates all sketches.
    void changeParameter(bool asType) {
        // Alternates between 3 and 5, so that each call brings a new value and there is something
        // to regenerate.
        m_width = m_width == 3 ? 5 : 3;
        FamilyParams params(*m_family->getDefaultParams());
        params.setParam(m_paramIds[0], m_width);
        change([&] {
            if (asType)
                Family::regen(&m_doc, m_family->getId(), params, {}, nullptr, nullptr, nullptr, true);
            else
                Family::applyParams(&m_doc, m_family->getId(), params, nullptr, nullptr);
        });
        // Stops the program if the planes didn't follow, since a run that changes nothing would be
        // fast as well. Unlike an assertion, this also works with NDEBUG.
        ElementEvaluator evaluator;
        if (std::abs(m_dimensions[0]->getSegValue(evaluator, 0) - m_width) > 1e-9)
            std::abort();
    }

private:
    // The member hides the global function of the same name, hence the :: in the call.
    template <class Work>
    void change(const Work& work) {
        ::change(&m_doc, work);
    }
    ElementId addLength(int number) {
        auto* element = new ParamElemFamily(&m_doc, m_family->getId(), false);
        const ElementId id = m_doc.addElement(element);
        auto* def = new ParamDefValue;
        // The definition carries the id of its element, which is known once the element is in the
        // document.
        def->setId_(id);
        def->setName_(AString::format("Length %d", number));
        element->acquireParamDef(def);
        // The same 3 as the distance drawn in addPair(), so that labelling the pairs moves no
        // plane.
        m_family->addUserParam(id, 3.0);
        return id;
    }
    RefPlane* addPlane(double x) {
        auto* plane = new RefPlane(&m_doc, ElementId(), ElementId(), {0, 0, 1}, {x, -5, 0}, {x, 5, 0});
        m_doc.addElement(plane);
        return plane;
    }
    LinearConstraint* addPair(int number) {
        const RefPlane *left = addPlane(number * 10), *right = addPlane(number * 10 + 3);
        return LinearConstraint::create(&m_doc, {left->getWholeElementGeomRef(), right->getWholeElementGeomRef()},
                                        {1, 0, 0}, {0, 0, 1}, ElementId());
    }
    void addSquare(ElementId planeId, double y) {
        auto* sketch = new VarSketch(&m_doc, planeId);
        m_doc.addElement(sketch);
        const XYZ corners[]{{-10, y, 0}, {-10, y + 5, 0}, {-10, y + 5, 5}, {-10, y, 5}};
        for (int i = 0; i < 4; ++i)
            sketch->addCurve(Owner<GCurve>(new GLine(corners[i], corners[(i + 1) % 4])));
    }

    ADocument m_doc;
    Family* m_family = nullptr;
    Arr<ElementId> m_paramIds;
    std::vector<LinearConstraint*> m_dimensions;
    // Must start with the value from addLength(). If it started at 5, the first call would set 3
    // again, which changes nothing.
    double m_width = 3;
};

void compareSizes(benchmark::State& state, bool asType, int numSquares, double limit) {
    DrawnFamily large(200, 16, 90), small(200, 16, numSquares);
    reportRatio(
        state, limit, [&] { large.changeParameter(asType); }, [&] { small.changeParameter(asType); }, 5);
}

// The limit allows for searching all members for groups, arrays and tiles, which takes 0.05 ms for 90 squares; the rest
// takes 0.08.
void RegeneratingAType(benchmark::State& state) { compareSizes(state, true, 0, 1.8); }
// By these times, 0.13 ms with the squares against 0.08 without them is a ratio of about 1.6.
BENCHMARK(RegeneratingAType)->Iterations(3);

// Here the sketches are regenerated too, so the limit is the ratio of the squares, 90 to 9: the
// time may grow in proportion to them but not faster.
void EditingTheFamily(benchmark::State& state) { compareSizes(state, false, 9, 10); }
BENCHMARK(EditingTheFamily)->Iterations(3);

// Shows whether earlier changes leave something behind that slows down later ones. 500 is even, so
// the used family is back at 3 like the fresh one, and both go through the same steps.
void RegeneratingAgain(benchmark::State& state) {
    DrawnFamily used(200, 16, 0), fresh(200, 16, 0);
    for (int i = 0; i < 500; ++i)
        used.changeParameter(true);
    reportRatio(
        state, 1.2, [&] { used.changeParameter(true); }, [&] { fresh.changeParameter(true); }, 1);
}
BENCHMARK(RegeneratingAgain)->Iterations(3);

}  // namespace
