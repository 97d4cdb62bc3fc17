// A two-storey building with a plan of each storey and a section that looks north, and families loaded from separate
// files. Graphics of elements are measured in millimetres in the view plane.
#pragma once

#include "Annora/TagNote.h"
#include "Annora/TextNoteAttributes.h"
#include "Family/Family.h"
#include "Inkwell/ViewPicture.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "app/house/InsertFamily.h"
#include "tests/Kernova/World.h"
#include "tests/support/LoadFamily.h"
#include "tests/support/Millimetres.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

// Draws the content of a family, in millimetres.
struct FamilyAuthor : Drawing {
    // Belongs to the document and is set by the constructor, so drawing code can change its
    // settings.
    Family* family;

    // The family can be fetched only after the document has been set up as a family document.
    FamilyAuthor(ADocument* doc, ElementId category) : Drawing(doc) {
        initStyleSettings(doc, UnitSystem::Metric);
        DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(doc, AString(), category);
        family = asKindOf<Family>(doc->getOwnerFamilyBase());
    }
    // The plane is made on first use and then shared, so a family that needs none does not get
    // one.
    SketchPlane* getFloor() { return m_floor ? m_floor : m_floor = addSketchPlane(addPlane(2, 0)); }
    ExtrusionElem* addBlock(const XYZ& low, const XYZ& high) {
        // The outline takes x and y through at, while the heights are converted below. The corners
        // go round in order, so the outline does not cross itself.
        VarSketch* outline =
            addSketch(getFloor(), {at(low.x, low.y), at(high.x, low.y), at(high.x, high.y), at(low.x, high.y)});
        return ExtrusionElem::create(paper, outline, low.z * kMm, high.z * kMm);
    }
    CurveElem* addLine(const XYZ& from, const XYZ& to, CurveElem::Type::Enum type = CurveElem::Type::Detail,
                       const SketchPlane* plane = nullptr) {
        // The curve is handed over with its ownership. Without a plane of its own, the line
        // belongs to the floor plane.
        return CurveElem::create(paper, Owner<GCurve>(new GLine(kMm * from, kMm * to)),
                                 (plane ? plane : getFloor())->getId(), type);
    }
    TextNote* addText(const char* text, const XYZ& where) {
        // The text gets a type of its own, named after its content, with letters 3 mm high.
        const auto* type = draw(new TextNoteAttributes(paper, text, 3 * kMm));
        return draw(new TextNote(paper, type->getId(), text, kMm * where));
    }
    TagNote* addLabel(const std::vector<ElementId>& params, const XYZ& where = {}) {
        auto* label = draw(new TagNote(paper, ElementId(), kMm * where));
        Arr<ParamFormatting> parts;
        for (const ElementId id : params) {
            ParamFormatting part;
            part.m_paramId = id;
            // The first part gets no separator, so two values read as "A / B". The check works
            // because the part is added after it.
            part.m_prefix = parts.empty() ? "" : " / ";
            parts.push_back(part);
        }
        label->setParamFormattingArr(parts);
        return label;
    }

private:
    SketchPlane* m_floor = nullptr;
};

// The graphics of an element in a view.
struct Seen {
    // Copies of the shapes, since the picture they come from ends with the constructor.
    std::vector<ViewPicture::Shape> lines, texts, areas;

    // A null element gives an empty result, so an element that is gone can be examined like one
    // that is not shown. Whatever is neither a line nor a text counts as an area, including cuts.
    Seen(const DBView* view, const Element* element) {
        const ViewPicture picture(view);
        for (const ViewPicture::Shape& shape : picture.getShapes())
            if (element && shape.elementId == element->getId())
                (shape.kind == ViewPicture::Kind::Line   ? lines
                 : shape.kind == ViewPicture::Kind::Text ? texts
                                                         : areas)
                    .push_back(shape);
    }
    bool isEmpty() const { return lines.empty() && texts.empty() && areas.empty(); }
    int countCuts() const {
        return int(std::count_if(areas.begin(), areas.end(),
                                 [](const auto& area) { return area.kind == ViewPicture::Kind::Cut; }));
    }
    // The line may run in either direction, and its ends may be off by less than 0.01 mm. Only the
    // first and last points are compared, not what lies between them.
    bool hasLine(double x0, double y0, double x1, double y1) const {
        const auto is = [](const UV& p, double x, double y) { return std::hypot(p.u / kMm - x, p.v / kMm - y) < 0.01; };
        return std::any_of(lines.begin(), lines.end(), [&](const ViewPicture::Shape& line) {
            const UV &from = line.outlines[0].front(), &to = line.outlines[0].back();
            return (is(from, x0, y0) && is(to, x1, y1)) || (is(to, x0, y0) && is(from, x1, y1));
        });
    }
    // Sorted, so the result does not depend on the order of drawing: B and A give "A|B".
    std::string getTexts() const {
        std::vector<std::string> sorted;
        for (const ViewPicture::Shape& text : texts)
            sorted.push_back(text.text.str());
        std::sort(sorted.begin(), sorted.end());
        std::string all;
        for (const std::string& text : sorted)
            all += (all.empty() ? "" : "|") + text;
        return all;
    }
    // The upper left corner of the text, in millimetres.
    static UV getCorner(const ViewPicture::Shape& text) {
        return UV(text.outlines[0][0].u / kMm, text.outlines[0][0].v / kMm);
    }
    // The first edge of the box must run horizontally and to the right, so text that is upside
    // down does not count as level.
    static bool isLevel(const ViewPicture::Shape& text) {
        const std::vector<UV>& box = text.outlines[0];
        return std::fabs(box[1].v - box[0].v) < 1e-9 && box[1].u > box[0].u;
    }
};

