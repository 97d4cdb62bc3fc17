/*
 * Builds a small family of test classes and checks on them how an instance shares geometry with
 * its type. BlockType holds a length, from which BlockGStep makes a solid in the type's own
 * coordinates. Block places that solid through its transform and has no solid of its own until a
 * copy step is added. Block can also carry one offset position, which its helper hands to the
 * steps that keep it at a distance from a reference. Edits run inside change(), and the results
 * are read after it returns.
 */
#include "Formex/Plane.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Kernova/Instances/InsertableObj.h"
#include "Kernova/Instances/Instance.h"
#include "Kernova/Instances/OffsetPosInfo.h"
#include "Kernova/Instances/OffsetPositions.h"
#include "Ostrel/ADDTable.h"
#include "Pictal/GRep.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/FindPickInGRep.h"
#include "TovelDB/Document/GeomRef.h"
#include "TovelDB/Regeneration/ElemGeometry.h"
#include "TovelDB/Regeneration/GRepAccessSetter.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Regeneration/RegenHelper.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "Wallix/CutPairGStep.h"
#include "World.h"
#include "tests/support/Block.h"

// A type with a block of a given length as its solid, and its instances.
class BlockType : public InsertableObj {
    A_CLASS(BlockType)
public:
    explicit BlockType(ADocument* doc, double length);
    double m_length = 1.0;

private:
    BlockType() = default;
};

// The cast in regen() holds because the public constructor takes nothing but a BlockType.
class BlockGStep : public GeomStep {
    A_CLASS(BlockGStep)
public:
    explicit BlockGStep(BlockType* type) : GeomStep(type) {}
    int getGStepType() const override { return GStepType::Element; }
    Err regen(Element* type) override {
        const double length = static_cast<BlockType*>(type)->m_length;
        type->getOrCreateAndAddBaseGRep()->attachSubNode(makeBlock(this, {0, 0, 0}, {length, 1, 1}));
        return Err_Success;
    }

private:
    BlockGStep() = default;
};

class Block : public Instance {
    A_CLASS(Block)
public:
    Block(ADocument* doc, ElementId type) : Instance(doc, type) {}
    Owner<OffsetPosInfo> m_oPosition;

    Err movePick(const double* vector, const Pick&, Arr<Atom>* atoms) override { return move(vector, atoms); }
    // The plane passes through the origin of the instance with the asked direction as its normal,
    // so offsets are measured from that origin and not from a face of the block.
    Err getUnderlyingRefPlane(const SegInPlaneRef&, const double* direction, const Plane*, Plane* plane,
                              Arr<Atom>*) const override {
        *plane = Plane(XYZ(direction[0], direction[1], direction[2]), getTrf().getOrigin());
        return Err_Success;
    }
    RegenHelper* getRegenHelper() override { return &m_helper; }
    const RegenHelper* getRegenHelper() const override { return &m_helper; }
    void getDetermRegenSteps(Arr<RegenStep*>* steps) const override {
        // Index 0 is the sole offset position. The step can be null, as it is for index 1 in the
        // last test, and a null must not reach the list.
        if (RegenStep* step = createConstraintKickerStep(this, 0))
            steps->push_back(step);
        Instance::getDetermRegenSteps(steps);
    }
    bool propagateStep(const Atom& atom, RegenStepRepository* repository, bool secondPass, int mode) const override {
        // Evaluated before the base call, so that || cannot skip Instance::propagateStep() when an
        // offset step was added. Offset steps are left out of the second pass.
        const bool added = !secondPass && propagateOffsetPosSteps(this, atom, repository);
        return Instance::propagateStep(atom, repository, secondPass, mode) || added;
    }

private:
    struct Helper : RegenHelper {
        using RegenHelper::RegenHelper;
        // Null for a block without m_oPosition, although getNumOffsetPos() still counts 1. The
        // cast holds because Block makes the helper with itself as the element.
        const OffsetPosInfo* getOffsetPosInfo(int) const override {
            return static_cast<const Block*>(getElement())->m_oPosition.get();
        }
        int getNumOffsetPos() const override { return 1; }
    };
    Block() = default;
    Helper m_helper{this};
};

