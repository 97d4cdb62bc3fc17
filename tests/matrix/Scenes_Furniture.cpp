// Furniture, with or without a slab, at different heights, and annotations that belong to it.
#include "Scene.h"

#include "Adaptive/AdaptiveComponentInstanceUtils.h"
#include "Annora/IndependentTag.h"
#include "TovelDB/Document/FormParamIds.h"
#include "TovelDB/Helpers/UserMoves.h"
#include "TovelDB/Views/MaterialElem.h"
#include "app/house/PanelFamilies.h"

namespace {

// The plainest scene: one element and no base. drawOwnValues() builds on it and relies on the desk
// being the only subject.
void drawDesk(Scene& s) {
    const FamilySymbol* type = s.load(OST_Furniture, Template::Plain);
    s.draw([&] { s.treat(s.drawing.place(type, {5, 5, 0})); });
    s.turns = true;
}
void drawDeskOnSlope(Scene& s) {
    const FamilySymbol* type = s.load(OST_Furniture, Template::Plain);
    Floor* slab = nullptr;
    s.draw([&] {
        // The slab rises by 0.1 for each unit of x, from 0 to 2 at x = 20. The desk at x = 5 is
        // therefore placed at 0.5, and a step of 2 along it has to rise by 0.2.
        const RefPlane* plane =
            s.drawing.draw(new RefPlane(&s.doc, ElementId(), Plane(XYZ(-0.1, 0, 1).unit(), {0, 0, 0})));
        slab = s.on(Floor::create(
            &s.doc, s.layers,
            s.drawing.addSketch(s.drawing.addSketchPlane(plane), {{0, 0, 0}, {20, 0, 2}, {20, 20, 2}, {0, 20, 0}})));
    });
    s.draw([&] { s.treat(s.drawing.place(type, {5, 5, 0.5}, slab)); });
    s.stepOnHost = {2, 0, 0.2};
    s.staysWhenBaseMoves = true;
    s.isRaised = false;
}
void drawOwnValues(Scene& s) {
    drawDesk(s);
    s.draw([&] {
        auto* desk = s.doc.getElementAs<FamilyInstance>(*s.subject.begin());
        // Set on the instance, so that this desk differs from its type in a value that an
        // operation could lose.
        const DoubleParameterValue height(3.3);
        desk->setParameterValue(s.drawing.findParameter(desk->getMasterFamilySymbol(), "Height"), &height);
    });
}
// Makes its own family instead of calling load(), because the box needs a material parameter
// before the family is saved. The family gives it oak, and the desk in the project then gets ash.
void drawPainted(Scene& s) {
    KindFamily family;
    family.make(OST_Furniture, Template::Plain);
    change(family.doc, [&] {
        Owner<ParamDef> finish(new ParamDefMaterialBrowse);
        finish->setName_("Finish");
        const ElementId oak = family.draw(new MaterialElem(&family.doc, "Oak"))->getId();
        const ElementId param = family.family->createParam(std::move(finish), ParamStorage(oak));
        // As an instance parameter it can be set on a single desk, which the last draw does.
        family.family->getDefaultParamsForWrite()->setInstanceParam(param, true);
        // Ties the material of every extrusion in the family to the parameter; otherwise a new
        // finish would change nothing on the box.
        for (const ElementId id : family.doc.getAllElementIds())
            if (auto* box = family.doc.getElementAs<ExtrusionElem>(id))
                PEP::bindProp(box, FORM_MATERIAL, param);
    });
    s.save(&family.doc, "Kind");
    FamilyInstance* desk = nullptr;
    s.draw([&] {
        desk = s.treat(asKindOf<FamilyInstance>(s.drawing.place(s.drawing.findType("Kind", "Small"), {5, 5, 0})));
    });
    s.draw([&] {
        const ElementIdParameterValue ash(s.drawing.draw(new MaterialElem(&s.doc, "Ash"))->getId());
        // The parameter is found by name on the loaded symbol, since `param` is an id in the
        // family's document. A result other than zero means failure.
        if (desk->setParameterValue(s.drawing.findParameter(desk->getMasterFamilySymbol(), "Finish"), &ash))
            std::printf("   it can't be painted\n");
    });
    s.turns = true;
}
// Also has a plate on its front, and a parasol that is placed by its corners.
void drawTableWithChairs(Scene& s) {
    // Four families, nested in two stages: chair, plate and parasol are saved to files and loaded
    // into the table, and then the table alone is loaded into the project and placed. Only the
    // table becomes a subject.
    ADocument chair, plate, parasol, table;
    for (ADocument* family : {&chair, &plate, &parasol, &table}) {
        initStyleSettings(family, UnitSystem::Metric);
        createFamilyOfCategory(family, OST_Furniture, false);
    }
    // The outline is drawn at height 0 and the z values become the ends of the extrusion, as in
    // Scene::addBox(), but in the family's document.
    const auto addBox = [](Drawing& d, const XYZ& low, const XYZ& high) {
        ExtrusionElem::create(
            d.paper,
            d.addSketch(d.addSketchPlane(d.addPlane(2, 0)),
                        {{low.x, low.y, 0}, {high.x, low.y, 0}, {high.x, high.y, 0}, {low.x, high.y, 0}}),
            low.z, high.z);
    };
    change(chair, [&] {
        // Shared parts become elements of their own in the project when the table is placed, so
        // the operations have to cope with them too.
        chair.getOwnerFamilyBase()->setShared(true);
        Drawing d(&chair);
        addBox(d, {0, 0, 0}, {1, 1.5, 1.4});
        addBox(d, {0, 0, 1.4}, {1, 0.2, 3});
    });
    change(plate, [&] {
        plate.getOwnerFamilyBase()->setShared(true);
        // The plate is placed on a vertical plane of the table below, so it must be based on a
        // work plane.
        plate.getOwnerFamilyBase()->setWorkPlaneBased(true);
        Drawing d(&plate);
        addBox(d, {0, 0, 0}, {0.5, 0.2, 0.1});
    });
    change(parasol, [&] {
        parasol.getOwnerFamilyBase()->setShared(true);
        // Three corners are at 7 and one is at 8, so the parasol isn't flat.
        drawPanel(&parasol, {{0, 0, 7}, {2, 0, 7}, {2, 2, 8}, {0, 2, 7}}, 0.1);
    });
    // Only writes the file. Scene::save() would load the family into the project as well, but
    // these belong in the table.
    const auto save = [&](ADocument* family, const char* name) {
        const AString path = (s.files.folder + "/" + name + ".family").c_str();
        DocumentFile::saveAs(family, path);
        return path;
    };
    const AString paths[] = {save(&chair, "Chair"), save(&plate, "Plate"), save(&parasol, "Parasol")};
    change(table, [&] {
        Drawing d(&table);
        addBox(d, {0, 0, 2.3}, {5, 3, 2.4});
        for (const AString& path : paths)
            d.load(path);
        // A chair is 1.5 deep, so at y = -2 it ends at -0.5, just short of the table's front at y
        // = 0.
        for (const XYZ& at : {XYZ(0, -2, 0), XYZ(3, -2, 0)})
            d.place(d.findType("Chair", "Chair"), at);
        // The plane is y = 0, the table's front, and 2 is a little below the top that starts at
        // 2.3.
        d.place(d.findType("Plate", "Plate"), {1, 0, 2}, d.addSketchPlane(d.addPlane(1, 0)));
        FamilyInstance* made = nullptr;
        AdaptiveComponentInstanceUtils::createAdaptiveComponentInstance(
            &table, static_cast<const FamilySymbol*>(d.findType("Parasol", "Parasol")), &made);
    });
    s.save(&table, "Table");
    s.draw([&] { s.treat(s.drawing.place(s.drawing.findType("Table", "Table"), {5, 5, 0})); });
    s.turns = true;
}
// Opens its own draw, so call it outside of one. The desk is already a subject when it is
// returned; callers only add what is special about it.
FamilyInstance* placeDesk(Scene& s, const XYZ& at, const Element* host = nullptr) {
    const FamilySymbol* type = s.load(OST_Furniture, Template::Plain, "Desk");
    FamilyInstance* desk = nullptr;
    s.draw([&] { desk = s.treat(asKindOf<FamilyInstance>(s.drawing.place(type, at, host))); });
    return desk;
}

void drawDeskUpstairs(Scene& s) {
    Floor* slab = nullptr;
    // The slab is on storeys[1], at 10, and the desk is placed at that height.
    s.storey = 1;
    s.draw([&] { slab = s.on(s.addSlab<Floor>(s.upper)); });
    placeDesk(s, {5, 5, 10}, slab);
    s.staysWhenBaseMoves = true;
    s.turns = true;
}
void drawDeskOnRaisedSlab(Scene& s) {
    Floor* slab = nullptr;
    s.draw([&] {
        slab = s.on(s.addSlab<Floor>(s.ground));
        // The slab still belongs to the ground floor, so `storey` stays 0, but the desk has to be
        // placed at 1.5 to stand on it.
        slab->setHeightAboveLevel(1.5);
    });
    placeDesk(s, {5, 5, 1.5}, slab);
    s.staysWhenBaseMoves = true;
    s.turns = true;
}
void drawRaisedDesk(Scene& s) {
    FamilyInstance* desk = placeDesk(s, {5, 5, 0});
    // Raised by its own offset, with no slab below it, unlike the desk on a raised slab.
    s.draw([&] { s.set(desk, INSTANCE_FREE_HOST_OFFSET_PARAM, DoubleParameterValue(1.5)); });
    s.turns = true;
}
void drawFlippedDesk(Scene& s) {
    FamilyInstance* desk = placeDesk(s, {5, 5, 0});
    // The plane is at x = 6, so a desk at x = 5 is reflected to x = 7.
    s.draw([&] { mirrorElements(&s.doc, {desk->getId()}, Plane({1, 0, 0}, {6, 0, 0})); });
    s.turns = true;
}
// One loop makes both families. The worktop is 16 long and the sink 2, and the sink is a void that
// cuts the worktop it is attached to.
void drawSink(Scene& s) {
    ADocument top, sink;
    for (ADocument* doc : {&top, &sink}) {
        initStyleSettings(doc, UnitSystem::Metric);
        createFamilyOfCategory(doc, doc == &top ? OST_Casework : OST_PlumbingFixtures, false);
        change(*doc, [&] {
            Drawing d(doc);
            const double half = doc == &top ? 8 : 1;
            // The right end is slanted, from `half` at the front to 0.8 of it at the back: 8 and
            // 6.4 for the worktop. Without this symmetry, a mirrored or turned shape can be told
            // from the original.
            VarSketch* outline = d.addSketch(d.addSketchPlane(d.addPlane(2, 0)),
                                             {{-half, -1, 0}, {half, -1, 0}, {0.8 * half, 1, 0}, {-half, 1, 0}});
            if (doc == &top)
                ExtrusionElem::create(doc, outline, 0, 0.2);
            else
                asKindOf<Family>(doc->getOwnerFamilyBase())->setCanCutWithUnattachedVoids(true),
                    ExtrusionElem::create(doc, outline, -1, 1, true);
            // The scene looks both families up by this type name.
            d.addType("Small");
        });
        s.save(doc, doc == &top ? "Worktop" : "Sink");
    }
    s.draw([&] { s.on(s.drawing.place(s.drawing.findType("Worktop", "Small"), {5, 5, 0})); });
    FamilyInstance* basin = nullptr;
    s.draw([&] {
        basin = s.treat(asKindOf<FamilyInstance>(s.drawing.place(s.drawing.findType("Sink", "Small"), {4, 5, 0})));
    });
    // Being placed in the worktop isn't enough, the sink has to be attached to it. The worktop is
    // the only element of the base, and both must exist by now.
    s.draw([&] { basin->addExplicitHostId(*s.base.begin()); });
    s.stepOnHost = {2, 0, 0};
    s.followsBase = false;
}
void drawTag(Scene& s) {
    FamilyInstance* desk = placeDesk(s, {5, 5, 0});
    s.draw([&] {
        // The desk is a subject already, so the operations are applied to it and its tag together.
        s.treat(s.drawing.draw(
            new IndependentTag(&s.doc, s.plan->getId(), HostOrLinkElementId(desk->getId()), {8, 8, 0}, true)));
    });
    s.turns = true;
}

}  // namespace

std::vector<Kind> listFurniture() {
    return {
        {"desk", drawDesk},
        {"desk on a slab", [](Scene& s) { s.treatOnSlab<Floor>(OST_Furniture, Template::Plain); }},
        {"desk on a slope", drawDeskOnSlope},
        {"desk with a value of its own", drawOwnValues},
        {"painted desk", drawPainted},
        {"table with chairs", drawTableWithChairs},
        {"desk on the first floor", drawDeskUpstairs},
        {"desk on a raised slab", drawDeskOnRaisedSlab},
        {"desk above its level", drawRaisedDesk},
        {"mirrored desk", drawFlippedDesk},
        {"sink in a worktop", drawSink},
        {"desk with a tag", drawTag},
    };
}