// DocumentHolder comes first among the bases because they are constructed in this order, and
// Drawing needs the document.
struct DrawingOffice : DocumentHolder, Drawing, testing::Test {
    // Holds the family files for as long as the test runs.
    TempFile folder;
    Level* levels[2] = {};
    DBViewPlan* plans[2] = {};
    DBViewSection* section = nullptr;
    ElementId layers;

    // The storeys start at 0 and 3000 mm, and each plan belongs to the level made just before it.
    // The section stands at y = -5000 mm, in front of what is drawn near the origin.
    DrawingOffice() : Drawing(&doc) {
        change([&] {
            initStyleSettings(&doc, UnitSystem::Metric);
            layers = draw(new BasicWallType(&doc, 300 * kMm, WallFunction::Exterior))->getId();
            for (const int storey : {0, 1}) {
                levels[storey] = addLevel(storey * 3000 * kMm);
                plans[storey] = draw(new DBViewPlan(&doc, ElementId(), levels[storey]->getId()));
            }
            section = addSection(at(0, -5000));
        });
    }
    template <class Work>
    void change(Work work) {
        // A change that fails is reported, but the test goes on.
        EXPECT_EQ(World::changeIn(&doc, work), Err_Success);
    }
    // Opens no change of its own, unlike addWall and place, so it must be called within one.
    DBViewSection* addSection(
        const XYZ& origin, const XYZ& right = {1, 0, 0},
        DBViewSection::SectionOrElevation::Enum kind = DBViewSection::SectionOrElevation::Section) {
        auto* view = draw(new DBViewSection(ElementId(), &doc, ElementId(), kind));
        const XYZ up(0, 0, 1);
        // Up is fixed, so the direction to the right decides which way the view looks.
        view->setViewFrameInfo(0.01, &origin, &right, &up, nullptr);
        return view;
    }
    // The ends are taken as they are, not in millimetres as in place, so callers convert them
    // first, for example with at. The wall is as high as a storey.
    VWall* addWall(const XYZ& from, const XYZ& to, int storey = 0) {
        VWall* wall = nullptr;
        change([&] {
            wall = makeNewWall(WallClass::Basic, &doc, GLine(from, to), layers, levels[storey]->getId(), 3000 * kMm);
        });
        return wall;
    }

    // ---- Families ------------------------------------------------------------------------------------------------
    AString getPath(const char* name) const { return (folder.folder + "/" + name + ".family").c_str(); }
    template <class Work>
    void save(const char* name, ElementId category, Work drawContent) {
        // The family has a document of its own, which ends here once it is saved. The file is all
        // that remains of it.
        ADocument family;
        EXPECT_EQ(World::changeIn(&family,
                                  [&] {
                                      FamilyAuthor author(&family, category);
                                      drawContent(author);
                                  }),
                  Err_Success);
        // Saved after the change is complete, so the file holds everything that was drawn.
        EXPECT_EQ(DocumentFile::saveAs(&family, getPath(name)), Err_Success);
    }
    // Returns the loaded type.
    template <class Work>
    FamilySymbol* load(const char* name, ElementId category, Work drawContent) {
        save(name, category, drawContent);
        // The family goes through its file, as it would for a user, so whatever saving loses is
        // missing in the project too.
        return loadFamily(&doc, getPath(name));
    }
    // A door with its swing, or a window, 900 wide and up to 2100 high.
    FamilySymbol* loadInsert(const char* name, ElementId category, double sill = 0) {
        ADocument family;
        EXPECT_EQ(World::changeIn(&family,
                                  [&] {
                                      // The sill is taken off the height, so the top stays at
                                      // 2100: a sill of 900 leaves a window 1200 high.
                                      InsertFamily drawn(&family, category, 900 * kMm, (2100 - sill) * kMm, sill * kMm,
                                                         50 * kMm);
                                      if (category == OST_Doors)
                                          drawn.addSwing();
                                      drawn.addType(name, {});
                                  }),
                  Err_Success);
        EXPECT_EQ(DocumentFile::saveAs(&family, getPath(name)), Err_Success);
        return loadFamily(&doc, getPath(name));
    }
    // With a view, the instance belongs to that view and has no level. Without one, it stands on
    // the level of the given storey, and the view plays no part.
    FamilyInstance* place(const FamilySymbol* type, const XYZ& mm, DBView* view = nullptr, XYZ direction = {1, 0, 0},
                          int storey = 0) {
        FamilyInstance* made = nullptr;
        change([&] {
            // The position is in millimetres and is converted here, so callers must not do it as
            // well.
            XYZ origin = kMm * mm;
            made = FamilyInstance::create(&doc, origin.data(), type->getId(), direction.data(), ElementId(),
                                          view ? ElementId() : levels[storey]->getId());
            if (view)
                made->setOwnerDBView(view);
            draw(made);
        });
        return made;
    }
    // Checks the current document, and a saved and reopened copy.
    template <class Check>
    void everywhere(Check check) {
        {
            // The block ends the first trace, so a failure in the reopened copy is not labelled
            // with both.
            SCOPED_TRACE("as it is");
            check(doc);
        }
        SCOPED_TRACE("opened");
        // The copy lives only until the check returns. The check must find its elements in the
        // document it is given and keep no pointers to them.
        check(*reopen());
    }
    // The view and the element may come from the first document, since only their ids are used to
    // find them in the other.
    static Seen look(const ADocument& in, const DBView* view, const Element* element) {
        return Seen(in.getElementAs<DBView>(view->getId()), in.getElement(element->getId()));
    }
};
