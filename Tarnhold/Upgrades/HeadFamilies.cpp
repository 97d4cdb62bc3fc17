#define A_SOURCE "Elem\\GridLevelHeadUpgrade"
#include "Upgrades/HeadFamilies.h"

#include "Annora/FilledRegion.h"
#include "Annora/TagNote.h"
#include "Annora/TextNoteAttributes.h"
#include "Authoring/NewFamily.h"
#include "Family/Family.h"
#include "Kernova/Drawing.h"
#include "Ostrel/FileUtil.h"
#include "Pictal/GArc.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Files/ManageDocTemplates.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "Upgrades/AllOfClass.h"

#include <numbers>

static constexpr ResourceId s_radius("IDS_RADIUS", 116), s_width("IDS_WIDTH", 10132), s_length("IDS_LENGTH", 343);

const HeadFamily c_levelHead{{"IDR_BINARYFILE_LEVELHEADUPGRADE", 9801}, {"String_Family_Levelheadupgrade", 6067}, {s_radius}};
const HeadFamily c_gridHead{{"IDR_BINARYFILE_GRIDHEADUPGRADE", 9802}, {"String_Family_Gridheadupgrade", 6069}, {s_radius}};
const HeadFamily c_levelHeadWithoutBubble{
    {"IDR_BINARYFILE_LEVELHEADUPGRADENOBUBBLE", 9803}, {"String_Family_Levelheadupgradenobubble", 6068}, {}};
const HeadFamily c_gridHeadWithoutBubble{
    {"IDR_BINARYFILE_GRIDHEADUPGRADENOBUBBLE", 9804}, {"String_Family_Gridheadupgradenobubble", 6070}, {}};
const HeadFamily c_sectionTail{
    {"IDR_BINARYFILE_SECTIONTAILUPGRADE", 9805}, {"String_Family_Sectiontailupgrade", 6072}, {s_width, s_length}};

// ---- Drawing them ----------------------------------------------------------------------------------------------------

namespace {

constexpr double Inch = 1.0 / 12;

struct HeadDrawing : Drawing {
    const RefPlane *upright, *level;  // through the end of the line
    const SketchPlane* sheet;

    explicit HeadDrawing(ADocument* doc)
        : Drawing(doc), upright(addPlane(0, 0)), level(addPlane(1, 0)), sheet(addSketchPlane(addPlane(2, 0))) {}

    // White, so that it hides the line below.
    void fill(VarSketch* outline) {
        FilledRegion::create(paper, getAll<FilledRegionAttributes>(*paper).at(0)->getId(), outline);
    }
    // Between a plane and a line of the sketch, or the end of an arc.
    void keepAt(const VarSketch* sketch, const RefPlane* plane, const GeomRef& ref, const XYZ& way, ElementId size) {
        LinearConstraint::create(paper, {refTo(plane), ref}, way, sketch->getNorm(), sketch->getId())
            ->setSegParamId(evaluator, 0, size);
    }
    void addBubble() {
        const double radius = Inch / 4;
        const ElementId size = addParameter(AString::loadStr(s_radius), radius);
        VarSketch* circle = draw(new VarSketch(paper, sheet->getId()));
        for (const double from : {0.0, std::numbers::pi})
            circle->addCurve(Owner<GCurve>(new GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, radius, from, from + std::numbers::pi)));
        for (int end = 0; end < 2; ++end)
            keepAt(circle, upright, GeomRef(circle->getCurveElem(0)->getId(), -1, end), {1, 0, 0}, size);
        fill(circle);
    }
    void addTail() {
        const double width = Inch / 4, length = Inch / 2;
        const ElementId widthId = addParameter(AString::loadStr(s_width), width);
        const ElementId lengthId = addParameter(AString::loadStr(s_length), length);
        VarSketch* bar = addSketch(sheet, {{0, 0, 0}, {length, 0, 0}, {length, width, 0}, {0, width, 0}});
        addDimension(level, bar->getCurveElem(0), {0, 1, 0}, bar, true);
        addDimension(upright, bar->getCurveElem(3), {1, 0, 0}, bar, true);
        keepAt(bar, upright, refTo(bar->getCurveElem(1)), {1, 0, 0}, lengthId);
        keepAt(bar, level, refTo(bar->getCurveElem(2)), {0, 1, 0}, widthId);
        fill(bar);
    }
    // The name of the grid or level.
    void addLabel() {
        const ElementId type = paper->addSymbol(new TextNoteAttributes(paper, "3/32\"", Inch * 3 / 32), ElementId());
        TagNote* label = draw(new TagNote(paper, type, XYZ()));
        ParamFormatting name;
        name.m_paramId = DATUM_TEXT;
        label->setParamFormattingArr({name});
    }
};

template <class Draw>
Err drawFamily(const AString& path, ElementId category, Draw drawContent) {
    ADocument doc;
    initStyleSettings(&doc, UnitSystem::Imperial);
    if (!createFamilyOfCategory(&doc, category, false))
        return Err_Failure;
    Transaction transaction({A_SOURCE, __LINE__}, &doc, "Draw Head");
    HeadDrawing drawing(&doc);
    drawContent(drawing);
    const Err result = transaction.commit();
    return result == Err_Success ? DocumentFile::saveAs(&doc, path) : result;
}

template <const ElementId& category, bool hasBubble>
Err drawHead(const AString& path) {
    return drawFamily(path, category, [](HeadDrawing& drawing) {
        if (hasBubble)
            drawing.addBubble();
        if (hasBubble || category == OST_LevelHeads)
            drawing.addLabel();
    });
}

const FileUtil::FileResource s_files[] = {
    {9801, drawHead<OST_LevelHeads, true>},
    {9802, drawHead<OST_GridHeads, true>},
    {9803, drawHead<OST_LevelHeads, false>},
    {9804, drawHead<OST_GridHeads, false>},
    {9805, [](const AString& path) {
         return drawFamily(path, OST_SectionHeads, [](HeadDrawing& drawing) { drawing.addTail(); });
     }}};

}  // namespace

// ---- Using them ------------------------------------------------------------------------------------------------------

FamilySymbol* loadHeadFamily(ADocument& doc, const HeadFamily& family) {
    const FileUtil::FileFromResource file(family.file, AString::loadStr(family.fileName), 1);
    ElementId familyId;
    if (!FileUtil::fileExists(file.getFullPath()) ||
        ManageDocTemplates::s_pManageDocTemplates()->loadFamilyDocument(&doc, file.getFullPath(), &familyId) != Err_Success)
        return nullptr;
    for (FamilySymbol* type : getAll<FamilySymbol>(doc))
        if (type->getSymbolFamilyId() == familyId && !type->isASlave())
            return type;
    return nullptr;
}

FamilySymbol* addTypeLike(const FamilySymbol& type, const AString& name) {
    ADocument* doc = type.Element::getADocument();
    auto* copy = asKindOf<FamilySymbol>(type.createIdenticalSymbol(doc));
    if (!copy)
        return nullptr;
    copy->setName(name);
    doc->addSymbol(copy, ElementId());
    doc->markAtomTouched(copy->getFirstGStepAtom());  // it has no graphics yet
    return copy;
}
