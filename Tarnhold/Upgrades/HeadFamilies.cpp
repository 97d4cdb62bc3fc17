// Draws annotation families in temporary documents, saves them as files and loads them into the
// document being upgraded. loadHeadFamily obtains the file of a resource, and kFiles pairs the
// resource numbers with the functions that draw such files. Those functions go through drawFamily,
// which creates the document, draws within one transaction and saves only after a successful
// commit. HeadDrawing supplies the planes, fills, labels and constraints, and ElevationDrawing
// builds the elevation marks on top of it. The pointer of a mark must be saved before its body is
// drawn, because the body nests it.
#define A_SOURCE "Elem\\GridLevelHeadUpgrade"
#include "Upgrades/HeadFamilies.h"

#include "Annora/FilledRegion.h"
#include "Annora/TagNote.h"
#include "Annora/TextNoteAttributes.h"
#include "Authoring/NewFamily.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Drawing.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/FileUtil.h"
#include "Pictal/GArc.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Files/ManageDocTemplates.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "Upgrades/AllOfClass.h"

#include <cmath>
#include <numbers>

// These ids serve twice: addBubble and addTail name their parameters with them, and the families
// below list them as sizes. Both uses must stay in step, or a size would be looked up under a name
// that was never drawn.
static constexpr ResourceId kRadius("IDS_RADIUS", 116), kWidth("IDS_WIDTH", 10132), kLength("IDS_LENGTH", 343);

// The file number, here 9801, appears again in kFiles beside the function that draws the family.
// Change the two together.
const HeadFamily kLevelHead{
    {"IDR_BINARYFILE_LEVELHEADUPGRADE", 9801}, {"String_Family_Levelheadupgrade", 6067}, {kRadius}};
const HeadFamily kGridHead{
    {"IDR_BINARYFILE_GRIDHEADUPGRADE", 9802}, {"String_Family_Gridheadupgrade", 6069}, {kRadius}};
// The list of sizes is empty because drawHead adds no parameter when there is no bubble.
const HeadFamily kLevelHeadWithoutBubble{
    {"IDR_BINARYFILE_LEVELHEADUPGRADENOBUBBLE", 9803}, {"String_Family_Levelheadupgradenobubble", 6068}, {}};
const HeadFamily kGridHeadWithoutBubble{
    {"IDR_BINARYFILE_GRIDHEADUPGRADENOBUBBLE", 9804}, {"String_Family_Gridheadupgradenobubble", 6070}, {}};
const HeadFamily kSectionTail{
    {"IDR_BINARYFILE_SECTIONTAILUPGRADE", 9805}, {"String_Family_Sectiontailupgrade", 6072}, {kWidth, kLength}};

// The mark lists no sizes. Its parameters have their names in ElevationMarkParam.
const ElevationMarkFamily kSquareElevationMark{
    {{"IDR_BINARYFILE_ELEVATIONTAGSQUARE", 10131}, {"String_Family_SquareElevationUpgrade", 6328}, {}},
    {"String_Family_SquareElevationArrowUpgrade", 6329}};
const ElevationMarkFamily kCircleElevationMark{
    {{"IDR_BINARYFILE_ELEVATIONTAGCIRCLE", 10132}, {"String_Family_CircleElevationUpgrade", 6342}, {}},
    {"String_Family_CircleElevationArrowUpgrade", 6343}};

// The name is put together from a template, a label and a position. The first table follows the
// order of the enum Label, and the second the order of the places in addLabels: left, center,
// right, inside. So (Text, 3) names the switch for the text inside. Neither index is checked, so
// position must be 0 to 3.
AString ElevationMarkParam::nameOf(Label label, int position) {
    static constexpr ResourceId labels[NumLabels] = {{"String_Family_ElevationUpgradeParamText", 6332},
                                                     {"String_Family_ElevationUpgradeParamViewName", 6330},
                                                     {"String_Family_ElevationUpgradeParamReferenceLabel", 6331}};
    static constexpr ResourceId positions[kNumPositions] = {{"String_Family_ElevationUpgradeParamOutsideLeft", 6334},
                                                            {"String_Family_ElevationUpgradeParamOutsideCenter", 6336},
                                                            {"String_Family_ElevationUpgradeParamOutsideRight", 6335},
                                                            {"String_Family_ElevationUpgradeParamInside", 6333}};
    return AString::formatRes({"String_Family_ElevationUpgradeLabelParamTemplate", 6337},
                              AString::loadStr(labels[label]), AString::loadStr(positions[position]));
}

