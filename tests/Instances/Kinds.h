// A minimal family of any category and template, and a project that places it in every way its kind allows.
#pragma once

#include "Authoring/NewFamily.h"
#include "Family/Family.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Gathra/ElementGroup.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/FamilyPredefRef.h"
#include "Kernova/Drawing.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Kernova/Forms/Opening.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Ostrel/ObjectText.h"
#include "Ostrel/Outline.h"
#include "Ostrel/ReportSinks.h"
#include "Ostrel/StdMessage.h"
#include "Pictal/GLine.h"
#include "Pictal/GOutliner.h"
#include "Pictal/GRep.h"
#include "Pictal/Pick.h"
#include "Placement/FreeInstCreator.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/ConfirmFamilyReload.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Files/ManageDocTemplates.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/CategoryTableInterface.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"
#include "tests/support/Millimetres.h"
#include "tests/support/TempFile.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdio>
#include <functional>
#include <set>
#include <string>
#include <vector>

// The messages of the last transaction, in one line.
inline std::string& told() {
    // The static of an inline function is one object for the whole program, so all sources that
    // include this header share the text.
    static std::string text;
    return text;
}
// The elements that they name.
inline std::set<ElementId>& toldAbout() {
    // Cleared and filled by change() together with told(). A change that joins an open transaction
    // leaves both as they were.
    static std::set<ElementId> ids;
    return ids;
}
// While it lives, all changes of the document belong to the transaction that is open.
class OneTransaction {
public:
    // Opens no transaction itself; the caller must have one open. There is one pointer for all
    // objects of this class, so they must not be nested: the end of the inner one would also end
    // the outer one.
    explicit OneTransaction(const ADocument* doc) { s_joined = doc; }
    ~OneTransaction() { s_joined = nullptr; }
    // A copy would reset the pointer on its destruction, while the original is still alive.
    OneTransaction(const OneTransaction&) = delete;
    OneTransaction& operator=(const OneTransaction&) = delete;
    static bool isOpenIn(const ADocument& doc) { return s_joined == &doc; }

private:
    static inline const ADocument* s_joined = nullptr;
};
template <class Work>
int change(ADocument& doc, const Work& work) {
    // Inside a joined transaction nothing is committed here, so 0 only means that the work was
    // run. Errors show up when the owner of the transaction commits.
    if (OneTransaction::isOpenIn(doc)) {
        work();
        return 0;
    }
    // Drops what earlier work left behind, so that only the messages of this transaction are
    // collected.
    doc.getFailures()->clearShown();
    AString reason;
    int err = 0;
    {
        // The inner block ends the transaction before its messages are read.
        Transaction transaction({"Kinds", 0}, &doc, "Change");
        work();
        err = transaction.commit(&reason);
    }
    told().clear();
    toldAbout().clear();
    if (err)
        told() = "REFUSED: " + std::string(reason.c_str());
    // Messages are collected after a successful commit too, so told() can hold warnings although
    // the result is 0.
    for (const ShownFailure& shown : doc.getFailures()->getShown()) {
        told() += " [" + std::string(shown.text.c_str()) + "]";
        toldAbout().insert(shown.elements.begin(), shown.elements.end());
    }
    doc.getFailures()->clearShown();
    return err;
}

enum class Template { Plain, Wall, Floor, Ceiling, Roof, Face, Line };

// A box centred on the centre planes: as wide as the type's Width, 300 mm deep, and as high as the component's Height.
// Flat families have a rectangle of lines instead.
struct KindFamily : Drawing {
    ADocument doc;
    Family* family = nullptr;
    // Set by drawContent() and needed by make() for the types. Height belongs to the instance,
    // except in flat families, where it belongs to the type.
    ElementId width, height;
    // In millimetres, like the corners given to hold(). They are multiplied by kMm where the
    // document needs lengths.
    static constexpr double Wide = 1000, Deep = 300, High = 500;

    // The base is constructed before doc, so Drawing may only keep this pointer at that point and
    // not use the document yet.
    KindFamily() : Drawing(&doc) {}

