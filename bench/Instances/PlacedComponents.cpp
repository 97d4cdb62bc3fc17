// Speed and memory targets for placed components: creating, storing and reading takes the same per component, however
// many there are.
#include "bench/Change.h"
#include "bench/Memory.h"
#include "bench/Ratio.h"

#include "CurveDrivers/SweptProfile.h"
#include "Family/Family.h"
#include "Formex/CurveLoop.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Drawing.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Ostrel/ObjectText.h"
#include "Pictal/GLine.h"
#include "Placement/FreeInstCreator.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "app/house/PlacementTool.h"

#include <filesystem>
#include <string>
#include <vector>

namespace {

// A document with one furniture type and the instances placed from it. The other set-ups in this
// file build on it, either as a base class or as an array with a large and a small project.
struct Project {
    ADocument doc;
    ElementId typeId;
    std::vector<FamilyInstance*> instances;

    Project() {
        initStyleSettings(&doc, UnitSystem::Metric);
        Transaction transaction({}, &doc, AString("Type"));
        auto* family = new Family(&doc);
        doc.addElement(family);
        family->setFamilyCategoryId(OST_Furniture);
        FamilySymbol* type = family->createSymbol();
        doc.addElement(type);
        // As instance parameters, width and height are held by each component, so storing and
        // reading includes values of its own.
        for (ElementId id : {FURNITURE_WIDTH, FURNITURE_HEIGHT}) {
            type->getParamsForWrite()->addParam(&doc, id, 2.0);
            type->getParamsForWrite()->setInstanceParam(id, true);
        }
        typeId = type->getId();
        transaction.commit();
    }

    // Opens and commits its own transaction, so the callers commit theirs first. Components stand
    // in rows of 100 at a spacing of 1: number 250 is at (50, 2). Further calls add to the list,
    // and without a level the components have none.
    void place(int number, ElementId level = ElementId()) {
        Transaction transaction({}, &doc, AString("Place"));
        for (int i = 0; i < number; ++i) {
            XYZ origin(i % 100, i / 100, 0);
            instances.push_back(FamilyInstance::create(&doc, origin.data(), typeId, nullptr, ElementId(), level));
            doc.addElement(instances.back());
        }
        transaction.commit();
    }
    // Writes each instance to text and reads a new object from it, one at a time. One writer
    // serves them all, so what it costs to set up counts once per project.
    void storeAndRead() const {
        ObjectWriter writer;
        for (const FamilyInstance* instance : instances)
            benchmark::DoNotOptimize(ObjectReader::readSingle<FamilyInstance>(std::string(writer.write(*instance))));
    }
};

// Returns the thread's time for placing and storing. The projects are built before the clock
// starts and destroyed after it is read for the last time, so neither is counted.
double nanosecondsFor(int numProjects, int numOfEach) {
    std::vector<Project> projects(numProjects);
    const double start = getNanosecondsOfThread();
    for (Project& project : projects) {
        project.place(numOfEach);
        project.storeAndRead();
    }
    return getNanosecondsOfThread() - start;
}

void tenTimesTheInstances(benchmark::State& state) {
    // Both sides handle 10000 instances, in one document or in ten. If the time per instance stays
    // the same, the ratio is near 1.
    reportTimes(
        state, kLimitAgainstTen, [] { return nanosecondsFor(1, 10000); }, [] { return nanosecondsFor(10, 1000); });
}
BENCHMARK(tenTimesTheInstances)->Iterations(1);

// The other components aren't visited.
void movingOneOfMany(benchmark::State& state) {
    Project many, few;
    many.place(10000);
    few.place(100);
    const auto moveOne = [](Project& project) {
        // The closure is mutable and keeps its own x, so the targets are 1, 2, 3 and so on. Each
        // run thus sets a position that differs from the last one.
        return [&project, x = 0.0]() mutable {
            Transaction transaction({}, &project.doc, AString("Move"));
            project.instances[7]->setInstanceOrigin({x += 1, 0, 0});
            transaction.commit();
        };
    };
    reportRatio(state, 1.2, moveOne(many), moveOne(few), 20);
}
BENCHMARK(movingOneOfMany)->Iterations(1);

struct OnALevel : Project {
    Level* level = nullptr;
    // Grows by 0.01 with each move, so an elevation isn't set twice and each run has something to
    // update.
    double height = 0;