A_CLASS_DEF(BlockType, InsertableObj, A_CREATE)
A_FIELDS(BlockType, 1, A_F(m_length))
A_CLASS_DEF(BlockGStep, GeomStep, A_CREATE)
A_FIELDS(BlockGStep, 1)
A_CLASS_DEF(Block, Instance, A_CREATE)
A_FIELDS(Block, 1, A_F(m_oPosition))

BlockType::BlockType(ADocument* doc, double length) : InsertableObj(doc), m_length(length) {
    getGeomStepsForWrite().addGStep(new BlockGStep(this));
}

// References to and dimensions on an instance use the geometry of its type, which is shared with other instances.
TEST_F(World, TypeGeometryIsFoundThroughItsInstance) {
    BlockType* type = nullptr;
    Block* block = nullptr;
    change([&] {
        type = draw(new BlockType(&doc, 2));
        block = draw(new Block(&doc, type->getId()));
        block->setTrf(Trf::translation({5, 0, 0}));
    });
    const int tag = type->getGeometry()->getFace(2)->getTag();
    Trf trf;
    bool hasTrf = false;
    EXPECT_EQ(getGNodeFromGeomRef(block, GeomRef(block->getId(), tag, true), &trf, &hasTrf),
              type->getGeometryFromId(tag));
    EXPECT_TRUE(hasTrf && trf.isEqual(block->getTrf()));
    EXPECT_EQ(getGNodeFromGeomRef(block, GeomRef(block->getId(), 99, true)), nullptr);
    // hasTrf is still true from the first call, so this also shows that it is reset for geometry
    // that belongs to the element itself.
    EXPECT_EQ(getGNodeFromGeomRef(type, GeomRef(type->getId(), tag), &trf, &hasTrf), type->getGeometryFromId(tag));
    EXPECT_FALSE(hasTrf);

    Pick pick;
    Arr<const GNode*> path;
    block->convertGeomRefToPick(GeomRef(block->getId(), tag, true), &pick);
    // The face lies in the type's geometry, below the instance, so it is found only when the third
    // argument is true.
    EXPECT_FALSE(findPickInGRep(block->getGRep(), pick, false, nullptr, nullptr, &path, &trf));
    ASSERT_TRUE(findPickInGRep(block->getGRep(), pick, true, nullptr, nullptr, &path, &trf));
    EXPECT_EQ(path[path.size() - 1], type->getGeometryFromId(tag));
    EXPECT_TRUE(trf.isEqual(block->getTrf()));

    OwnerArr<ElemGeometry> geometries;
    ElemGeometry::makeElemGeometries(block, &geometries);
    ASSERT_EQ(geometries.size(), 1);
    EXPECT_EQ(geometries[0]->getGeometry(), type->getGeometry());
    Outline box;
    geometries[0]->makeModelGeometry()->addToBBox(&box);
    EXPECT_EQ(box.getMax(), XYZ(7, 1, 1));

    // Shared geometry is not offered for change, because an edit through one instance would alter
    // the others. Once the copy step has regenerated, the block has one solid of its own.
    Arr<GBRep*> changeable;
    change([&] { GRepAccessSetter::parseForGeometries(block, &changeable, nullptr); });
    EXPECT_TRUE(changeable.empty());
    change([&] { CopyGeomToInstGStep::addCopyGeomToInstGStep(block); });
    change([&] { GRepAccessSetter::parseForGeometries(block, &changeable, nullptr); });
    EXPECT_EQ(changeable.size(), 1);
}

