// Speed targets for placed components in views, and for parts that follow them.
#include "bench/Ratio.h"

#include "Family/Family.h"
#include "Family/FamilyMgr.h"
#include "Inkwell/PaintOrder.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Drawing.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Transactions/UndoItemList.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/StyleSettings.h"
#include "TovelDB/Views/ViewGraphics.h"
#include "Types/FamilySymbol.h"

#include <vector>

namespace {

struct Building {
    ADocument doc;
    Drawing drawing{&doc};
    Level* floor = nullptr;

    Building() {
        initStyleSettings(&doc, UnitSystem::Metric);
        change([&] { floor = drawing.addLevel(0); });
    }
    template <class Work>
    void change(Work work) {
        Transaction transaction({}, &doc, AString("Change"));
        work();
        transaction.commit();
    }
    // Draws the content of a family and makes a type of it, in a change of its own, so callers use
    // it outside of theirs. The content has to be there before createSymbol(), and the FamIdSetter
    // is gone by then.
    template <class Work>
    FamilySymbol* addFamily(const char* name, ElementId category, Work drawContent) {
        FamilySymbol* type = nullptr;
        change([&] {
            auto* family = drawing.draw(new Family(&doc));
            family->setName(name);
            family->setFamilyCategoryId(category);
            getOrCreateFamilyMgr(&doc)->addLoadedFamily(family->getId());
            {
                const FamIdSetter content(&doc, family->getId());
                drawContent(family);
            }
            type = drawing.draw(family->createSymbol());
            type->setName(name);
            type->setActive(true, &doc);
        });
        return type;
    }
    // A square block that starts at the given x and stands on a new level at 0. It is called from
    // within drawContent, while the FamIdSetter exists, so that the block is drawn as content of
    // the family.
    void addBlock(double from, double size, double height) {
        const VarSketch* outline =
            drawing.addSketch(drawing.addSketchPlane(drawing.addLevel(0)),
                              {{from, 0, 0}, {from + size, 0, 0}, {from + size, size, 0}, {from, size, 0}});
        ExtrusionElem::create(&doc, const_cast<VarSketch*>(outline), 0, height);
    }
    FamilyInstance* place(const FamilySymbol* type, XYZ at) {
        return drawing.draw(
            FamilyInstance::create(&doc, at.data(), type->getId(), nullptr, ElementId(), floor->getId()));
    }
};

// Cupboards of 1 x 1. One in a hundred is tall enough to be cut by the plan.
struct Storey : Building {
    DBViewPlan* plan = nullptr;

    explicit Storey(int number) {
        const FamilySymbol* low = addFamily("Low", OST_Casework, [&](Family* family) {
            family->setCuttable(true);
            addBlock(0, 1, 1);
        });
        const FamilySymbol* high = addFamily("High", OST_Casework, [&](Family* family) {
            family->setCuttable(true);
            addBlock(0, 1, 6);
        });
        change([&] {
            plan = drawing.draw(new DBViewPlan(&doc, ElementId(), floor->getId()));
            // i % 100 is 0 for the first component of each row, so those are the high ones: 100 of
            // 10000, all at x = 0.
            for (int i = 0; i < number; ++i)
                place(i % 100 ? low : high, {2.0 * (i % 100), 2.0 * (i / 100), 0});
        });
    }
    void drawPlan() const { benchmark::DoNotOptimize(collectViewGraphics(plan).size()); }
};

void PlanOfTenTimesTheComponents(benchmark::State& state) {
    const Storey large(10000);
    const Ten<Storey> small(1000);
    // A plan that leaves out components would be fast for the wrong reason, so there must be at
    // least as many graphics as components.
    if (collectViewGraphics(large.plan).size() < 10000)
        state.SkipWithError("Components are missing in the plan");
    reportRatio(
        state, kLimitAgainstTen, [&] { large.drawPlan(); }, [&] { small.each(&Storey::drawPlan); }, 1);
}
BENCHMARK(PlanOfTenTimesTheComponents)->Iterations(1);

void SectionLeavesAComponentWhole(benchmark::State& state) {
    Building building;
    // 20 blocks of 1 with gaps of 1, from x = 0 to 39, so that there is much to save when a shelf
    // needn't be drawn.
    const FamilySymbol* shelf = building.addFamily("Shelf", OST_Casework, [&](Family* family) {
        family->setCuttable(true);
        for (int i = 0; i < 20; ++i)
            building.addBlock(2 * i, 1, 1);
    });
    const FamilyInstance *cut = nullptr, *whole = nullptr;
    DBViewSection* section = nullptr;
    building.change([&] {
        // These blocks reach from y = -0.5 to 0.5, across the section at y = 0. The other shelf is
        // at y = 5 to 6, clear of it.
        cut = building.place(shelf, {0, -0.5, 0});
        whole = building.place(shelf, {0, 5, 0});
        section = building.drawing.draw(
            new DBViewSection(ElementId(), &building.doc, ElementId(), DBViewSection::SectionOrElevation::Section));
        const XYZ origin, right(1, 0, 0), up(0, 0, 1);
        section->setViewFrameInfo(0.01, &origin, &right, &up, nullptr);
    });
    // Returns whether the component made graphics of its own for the section. The Owner deletes
    // them after each run.
    const auto draw = [&](const FamilyInstance* shown) {
        bool isVisible = true;
        const Owner<GRep> drawn(const_cast<FamilyInstance*>(shown)->generateGRep(section, &isVisible));
        benchmark::DoNotOptimize(drawn.get());
        return drawn.get() != nullptr;
    };
    // The cut shelf must give graphics and the whole one none, or the ratio wouldn't compare the
    // two cases it is about.
    if (!draw(cut) || draw(whole))
        state.SkipWithError("Not cut where it should be");
    reportRatio(
        state, 0.02, [&] { draw(whole); }, [&] { draw(cut); }, 20);
}
BENCHMARK(SectionLeavesAComponentWhole)->Iterations(1);

// Units with five parts that are separate elements.
struct Kitchen : Building {
    FamilyInstance* tap = nullptr;  // in the family of the units
    Family* units = nullptr;
    // Grows by 0.1 with each move, so that the tap never gets the place it already has.
    double place_ = 0.0;

