// Draws, joins and changes beams, braces, columns and walls at random. Undo brings back exactly what was there, a refused
// change leaves nothing behind, and members look the same when everything is regenerated, also from a file. To widen it, add
// a row to `edit`; more seeds find more.
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Ostrel/ObjectText.h"
#include "Pictal/GLine.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/SplitHelper.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/Positioning/FramingWorld.h"
#include "tests/support/ColumnFamily.h"

#include <map>
#include <numbers>
#include <random>

namespace {

struct RandomFramingTest : FramingWorld, testing::WithParamInterface<unsigned> {
    using Texts = std::map<ElementId, std::string>;
    std::mt19937 random{GetParam()};
    Drawing building{&project};
    Level *ground = nullptr, *roof = nullptr;
    const FamilySymbol *thin = nullptr, *thick = nullptr;
    ElementId wallType, lastLoaded;
    std::string last;  // what was done

    RandomFramingTest() {
        change([&] {
            ground = building.addLevel(0);
            roof = building.addLevel(8);
            wallType = building.draw(new BasicWallType(&project, 0.5, WallFunction::Exterior))->getId();
        });
        thin = ColumnFamily{0.5}.load(&project);
        thick = ColumnFamily{1.0}.load(&project);
        lastLoaded = thick->getId();
        project.getTransactions().clearHistory();
    }

    int any(int count) { return static_cast<int>(random() % count); }
    template <class T = FamilyInstance>
    T* anyOf() {
        Arr<T*> all;
        for (const ElementId id : project.getAllElementIds())
            if (auto* element = project.getElementAs<T>(id))
                all.push_back(element);
        return all.empty() ? nullptr : all[any(all.size())];
    }
    XYZ anyPlace(double z) { return {5.0 * any(4), 5.0 * any(4), z}; }

    void addFraming(StructuralType::Enum use) {
        const XYZ start = anyPlace(use == StructuralType::Brace ? 0 : 8), end = anyPlace(8);
        if (!vecAlmostEqual(start, end))
            project.addElement(FamilyInstance::create(&project, new GLine(start, end), type->getId(), use));
    }
    void edit() {
        FamilyInstance* member = anyOf();
        const bool isLine = member && member->getCurveDriver();
        const int way = member ? any(16) : 0;
        ElementId rest;
        last = std::to_string(way) + " of " + std::to_string(member ? member->getId().getInt() : -1);
        switch (way) {
            case 0: case 1: case 2: addFraming(StructuralType::Beam); break;
            case 3: addFraming(StructuralType::Brace); break;
            case 4: ColumnFamily::place(&building, any(2) ? thin : thick, anyPlace(0), ground, roof); break;
            case 5: {
                const XYZ start = anyPlace(0);
                makeNewWall(WallClass::Basic, &project, GLine(start, start + XYZ(5, 0, 0)), wallType, ground->getId(), 8)
                    ->setStructurallySignificant_(any(4));
                break;
            }
            case 6: case 7: case 8: autoJoin(&project, true, {}); break;
            case 9: case 10:
                transformElements(&project, {member->getId()}, Trf::translation({any(3) - 1.0, any(3) - 1.0, 0}));
                break;
            case 11: {
                Trf turn;
                turn.setToRotationAtPoint(anyPlace(0), {0, 0, 1}, std::numbers::pi / 6 * any(12));
                transformElements(&project, {member->getId()}, turn);
                break;
            }
            case 12:
                if (const Owner<SplitHelper> helper = isLine ? SplitHelper::createHelper(member) : nullptr)
                    helper->splitElem(&project, member->getCurveDriver()->getCurve()->getPoint(0.5), {0, 0, -1}, 0.5, nullptr,
                                      &rest);
                break;
            case 13:
                if (isLine)
                    member->getCurveDriverForWrite()->setLineEnd(member, any(2), anyPlace(8));
                break;
            case 14:
                if (isLine)
                    DLLAccess_Trussel::getInstance()->makePrimaryAtEnd(member, any(2));
                break;
            case 15: project.deleteElementAndChildren(member->getId()); break;
        }
    }

    Texts describe(const ADocument& doc) const {
        Texts texts;
        for (const ElementId id : doc.getAllElementIds())
            if (id > lastLoaded)
                texts[id] = ObjectWriter().write(*doc.getElement(id));
        return texts;
    }
    static void expectSettled(ADocument* doc) {
        std::map<ElementId, double> before;
        for (const ElementId id : doc->getAllElementIds())
            if (const auto* member = doc->getElementAs<FamilyInstance>(id))
                before[id] = volumeOf(member);
        World::changeIn(doc, [&] { markAllAtomsTouched(doc); }, true);
        for (const auto& [id, volume] : before) {
            const auto* member = doc->getElementAs<FamilyInstance>(id);
            ASSERT_TRUE(member);
            EXPECT_NEAR(volumeOf(member), volume, 1e-6) << id.getInt();
        }
    }
};

TEST_P(RandomFramingTest, NothingIsLostOrLeftBehind) {
    DocTransactions& transactions = project.getTransactions();
    Texts before = describe(project);
    std::string steps;
    for (int step = 0; step < 40; ++step) {
        const int numBefore = transactions.getNumUndoSteps();
        const Err err = World::changeIn(&project, [&] { edit(); }, true);
        steps += last + (err ? " refused; " : "; ");
        SCOPED_TRACE(steps);
        if (!err && transactions.getNumUndoSteps() != numBefore) {
            const Texts after = describe(project);
            ASSERT_TRUE(transactions.undo());
            ASSERT_TRUE(describe(project) == before);
            ASSERT_TRUE(transactions.redo());
            before = after;
        }
        ASSERT_TRUE(describe(project) == before);
    }
    SCOPED_TRACE(steps);
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&project, file.path), Err_Success);
    const Owner<ADocument> opened = DocumentFile::open(file.path).document;
    ASSERT_TRUE(opened);
    EXPECT_TRUE(describe(*opened) == before);
    expectSettled(opened.get());
}

INSTANTIATE_TEST_SUITE_P(Seeds, RandomFramingTest, testing::Values(10u, 12u));

}  // namespace