TEST_F(World, InstanceShowsItsTypeUntilGivenItsOwnSolids) {
    BlockType* type = nullptr;
    Block* block = nullptr;
    const auto extent = [&] {
        Outline box;
        return block->getBBox(&box) ? std::make_pair(box.getMin().x, box.getMax().x) : std::make_pair(0.0, 0.0);
    };
    change([&] {
        type = draw(new BlockType(&doc, 2));
        block = draw(new Block(&doc, type->getId()));
        block->setTrf(Trf::translation({5, 0, 0}));
    });
    EXPECT_EQ(extent(), std::make_pair(5.0, 7.0));
    EXPECT_FALSE(block->getGeometry());
    change([&] { move(block, {1, 0, 0}); });
    EXPECT_EQ(extent(), std::make_pair(6.0, 8.0));
    doc.getTransactions().undo();

    change([&] { CopyGeomToInstGStep::addCopyGeomToInstGStep(block); });
    ASSERT_TRUE(block->getGeometry());
    EXPECT_NEAR(volumeOf(block), 2, 1e-9);
    EXPECT_EQ(extent(), std::make_pair(5.0, 7.0));
    // Each face can be traced to its original.
    FaceHist history;
    const Face* face = block->getGeometry()->getFace(0);
    ASSERT_TRUE(CopyGeomToInstGStep::getCopyStep(block)->getFaceHistForIdAndType(
        face->getTag(), FaceHistoryKind::CopiedFace, &history));
    EXPECT_TRUE(type->getGeometry()->getFaceWithTag(history[1]));
    Pick pick;
    GeomRef before;
    block->convertGeomRefToPick(GeomRef(block->getId(), face->getTag()), &pick);
    EXPECT_TRUE(block->convertPickToGeomRef(*CutPairGStep::getOriginalPickBeforeCut(&doc, pick), &before));
    EXPECT_EQ(before, GeomRef(block->getId(), history[1], true));

    change([&] {
        // preTouch() goes before the write, so that undo can bring back the old length. Writing
        // the field does not by itself tell regeneration what is out of date, so the first solid
        // step is marked by hand.
        type->preTouch();
        type->m_length = 3;
        type->markAtomTouched(AtomType::GeomStep, type->getGeomSteps().firstBRepGStep());
        move(block, {1, 0, 0});
    });
    // The start moves to 5 + 1 = 6 and the new length ends at 6 + 3 = 9, so the copied solid still
    // follows its type.
    EXPECT_EQ(extent(), std::make_pair(6.0, 9.0));
    doc.getTransactions().undo();
    EXPECT_EQ(extent(), std::make_pair(5.0, 7.0));
}

TEST_F(World, InstanceKeepsItsDistanceFromItsReference) {
    RefPlane* grid = nullptr;
    Block* block = nullptr;
    change([&] {
        grid = addPlane(0, 2);
        block = draw(new Block(&doc, draw(new BlockType(&doc, 2))->getId()));
        block->setTrf(Trf::translation({5, 1, 0}));
        // The block's origin at x = 5 is 3 beyond the grid at x = 2, so the position is already
        // met and the first regeneration leaves the block in place.
        block->m_oPosition.reset(new OffsetPosInfo(new GeomSegInPlaneRef(refTo(block)),
                                                   new GeomSegInPlaneRef(refTo(grid)), XYZ(1, 0, 0).data(), 3));
    });
    const auto expectAt = [&](double x) {
        Outline box;
        block->getBBox(&box);
        EXPECT_NEAR(box.getMin().x, x, 1e-9);
        EXPECT_NEAR(box.getMin().y, 1, 1e-9);
    };
    expectAt(5);
    change([&] { move(grid, {4, 0, 0}); });
    expectAt(9);
    ASSERT_TRUE(doc.getTransactions().undo());
    expectAt(5);
    // Only the part along the stored direction counts. The grid goes from 2 to 1, which puts the
    // block at 1 + 3 = 4, while the 7 along y leaves it at y = 1.
    change([&] { move(grid, {-1, 7, 0}); });
    expectAt(4);
    EXPECT_FALSE(createConstraintKickerStep(block, 1));
}
