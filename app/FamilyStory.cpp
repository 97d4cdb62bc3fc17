/*
 * Plays a scripted session with one furniture family and checks each result against numbers
 * written into the script. It builds a board driven by planes, labelled dimensions and a formula,
 * then changes types and values, undoes and redoes, provokes a conflict, saves, reopens and tries
 * invalid input. The steps share one document and run in a fixed order, since each starts from the
 * values the previous one left. Model edits run inside change, and showBoard compares both the
 * parameters and the solid with the expected sizes.
 */
#include "FamilyStory.h"

#include "Kernova/Forms/ExtrusionElem.h"
#include "Ostrel/Outline.h"
#include "Ostrel/StdMessage.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Regeneration/RegenLog.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Views/StyleSettings.h"

#include <filesystem>

// m_drawing keeps a pointer to m_doc, so m_doc has to stay declared before it. The failure handler
// is installed before the first change, so that failures of all steps reach m_failures.
FamilyStory::FamilyStory(const std::string& folder) : Story(folder), m_drawing(&m_doc) { listenTo(m_doc); }

FamilyStory::~FamilyStory() = default;

// A failed check in a later step does not stop the demo; it only makes the result false. The order
// matters: widenSmall expects Small to be current, contradictWidth expects its width of 900 mm,
// and refuseBadInput copies the file written by saveAndReopen.
bool FamilyStory::play() {
    makeFamily();
    if (!m_isRight)
        return false;  // the rest requires the family
    showTypes();
    widenSmall();
    contradictWidth();
    saveAndReopen();
    refuseBadInput();
    return m_isRight;
}

// ---- The steps of the demo ---------------------------------------------------------------------------------------

void FamilyStory::makeFamily() {
    // A result of zero means success, here and in the other calls of change.
    const int result = change(m_doc, "New family", [this] {
        initStyleSettings(&m_doc, UnitSystem::Metric);
        DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&m_doc, AString(), OST_Furniture);
    });
    expect(!result && m_doc.getOwnerFamilyBase(), "a new furniture family");
    if (!m_isRight)
        return;
    tell("A new family document of the category Furniture starts with %d elements.", family().getContents().size());

    expect(
        !change(m_doc, "Board",
                [this] {
                    m_width = m_drawing.addParameter("Width", 600 * kMm);
                    m_depth = m_drawing.addParameter("Depth", 200 * kMm);
                    m_thickness = m_drawing.addParameter("Thickness", 20 * kMm);
                    // The distances match the initial parameters: Left and Right are 600 mm apart
                    // like Width, Front and Back 200 mm like Depth.
                    m_planes[0] = m_drawing.addPlane(0, -300 * kMm, "Left");
                    m_planes[1] = m_drawing.addPlane(0, 300 * kMm, "Right");
                    m_planes[2] = m_drawing.addPlane(1, -100 * kMm, "Front");
                    m_planes[3] = m_drawing.addPlane(1, 100 * kMm, "Back");
                    ElementEvaluator& evaluator = m_drawing.evaluator;
                    // Labelling segment 0 with a parameter lets that parameter drive the distance
                    // between the two planes.
                    m_drawing.addDimension(m_planes[0], m_planes[1], {1, 0, 0})->setSegParamId(evaluator, 0, m_width);
                    m_drawing.addDimension(m_planes[2], m_planes[3], {0, 1, 0})->setSegParamId(evaluator, 0, m_depth);
                    // Comes last because the board is locked to the planes and bound to the
                    // thickness parameter, which must exist by then.
                    addBoard();
                }),
        "planes, dimensions and the board");
    tell("Four reference planes, two labelled dimensions (Width, Depth) and a board that follows the planes.");

    expect(!change(m_doc, "Types",
                   [this] {
                       // The initial depth of 200 mm already satisfies the formula, as 600 / 3 =
                       // 200. The types added next therefore give only width and thickness.
                       expect(!family().setFormula(m_depth, "Width / 3"), "the formula of Depth");
                       addType("Small", 600, 20);
                       addType("Large", 1200, 30);
                   }),
           "a formula and two types");
    tell("Formula: Depth = Width / 3. Types: Small (600 x 20 mm) and Large (1200 x 30 mm).");
}

