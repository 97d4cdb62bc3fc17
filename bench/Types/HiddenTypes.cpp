// Speed targets for masters and their slaves: the time per instance or type doesn't depend on how many others there
// are.
#include "Family/Family.h"
#include "Family/FamilyMgr.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Drawing.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Loading/FamilyCarryOver.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "bench/Change.h"
#include "bench/Ratio.h"

#include <cstdlib>

namespace {

// A family of boards. Their width is an instance parameter if `isOfInstances`, otherwise a type parameter.
struct Boards {
    ADocument doc;
    Family* family = nullptr;
    FamilySymbol* master = nullptr;

    explicit Boards(bool isOfInstances) {
        change([&] { initStyleSettings(&doc, UnitSystem::Metric); });
        change([&] {
            Drawing author(&doc);
            family = author.draw(new Family(&doc));
            family->setFamilyCategoryId(OST_Furniture);
            family->addUserParam(FURNITURE_WIDTH, 1.0);
            // The flag decides where the width lives. As an instance parameter, a board with a
            // width of its own needs a slave of the master; as a type parameter, setWidth()
            // changes the type itself.
            family->getDefaultParamsForWrite()->setInstanceParam(FURNITURE_WIDTH, isOfInstances);
            getOrCreateFamilyMgr(&doc)->addLoadedFamily(family->getId());
            const FamIdSetter content(&doc, family->getId());
            const RefPlane* sides[] = {author.addPlane(0, 0), author.addPlane(0, 1)};
            // A square of 1 by 1, with curve 3 on x = 0 and curve 1 on x = 1, where the two planes
            // are. The next two dimensions tie these sides to the planes.
            VarSketch* outline = author.addSketch(author.addSketchPlane(author.addLevel(0)),
                                                  {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}});
            author.addDimension(sides[0], outline->getCurveElem(3), {1, 0, 0}, outline, true);
            author.addDimension(sides[1], outline->getCurveElem(1), {1, 0, 0}, outline, true);
            // This dimension carries the width, so the planes and the sides tied to them move
            // apart with it. Depth and height stay 1, which makes the volume equal to the width;
            // checkShape() and changeMaster() rely on that.
            author.addDimension(sides[0], sides[1], {1, 0, 0})->setSegParamId(author.evaluator, 0, FURNITURE_WIDTH);
            ExtrusionElem::create(&doc, outline, 0, 1);
        });
        change([&] {
            remapTrivialParamIds(family, family);
            master = addType(1.0);
        });
        checkShape(master, 1.0);
    }
    template <class Work>
    void change(const Work& work) {
        ::change(&doc, work);
    }
    FamilySymbol* addType(double width) {
        FamilySymbol* type = family->createSymbol();
        doc.addElement(type);
        type->setName(AString::format("%f", width));
        setWidth(type, width);
        return type;
    }
    static void setWidth(Element* element, double width) {
        const DoubleParameterValue value(width);
        if (element->setParameterValue(FURNITURE_WIDTH, &value) != Err_Success)
            std::abort();
    }
    // Boards stand in rows of 100, one unit apart: place 250 gives x = 50 and y = 2. The board
    // starts with the master as its type.
    FamilyInstance* placeOne(int place) {
        XYZ at(place % 100, place / 100, 0);
        FamilyInstance* board = FamilyInstance::create(&doc, at.data(), master->getId());
        doc.addElement(board);
        return board;
    }
    void place(int count, double width) {
        for (int i = 0; i < count; ++i)
            setWidth(placeOne(i), width);
    }
    void changeMaster() {
        // Reads the present width from the volume and picks the other one, 1.0 or 1.5, so that
        // each call is a real change and not a repetition of the last.
        const double width = almostEqual(Drawing::volumeOf(master), 1.0) ? 1.5 : 1.0;
        change([&] { setWidth(master, width); });
        checkShape(master, width);
    }
    static void checkShape(const FamilySymbol* type, double width) {
        if (!type->getGeometry() || !almostEqual(Drawing::volumeOf(type), width))
            std::abort();
    }
    int countHidden() const {
        Arr<ElementId> ids;
        master->getSlaveIds(&ids);
        return ids.size();
    }
};

