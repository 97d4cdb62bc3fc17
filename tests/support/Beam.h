// A minimal framing element: an instance along a line, with a width. It counts the notifications about its joins.
#pragma once

#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Ostrel/ADDTable.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/BuiltInIds.h"

class BeamDriver : public CurveDriver {
    A_CLASS(BeamDriver)
public:
    double getWidth(const Element*) const override { return 0.5; }
    // Records which beam was notified and at which end, and does nothing else.
    void updateAfterJoinChange(Element*, int end) override { s_notices.push_back(EndInfo(ownerId(), end)); }
    // Shared by all beams of the process. Nothing here empties it, so notices from earlier steps
    // are still in it.
    inline static Arr<EndInfo> s_notices;
};

// Owns its driver and passes on to it whatever concerns the line and the joins.
class Beam : public InsertableInst {
    A_CLASS(Beam)
public:
    Beam(ADocument* doc, const XYZ& start, const XYZ& end, ElementId category = OST_StructuralFraming)
        : InsertableInst(doc, ElementId()), m_oDriver(new BeamDriver) {
        setCategoryId(category);
        m_oDriver->setElement_(this);
        m_oDriver->setCurve(this, Owner<GCurve>(new GLine(start, end)), true, false);
    }
    const CurveDriver* getCurveDriver() const override { return m_oDriver.get(); }
    // Marks the beam as about to change before the driver can be edited, since the driver is part
    // of its data.
    CurveDriver* getCurveDriverForWrite() override {
        preTouch();
        return m_oDriver.get();
    }
    // Both the driver and the base class add to the same sets. Leaving out the driver would lose
    // the dependencies that it reports.
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override {
        m_oDriver->addDeletionParents(this, args, parents, dependencies, referenced);
        InsertableInst::addDeletionParents(args, parents, dependencies, referenced);
    }
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override {
        m_oDriver->updateForDeletion(this, args, isDeleted, doc);
        InsertableInst::updateForDeletion(args, isDeleted, doc);
    }

    Arr<EndInfo> getMembersAt(int end) const {
        Arr<EndInfo> members;
        m_oDriver->getElemsAtControlJoin(end, &members);
        return members;
    }

private:
    // Creates a beam without a line or category. The driver still has to be told its element.
    Beam() : m_oDriver(new BeamDriver) { m_oDriver->setElement_(this); }
    Owner<BeamDriver> m_oDriver;
};