void FamilyStory::showTypes() {
    // Rows follow the order in which makeFamily added the types; columns are width, depth and
    // thickness in millimetres. The depths come from the formula, for example 1200 / 3 = 400.
    const double sizes[2][3] = {{600, 200, 20}, {1200, 400, 30}};
    for (int i = 1; i >= 0; --i) {  // the small one last, so that it is the current type
        // A new log for each type, created before the change so that it covers the steps this
        // change runs.
        RegenLog log(&m_doc);
        const int result = change(m_doc, "Type", [&] { expect(!family().setCurrentType(i), "the type's values"); });
        expect(!result, "a type's values in the document");
        const std::string name = (*family().getFamilyTypeTable())[i].m_name.str();
        showBoard(("Type " + name).c_str(), sizes[i][0], sizes[i][1], sizes[i][2]);
        tell("  %d steps ran.", static_cast<int>(log.getExecuted().size()));
    }
}

// The depth must follow through the formula: 900 / 3 = 300, back to 200 after the undo. The final
// redo matters to the next steps, which expect a width of 900 mm.
void FamilyStory::widenSmall() {
    expect(!change(m_doc, "Width", [this] { expect(!family().setValue(m_width, 900 * kMm), "the new width"); }),
           "a wider board");
    showBoard("Width of Small set to 900 mm", 900, 300, 20);
    expect(m_doc.getTransactions().undo(), "undo");
    showBoard("One undo", 600, 200, 20);
    expect(m_doc.getTransactions().redo(), "redo");
    showBoard("One redo", 900, 300, 20);
}

void FamilyStory::contradictWidth() {
    // The failure handler reads this flag while change is running. It is reset right afterwards,
    // so that errors in later steps roll back instead of being resolved.
    m_resolvesFailures = true;
    LinearConstraint* contradiction = nullptr;
    const int result = change(m_doc, "Contradiction", [&] {
        // The planes are 900 mm apart through Width, so a second dimension locked at 500 mm can't
        // hold at the same time.
        contradiction = m_drawing.addDimension(m_planes[0], m_planes[1], {1, 0, 0});
        contradiction->setSegValue(m_drawing.evaluator, 0, 500 * kMm);
        contradiction->setSegLocked(m_drawing.evaluator, 0, true);
        family().applyDefaultParams();
    });
    m_resolvesFailures = false;
    tell("A locked dimension of 500 mm between the same planes:");
    for (const std::string& failure : m_failures)
        tell("  %s", failure.c_str());
    expect(!result && !m_failures.empty(), "a failure, resolved");
    // The expected resolution removes the lock but keeps the dimension, so the board must still be
    // 900 mm wide.
    expect(!contradiction->isSegLocked(m_drawing.evaluator, 0), "the unlocked dimension");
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
    // Equal text means the same element ids in the same order with the same written content. The
    // modified flag is checked as well, since opening the file should not change the document.
    const bool isSame = contentAsText(*opened.document) == contentAsText(m_doc);
    tell("Saved and reopened: %d elements, %s, %s.", static_cast<int>(opened.document->getAllElementIds().size()),
         isSame ? "all unchanged" : "not the same", opened.document->isModified() ? "modified" : "nothing regenerated");
    expect(isSame && !opened.document->isModified(), "the same content");
}