    OnALevel(int number, int numOnAnother) {
        Transaction transaction({}, &doc, AString("Levels"));
        Drawing drawing(&doc);
        level = drawing.addLevel(0);
        const ElementId other = drawing.addLevel(50)->getId();
        transaction.commit();
        // The levels are committed by now, as place opens a transaction of its own.
        place(number, level->getId());
        place(numOnAnother, other);
    }
    void moveLevel() {
        Transaction transaction({}, &doc, AString("Move"));
        level->setElevation_(height += 0.01);
        transaction.commit();
    }
};

// Components on top of others don't count.
void movingALevel(benchmark::State& state) {
    // Both sides have 1000 components on the moved level. If those on the other level were visited
    // too, it would be 6000 against 1000, and the ratio would be near 6 instead of 1.
    OnALevel many(1000, 5000);
    const Ten<OnALevel> few(100, 0);
    reportRatio(
        state, kLimitAgainstTen, [&] { many.moveLevel(); }, [&] { few.each(&OnALevel::moveLevel); }, 2);
}
BENCHMARK(movingALevel)->Iterations(1);

void openingTenTimesAsMany(benchmark::State& state) {
    struct Saved {
        // Saves a project under a name that contains the number, so the two files don't overwrite
        // each other. The project is gone when the constructor ends, and opening has to start from
        // the file.
        explicit Saved(int number)
            : path((std::filesystem::temp_directory_path() / ("desks" + std::to_string(number))).string()) {
            Project project;
            project.place(number);
            if (DocumentFile::saveAs(&project.doc, AString(path)) != Err_Success)
                std::abort();
        }
        // The file lives as long as this object, so both have to outlast the measurement.
        ~Saved() { std::filesystem::remove(path); }
        // The caller owns the document. A failed open ends the program, as it would otherwise
        // count as a very quick one.
        Owner<ADocument> open() const {
            Owner<ADocument> opened = DocumentFile::open(AString(path)).document;
            if (!opened)
                std::abort();
            return opened;
        }
        std::string path;
    };
    const Saved many(10000), few(1000);
    // Opens the same file ten times, which gives 10 * 1000 = 10000 components, as many as in the
    // large file. The array keeps the documents until the end, so closing them is part of the
    // time, as it is for the large one.
    const auto openTen = [&] {
        Owner<ADocument> opened[10];
        for (Owner<ADocument>& document : opened)
            document = few.open();
    };
    // The limit can be as low as 1 because the fixed cost of opening a document arises ten times
    // on the other side and once on this one.
    reportRatio(
        state, 1, [&] { many.open(); }, openTen, 1);
}
BENCHMARK(openingTenTimesAsMany)->Iterations(1);

// Doors cut an opening into a wall of the building's type.
FamilySymbol* drawDoor(Drawing* drawing, ElementId wallType) {
    // Must run inside a transaction of the drawing's document, which it reaches through paper.
    auto* family = drawing->draw(new Family(drawing->paper));
    family->setFamilyCategoryId(OST_Doors);
    family->addDummyRefId(wallType, ElementId());
    family->addDummyRefTypeId(FamHost::Wall);
    FamilySymbol* type = drawing->draw(family->createSymbol());
    Owner<CurveLoop> opening(new CurveLoop);
    const XYZ corners[] = {{-0.5, 0, 0}, {0.5, 0, 0}, {0.5, 0, 2}, {-0.5, 0, 2}};
    // Joins the corners to a closed loop: side 3 leads from the last corner back to the first. The
    // opening is 1 wide and 2 high.
    for (int side = 0; side < 4; ++side)
        opening->append(Owner<GCurve>(new GLine(corners[side], corners[(side + 1) % 4])));
    // The loop lies in the plane of x and z, and the direction is y, so it passes through a wall
    // that runs along x. The type takes over the loop, and the variable is empty afterwards.
    type->addCut(std::move(opening), XYZ(0, 1, 0), 0);
    return type;
}

// Places a door in a wall with a click, then undoes it.
void placingADoor(benchmark::State& state) {
    Project projects[2];
    VWall* walls[2];
    FamilySymbol* types[2];
    DBView* views[2];
    // Index 0 is the project with 10000 components and index 1 the one with 100. Wall, door type
    // and view are the same in both.
    for (int i : {0, 1}) {
        ADocument* doc = &projects[i].doc;
        Transaction transaction({}, doc, AString("Wall"));
        Drawing drawing(doc);
        const ElementId level = drawing.addLevel(0)->getId();
        auto* wallType = drawing.draw(new BasicWallType(doc, 0.3, WallFunction::Exterior));
        walls[i] = makeNewWall(WallClass::Basic, doc, GLine({0, 0, 0}, {10, 0, 0}), wallType->getId(), level, 3);
        types[i] = drawDoor(&drawing, wallType->getId());
        views[i] = drawing.draw(new DBViewPlan(doc, ElementId(), level));
        transaction.commit();
        // Comes after the commit, since place has its own transaction.
        projects[i].place(i == 0 ? 10000 : 100, level);
    }
    // Returns the work for one project. The index is captured by value, because the parameter is
    // gone by the time the inner function runs. The arrays outlive it and are captured by
    // reference.
    const auto placeOne = [&](int i) {
        return [&, i] {
            if (!PlacementTool(&projects[i].doc, views[i], types[i]).click({5, 0, 0}, walls[i]))
                state.SkipWithError("The door was refused");
            // Takes the door out again, so the next click at the same point meets a wall without a
            // door.
            projects[i].doc.getTransactions().undo();
        };
    };
    reportRatio(state, 1.2, placeOne(0), placeOne(1), 5);
}
BENCHMARK(placingADoor)->Iterations(1);

// Walls and desks, and a door that is moved.
struct Storey : Project {
    ElementId level, wallTypeId;
    // drawWall uses the other type, so no wall has this one. edit renames it to see whether the
    // rest of the storey slows that down.
    BasicWallType* otherType = nullptr;
    ElementId doorId;
    double way = 0.1;

