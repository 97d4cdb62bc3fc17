// Drawing functions report why something isn't possible. Null pointers and elements of other documents are refused.
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Stepwell/BaseRailingSym.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "Wallix/CompoundStructure.h"
#include "Wallix/SketchedHost.h"
#include "tests/Loading/Shop.h"

#include <functional>

namespace {

// A call that should fail. Pointers convert to true if something was drawn. Calls that return an
// Err are negated, so that success counts as done.
struct Refused {
    const char* reason;  // part of the text
    std::function<bool(Drawing&)> isDone;
};

// Runs the calls in a single change and with a single Drawing, so each one starts with the reason
// left by the one before. Refusals must not spoil the change itself, which still has to succeed.
void expectRefused(ADocument& doc, const std::vector<Refused>& calls) {
    EXPECT_EQ(World::changeIn(&doc,
                              [&] {
                                  Drawing drawing(&doc);
                                  for (const Refused& call : calls) {
                                      // Counted anew for each call, because a refused call must
                                      // not leave a half-finished element behind, such as a plane
                                      // made for a sketch that is then refused.
                                      const size_t numElements = doc.getAllElementIds().size();
                                      EXPECT_FALSE(call.isDone(drawing)) << call.reason;
                                      EXPECT_TRUE(drawing.reason.contains(call.reason))
                                          << drawing.reason << ", not: " << call.reason;
                                      EXPECT_EQ(doc.getAllElementIds().size(), numElements) << call.reason;
                                  }
                                  // A valid call after all the refusals must work and must empty
                                  // the reason. Otherwise, callers could take an old reason for a
                                  // new one.
                                  EXPECT_TRUE(drawing.addLevel(7));
                                  EXPECT_TRUE(drawing.reason.isEmpty()) << drawing.reason;
                              }),
              Err_Success);
}

TEST_F(Shop, RefusedBuildingDrawingsReportAReason) {
    Desk desk;
    ASSERT_EQ(load(desk, "Desk"), Err_Success);
    // The other document is furnished in the same way and has the same family. Its type and level
    // are thus valid in themselves, and can be refused only because of where they belong.
    ADocument other;
    furnish(&other);
    ASSERT_EQ(load(&other, desk.doc, "Desk"), Err_Success);
    const FamilySymbol *own = findType("Desk:Desk"), *foreign = findType(other, "Desk:Desk");
    ASSERT_TRUE(own && foreign);
    const auto* level = project.getElementAs<Level>(project.getElementTable().getIds(Level::s_GetARunTimeClass())[0]);
    const auto* otherLevel = other.getElementAs<Level>(other.getElementTable().getIds(Level::s_GetARunTimeClass())[0]);
    // Comparisons with NaN are false, so a check such as "value < low || value > high" would let
    // it through.
    const double none = std::nan("");
    // These calls are made in a project, so the functions meant for families must refuse as well.
    // For valueOf, a result of 0 counts as refused.
    expectRefused(
        project,
        {
            {"There is no type", [&](Drawing& to) { return to.place(to.findType("Desk", "Tall"), {}); }},
            {"type doesn't belong to this document", [&](Drawing& to) { return to.place(foreign, {}); }},
            {"host doesn't belong to this document", [&](Drawing& to) { return to.place(own, {}, otherLevel); }},
            {"created for another document",
             [&](Drawing& to) { return to.draw(new SketchPlane(&other, nullptr, {})); }},
            {"There is no element", [&](Drawing& to) { return to.draw<Level>(nullptr); }},
            {"out of range", [&](Drawing& to) { return to.addLevel(none); }},
            {"an axis from 0 to 2", [&](Drawing& to) { return to.addPlane(3, 0); }},
            {"There is no plane", [&](Drawing& to) { return to.addSketchPlane(nullptr); }},
            {"There is no sketch plane", [&](Drawing& to) { return to.addSketch(nullptr, {}); }},
            {"There is no second end",
             [&](Drawing& to) {
                 return to.addDimension(level, nullptr, {0, 0, 1});
             }},
            {"no distance between",
             [&](Drawing& to) {
                 // Both ends are the same level, so there is nothing to measure.
                 return to.addDimension(level, level, {1, 0, 0});
             }},
            {"no dimension", [&](Drawing& to) { return to.valueOf(nullptr) != 0; }},
            {"isn't a family", [&](Drawing& to) { return to.addParameter("Width", 2).isValid(); }},
            {"isn't a family", [&](Drawing& to) { return !to.makePanel(nullptr, nullptr, nullptr, nullptr); }},
            {"There is no file", [&](Drawing& to) { return !to.load(pathOf("Chair")); }},
            {"level doesn't belong", [&](Drawing& to) { return to.addJoists(own, otherLevel, {}, {}, {}, 1); }},
            {"no beam type",
             [&](Drawing& to) {
                 return to.addTruss(own, nullptr, {}, {9, 0, 0});
             }},
            {"no railing type",
             [&](Drawing& to) {
                 return to.addRailing(nullptr, level, {}, {9, 0, 0});
             }},
            {"with that name", [&](Drawing& to) { return to.addBar("Hook", 0.1, Trf()); }},
            {"There is no member", [&](Drawing& to) { return to.addAssembly({nullptr}); }},
            {"needs components", [&](Drawing& to) { return to.addAssembly({level}); }},
        });
    // These functions are static and have no Drawing to keep a reason in. For null they give an
    // error, a volume of 0 or an invalid id instead.
    EXPECT_NE(Drawing::move(nullptr, {1, 0, 0}), Err_Success);
    EXPECT_EQ(Drawing::volumeOf(nullptr) + Drawing::volumeOfAll(nullptr), 0);
    EXPECT_FALSE(Drawing::refTo(nullptr).getElementId().isValid());
}

TEST_F(Shop, CeilingWithoutLayersIsRefusedWithAReason) {
    // Creating the ceiling works, as the assertion inside shows. The refusal comes from the change
    // as a whole, so the reason is found in the failures of the document and not in the Drawing.
    const Err err = change([&] {
        Drawing drawing(&project);
        auto* type = drawing.draw(new CeilingType(&project));
        type->setName("Bare");
        type->setCompoundStructure(CompoundStructure());
        VarSketch* outline =
            drawing.addSketch(drawing.addSketchPlane(drawing.addLevel(8)), {{0, 0, 8}, {4, 0, 8}, {4, 4, 8}});
        ASSERT_TRUE(Ceiling::create(&project, type->getId(), outline));
    });
    EXPECT_NE(err, Err_Success);
    EXPECT_TRUE(project.getFailures()->getRefusal().contains("\"Bare\", because it has no layers"))
        << project.getFailures()->getRefusal();
}

TEST_F(Shop, RefusedFamilyDrawingsReportAReason) {
    Desk desk;
    // The desk already has a "Width", so a second one is refused. Its type must also refuse the
    // text "wide" as a value for it.
    expectRefused(desk.doc, {
                                {"Width", [&](Drawing& to) { return to.addParameter("Width", 1).isValid(); }},
                                {"Width",
                                 [&](Drawing& to) {
                                     return !to.addType("No size", {{desk.width, "wide"}});
                                 }},
                                {"There is no plane", [&](Drawing& to) { return !to.makeMullion(nullptr, nullptr); }},
                                {"must be in its plane",
                                 [&](Drawing& to) {
                                     // The third point is 1 higher than the other two, so the
                                     // outline isn't flat in the plane of the floor.
                                     return to.addSketch(desk.floor, {{0, 0, 0}, {1, 0, 0}, {1, 1, 1}});
                                 }},
                            });
    // The type must not remain with a default width after its value was refused.
    EXPECT_FALSE(desk.family->getFamilyTypeTable()->exists("No size"));

    ADocument tile;
    initStyleSettings(&tile, UnitSystem::Metric);
    DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&tile, AString(), OST_CurtainWallPanels);
    FamilyDraft lamp, ledge, post(OST_Columns);
    // These two differ from a plain draft by one setting, and the column family by its category
    // alone.
    lamp.change([&] { lamp.family->setWorkPlaneBased(true); });
    ledge.change([&] { ledge.family->setCurveBased(true); });
    const std::pair<ADocument*, const char*> placedElsewhere[] = {{&tile, "drawn by points"},
                                                                  {&lamp.doc, "on faces"},
                                                                  {&ledge.doc, "along lines"},
                                                                  {&post.doc, "between levels"}};
    // The planes are null here too, but the reason is about placement, whereas the desk above
    // reported a missing plane. The kind of family is thus checked before the arguments.
    for (const auto& [doc, placement] : placedElsewhere)
        expectRefused(*doc, {{placement, [](Drawing& to) { return !to.makePanel(nullptr, nullptr, nullptr, nullptr); }},
                             {placement, [](Drawing& to) { return !to.makeMullion(nullptr, nullptr); }}});

    FamilyDraft detail(OST_DetailComponents), mark(OST_GenericAnnotation);
    detail.addType("M8");
    // Loading a detail family into an annotation works. Only placing its type is refused, so the
    // type must be found first, or the reason would be that there is no type.
    ASSERT_EQ(load(&mark.doc, detail.doc, "Bolt"), Err_Success);
    expectRefused(mark.doc,
                  {{"can't contain it", [&](Drawing& to) { return to.place(to.findType("Bolt", "M8"), {}); }}});
}

}  // namespace
