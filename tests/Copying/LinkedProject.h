// Two buildings: the local project, and an architect's building that is linked into it. Lamps and sockets are copied
// from the link and watched.
#pragma once

#include "Copying/FixtureCopyWatch.h"
#include "Kernova/Instances/LinkedCopies.h"
#include "Kernova/Instances/TvlLinkInstance.h"
#include "Kernova/Instances/TvlLinkSymbol.h"
#include "Ostrel/ReportSinks.h"
#include "TovelDB/Links/CopyWatchProperties.h"
#include "tests/Instances/FurnishedProject.h"

#include <filesystem>

// (x, y, z) in the link is (100 - y, 50 + x, z + 2) in the project.
inline const Trf kQuarterTurn({0, 1, 0}, {-1, 0, 0}, {0, 0, 1}, {100, 50, 2});

// Family builders shared by both buildings, so the same fixture can be made in the project or in
// the building linked into it.
struct FixtureProject : FurnishedProject {
    // The wall made here lives inside the family and becomes its dummy reference, which makes the
    // family wall-hosted. The three planes through 0 set the family's origin, so low and high are
    // measured from there.
    FamilySymbol* addWallFixture(const char* name, ElementId category, const XYZ& low, const XYZ& high) {
        return addFamily(name, category, [&](Family* family) {
            const VWall* place = addWall({-2, 0, 0}, {2, 0, 0}, addLayers(0.3));
            family->updateDummyRefIds({place->getId()});
            family->addDummyRefTypeId(FamHost::Wall);
            for (const int axis : {0, 1, 2})
                addPlane(axis, 0)->setDefinesOrigin(true);
            addBlock(low, high);
        });
    }
    // With an asymmetrical shape.
    FamilySymbol* addFixture(const char* name, FamHost::FamilyHosts kind) {
        return addFamily(name, OST_LightingFixtures, [&](Family* family) {
            const ElementId layers = addLayers(0.2);
            Element* place = nullptr;
            // A lambda, so that the level, sketch plane and sketch are made only for the kinds
            // that need an outline.
            const auto outline = [&] {
                return addSketch(addSketchPlane(addLevel(0)), {{-3, -3, 0}, {3, -3, 0}, {3, 3, 0}, {-3, 3, 0}});
            };
            if (kind == FamHost::Wall)
                place = addWall({-2, 0, 0}, {2, 0, 0}, addLayers(0.3));
            else if (kind == FamHost::Floor)
                place = Floor::create(&doc, layers, outline());
            else if (kind == FamHost::Ceiling)
                place = Ceiling::create(&doc, layers, outline());
            else if (kind == FamHost::Roof)
                place = Roof::create(&doc, layers, outline());
            if (place) {
                family->updateDummyRefIds({place->getId()});
                family->addDummyRefTypeId(kind);
            }
            for (const int axis : {0, 1, 2})
                addPlane(axis, 0)->setDefinesOrigin(true);
            // Off centre on each axis, so a wrong flip or turn shows in the bounding box: mirrored
            // in x, -0.1..0.3 would become -0.3..0.1.
            addBlock({-0.1, 0.15, 0.1}, {0.3, 0.25, 0.6});
        });
    }
    FamilySymbol* addSocket() {
        return addWallFixture("Socket", OST_ElectricalFixtures, {-0.2, 0.15, 0}, {0.2, 0.35, 0.4});
    }
};

// The architect's building.
struct OtherBuilding : FixtureProject {
    // An empty body makes the fixture concrete, so LinkedProject can hold one as a plain member.
    void TestBody() override {}
    VWall* addOuterWall(const XYZ& from, const XYZ& to) {
        VWall* wall = nullptr;
        change([&] { wall = addWall(from, to, addLayers(0.3), 4); });
        return wall;
    }
    FamilySymbol* addBench(ElementId category) {
        return addFamily("Bench", category, [&](Family*) { addBlock({0, 0, 0}, {2, 1, 0.5}); });
    }
    // A failed ASSERT only leaves this function, so callers carry on after a failed save. The cast
    // is needed because saveAs takes a non-const document.
    void save() const { ASSERT_EQ(DocumentFile::saveAs(const_cast<ADocument*>(&doc), file.path), Err_Success); }
    TempFile file;
};

