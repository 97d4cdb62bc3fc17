// Speed and memory targets of placed components: making, storing and reading them costs the same each, however many.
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
        for (ElementId id : {FURNITURE_WIDTH, FURNITURE_HEIGHT}) {
            type->getParamsForWrite()->addParam(&doc, id, 2.0);
            type->getParamsForWrite()->setInstanceParam(id, true);
        }
        typeId = type->getId();
        transaction.commit();
    }

    void place(int number, ElementId level = ElementId()) {
        Transaction transaction({}, &doc, AString("Place"));
        for (int i = 0; i < number; ++i) {
            XYZ origin(i % 100, i / 100, 0);
            instances.push_back(FamilyInstance::create(&doc, origin.data(), typeId, nullptr, ElementId(), level));
            doc.addElement(instances.back());
        }
        transaction.commit();
    }
    void storeAndRead() const {
        ObjectWriter writer;
        for (const FamilyInstance* instance : instances)
            benchmark::DoNotOptimize(ObjectReader::readSingle<FamilyInstance>(std::string(writer.write(*instance))));
    }
};

double secondsFor(int number) {
    double least = std::numeric_limits<double>::max();
    for (int run = 0; run < 5; ++run) {
        Project project;
        const double start = getNanosecondsOfThread();
        project.place(number);
        project.storeAndRead();
        least = std::min(least, 1e-9 * (getNanosecondsOfThread() - start));
    }
    return least;
}

void tenTimesTheInstances(benchmark::State& state) {
    double few = 0, many = 0;
    for (auto _ : state) {
        few = secondsFor(1000);
        many = secondsFor(10000);
    }
    state.counters["ratio"] = many / few;
    state.counters["limit"] = 11;
    state.counters["us_each"] = many * 1e6 / 10000;
}
BENCHMARK(tenTimesTheInstances)->Iterations(1)->Unit(benchmark::kMillisecond);

// The others are neither asked nor touched.
void movingOneOfMany(benchmark::State& state) {
    Project many, few;
    many.place(10000);
    few.place(100);
    const auto moveOne = [](Project& project) {
        return [&project, x = 0.0]() mutable {
            Transaction transaction({}, &project.doc, AString("Move"));
            project.instances[7]->setInstanceOrigin({x += 1, 0, 0});
            transaction.commit();
        };
    };
    reportRatio(state, 1.2, moveOne(many), moveOne(few), 20);
}
BENCHMARK(movingOneOfMany)->Iterations(1)->Unit(benchmark::kMillisecond);

// Ten times as many components on the level. What stands on another one does not count.
void movingALevel(benchmark::State& state) {
    Project projects[2];
    Level* levels[2];
    for (int i : {0, 1}) {
        ADocument* doc = &projects[i].doc;
        Transaction transaction({}, doc, AString("Levels"));
        const auto addLevel = [doc](double z) {
            return Level::create(doc, ElementId(), ElementId(), {0, 1, 0}, {0, 0, z}, {1, 0, z}, "Level", 1.0, false);
        };
        levels[i] = addLevel(0);
        const ElementId other = addLevel(50)->getId();
        transaction.commit();
        projects[i].place(i == 0 ? 1000 : 100, levels[i]->getId());
        projects[i].place(i == 0 ? 5000 : 0, other);
    }
    const auto moveLevel = [](Project& project, Level* level) {
        return [&project, level, z = 0.0]() mutable {
            Transaction transaction({}, &project.doc, AString("Move"));
            level->setElevation_(z += 0.01);
            transaction.commit();
        };
    };
    reportRatio(state, 11, moveLevel(projects[0], levels[0]), moveLevel(projects[1], levels[1]), 2);
}
BENCHMARK(movingALevel)->Iterations(1)->Unit(benchmark::kMillisecond);