    explicit Storey(int number) {
        change(&doc, [&] {
            Drawing drawing(&doc);
            level = drawing.addLevel(0)->getId();
            wallTypeId = drawing.draw(new BasicWallType(&doc, 0.3, WallFunction::Exterior))->getId();
            otherType = drawing.draw(new BasicWallType(&doc, 0.2, WallFunction::Interior));
            const FamilySymbol* doorType = drawDoor(&drawing, wallTypeId);
            const VWall* wall = nullptr;
            // Walls are 10 long, 12 apart along x and 9 along y: wall 250 starts at (600, 18). At
            // least one is needed, as the door goes into the middle of the last.
            for (int i = 0; i < number; ++i)
                wall = drawWall(12.0 * (i % 100), 9.0 * (i / 100));
            const XYZ middle = wall->getCurve()->getPoint(0.5);
            doorId = drawing.place(doorType, middle, wall)->getId();
        });
        place(number, level);
    }
    // Must be called inside a change, and after level and wallTypeId are set.
    VWall* drawWall(double x, double y) {
        return makeNewWall(WallClass::Basic, &doc, GLine({x, y, 0}, {x + 10, y, 0}), wallTypeId, level, 3);
    }
    // Three changes, of which the undo takes back the last, the added wall. The first two are
    // reversed by the next call through the sign of way: the door goes 0.1 forward and then back,
    // and the name goes from "Partition" to "Board".
    void edit() {
        change(&doc, [&] { transformElements(&doc, {doorId}, Trf::translation({way, 0, 0})); });
        change(&doc, [&] { otherType->setName(way > 0 ? "Partition" : "Board"); });
        // A row below the first one, which lies at y = 0, so the new wall touches none of the
        // others.
        change(&doc, [&] { drawWall(0, -9); });
        doc.getTransactions().undo();
        way = -way;
    }
};

void editingAmongMany(benchmark::State& state) {
    Storey many(10000), few(100);
    reportRatio(
        state, 1.3, [&] { many.edit(); }, [&] { few.edit(); }, 10);
}
BENCHMARK(editingAmongMany)->Iterations(1);

// Using the creator, including the commit.
void placingOneMore(benchmark::State& state) {
    // Nothing is undone here, so both projects grow by one component per run. That is little
    // against 100 and nothing against 10000.
    Project many, few;
    many.place(10000);
    few.place(100);
    const auto placeOne = [](Project& project) {
        return [&project] {
            Transaction transaction({}, &project.doc, AString("Place"));
            FreeInstCreator creator(&project.doc, nullptr, project.typeId, true);
            creator.initialize();
            // Filled in by createFamilyInstance and then passed to finishFamilyInstance, so the
            // two calls must stay in this order and before the commit.
            FamilyInstance* instance = nullptr;
            creator.createFamilyInstance(&instance, FreeInstCreator::Permanent);
            FreeInstCreator::finishFamilyInstance(&project.doc, instance, FreeInstCreator::Permanent, false);
            transaction.commit();
        };
    };
    reportRatio(state, 1.2, placeOne(many), placeOne(few), 20);
}
BENCHMARK(placingOneMore)->Iterations(1);

// Deletes a wall with ten doors, then undoes it.
void deletingAWallWithDoors(benchmark::State& state) {
    Project projects[2];
    ElementId walls[2];
    for (int i : {0, 1}) {
        ADocument* doc = &projects[i].doc;
        Transaction transaction({}, doc, AString("Walls"));
        Drawing drawing(doc);
        const ElementId level = drawing.addLevel(0)->getId();
        auto* wallType = drawing.draw(new BasicWallType(doc, 0.3, WallFunction::Exterior));
        auto* family = drawing.draw(new Family(doc));
        family->setFamilyCategoryId(OST_Doors);
        family->addDummyRefId(wallType->getId(), ElementId());
        family->addDummyRefTypeId(FamHost::Wall);
        const ElementId type = drawing.draw(family->createSymbol())->getId();
        // Gives 1000 walls with 10000 doors against 10 walls with 100 doors. The wall that is
        // deleted has ten doors in both.
        for (int wall = 0; wall < (i == 0 ? 1000 : 10); ++wall) {
            // Overwritten for each wall, so the last one remains and is deleted later. Its doors
            // are drawn right after it and take it as their host.
            walls[i] = makeNewWall(WallClass::Basic, doc, GLine({0, 5.0 * wall, 0}, {20, 5.0 * wall, 0}),
                                   wallType->getId(), level, 3)
                           ->getId();
            for (int door = 0; door < 10; ++door) {
                // The doors stand at 1, 3, 5 and so on up to 19, within the wall's length of 20.
                XYZ at(1 + 2.0 * door, 5.0 * wall, 0);
                drawing.draw(FamilyInstance::create(doc, at.data(), type, nullptr, walls[i], level));
            }
        }
        transaction.commit();
    }
    const auto deleteOne = [&](int i) {
        return [&, i] {
            Transaction transaction({}, &projects[i].doc, AString("Delete"));
            projects[i].doc.deleteElementAndChildren(walls[i]);
            transaction.commit();
            // The next run deletes the same wall by its id, so it has to be back with its doors by
            // then.
            projects[i].doc.getTransactions().undo();
        };
    };
    reportRatio(state, 1.2, deleteOne(0), deleteOne(1), 10);
}
BENCHMARK(deletingAWallWithDoors)->Iterations(1);

// Compared with cutting the column's solid once.
void sweptProfileOfAColumn(benchmark::State& state) {
    Project project;
    ADocument* doc = &project.doc;
    FamilyInstance* column = nullptr;
    Transaction transaction({}, doc, AString("Column"));
    Drawing drawing(doc);
    // The levels are 10 apart and the extrusion is 10 high, so the solid is as high as the storey.
    const ElementId levels[] = {drawing.addLevel(0)->getId(), drawing.addLevel(10)->getId()};
    auto* family = drawing.draw(new Family(doc));
    family->setFamilyCategoryId(OST_StructuralColumns);
    family->addDummyRefTypeId(FamHost::Level);
    {
        const FamIdSetter content(doc, family->getId());
        ExtrusionElem::create(doc,
                              drawing.addSketch(drawing.addSketchPlane(drawing.addPlane(2, 0)),
                                                {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}),
                              0, 10);
    }
    const ElementId type = drawing.draw(family->createSymbol())->getId();
    FreeInstCreator creator(doc, nullptr, type, true);
    creator.setColumnLevelData(levels[0], levels[1], false, 0);
    creator.createFamilyInstance(&column, FreeInstCreator::Permanent);
    transaction.commit();
    const Geometry* solid = column->getComputedSymbol()->getGeometry();
    // Without a solid the second function would have nothing to cut, and without a profile the
    // first would measure an empty answer.
    if (!solid || !column->hasSweptProfile()) {
        state.SkipWithError("The column has no profile");
        return;
    }
    // Getting the profile may take up to twice as long as one cut through the solid.
    reportRatio(
        state, 2, [&] { benchmark::DoNotOptimize(column->getSweptProfile()); },
        [&] {
            // Declared inside the function, so each run starts with an empty list and the faces
            // don't pile up.
            OwnerArr<Face> sections;
            solid->cutWithPlane(Plane({0, 0, 1}, {0, 0, 5}), &sections);
        },
        50);
}
BENCHMARK(sweptProfileOfAColumn)->Iterations(1);

// Desks on a level, with another level above. They are copied, and the copying is undone.
struct Desks : Project {
    ElementId above;
    Arr<ElementId> desks;  // all elements that are copied

