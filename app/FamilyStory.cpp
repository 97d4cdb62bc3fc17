#include "FamilyStory.h"

#include "Formex/Geometry.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/VarSketch.h"
#include "Ostrel/ObjectText.h"
#include "Ostrel/Outline.h"
#include "Ostrel/StdMessage.h"
#include "Pictal/GLine.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Parameters/AUnits.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/FormulaHelper.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Regeneration/RegenLog.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/FailuresAccessor.h"
#include "TovelDB/Transactions/Transaction.h"

#include <cmath>
#include <cstdarg>
#include <cstdio>
#include <filesystem>
#include <fstream>

namespace {

constexpr double Millimetre = 1 / 304.8;  // in feet, the unit of all stored lengths
constexpr double CubicMetre = 1e9 * Millimetre * Millimetre * Millimetre;

bool isAbout(double a, double b, double tolerance = 1e-6) { return std::fabs(a - b) <= tolerance; }

}  // namespace

FamilyStory::FamilyStory(const std::string& folder) : m_folder(folder) {
    m_doc.getFailures()->setHandler([this](FailuresAccessor& failures) {
        m_failures.clear();
        for (const FailureMessageAccessor& message : failures.getFailureMessages()) {
            std::string text = message.getDescriptionText().str();
            for (ElementId id : message.getFailingElementIds())
                text += " [element " + std::to_string(id.getInt()) + "]";
            if (message.hasResolutions())
                text += " -> " + message.getDefaultResolutionCaption().str();
            m_failures.push_back(text);
            if (m_resolvesFailures && message.hasResolutions())
                failures.resolveFailure(message);
        }
        const bool isBad = failures.getSeverity() > FailureSeverity::Warning;
        return m_resolvesFailures && isBad ? FailureProcessingResult::Resolved
               : isBad                     ? FailureProcessingResult::RollBack
                                           : FailureProcessingResult::Continue;
    });
}

FamilyStory::~FamilyStory() = default;

bool FamilyStory::play() {
    makeFamily();
    if (!m_isRight)
        return false;  // the rest needs the family
    showTypes();
    widenSmall();
    contradictWidth();
    saveAndReopen();
    refuseBadInput();
    return m_isRight;
}

// ---- The chapters -------------------------------------------------------------------------------------------------------------

void FamilyStory::makeFamily() {
    const int result = change("New family", [this] {
        DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&m_doc, AString(), OST_Furniture);
    });
    expect(!result && m_doc.getOwnerFamilyBase(), "a new furniture family");
    if (!m_isRight)
        return;
    tell("New family document of the category Furniture: %d elements to start with.", family().getContents().size());

    expect(!change("Board",
                   [this] {
                       m_width = addParameter("Width", 600);
                       m_depth = addParameter("Depth", 200);
                       m_thickness = addParameter("Thickness", 20);
                       m_planes[0] = addPlane("Left", 0, -300);
                       m_planes[1] = addPlane("Right", 0, 300);
                       m_planes[2] = addPlane("Front", 1, -100);
                       m_planes[3] = addPlane("Back", 1, 100);
                       label(addDimension(m_planes[0], m_planes[1], 0), m_width);
                       label(addDimension(m_planes[2], m_planes[3], 1), m_depth);
                       addBoard();
                   }),
           "planes, dimensions and the board");
    tell("Four reference planes, two labelled dimensions (Width, Depth) and a board drawn to the planes.");

    expect(!change("Types",
                   [this] {
                       const FamilyFormulaParseHelper names(&m_doc, *family().getDefaultParams());
                       Owner<Expression> formula;
                       const bool isParsed = parseExpression(names, getAUnits(&m_doc), "Width / 3", FormulaUnits::length(),
                                                             &formula);
                       expect(isParsed && !family().setExpression(m_depth, formula.get()), "the formula of Depth");
                       addType("Small", 600, 20);
                       addType("Large", 1200, 30);
                   }),
           "a formula and two types");
    tell("Formula: Depth = Width / 3. Types: Small (600 x 20 mm) and Large (1200 x 30 mm).");
}

void FamilyStory::showTypes() {
    const double sizes[2][3] = {{600, 200, 20}, {1200, 400, 30}};
    for (int i = 1; i >= 0; --i) {  // the small one last: it stays the current type
        RegenLog log(&m_doc);
        const int result = change("Type", [&] { expect(!family().setCurrentType(i), "the type's values"); });
        expect(!result, "a type's values in the document");
        const std::string name = (*family().getFamilyTypeTable())[i].m_name.str();
        showBoard(("Type " + name).c_str(), sizes[i][0], sizes[i][1], sizes[i][2]);
        tell("  %d steps ran.", static_cast<int>(log.getExecuted().size()));
    }
}

void FamilyStory::widenSmall() {
    expect(!change("Width", [this] { expect(!family().setValue(m_width, 900 * Millimetre), "the new width"); }),
           "a wider board");
    showBoard("Width of Small set to 900 mm", 900, 300, 20);
    expect(m_doc.getTransactions().undo(), "undo");
    showBoard("One undo", 600, 200, 20);
    expect(m_doc.getTransactions().redo(), "redo");
    showBoard("One redo", 900, 300, 20);
}