// Opening costs something by itself, a seventh of the time for a thousand components: were each as quick among many as
// among few, the ratio would be 8.7.
void openingTenTimesAsMany(benchmark::State& state) {
    struct Saved {
        explicit Saved(int number)
            : path((std::filesystem::temp_directory_path() / ("desks" + std::to_string(number))).string()) {
            Project project;
            project.place(number);
            if (DocumentFile::saveAs(&project.doc, AString(path)) != Err_Success)
                std::abort();
        }
        ~Saved() { std::filesystem::remove(path); }
        void open() const {
            if (!DocumentFile::open(AString(path)).document)
                std::abort();
        }
        std::string path;
    };
    const Saved many(10000), few(1000);
    reportRatio(
        state, 10, [&] { many.open(); }, [&] { few.open(); }, 1);
}
BENCHMARK(openingTenTimesAsMany)->Iterations(1)->Unit(benchmark::kMillisecond);

// A door in a wall, as the user clicks it, and taken back.
void placingADoor(benchmark::State& state) {
    Project projects[2];
    VWall* walls[2];
    FamilySymbol* types[2];
    DBView* views[2];
    for (int i : {0, 1}) {
        ADocument* doc = &projects[i].doc;
        Transaction transaction({}, doc, AString("Wall"));
        Drawing drawing(doc);
        const ElementId level = drawing.addLevel(0)->getId();
        auto* wallType = drawing.draw(new BasicWallType(doc, 0.3, WallFunction::Exterior));
        walls[i] = makeNewWall(WallClass::Basic, doc, GLine({0, 0, 0}, {10, 0, 0}), wallType->getId(), level, 3);
        auto* family = drawing.draw(new Family(doc));
        family->setFamilyCategoryId(OST_Doors);
        family->addDummyRefId(wallType->getId(), ElementId());
        family->addDummyRefTypeId(FamHost::Wall);
        FamilySymbol* type = drawing.draw(family->createSymbol());
        Owner<CurveLoop> opening(new CurveLoop);
        const XYZ corners[] = {{-0.5, 0, 0}, {0.5, 0, 0}, {0.5, 0, 2}, {-0.5, 0, 2}};
        for (int side = 0; side < 4; ++side)
            opening->append(Owner<GCurve>(new GLine(corners[side], corners[(side + 1) % 4])));
        type->addCut(std::move(opening), XYZ(0, 1, 0), 0);
        types[i] = type;
        views[i] = drawing.draw(new DBViewPlan(doc, ElementId(), level));
        transaction.commit();
        projects[i].place(i == 0 ? 10000 : 100, level);
    }
    const auto placeOne = [&](int i) {
        return [&, i] {
            if (!PlacementTool(&projects[i].doc, views[i], types[i]).click({5, 0, 0}, walls[i]))
                state.SkipWithError("The door was refused");
            projects[i].doc.getTransactions().undo();
        };
    };
    reportRatio(state, 1.2, placeOne(0), placeOne(1), 5);
}
BENCHMARK(placingADoor)->Iterations(1)->Unit(benchmark::kMillisecond);

// With the creator, commit included.
void placingOneMore(benchmark::State& state) {
    Project many, few;
    many.place(10000);
    few.place(100);
    const auto placeOne = [](Project& project) {
        return [&project] {
            Transaction transaction({}, &project.doc, AString("Place"));
            FreeInstCreator creator(&project.doc, nullptr, project.typeId, true);
            creator.initialize();
            FamilyInstance* instance = nullptr;
            creator.createFamilyInstance(&instance, FreeInstCreator::Permanent);
            FreeInstCreator::finishFamilyInstance(&project.doc, instance, FreeInstCreator::Permanent, false);
            transaction.commit();
        };
    };
    reportRatio(state, 1.2, placeOne(many), placeOne(few), 20);
}
BENCHMARK(placingOneMore)->Iterations(1)->Unit(benchmark::kMillisecond);