    // Keeps the upper level as the target for pasting. The ids are collected after placing, so
    // desks follows the order of instances.
    explicit Desks(int number) {
        Transaction transaction({}, &doc, AString("Levels"));
        Drawing drawing(&doc);
        const ElementId level = drawing.addLevel(0)->getId();
        above = drawing.addLevel(10)->getId();
        transaction.commit();
        place(number, level);
        for (const FamilyInstance* desk : instances)
            desks.push_back(desk->getId());
    }
    // Both the work and the commit return something that counts as true on failure. If the work
    // fails, the commit is skipped and the program ends. The undo removes the copies, so each run
    // starts with the same number of elements.
    template <class Work>
    void change(const Work& work) {
        Transaction transaction({}, &doc, AString("Copy"));
        if (work() || transaction.commit())
            std::abort();
        doc.getTransactions().undo();
    }
    // Copies to the clipboard first, outside the transaction, and then pastes inside it. Both
    // count towards the time, as does the undo. The level can be an empty id.
    void paste(ElementId level) {
        PasteOptions options;
        options.levelId = level;
        if (copyToClipboard(&doc, nullptr, desks))
            std::abort();
        change([&] { return pasteFromClipboard(&doc, nullptr, options); });
    }
    void copy() {
        // A new map for each call, so pairs of ids from copies that were undone don't remain in
        // it.
        kvo::Map<ElementId, ElementId> copies;
        change([&] { return copyElementsInPlace(&doc, nullptr, desks, &copies); });
    }
};

void pastingDesks(benchmark::State& state) {
    // The same 1000 desks on both sides, in one document or spread over ten.
    Desks many(1000);
    const Ten<Desks> few(100);
    reportRatio(
        state, kLimitAgainstTen, [&] { many.paste(many.above); },
        [&] { few.each([](Desks& desks) { desks.paste(desks.above); }); }, 2);
    // The clipboard doesn't belong to the desks and would keep its contents for the benchmarks
    // that follow.
    clearClipboards();
}
BENCHMARK(pastingDesks)->Iterations(1);

// Rooms, each with a wall and a door. The copied walls include the cuts for their doors.
struct Hotel : Desks {
    // Starts with no desks and puts walls and doors into the inherited list instead, so paste
    // handles them without changes. The level for pasting also comes from the base class.
    explicit Hotel(int numRooms) : Desks(0) {
        Transaction transaction({}, &doc, AString("Rooms"));
        Drawing drawing(&doc);
        const ElementId level = drawing.addLevel(0)->getId();
        const ElementId wallType = drawing.draw(new BasicWallType(&doc, 0.3, WallFunction::Exterior))->getId();
        const ElementId door = drawDoor(&drawing, wallType)->getId();
        // Walls are 4 long and 5 apart, with the door in the middle: room 3 has its door at (2,
        // 15), and its opening reaches from 1.5 to 2.5.
        for (int i = 0; i < numRooms; ++i) {
            XYZ at(2, 5.0 * i, 0);
            const GLine line({0, at.y, 0}, {4, at.y, 0});
            const ElementId wall = makeNewWall(WallClass::Basic, &doc, line, wallType, level, 3)->getId();
            // A wall and its door both go into the list, so 1000 rooms mean 2000 copied elements,
            // and no door is copied without its host.
            desks.push_back(wall);
            desks.push_back(drawing.draw(FamilyInstance::create(&doc, at.data(), door, nullptr, wall, level))->getId());
        }
        transaction.commit();
    }
};

void pastingWallsWithDoors(benchmark::State& state) {
    Hotel many(1000);
    const Ten<Hotel> few(100);
    reportRatio(
        state, kLimitAgainstTen, [&] { many.paste(many.above); },
        [&] { few.each([](Hotel& hotel) { hotel.paste(hotel.above); }); }, 1);
    clearClipboards();
}
BENCHMARK(pastingWallsWithDoors)->Iterations(1);

void pastingAgainstCopying(benchmark::State& state) {
    // One document serves both sides, which works because paste and copy each undo what they add.
    Desks desks(100);
    // The empty id means that no target level is given, which brings pasting closer to copying in
    // place. Pasting may take three times as long, as it goes through the clipboard.
    reportRatio(
        state, 3, [&] { desks.paste(ElementId()); }, [&] { desks.copy(); }, 2);
    clearClipboards();
}
BENCHMARK(pastingAgainstCopying)->Iterations(1);

void bytesOfAnInstance(benchmark::State& state) {
    constexpr int kNumber = 10000;
    for (auto _ : state) {
        Project project;
        // Makes room for the pointers before the first reading, so the list doesn't allocate while
        // the bytes are counted.
        project.instances.reserve(kNumber);
        // Read after the project is built, so the document, its settings and the type aren't
        // counted. What the placing transaction leaves allocated is.
        const size_t before = getAllocatedBytes();
        project.place(kNumber);
        // The growth is shared out over the instances: 40,960,000 bytes more would be 4096 for
        // each, half the limit. Converting to double first keeps the fraction.
        reportMeasured(state, 8192, double(getAllocatedBytes() - before) / kNumber);
    }
}
BENCHMARK(bytesOfAnInstance)->Iterations(1);

}  // namespace