void FamilyStory::contradictWidth() {
    m_resolvesFailures = true;
    ElementId contradiction;
    const int result = change("Contradiction", [&] {
        contradiction = addDimension(m_planes[0], m_planes[1], 0);
        auto* dimension = m_doc.getElementAs<LinearConstraint>(contradiction);
        ElementEvaluator evaluator(dimension);
        dimension->setSegValue(evaluator, 0, 500 * Millimetre);
        dimension->setSegLocked(evaluator, 0, true);
        applyValues();
    });
    m_resolvesFailures = false;
    tell("A locked dimension of 500 mm between the same planes:");
    for (const std::string& failure : m_failures)
        tell("  %s", failure.c_str());
    expect(!result && !m_failures.empty(), "a failure, resolved");
    const auto* dimension = m_doc.getElementAs<LinearConstraint>(contradiction);
    ElementEvaluator evaluator(dimension);
    expect(dimension && !dimension->isSegLocked(evaluator, 0), "the unlocked dimension");
    showBoard("After its resolution", 900, 300, 20);
}

void FamilyStory::saveAndReopen() {
    const std::string path = m_folder + "/Shelf.family";
    AString message;
    expect(!DocumentFile::saveAs(&m_doc, path, &message), "the saved file");
    const DocumentFile::OpenResult opened = DocumentFile::open(path);
    expect(opened.document.get(), "the opened file");
    if (!opened.document) {
        tell("  %s", opened.message.c_str());
        return;
    }
    const bool isSame = contentAsText(*opened.document) == contentAsText(m_doc);
    tell("Saved and opened again: %d elements, %s, %s.", static_cast<int>(opened.document->getAllElementIds().size()),
         isSame ? "all the same" : "not the same", opened.document->isModified() ? "modified" : "nothing regenerated");
    expect(isSame && !opened.document->isModified(), "the same content");
}

void FamilyStory::refuseBadInput() {
    const std::string before = contentAsText(m_doc);

    StdMessage reason;
    change("Negative width", [&] {
        expect(family().setValue(m_width, -100 * Millimetre, &reason) && !reason.isEmpty(), "the refused width");
    });
    tell("Width -100 mm is refused: %s", reason.getText().c_str());

    const FamilyFormulaParseHelper names(&m_doc, *family().getDefaultParams());
    Owner<Expression> formula;
    reason = StdMessage();
    parseExpression(names, getAUnits(&m_doc), "Depth * 3", FormulaUnits::length(), &formula);
    const int circular = change("Circular formula", [&] { expect(family().setExpression(m_width, formula.get(), &reason), "a refusal"); });
    tell("Width = Depth * 3 is refused: %s", reason.getText().c_str());
    expect(!circular && !reason.isEmpty(), "the refused formula");

    const std::string path = m_folder + "/Damaged.family";
    std::filesystem::copy_file(m_folder + "/Shelf.family", path, std::filesystem::copy_options::overwrite_existing);
    std::filesystem::resize_file(path, std::filesystem::file_size(path) / 2);
    const DocumentFile::OpenResult opened = DocumentFile::open(path);
    tell("A damaged file is refused: %s", opened.message.c_str());
    expect(!opened.document && !opened.message.isEmpty(), "the refused file");

    expect(contentAsText(m_doc) == before, "an unchanged document");
}

// ---- Making things --------------------------------------------------------------------------------------------------------------

ElementId FamilyStory::addParameter(const char* name, double value) {
    auto* parameter = new ParamElemFamily(&m_doc, family().getId(), false);
    Owner<ParamDef> definition(new ParamDefValue(ElementId(), UnitType::Length, AllowedValues::Kind0));
    definition->setName_(name);
    parameter->acquireParamDef(std::move(definition));
    const ElementId id = m_doc.addElement(parameter);
    expect(!family().addUserParam(id, ParamStorage(value * Millimetre)), name);
    return id;
}

ElementId FamilyStory::addPlane(const char* name, int axis, double position) {
    const XYZ along = axis == 0 ? XYZ(0, 1, 0) : XYZ(1, 0, 0);
    const XYZ at = position * Millimetre * vecGetBasis(axis);
    auto* plane = new RefPlane(&m_doc, ElementId(), ElementId(), {0, 0, 1}, at - along, at + along);
    plane->setDatumName(name);
    return m_doc.addElement(plane);
}

ElementId FamilyStory::addDimension(ElementId first, ElementId second, int axis, ElementId sketch) {
    const Arr<GeomRef> ends{m_doc.getElement(first)->getWholeElementGeomRef(),
                            m_doc.getElement(second)->getWholeElementGeomRef()};
    const LinearConstraint* dimension = LinearConstraint::create(&m_doc, ends, vecGetBasis(axis), {0, 0, 1}, sketch);
    expect(dimension, "a dimension");
    return dimension ? dimension->getId() : ElementId();
}