    RefPlane* find(FamilyPredefRef::RefName name) const {
        for (const ElementId id : doc.getAllElementIds())
            if (auto* plane = doc.getElementAs<RefPlane>(id); plane && plane->getReferenceName() == name)
                return plane;
        return nullptr;
    }
    // Takes the size of the normal's part along the axis, so planes that face either way are
    // found.
    RefPlane* findAcross(int axis) const {  // the plane x = 0 or y = 0, whatever its name
        for (const ElementId id : doc.getAllElementIds())
            if (auto* plane = doc.getElementAs<RefPlane>(id);
                plane && std::fabs(plane->getNrmVec()[axis]) > 0.99 && std::fabs(plane->getOrigin()[axis]) < 1e-6)
                return plane;
        return nullptr;
    }
    const Level* level() const {
        for (const ElementId id : doc.getAllElementIds())
            if (const auto* found = doc.getElementAs<Level>(id))
                return found;
        return nullptr;
    }
    // On failure the invalid id is returned and no flag is set; the caller has to check it.
    ElementId length(const char* name, double mm, bool ofInstance) {
        const ElementId id = addParameter(name, mm * kMm);
        if (id.isValid())
            family->getDefaultParamsForWrite()->setInstanceParam(id, ofInstance);
        return id;
    }
    // Draws a closed outline, in which the last corner is joined to the first, and ties edge i to
    // planes[i]. There must be an entry for each corner; a null one leaves its edge free.
    void hold(VarSketch* sketch, const std::vector<XYZ>& corners, const std::vector<const Element*>& planes) {
        for (size_t i = 0; i < corners.size(); ++i) {
            const XYZ from = kMm * corners[i], to = kMm * corners[(i + 1) % corners.size()];
            const CurveElem* line = sketch->addCurve(Owner<GCurve>(new GLine(from, to)));
            // The direction across the edge, within the sketch. Its largest part gives the axis of
            // the dimension: an edge along x in a horizontal sketch gives y, whichever way the
            // normal points.
            const XYZ across = vecCross(to - from, sketch->getNorm());
            const int axis = std::fabs(across.x) > std::fabs(across.y) && std::fabs(across.x) > std::fabs(across.z) ? 0
                             : std::fabs(across.y) > std::fabs(across.z)                                            ? 1
                                                                                                                    : 2;
            if (planes[i])
                addDimension(planes[i], line, vecGetBasis(axis), sketch, true);
        }
    }
    // Returns an empty string on success.
    std::string make(ElementId category, Template kind, double deep = Deep) {
        initStyleSettings(&doc, UnitSystem::Metric);
        if (category == OST_Doors || category == OST_Windows)
            kind = Template::Plain;  // they have their own sample wall
        if (!DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&doc, AString(), category))
            return "no new family";
        family = asKindOf<Family>(doc.getOwnerFamilyBase());
        std::string problem;
        // There are two ways to fail: the commit is refused, or drawContent() returns a problem.
        // The refusal is looked at first.
        if (change(doc, [&] { problem = drawContent(kind, deep); }))
            return told();
        if (!problem.empty())
            return problem;
        // Comes after the drawing, so that a sample host is already in the document when the
        // template is set up.
        if (kind != Template::Plain && kind != Template::Face &&
            !DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&doc, "Template", ElementId()))
            return "no template";
        // Types come last because they need the id of the width. Small is 1000 mm wide and Large
        // 2000 mm; if Small fails, Large isn't tried.
        if (change(doc, [&] {
                Err err = addType("Small", {{width, ParamStorage(Wide * kMm)}});
                if (!err)
                    err = addType("Large", {{width, ParamStorage(2 * Wide * kMm)}});
                if (err)
                    problem = "no type: " + std::to_string(err);
            }))
            return told();
        return problem;
    }
    std::string drawContent(Template kind, double deep) {
        const double w = Wide, d = deep;
        // A new family document may bring its centre planes along. They are used if found, so that
        // no second plane is drawn in the same place.
        RefPlane *left = findAcross(0), *front = findAcross(1);
        if (!left)
            left = addPlane(0, 0);
        if (!front)
            front = addPlane(1, 0);
        RefPlane *right = addPlane(0, w * kMm), *back = addPlane(1, d * kMm);
        // Without a level in the document, a plane at z = 0 takes its place.
        const SketchPlane* floor = addSketchPlane(level() ? static_cast<const DatumPlane*>(level()) : addPlane(2, 0));
        // Here the extent along x follows the length of the line, so Width drives the depth
        // instead. It starts with deep, and the types then set it to 1000 and 2000 mm.
        if (kind == Template::Line) {
            family->setCurveBased(true);
            family->addUserParam(FAMILY_LINE_LENGTH_PARAM, w * kMm);
            CurveElem::create(&doc, Owner<GCurve>(new GLine(at(0, 0), at(w, 0))), floor->getId(),
                              CurveElem::Type::Reference);
            left->setReferenceName(FamilyPredefRef::Left);
            right->setReferenceName(FamilyPredefRef::Right);
            addDimension(left, right, {1, 0, 0})->setSegParamId(evaluator, 0, FAMILY_LINE_LENGTH_PARAM);
            width = length("Width", d, false);
            addDimension(front, back, {0, 1, 0})->setSegParamId(evaluator, 0, width);
        } else {
            width = length("Width", w, false);
            if (!width.isValid())
                return "no parameter";
            LinearConstraint* dimension = addDimension(left, right, {1, 0, 0});
            // setSegParamId() returns an error, so anything but 0 means that the dimension doesn't
            // follow the width.
            if (!dimension || dimension->setSegParamId(evaluator, 0, width))
                return "no label";
        }
        height = length("Height", High, !family->is2d());
        if (family->is2d()) {
            const XYZ corners[] = {at(0, 0), at(w, 0), at(w, d), at(0, d)};
            const Element* planes[] = {front, right, back, left};
            for (int i = 0; i < 4; ++i) {
                CurveElem* line = CurveElem::create(&doc, Owner<GCurve>(new GLine(corners[i], corners[(i + 1) % 4])),
                                                    floor->getId(), CurveElem::Type::Detail);
                if (!line)
                    return "no line";
                addDimension(planes[i], line, vecGetBasis(i % 2 ? 0 : 1), nullptr, true);
            }
            return "";
        }
        if (kind == Template::Face)
            family->setWorkPlaneBased(true);
        if (kind == Template::Wall) {
            // The sample wall is 200 mm thick and 3000 mm high, and runs along y = 0, where the
            // box has its front.
            const ElementId type = draw(new BasicWallType(&doc, 200 * kMm, WallFunction::Exterior))->getId();
            if (!makeNewWall(WallClass::Basic, &doc, GLine(at(-2000, 0), at(2000, 0)), type, level()->getId(),
                             3000 * kMm))
                return "no sample wall";
        }
        if (kind == Template::Floor || kind == Template::Ceiling || kind == Template::Roof) {
            const ElementId type = draw(new BasicWallType(&doc, 200 * kMm, WallFunction::Exterior))->getId();
            VarSketch* sample = addSketch(floor, {at(-2000, -2000), at(2000, -2000), at(2000, 2000), at(-2000, 2000)});
            // The branches have unrelated pointer types, so they are cast to the common base to
            // make one expression of them.
            Element* host = kind == Template::Floor     ? static_cast<Element*>(Floor::create(&doc, type, sample))
                            : kind == Template::Ceiling ? static_cast<Element*>(Ceiling::create(&doc, type, sample))
                                                        : Roof::create(&doc, type, sample);
            if (!host)
                return "no sample host";
        }
        VarSketch* outline = draw(new VarSketch(&doc, floor->getId()));
        // The planes are listed in the order of the edges. When the width moves right, the edge
        // tied to it follows and the box grows.
        hold(outline, {{0, 0, 0}, {w, 0, 0}, {w, d, 0}, {0, d, 0}}, {front, right, back, left});
        ExtrusionElem* box = ExtrusionElem::create(&doc, outline, 0, High * kMm);
        if (!box)
            return "no form";
        // The box is drawn with the same height that the parameter holds, so binding the two
        // doesn't change its size.
        if (PEP::bindProp(box, ExtrusionElem::getEndParamId(1), height))
            return "no height";
        return "";
    }
};