// The refusals are checked inside the changes, so the results of change itself are not used. The
// text taken first proves at the end that none of the attempts left a trace.
void FamilyStory::refuseBadInput() {
    const std::string before = contentAsText(m_doc);

    StdMessage reason;
    change(m_doc, "Negative width",
           [&] { expect(family().setValue(m_width, -100 * kMm, &reason) && !reason.isEmpty(), "the refused width"); });
    tell("Width -100 mm is refused: %s", reason.getText().c_str());

    // Cleared so that the check below can't pass on the message of the negative width.
    reason = StdMessage();
    // The numbers would agree, 300 * 3 = 900, but Depth is already computed from Width, so the
    // formula closes a circle.
    change(m_doc, "Circular formula", [&] { expect(family().setFormula(m_width, "Depth * 3", &reason), "a refusal"); });
    tell("Width = Depth * 3 is refused: %s", reason.getText().c_str());
    expect(!reason.isEmpty(), "the refused formula");

    const std::string path = m_folder + "/Damaged.family";
    std::filesystem::copy_file(m_folder + "/Shelf.family", path, std::filesystem::copy_options::overwrite_existing);
    // Cutting the copy to half its size leaves a file that begins properly but ends too early.
    // Shelf.family itself stays intact.
    std::filesystem::resize_file(path, std::filesystem::file_size(path) / 2);
    const DocumentFile::OpenResult opened = DocumentFile::open(path);
    tell("A damaged file is refused: %s", opened.message.c_str());
    expect(!opened.document && !opened.message.isEmpty(), "the refused file");

    expect(contentAsText(m_doc) == before, "an unchanged document");
}

// ---- Creating the family -----------------------------------------------------------------------------------------

// An outline on the level, with its lines locked to the planes, extruded to the board's thickness.
void FamilyStory::addBoard() {
    const Level* level = nullptr;
    for (ElementId id : m_doc.getAllElementIds())
        level = level ? level : m_doc.getElementAs<Level>(id);
    expect(level, "a level to draw on");
    if (!level)
        return;
    const double x = 300 * kMm, y = 100 * kMm;
    VarSketch* sketch =
        m_drawing.addSketch(m_drawing.addSketchPlane(level), {{-x, -y, 0}, {x, -y, 0}, {x, y, 0}, {-x, y, 0}});
    const int planeOfLine[] = {2, 1, 3, 0};
    for (int i = 0; i < 4; ++i)
        m_drawing.addDimension(m_planes[planeOfLine[i]], sketch->getCurveElem(i), vecGetBasis(i % 2 ? 0 : 1), sketch,
                               true);
    // The fixed end of 20 mm equals the initial Thickness. Only the binding below makes the board
    // follow the parameter, as for Large with 30 mm.
    m_board = ExtrusionElem::create(&m_doc, sketch, 0, 20 * kMm);
    expect(!PEP::bindProp(m_board, ExtrusionElem::getEndParamId(1), m_thickness), "the board's thickness");
}

// Depth is left out because its formula supplies it. The name also serves as the text of the
// check.
void FamilyStory::addType(const char* name, double width, double thickness) {
    expect(!m_drawing.addType(name, {{m_width, width * kMm}, {m_thickness, thickness * kMm}}), name);
}

// ---- Changing and printing values --------------------------------------------------------------------------------

FamilyBase& FamilyStory::family() const { return *m_doc.getOwnerFamilyBase(); }

// Reads the family's current values, so the result depends on the type set last.
double FamilyStory::valueOf(ElementId parameter) const {
    ParamStorage value;
    family().getDefaultParams()->getParam_(parameter, &value);
    return value.getDbl() / kMm;
}

void FamilyStory::showBoard(const char* when, double width, double depth, double thickness) {
    Outline box;
    const bool hasBox = m_board->getBBox(&box);
    // Without a bounding box the size is a default XYZ, and the size check below reports the board
    // as wrong.
    const XYZ size = hasBox ? (box.getMax() - box.getMin()) / kMm : XYZ();
    const double volume = Drawing::volumeOf(m_board) / kCubicMetre;
    tell("%s: Width %.0f, Depth %.0f, Thickness %.0f mm; the board measures %.0f x %.0f x %.0f mm, %.4f m3.", when,
         valueOf(m_width), valueOf(m_depth), valueOf(m_thickness), size.x, size.y, size.z, volume);
    expect(isAbout(valueOf(m_width), width) && isAbout(valueOf(m_depth), depth) &&
               isAbout(valueOf(m_thickness), thickness),
           "the parameter values");
    // The factor 1e-9 turns cubic millimetres into cubic metres: 600 * 200 * 20 gives 0.0024. Such
    // small volumes need the tighter tolerance passed here.
    expect(isAbout(size.x, width) && isAbout(size.y, depth) && isAbout(size.z, thickness) &&
               isAbout(volume, width * depth * thickness * 1e-9, 1e-9),
           "the size of the board");
}
