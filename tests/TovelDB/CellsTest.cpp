/*
 * Checks that an element offers the parameters of parts embedded in its cells as its own and runs
 * their checks after regeneration. Calls go from the element to its cell, which leads the visitor
 * to the part, and the part answers for its one parameter.
 */
#include "StandIns.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/CellInterface.h"
#include "TovelDB/Parameters/ParamStorage.h"
#include "TovelDB/Parameters/ParameterValue.h"

#include <gtest/gtest.h>

namespace {

// Has one parameter and counts the checks after regeneration.
class DepthPart : public CellInterface {
    A_CLASS(DepthPart)
public:
    static constexpr int kDepth = 7001;
    void listParams_(Arr<ElementId>* ids) const override { ids->append(ElementId(kDepth)); }
    Owner<ParameterValue> getParameterValue_(ElementId id) const override {
        // Other ids are left to the base class.
        return id.getInt() == kDepth ? ParameterValue::create(ParamStorage(m_depth))
                                     : CellInterface::getParameterValue_(id);
    }
    Err setParameterValue_(ElementId id, const ParameterValue* value) override {
        // Refuses foreign ids before value is read, so the depth stays as it was.
        if (id.getInt() != kDepth)
            return Err_NotFound;
        m_depth = value->asStorage().getDbl();
        return Err_Success;
    }
    Err postRegenCheck_(ADocument*, const kvo::Set<ElementId>&) override {
        ++numChecks;
        return Err_Success;
    }
    int numChecks = 0;

private:
    double m_depth = 2;
};
A_CLASS_DEF(DepthPart, CellInterface, A_CREATE)
A_FIELDS(DepthPart, 1, A_F(m_depth))

class HoldingCell : public Cell {
    A_CLASS(HoldingCell)
public:
    // Makes the part known to the element; nothing else here connects the two.
    void visitEmbeddedCells(CellInterfaceVisitor& visitor) const override { visitor.visit(part); }
    DepthPart part;
};
A_CLASS_DEF(HoldingCell, Cell, A_CREATE)
A_FIELDS(HoldingCell, 1)

TEST(CellsTest, PartsInsideCellsProvideElementParameters) {
    StandInWorld world;
    StandIn* element = world.add();
    // Kept as a plain pointer to read the counter later; the element holds the cell.
    auto* cell = new HoldingCell;
    element->addCell(cell);
    const ElementId depth(DepthPart::kDepth);

    Arr<ElementId> ids;
    element->listParams(&ids);
    EXPECT_TRUE(ids.contains(depth));
    // Differs from the initial 2, so the value read back must have reached the part.
    EXPECT_EQ(element->setParameterValue(depth, ParameterValue::create(ParamStorage(5.0)).get()), Err_Success);
    EXPECT_EQ(element->getParameterValue(depth)->asStorage(), ParamStorage(5.0));
    element->markAtomTouched(AtomType::Finish);
    world.regenerate();
    EXPECT_EQ(cell->part.numChecks, 1);
}

}  // namespace