struct KindProject {
    // Declared before doc and therefore destroyed after it, so the files outlive the project that
    // loaded them.
    TempFile files;
    ADocument doc;
    Drawing d{&doc};
    Level *ground = nullptr, *upper = nullptr;
    VWall* wall = nullptr;
    Floor* floor = nullptr;
    Ceiling* ceiling = nullptr;
    Roof* roof = nullptr;
    DBViewPlan* plan = nullptr;
    DBViewDrafting *drafting = nullptr, *sheet = nullptr;
    const SketchPlane* plane = nullptr;
    ElementId layers;

    KindProject() {
        // A constructor can't use the ASSERT macros of gtest, as they return from the function. A
        // failure here is recorded and the test goes on.
        EXPECT_EQ(change(doc,
                         [&] {
                             initStyleSettings(&doc, UnitSystem::Metric);
                             ground = d.addLevel(0);
                             upper = d.addLevel(3000 * kMm);
                             plan = d.draw(new DBViewPlan(&doc, ElementId(), ground->getId()));
                             drafting = d.draw(new DBViewDrafting(ElementId(), &doc));
                             sheet = d.draw(new DBViewDrafting(ElementId(), &doc, true));
                             layers = d.draw(new BasicWallType(&doc, 200 * kMm, WallFunction::Exterior))->getId();
                             wall = makeNewWall(WallClass::Basic, &doc, GLine(at(1000, 500), at(11000, 500)), layers,
                                                ground->getId(), 3000 * kMm);
                             // Draws a new plane at the given height on each call, and so has to
                             // run inside the change.
                             const auto outline = [&](double z) {
                                 return d.addSketch(
                                     d.addSketchPlane(d.addPlane(2, z * kMm)),
                                     {at(1000, 1000, z), at(11000, 1000, z), at(11000, 9000, z), at(1000, 9000, z)});
                             };
                             floor = Floor::create(&doc, layers, outline(0));
                             ceiling = Ceiling::create(&doc, layers, outline(2500));
                             roof = Roof::create(&doc, layers, outline(6000));
                             plane = d.addSketchPlane(ground);
                         }),
                  0);
    }
    // Goes through a file in the temporary folder, as a user would load it. The result is empty on
    // success. type() looks for the same default name, so a family loaded under another name has
    // to be named there too.
    std::string load(ADocument& family, const char* name = "Kind") {
        const AString path = (files.folder + "/" + name + ".family").c_str();
        if (DocumentFile::saveAs(&family, path))
            return "not saved";
        AString why;
        const Err err = d.load(path, &why);
        return err ? "not loaded " + std::to_string(err) + ": " + why.c_str() : "";
    }
    FamilySymbol* type(const char* name, const char* family = "Kind") const {
        return asKindOf<FamilySymbol>(d.findType(family, name));
    }
    // Places a component of the family's first type.
    ElementId placeOne(KindFamily& family, Template kind = Template::Plain, DBView* view = nullptr) {
        // Small is the first type that make() adds. With a view, the component is placed there at
        // the origin and kind isn't used; otherwise kind selects the point and the host. The
        // result is an invalid id if nothing was placed.
        EXPECT_EQ(load(family.doc), "");
        FamilyInstance* placed = nullptr;
        EXPECT_EQ(change(doc,
                         [&] {
                             if (view)
                                 FreeInstCreator::create2dInstanceAtPoint(&doc, view, type("Small")->getId(), at(0, 0),
                                                                          &placed);
                             else
                                 placed =
                                     asKindOf<FamilyInstance>(d.place(type("Small"), pointFor(kind), hostFor(kind)));
                         }),
                  0)
            << told();
        return placed ? placed->getId() : ElementId();
    }
    // Pastes to the same position on the upper storey.
    Arr<ElementId> pasteUpstairs(const Arr<ElementId>& ids) {
        Arr<ElementId> pasted;
        EXPECT_EQ(change(doc,
                         [&] {
                             PasteOptions options;
                             options.levelId = upper->getId();
                             // 3000 is the height of upper above ground in the constructor. The
                             // two must stay equal, or the copies would not have the same height
                             // above their new level.
                             options.trf = Trf::translation(at(0, 0, 3000));
                             EXPECT_EQ(copyToClipboard(&doc, nullptr, ids), Err_Success);
                             EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options, &pasted), Err_Success);
                         }),
                  0)
            << told();
        return pasted;
    }
    // Plain, Face and Line have no host and give null. The cast in the innermost branch is enough
    // to make const Element* the type of the whole expression.
    const Element* hostFor(Template kind) const {
        return kind == Template::Wall      ? wall
               : kind == Template::Floor   ? floor
               : kind == Template::Ceiling ? ceiling
               : kind == Template::Roof    ? static_cast<const Element*>(roof)
                                           : nullptr;
    }
    // Repeats positions from the constructor: the wall runs along y = 500, the ceiling is drawn at
    // 2500 and the roof at 6000. They have to be changed together.
    static XYZ pointFor(Template kind) {
        return kind == Template::Wall      ? at(4000, 500, 0)
               : kind == Template::Ceiling ? at(4000, 4000, 2500)
               : kind == Template::Roof    ? at(4000, 4000, 6000)
                                           : at(4000, 4000, 0);
    }
};