// Members are initialised in declaration order, so other must stay above wall, whose initialiser
// builds in it. The three pointers are null until addLink runs, and copy, pickThere,
// placeOnLinked, whileAway and reload all depend on it.
struct LinkedProject : FixtureProject {
    OtherBuilding other;
    VWall* wall = other.addOuterWall({0, 0, 0}, {10, 0, 0});
    TvlLinkSymbol* link = nullptr;
    TvlLinkInstance* placed = nullptr;
    CopyWatchProperties* properties = nullptr;

    void addLink(const Trf& trf) {
        // The link symbol is created from the file's path, so the building has to be on disk
        // first.
        other.save();
        change([&] {
            link = draw(new TvlLinkSymbol(&doc, other.file.path.c_str()));
            placed = draw(new TvlLinkInstance(&doc, *link, trf));
            properties = CopyWatchProperties::getOrCreate(&doc, placed->getId());
        });
    }
    // Takes an instance from the linked building and returns its copy in doc, or null if nothing
    // was copied. EXPECT doesn't stop the function, hence the check before copies[0].
    FamilyInstance* copy(const FamilyInstance* original) {
        const FixtureCopyWatchFunctionRegRec settings(original->getCategoryId());
        LinkedCopies copies;
        EXPECT_EQ(change([&] { copies = copyFromLink(&doc, properties, settings, {original->getId()}); }), Err_Success);
        EXPECT_TRUE(copies.notCopied.empty());
        claimReport("no DBView that can own RefPlane");  // such families have no views
        return copies.copies.empty() ? nullptr : doc.getElementAs<FamilyInstance>(copies.copies[0]);
    }
    // The outer pick names the link instance in the project, and the foreign part names the face
    // inside the link.
    Pick pickThere(const HostObj* host, int face) const {
        Pick pick(properties->getLinkInstanceId()), part;
        host->convertGeomRefToPick(host->getGeomRefForGeomTag(face), &part);
        pick.setForeignPart(part);
        return pick;
    }
    // Takes there and direction in the link's coordinates and maps them into the project. With
    // kQuarterTurn, point (5, 0.15, 1) becomes (99.85, 55, 3) and direction (1, 0, 0) becomes (0,
    // 1, 0).
    FamilyInstance* placeOnLinked(const FamilySymbol* type, const HostObj* host, int face, const XYZ& there,
                                  const XYZ& direction) {
        const Pick pick = pickThere(host, face);
        const Trf trf = placed->getTrf();
        FamilyInstance* instance = nullptr;
        EXPECT_EQ(change([&] {
                      return FreeInstCreator::createPointBasedInstanceOnFace(
                          &doc, nullptr, type->getId(), pick, trf.mapPoint(there), trf.mapVector(direction),
                          floor->getId(), &instance, false);
                  }),
                  Err_Success);
        return instance;
    }
    // Runs work while the link's file can't be found at its path. Each rename needs its own reload
    // for the project to notice. An ASSERT failing inside work just returns from it, so the file
    // is still put back, but an exception would skip that.
    template <class Work>
    void whileAway(Work work) {
        const std::string away = other.file.path + ".away";
        std::filesystem::rename(other.file.path, away);
        change([&] { link->reload(); });
        work();
        std::filesystem::rename(away, other.file.path);
        change([&] { link->reload(); });
    }
    // Changes made in other reach the project only through this save and reload.
    void reload() {
        other.save();
        change([&] { link->reload(); });
    }
    std::vector<WatchedDifference> getDifferences() {
        std::vector<WatchedDifference> found;
        change([&] { found = findWatchedDifferences(&doc); });
        return found;
    }
    static Outline boxOf(const Element* element) {
        Outline box;
        // ASSERT can't be used in a function that returns a value, so after a failure the box
        // comes back as it was constructed.
        EXPECT_TRUE(element->getBBox(&box));
        return box;
    }
    template <class T>
    std::size_t count() const {
        return doc.getElementTable().getIds(T::s_GetARunTimeClass()).size();
    }
    static void expectBox(const Element* element, const XYZ& low, const XYZ& high) {
        Outline box;
        // Stops here on a null element or a missing box, before the corners are read.
        ASSERT_TRUE(element && element->getBBox(&box));
        const XYZ is[] = {box.getMin(), box.getMax()};
        EXPECT_TRUE(vecAlmostEqual(is[0], low, 1e-6)) << is[0].x << ' ' << is[0].y << ' ' << is[0].z;
        EXPECT_TRUE(vecAlmostEqual(is[1], high, 1e-6)) << is[1].x << ' ' << is[1].y << ' ' << is[1].z;
    }
};