// ---- Drawing the families -------------------------------------------------------------------------------------------

namespace {

// Lengths are in feet. A quarter of an inch, for example, is 1/48, or about 0.0208.
constexpr double kInch = 1.0 / 12;

struct HeadDrawing : Drawing {
    // Distances from upright are measured along x, and those from level along y.
    const RefPlane *upright, *level;  // both through the end of the line
    const SketchPlane* sheet;

    explicit HeadDrawing(ADocument* doc)
        : Drawing(doc), upright(addPlane(0, 0)), level(addPlane(1, 0)), sheet(addSketchPlane(addPlane(2, 0))) {}

    // White, to hide the line below, or black.
    FilledRegion* fill(VarSketch* outline, bool isBlack = false) {
        // The first fill type of the document is taken as white, so the document must contain one.
        // Black is a new type with the same pattern, added on every call that asks for it.
        const FilledRegionAttributes& white = *getAll<FilledRegionAttributes>(*paper).at(0);
        ElementId type = white.getId();
        if (isBlack)
            type = paper->addSymbol(new FilledRegionAttributes(paper, "Black", white.getFillPatternId()), ElementId());
        return FilledRegion::create(paper, type, outline);
    }
    // Labels the distance between a plane and a line of the sketch, or the end of an arc.
    void keepAt(const VarSketch* sketch, const RefPlane* plane, const GeomRef& ref, const XYZ& way, ElementId size) {
        // The constraint belongs to the sketch, and its single segment takes its length from the
        // parameter. Changing the parameter thus moves the line.
        LinearConstraint::create(paper, {refTo(plane), ref}, way, sketch->getNorm(), sketch->getId())
            ->setSegParamId(evaluator, 0, size);
    }
    void addBubble() {
        const double radius = kInch / 4;
        addCircle(radius, addParameter(AString::loadStr(kRadius), radius));
    }
    void addCircle(double radius, ElementId size) {
        VarSketch* circle = draw(new VarSketch(paper, sheet->getId()));
        // Two half circles, from 0 to pi and from pi to 2 pi, close the outline and give it end
        // points that can be constrained.
        for (const double from : {0.0, std::numbers::pi})
            circle->addCurve(
                Owner<GCurve>(new GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, radius, from, from + std::numbers::pi)));
        // The ends of the first arc lie at x = radius and x = -radius. Tying both to the upright
        // plane with the same parameter keeps the circle centred when the radius changes.
        for (int end = 0; end < 2; ++end)
            keepAt(circle, upright, GeomRef(circle->getCurveElem(0)->getId(), -1, end), {1, 0, 0}, size);
        fill(circle);
    }
    void addTail() {
        const double width = kInch / 4, length = kInch / 2;
        const ElementId widthId = addParameter(AString::loadStr(kWidth), width);
        const ElementId lengthId = addParameter(AString::loadStr(kLength), length);
        // The edges are numbered from the bottom counterclockwise: 0 at y = 0, 1 at x = length, 2
        // at y = width, 3 at x = 0. Edges 0 and 3 are dimensioned to the planes they lie on, while
        // 1 and 2 follow the parameters for length and width.
        VarSketch* bar = addSketch(sheet, {{0, 0, 0}, {length, 0, 0}, {length, width, 0}, {0, width, 0}});
        addDimension(level, bar->getCurveElem(0), {0, 1, 0}, bar, true);
        addDimension(upright, bar->getCurveElem(3), {1, 0, 0}, bar, true);
        keepAt(bar, upright, refTo(bar->getCurveElem(1)), {1, 0, 0}, lengthId);
        keepAt(bar, level, refTo(bar->getCurveElem(2)), {0, 1, 0}, widthId);
        fill(bar);
    }
    TagNote* addLabel(ElementId param, const XYZ& place) {
        // The text type is created for the first label and shared by the later ones of the same
        // drawing.
        if (!m_textType.isValid())
            m_textType = paper->addSymbol(new TextNoteAttributes(paper, "3/32\"", kInch * 3 / 32), ElementId());
        TagNote* label = draw(new TagNote(paper, m_textType, place));
        ParamFormatting shown;
        shown.m_paramId = param;
        label->setParamFormattingArr({shown});
        return label;
    }

private:
    ElementId m_textType;
};