// Returns text, so that a failed comparison shows the whole box or the reason why there is none. A
// Small box of a plain family, seen from its own corner, reads "0 0 0 .. 1000 300 500". The point
// from is in the units of the model, not in millimetres.
inline std::string boxOf(const Element* element, const XYZ& from = XYZ()) {
    if (!element)
        return "gone";
    Outline box;
    // An element that belongs to a view is measured by what is drawn of it there, not by its box
    // in the model.
    if (const DBView* view = element->getOwnerDBView()) {
        const Owner<GRep> drawn = view->getGRep(element);
        if (!drawn || GOutliner::computeOutline(drawn.get(), &box) != Err_Success || box.isEmpty())
            return "not in its view";
    } else if (!element->getBBox(&box))
        return "no box";
    const XYZ low = (1 / kMm) * (box.getMin() - from), high = (1 / kMm) * (box.getMax() - from);
    char text[200];
    std::snprintf(text, sizeof text, "%.0f %.0f %.0f .. %.0f %.0f %.0f", low.x + 0.0, low.y, low.z, high.x, high.y,
                  high.z);
    std::string out = text;
    // Rounding to whole millimetres turns -0.2 into "-0", which would differ from "0" in a
    // comparison. The minus is removed only at the start of a number, so "-0 5 " becomes "0 5 "
    // and "-500 " stays.
    for (size_t i; (i = out.find("-0 ")) != std::string::npos && (i == 0 || out[i - 1] == ' ');)
        out.erase(i, 1);
    return out;
}