void FamilyStory::label(ElementId dimension, ElementId parameter) {
    auto* element = m_doc.getElementAs<LinearConstraint>(dimension);
    ElementEvaluator evaluator(element);
    expect(element && !element->setSegParamId(evaluator, 0, parameter), "a label");
}

// An outline whose lines are locked to the planes, drawn on the level and given a thickness.
void FamilyStory::addBoard() {
    const Level* level = nullptr;
    for (ElementId id : m_doc.getAllElementIds())
        level = level ? level : m_doc.getElementAs<Level>(id);
    expect(level, "a level to draw on");
    if (!level)
        return;
    const ElementId sketchPlane = m_doc.addElement(new SketchPlane(&m_doc, newOnDatumPlaneRef(level), ElementId()));
    auto* sketch = new VarSketch(&m_doc, sketchPlane);
    m_doc.addElement(sketch);
    const double x = 300 * Millimetre, y = 100 * Millimetre;
    const XYZ corners[] = {{-x, -y, 0}, {x, -y, 0}, {x, y, 0}, {-x, y, 0}};
    const int planeOfLine[] = {2, 1, 3, 0}, axisOfLine[] = {1, 0, 1, 0};
    for (int i = 0; i < 4; ++i) {
        const CurveElem* line = sketch->addCurve(Owner<GCurve>(new GLine(corners[i], corners[(i + 1) % 4])));
        const ElementId lock = addDimension(m_planes[planeOfLine[i]], line->getId(), axisOfLine[i], sketch->getId());
        auto* dimension = m_doc.getElementAs<LinearConstraint>(lock);
        ElementEvaluator evaluator(dimension);
        dimension->setSegLocked(evaluator, 0, true);
    }
    ExtrusionElem* board = ExtrusionElem::create(&m_doc, sketch, 0, 20 * Millimetre);
    m_board = board->getId();
    expect(!PEP::bindProp(board, ExtrusionElem::getEndParamId(1), m_thickness), "the board's thickness");
}

void FamilyStory::addType(const char* name, double width, double thickness) {
    FamilyTypeTable* types = family().getFamilyTypeTableForWrite();
    int index = -1;
    if (!types->exists(name, &index)) {
        types->appendOne(FamilyTypePair(name, *family().getDefaultParams()), FamilyTypeTable::MakeCurrent);
        types->exists(name, &index);
    }
    family().setCurrentType(index);
    expect(!family().setValues({{m_width, width * Millimetre}, {m_thickness, thickness * Millimetre}}), name);
}

// ---- Changing and showing -------------------------------------------------------------------------------------------------------

template <class Work>
int FamilyStory::change(const char* what, const Work& work) {
    m_failures.clear();
    Transaction transaction({"FamilyStory", 0}, &m_doc, AString(what));
    work();
    return transaction.commit();
}

int FamilyStory::applyValues() {
    return DLLAccess_Tarnhold::getInstance()->applyParams(&m_doc, family().getId(), *family().getDefaultParams(), nullptr);
}

FamilyBase& FamilyStory::family() const { return *m_doc.getOwnerFamilyBase(); }

double FamilyStory::valueOf(ElementId parameter) const {
    ParamStorage value;
    family().getDefaultParams()->getParam_(parameter, &value);
    return value.getDbl() / Millimetre;
}

void FamilyStory::showBoard(const char* when, double width, double depth, double thickness) {
    const Element* board = m_doc.getElement(m_board);
    Outline box;
    const bool hasBox = board && board->getBBox(&box);
    const XYZ size = hasBox ? (box.getMax() - box.getMin()) / Millimetre : XYZ();
    const double volume = board && board->getGeometry() ? board->getGeometry()->computeVolume() / CubicMetre : 0;
    tell("%s: Width %.0f, Depth %.0f, Thickness %.0f mm; the board measures %.0f x %.0f x %.0f mm, %.4f m3.", when,
         valueOf(m_width), valueOf(m_depth), valueOf(m_thickness), size.x, size.y, size.z, volume);
    expect(isAbout(valueOf(m_width), width) && isAbout(valueOf(m_depth), depth) &&
               isAbout(valueOf(m_thickness), thickness),
           "the parameter values");
    expect(isAbout(size.x, width) && isAbout(size.y, depth) && isAbout(size.z, thickness) &&
               isAbout(volume, width * depth * thickness * 1e-9, 1e-9),
           "the size of the board");
}

std::string FamilyStory::contentAsText(const ADocument& doc) const {
    std::string text;
    ObjectWriter writer;
    for (ElementId id : doc.getAllElementIds())
        text.append(std::to_string(id.getInt())).append(writer.write(*doc.getElement(id))).append("\n");
    return text;
}

void FamilyStory::tell(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    std::vprintf(format, arguments);
    va_end(arguments);
    std::putchar('\n');
}

void FamilyStory::expect(bool isRight, const char* what) {
    if (isRight)
        return;
    m_isRight = false;
    std::printf("  WRONG: %s\n", what);
    for (const std::string& failure : m_failures)
        std::printf("    %s\n", failure.c_str());
}