// `edition` selects metric or imperial units, as in the document.
template <class Draw>
Err drawFamily(const AString& path, int edition, ElementId category, Draw drawContent,
               const AString& nested = AString()) {
    ADocument doc;
    initStyleSettings(&doc, static_cast<UnitSystem::Enum>(edition));
    // The nested family is loaded before the transaction opens, so that drawContent can already
    // place it. An empty path means that there is none.
    if (!createFamilyOfCategory(&doc, category, false) ||
        (!nested.isEmpty() && Drawing(&doc).load(nested) != Err_Success))
        return Err_Failure;
    Transaction transaction({A_SOURCE, __LINE__}, &doc, "Draw Head");
    HeadDrawing drawing(&doc);
    drawContent(drawing);
    const Err result = transaction.commit();
    // A failed commit returns its own error and writes no file.
    return result == Err_Success ? DocumentFile::saveAs(&doc, path) : result;
}

template <const ElementId& category, bool hasBubble>
Err drawHead(const AString& path, int edition) {
    // Category and bubble are template arguments, so the lambda needs no captures and each
    // combination is a function of its own for kFiles.
    return drawFamily(path, edition, category, [](HeadDrawing& drawing) {
        if (hasBubble)
            drawing.addBubble();
        // Levels show their text even without a bubble. A grid head without a bubble stays empty:
        // neither condition holds, and the family has no graphics.
        if (hasBubble || category == OST_LevelHeads)
            drawing.addLabel(DATUM_TEXT, XYZ());
    });
}

// ---- Elevation marks

struct ElevationDrawing {
    // Creating this struct from a drawing already changes the family: the initializers below run
    // in the order of declaration and add Width and Radius. The order must stay, since addFormula
    // needs doc, and the formula of Radius refers to Width.
    HeadDrawing& drawing;
    ADocument* doc = drawing.paper;
    const double radius = kInch / 4;
    const ElementId widthId = drawing.addParameter(AString::loadStr(ElevationMarkParam::Width), 2 * radius);
    const ElementId radiusId = addFormula(AString::loadStr(ElevationMarkParam::Radius), radius,
                                          AString::loadStr(ElevationMarkParam::Width) + " / 2");

    template <class Definition>
    ElementId addParameter(Owner<Definition> definition, const AString& name, const ParamStorage& value) {
        // The name is set first, because the definition is given away in the next statement.
        definition->setName_(name);
        return doc->getOwnerFamilyBase()->createParam(std::move(definition), value);
    }
    ElementId addSwitch(const AString& name, bool isOn) {
        return addParameter(Owner<ParamDef>(new ParamDefYesNo), name, ParamStorage(isOn ? 1 : 0));
    }
    ElementId addFormula(const AString& name, double value, const AString& formula) {
        // The parameter must exist before it can get a formula. Callers pass the value that the
        // formula yields: with a width of 1/24, Radius starts at 1/48.
        const ElementId id = drawing.addParameter(name, value);
        A_ASSERT(doc->getOwnerFamilyBase()->setFormula(id, formula) == Err_Success);
        return id;
    }