// A wall with ten doors, deleted and brought back.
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
        for (int wall = 0; wall < (i == 0 ? 1000 : 10); ++wall) {
            walls[i] = makeNewWall(WallClass::Basic, doc, GLine({0, 5.0 * wall, 0}, {20, 5.0 * wall, 0}),
                                   wallType->getId(), level, 3)
                           ->getId();
            for (int door = 0; door < 10; ++door) {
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
            projects[i].doc.getTransactions().undo();
        };
    };
    reportRatio(state, 1.2, deleteOne(0), deleteOne(1), 10);
}
BENCHMARK(deletingAWallWithDoors)->Iterations(1)->Unit(benchmark::kMillisecond);

// Against cutting its solid once.
void sweptProfileOfAColumn(benchmark::State& state) {
    Project project;
    ADocument* doc = &project.doc;
    FamilyInstance* column = nullptr;
    Transaction transaction({}, doc, AString("Column"));
    Drawing drawing(doc);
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
    if (!solid || !column->hasSweptProfile()) {
        state.SkipWithError("The column has no profile");
        return;
    }
    reportRatio(
        state, 2, [&] { benchmark::DoNotOptimize(column->getSweptProfile()); },
        [&] {
            OwnerArr<Face> sections;
            solid->cutWithPlane(Plane({0, 0, 1}, {0, 0, 5}), &sections);
        },
        50);
}
BENCHMARK(sweptProfileOfAColumn)->Iterations(1)->Unit(benchmark::kMillisecond);

// Desks are pasted to another level, or where they stand as against copying them there, and taken back.
void pastingDesks(benchmark::State& state, double limit, int number, int reference, bool asCopiesInPlace) {
    Project projects[2];
    Arr<ElementId> desks[2];
    ElementId above[2];
    for (int i : {0, 1}) {
        ADocument* doc = &projects[i].doc;
        Transaction transaction({}, doc, AString("Levels"));
        Drawing drawing(doc);
        const ElementId level = drawing.addLevel(0)->getId();
        above[i] = drawing.addLevel(10)->getId();
        transaction.commit();
        projects[i].place(i == 0 ? number : reference, level);
        for (const FamilyInstance* desk : projects[i].instances)
            desks[i].push_back(desk->getId());
    }
    const auto change = [&](int i, const auto& work) {
        Transaction transaction({}, &projects[i].doc, AString("Copy"));
        if (work() || transaction.commit())
            state.SkipWithError("The copies were refused");
        projects[i].doc.getTransactions().undo();
    };
    const auto paste = [&](int i) {
        return [&, i] {
            PasteOptions options;
            options.levelId = asCopiesInPlace ? ElementId() : above[i];
            if (copyToClipboard(&projects[i].doc, nullptr, desks[i]))
                state.SkipWithError("The desks cannot be copied");
            change(i, [&] { return pasteFromClipboard(&projects[i].doc, nullptr, options); });
        };
    };
    const auto copy = [&](int i) {
        return [&, i] {
            kvo::Map<ElementId, ElementId> copies;
            change(i, [&] { return copyElementsInPlace(&projects[i].doc, nullptr, desks[i], &copies); });
        };
    };
    if (asCopiesInPlace)
        reportRatio(state, limit, paste(0), copy(1), 2);
    else
        reportRatio(state, limit, paste(0), paste(1), 2);
    clearClipboards();
}
BENCHMARK_CAPTURE(pastingDesks, tenTimesAsMany, 11, 1000, 100, false)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(pastingDesks, againstCopying, 3, 100, 100, true)->Iterations(1)->Unit(benchmark::kMillisecond);

void bytesOfAnInstance(benchmark::State& state) {
    constexpr int kNumber = 10000;
    for (auto _ : state) {
        Project project;
        project.instances.reserve(kNumber);
        const size_t before = getAllocatedBytes();
        project.place(kNumber);
        state.counters["ratio"] = double(getAllocatedBytes() - before) / kNumber;
    }
    state.counters["limit"] = 8192;
}
BENCHMARK(bytesOfAnInstance)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
