// A family document with reference planes, sketches and forms, as small as the tests need it.
#pragma once
#include "Kernova/CurveElem.h"
#include "Kernova/ElementEvaluator.h"
#include "Kernova/ExtrusionElem.h"
#include "Kernova/Level.h"
#include "Kernova/LinearConstraint.h"
#include "Kernova/RefPlane.h"
#include "Kernova/SketchPlane.h"
#include "Kernova/VarSketch.h"
#include "Formex/Geometry.h"
#include "Pictal/GLine.h"
#include "TovelDB/ADocument.h"
#include "TovelDB/DocTransactions.h"
#include "TovelDB/FamilyBase.h"
#include "TovelDB/IFailuresPreprocessor.h"
#include "TovelDB/Transaction.h"

#include <gtest/gtest.h>

struct World : testing::Test {
    ADocument doc;
    FamilyBase* family = nullptr;

    World() {
        change([&] {
            family = new FamilyBase(&doc);
            doc.addElement(family);
            doc.setOwnerFamilyId(family->getId());
        });
    }

    // Takes the first resolution of every failure, as a user who agrees to all would.
    struct Agree : IFailuresPreprocessor {
        FailureProcessingResult::Enum preprocessFailures_(FailuresAccessor* accessor) override {
            Arr<FailureMessageAccessor> messages;
            for (const FailureMessageAccessor& message : accessor->getFailureMessages())
                if (message.hasResolutions())
                    messages.push_back(message);
            if (messages.empty())
                return FailureProcessingResult::Continue;
            accessor->resolveFailures(messages);
            return FailureProcessingResult::Resolved;
        }
    };

    template <class Work>
    Err change(Work work, bool agree = false) {
        Transaction transaction({"Kernova\\World", __LINE__}, &doc, AString("Change"));
        if (agree) {
            EndUndoTransactionOptions options;
            options.setFailuresPreprocessor(Owner<IFailuresPreprocessor>(new Agree));
            transaction.setEndOptions(options);
        }
        work();
        return transaction.commit();
    }

    Level* addLevel(double elevation) {
        auto* level = new Level(&doc, ElementId(), ElementId(), {0, 1, 0}, {0, 0, elevation}, {30, 0, elevation}, "Level", 0);
        doc.addElement(level);
        return level;
    }

    // The plane x = position (axis 0) or y = position (axis 1).
    RefPlane* addPlane(int axis, double position) {
        const XYZ along = axis == 0 ? XYZ(0, 5, 0) : XYZ(5, 0, 0), at = position * vecGetBasis(axis);
        auto* plane = new RefPlane(&doc, ElementId(), ElementId(), {0, 0, 1}, at - along, at + along);
        doc.addElement(plane);
        return plane;
    }

    SketchPlane* addSketchPlane(const DatumPlane* plane) {
        auto* sketchPlane = new SketchPlane(&doc, newOnDatumPlaneRef(plane), ElementId());
        doc.addElement(sketchPlane);
        return sketchPlane;
    }

    // A closed outline of lines. The first goes from the first point to the second.
    VarSketch* addSketch(const SketchPlane* plane, const std::vector<XYZ>& points) {
        auto* sketch = new VarSketch(&doc, plane->getId());
        doc.addElement(sketch);
        for (size_t i = 0; i < points.size(); ++i)
            sketch->addCurve(Owner<GCurve>(new GLine(points[i], points[(i + 1) % points.size()])));
        return sketch;
    }

    static GeomRef refTo(const Element* element) { return element->getWholeElementGeomRef(); }

    LinearConstraint* addDimension(const Element* first, const Element* second, const XYZ& dir, const Sketch* sketch,
                                   bool locked) {
        LinearConstraint* dimension = LinearConstraint::create(&doc, {refTo(first), refTo(second)}, dir, {0, 0, 1},
                                                               sketch ? sketch->getId() : ElementId());
        if (locked)
            dimension->setSegLocked(evaluator, 0, true);
        return dimension;
    }

    double valueOf(const Dimension* dimension) { return dimension->getSegValue(evaluator, 0); }
    static double volumeOf(const Element* form) { return form->getGeometry() ? form->getGeometry()->computeVolume() : 0; }
    static void move(Element* element, const XYZ& way) { element->move(way.data(), nullptr); }

    ElementEvaluator evaluator;
};