    void addSquare() {
        VarSketch* square = drawing.addSketch(
            drawing.sheet, {{-radius, -radius, 0}, {radius, -radius, 0}, {radius, radius, 0}, {-radius, radius, 0}});
        // Sides 0 and 2 are horizontal and are measured from level along y; sides 1 and 3 are
        // vertical and are measured from upright along x. For i = 1, the right side is kept at the
        // radius from the upright plane. All four use the same parameter, which keeps the square
        // centred.
        for (int i = 0; i < 4; ++i)
            drawing.keepAt(square, i % 2 ? drawing.upright : drawing.level, Drawing::refTo(square->getCurveElem(i)),
                           vecGetBasis(i % 2 ? 0 : 1), radiusId);
        drawing.fill(square);
    }
    void addPointerInside() {
        // This relies on drawFamily having loaded the pointer: the first type found is taken for
        // it.
        const FamilySymbol* pointer = getAll<FamilySymbol>(*doc).at(0)->getMasterSymbol();
        // The parameter starts with the pointer's type and is then bound to the instance, so
        // choosing another value exchanges the pointer in the mark.
        const ElementId id = addParameter(Owner<ParamDef>(new ParamDefFamType(ElementId(), OST_ElevationMarks)),
                                          AString::loadStr(ElevationMarkParam::PointerType), pointer->getId());
        XYZ at;
        auto* instance = FamilyInstance::create(doc, at.data(), pointer->getId());
        instance->setOwnerDBView(doc->getAllDBViews()[0]);
        A_ASSERT(PEP::bindSymbol(drawing.draw(instance), id) == Err_Success);
    }

    // An arrowhead that touches the mark: a square at its corners, a circle at tangents.
    void addArrow(bool isSquare) {
        const AString r = AString::loadStr(ElevationMarkParam::Radius),
                      angle = AString::loadStr(ElevationMarkParam::Angle);
        // The angle starts at 90 degrees, so half of it is 45 and slope is about 0.7071, which is
        // both its sine and its cosine.
        const double right = std::numbers::pi / 2, slope = std::sin(right / 2);
        addParameter(Owner<ParamDef>(new ParamDefValue(ElementId(), UnitType::Angle)), angle, ParamStorage(right));
        const AString half = "(" + angle + " / 2)";
        // For a circle of radius r and half angle a, the tangents touch at x = r cos a and y = r
        // sin a, and meet at r / sin a. With r = 1/48, side is about 0.0147 and tip about 0.0295.
        // For a square they run from the corners (r, r) to r + r / tan a, which is 2r. One value
        // serves for both side and base only because the starting angle is 90 degrees.
        const double side = isSquare ? radius : radius * slope, tip = isSquare ? 2 * radius : radius / slope;
        // A square's corners lie at the radius in both directions, so it needs no extra parameters
        // for them. The formulas refer to Angle, which is why it was added earlier.
        const ElementId sideId = isSquare ? radiusId : addFormula("Arrow Side", side, r + " * cos" + half);
        const ElementId baseId = isSquare ? radiusId : addFormula("Arrow Base", side, r + " * sin" + half);
        const ElementId tipId =
            addFormula("Arrow Tip", tip, isSquare ? r + " + " + r + " / tan" + half : r + " / sin" + half);
        const ElementId filledId = addSwitch(AString::loadStr(ElevationMarkParam::Filled), true);
        // Two arrows of the same shape are drawn, white first and black second. Only the black one
        // depends on the switch; turning it off reveals the white one.
        for (const bool isFilled : {false, true}) {
            VarSketch* arrow = drawing.addSketch(drawing.sheet, {{-side, side, 0}, {side, side, 0}, {0, tip, 0}});
            const auto cornerOf = [&](int line) { return GeomRef(arrow->getCurveElem(line)->getId(), -1, 0); };
            drawing.keepAt(arrow, drawing.upright, cornerOf(0), {1, 0, 0}, sideId);
            drawing.keepAt(arrow, drawing.upright, cornerOf(1), {1, 0, 0}, sideId);
            drawing.keepAt(arrow, drawing.level, Drawing::refTo(arrow->getCurveElem(0)), {0, 1, 0}, baseId);
            drawing.keepAt(arrow, drawing.level, cornerOf(2), {0, 1, 0}, tipId);
            FilledRegion* region = drawing.fill(arrow, isFilled);
            if (isFilled)
                A_ASSERT(PEP::bindProp(region, IS_VISIBLE_PARAM, filledId) == Err_Success);
        }
    }
    void addLabels() {
        using namespace ElevationMarkParam;
        // The order must match the enum Label, because the same index also chooses the name of the
        // switch.
        const ElementId shown[NumLabels] = {VIEW_REFERENCING_DETAIL, DATUM_TEXT, VIEW_REFERENCING_SHEET};
        const XYZ places[kNumPositions] = {{-3 * radius, 0, 0}, {0, 3 * radius, 0}, {3 * radius, 0, 0}, {0, 0, 0}};
        for (int label = 0; label < NumLabels; ++label)
            for (int position = 0; position < kNumPositions; ++position) {
                // Labels at the same place are stacked downwards in steps of 1/8 inch, so the
                // third stands 1/4 inch below the first.
                TagNote* note = drawing.addLabel(shown[label], places[position] - XYZ(0, label * kInch / 8, 0));
                const ElementId id =
                    addSwitch(nameOf(static_cast<Label>(label), position), label == Text && position == 3);
                A_ASSERT(PEP::bindProp(note, IS_VISIBLE_PARAM, id) == Err_Success);
            }
    }
};