// All of them share a single slave.
void ChooseTypeOfOneMore(benchmark::State& state) {
    Boards many(true), few(true);
    many.change([&] { many.place(10000, 2.0); });
    few.change([&] { few.place(100, 2.0); });
    if (many.countHidden() != 1 || few.countHidden() != 1)
        std::abort();
    // Undoing takes the board away again, so each run starts from the same number of boards. Both
    // times include the undo.
    const auto placeOne = [](Boards& boards) {
        return [&boards] {
            boards.change([&] { boards.place(1, 2.0); });
            boards.doc.getTransactions().undo();
        };
    };
    reportRatio(state, 1.2, placeOne(many), placeOne(few), 20);
}
BENCHMARK(ChooseTypeOfOneMore)->Iterations(1);

void MakeOneMoreHiddenType(benchmark::State& state) {
    Boards many(true), few(true);
    const auto fill = [](Boards& boards, int count) {
        // Widths run from 2.0 in steps of 0.01, up to 11.98 for 999 boards, so no two boards can
        // share a slave.
        boards.change([&] {
            for (int i = 0; i < count; ++i)
                boards.place(1, 2.0 + 0.01 * i);
        });
        if (boards.countHidden() != count)
            std::abort();
    };
    fill(many, 999);
    fill(few, 9);
    const auto makeOne = [](Boards& boards) {
        return [&boards] {
            // No board has a width of 1.5 and the master has 1.0, so a new slave must be made.
            // Without the undo, the next run would find this slave and reuse it.
            boards.change([&] { boards.place(1, 1.5); });
            boards.doc.getTransactions().undo();
        };
    };
    reportRatio(state, 1.5, makeOne(many), makeOne(few), 20);
}
BENCHMARK(MakeOneMoreHiddenType)->Iterations(1);

// The slaves that it used before must not slow it down.
void GiveOneBoardManyWidths(benchmark::State& state) {
    const auto change = [](int numWidths) {
        return [numWidths] {
            Boards boards(true);
            boards.change([&] { boards.place(1, 2.0); });
            auto* board = boards.doc.getElementAs<FamilyInstance>(
                boards.doc.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass())[0]);
            // Each width gets a change of its own, so a slave has to be found or made for each and
            // the one before falls out of use.
            for (int i = 0; i < numWidths; ++i)
                boards.change([&] { Boards::setWidth(board, 2.0 + 0.01 * i); });
            // Up to 500 slaves would be left if none were removed as the board moves on, so this
            // count shows that unused ones don't pile up.
            if (boards.countHidden() > 22)
                std::abort();
        };
    };
    reportRatio(state, 11, change(500), change(50), 1);
}
BENCHMARK(GiveOneBoardManyWidths)->Iterations(1);

// Here the width belongs to the types. The other types start at 2.0, so the master, at 1.0 or 1.5,
// never has the same width as one of them.
void ChangeOneOfManyTypes(benchmark::State& state) {
    Boards many(false), few(false);
    const auto fill = [](Boards& boards, int count) {
        boards.change([&] {
            for (int i = 0; i < count; ++i)
                boards.addType(2.0 + 0.01 * i);
        });
    };
    fill(many, 1000);
    fill(few, 10);
    reportRatio(
        state, 1.5, [&] { many.changeMaster(); }, [&] { few.changeMaster(); }, 20);
}
BENCHMARK(ChangeOneOfManyTypes)->Iterations(1);

// All boards depend on the type, but none has anything to do. What remains is visiting each of them, scattered in
// memory.
void ChangeATypeOfManyBoards(benchmark::State& state) {
    Boards many(false), few(false);
    const auto fill = [](Boards& boards, int count) {
        boards.change([&] {
            for (int i = 0; i < count; ++i)
                boards.placeOne(i);
        });
    };
    fill(many, 6000);
    fill(few, 600);
    // Ten times as many boards may take up to fifteen times as long, since the visits alone grow
    // with their number.
    reportRatio(
        state, 15, [&] { many.changeMaster(); }, [&] { few.changeMaster(); }, 3);
}
BENCHMARK(ChangeATypeOfManyBoards)->Iterations(1);

}  // namespace