    explicit Kitchen(int number) {
        std::vector<const FamilySymbol*> parts;
        // The tap comes first, since the unit keeps the first part it draws as the one to move.
        // These families are made before the unit, which contains an instance of each.
        for (const char* name : {"Tap", "Handle", "Hinge", "Lamp", "Bin"})
            parts.push_back(addFamily(name, OST_Furniture, [&](Family* family) {
                family->setShared(true);
                addBlock(0, 0.1, 0.1);
            }));
        const FamilySymbol* unit = addFamily("Unit", OST_Furniture, [&](Family* family) {
            units = family;
            addBlock(0, 2, 3);
            for (const FamilySymbol* part : parts) {
                XYZ at;
                auto* nested = drawing.draw(FamilyInstance::create(&doc, at.data(), part->getId()));
                if (!tap)
                    tap = nested;
            }
        });
        change([&] {
            for (int i = 0; i < number; ++i)
                place(unit, {3.0 * (i % 100), 3.0 * (i / 100), 0});
        });
    }
    void moveTaps() {
        change([&] {
            // The tap moves inside the family, not in the placed units. Moving and marking are in
            // one change, so that they end up in the same step, which countWrittenParts() looks
            // at.
            tap->setInstanceOrigin({place_ += 0.1, 0, 0});
            units->markAtomTouched(AtomType::FamilyContents);
        });
    }
    // The number of placed parts that were written to by the last change.
    int countWrittenParts() {
        // A set, so that a part with several items in the step counts once. Requiring a super
        // instance leaves out components that aren't part of another one, such as the units
        // themselves.
        kvo::Set<ElementId> parts;
        for (const std::unique_ptr<UndoItem>& item : doc.getTransactions().takeLastStep())
            if (UndoElement* written = item->getUndoElement())
                if (const auto* part = doc.getElementAs<FamilyInstance>(written->getElementId());
                    part && part->getSuperInstanceId().isValid())
                    parts.insert(part->getId());
        return int(parts.size());
    }
};

void MoveOnePartOfManyUnits(benchmark::State& state) {
    Kitchen many(1000);
    const Ten<Kitchen> few(100);
    reportRatio(
        state, kLimitAgainstTen, [&] { many.moveTaps(); }, [&] { few.each(&Kitchen::moveTaps); }, 1);
    // 1000 units have 5000 parts, of which just the tap of each should be written to. The check
    // follows the timing, as it looks at the last of those moves.
    if (many.countWrittenParts() != 1000)
        state.SkipWithError("Not only the taps were written to");
}
BENCHMARK(MoveOnePartOfManyUnits)->Iterations(1);

// A floor full of tables, each with a few books on it.
struct Paper {
    std::vector<std::vector<std::vector<UV>>> outlines;
    std::vector<PaintedShape> shapes;

    explicit Paper(int numTables) {
        for (int i = 0; i < numTables; ++i) {
            const UV corner(5.0 * (i % 40), 5.0 * (i / 40));
            // A table of 3 x 3 and three books of 0.7, each higher than the last and shifted by
            // 0.5. Neighbouring books overlap by 0.2 x 0.2, so their order matters: book 1 spans
            // 0.5 to 1.2 and book 2 spans 1.0 to 1.7.
            addFace(corner, 3.0, 2.5);
            for (int book = 1; book < 4; ++book)
                addFace(corner + 0.5 * book * UV(1, 1), 0.7, 2.5 + 0.1 * book);
        }
        // The pointers are set once all faces are there, because outlines can move its elements
        // while it grows, which would leave earlier pointers dangling.
        for (size_t i = 0; i < shapes.size(); ++i)
            shapes[i].outlines = &outlines[i];
    }
    void addFace(const UV& corner, double size, double height) {
        outlines.push_back({{corner, corner + UV(size, 0), corner + UV(size, size), corner + UV(0, size)}});
        PaintedShape& face = shapes.emplace_back();
        face.isPlane = true;
        // A level face is equally high everywhere, so its nearest and farthest heights are the
        // same.
        face.at[0] = face.farthest = face.nearest = height;
    }
    void paint() const { benchmark::DoNotOptimize(arrange(shapes, {})); }
};

// 10000 tables against ten floors of 1000, which makes 40000 faces on both sides. Tables are 3
// wide and 5 apart, so they don't overlap, and a larger floor has no more overlaps per table.
void PaintTenTimesTheTables(benchmark::State& state) {
    const Paper many(10000);
    const Ten<Paper> few(1000);
    reportRatio(
        state, 1.5, [&] { many.paint(); }, [&] { few.each(&Paper::paint); }, 1);
}
BENCHMARK(PaintTenTimesTheTables)->Iterations(1);

}  // namespace