template <bool isSquare>
Err drawElevationMark(const AString& path, int edition) {
    const ElevationMarkFamily& family = isSquare ? kSquareElevationMark : kCircleElevationMark;
    // The pointer is written to the folder of the mark's own file.
    const AString pointer = FileUtil::Split(path).folder + "\\" + AString::loadStr(family.pointerName) + ".zpk";
    const auto drawPointer = [](HeadDrawing& drawing) {
        ElevationDrawing content{drawing};
        drawing.paper->getOwnerFamilyBase()->setShared(true);
        content.addArrow(isSquare);
        content.addLabels();
    };
    const auto drawBody = [](HeadDrawing& drawing) {
        ElevationDrawing content{drawing};
        drawing.paper->getOwnerFamilyBase()->setElevationMarkBody(true);
        // The pointer already sits in this document, since drawFamily was given its path as the
        // nested family.
        content.addPointerInside();
        if (isSquare)
            content.addSquare();
        else
            drawing.addCircle(content.radius, content.radiusId);
    };
    // If the pointer can't be drawn or saved, its error is returned and the mark isn't attempted.
    const Err result = drawFamily(pointer, edition, OST_ElevationMarks, drawPointer);
    return result == Err_Success ? drawFamily(path, edition, OST_ElevationMarks, drawBody, pointer) : result;
}

const FileUtil::FileResource kFiles[] = {{10131, drawElevationMark<true>},
                                         {10132, drawElevationMark<false>},
                                         {9801, drawHead<OST_LevelHeads, true>},
                                         {9802, drawHead<OST_GridHeads, true>},
                                         {9803, drawHead<OST_LevelHeads, false>},
                                         {9804, drawHead<OST_GridHeads, false>},
                                         {9805, [](const AString& path, int edition) {
                                              return drawFamily(path, edition, OST_SectionHeads,
                                                                [](HeadDrawing& drawing) { drawing.addTail(); });
                                          }}};

}  // namespace

// ---- Loading the families -------------------------------------------------------------------------------------------

FamilySymbol* loadHeadFamily(ADocument& doc, const HeadFamily& family) {
    // The document's unit system is passed along, so that the family is drawn in matching units.
    const FileUtil::FileFromResource file(family.file, AString::loadStr(family.fileName), 1,
                                          getAUnits(&doc)->getUniversalUnitSystem_());
    ElementId familyId;
    if (!FileUtil::fileExists(file.getFullPath()) || ManageDocTemplates::s_pManageDocTemplates()->loadFamilyDocument(
                                                         &doc, file.getFullPath(), &familyId) != Err_Success)
        return nullptr;
    // A family may have several types, slaves among them. The first that isn't a slave is
    // returned.
    for (FamilySymbol* type : getAll<FamilySymbol>(doc))
        if (type->getSymbolFamilyId() == familyId && !type->isASlave())
            return type;
    return nullptr;
}

FamilySymbol* addTypeWithSameValues(const FamilySymbol& type, const AString& name) {
    ADocument* doc = type.getDocument();
    auto* copy = asKindOf<FamilySymbol>(type.createIdenticalSymbol(doc));
    // The copy is checked before it is named or added, so a failure leaves the document without a
    // new type.
    if (!copy)
        return nullptr;
    copy->setName(name);
    doc->addSymbol(copy, ElementId());
    doc->markAtomTouched(copy->getFirstGStepAtom());  // it has no graphics yet
    return copy;
}
