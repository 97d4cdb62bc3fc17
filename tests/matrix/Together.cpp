/*
 * Plays pairs of changes on a drawn scene twice, each change in its own transaction and then both
 * in one, and reports where the two results differ. playTogether draws and measures the scene,
 * tries each change alone to drop pairs that do not fit, and then asks about each remaining pair.
 * A pair without a first change compares a change to the finished drawing with drawing and
 * changing in one transaction. The questions run in child processes that undo their work after
 * each one, and their answers come back only through a temporary file, one line for each question.
 */
#include "Together.h"

#include "CurveDrivers/CurveDriverEnumerations.h"
#include "Kernova/Curves/CurveDriver.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "Ways.h"
#include "tests/support/ChildProcesses.h"

#include <algorithm>
#include <fstream>
#include <iterator>

namespace {

// ---- The changes
using Ids = std::set<ElementId>;

// The turns go about the vertical through (5, 5), so whatever stands away from that line is
// shifted as well as rotated.
const XYZ kAxis(5, 5, 0);
const GLine kUpright(kAxis, kAxis + XYZ(0, 0, 1));

// True if the work was done for at least one element and refused for none.
template <class T, class Work>
bool forEach(Scene& s, const Ids& ids, const Work& work) {
    // Work answers nothing where it does not apply, Err_Success where it was done and another
    // error where it was refused. One element without an answer and one success give true; only
    // elements without an answer give false. The first refusal ends the loop, and nothing here
    // takes back what was done to the elements before it.
    bool isAny = false;
    for (const ElementId id : ids)
        if (T* element = s.doc.getElementAs<T>(id)) {
            const std::optional<Err> err = work(element);
            if (err && *err)
                return false;
            isAny |= err.has_value();
        }
    return isAny;
}

// An empty set or a null vector counts as not applying. Otherwise a move that changes nothing
// would pass as done and be compared for no purpose.
bool move(Scene& s, const Ids& ids, const XYZ& way) {
    return !ids.empty() && !vecIsNull(way) && !transformElements(&s.doc, setOf(ids), Trf::translation(way));
}
bool turn(Scene& s, const Ids& ids) { return !ids.empty() && !rotateElements(&s.doc, setOf(ids), kUpright, 0.5); }
// No result is read from the levels, so a refusal can only show in the transaction around this
// call, which doApart checks as well.
bool raise(const std::vector<Level*>& levels, double rise) {
    for (Level* level : levels)
        level->setElevation_(level->getElevation() + rise);
    return true;
}
bool give(Scene& s, ElementId param, const ParameterValue& value) {
    return forEach<Element>(s, s.subject, [&](Element* element) -> std::optional<Err> {
        Owner<ParameterValue> old = element->getParameterValue(param);
        // Within one transaction the value may not be there yet. It is read a second time only if
        // settle answers true.
        if ((!old || old->getErr()) && EarlierCalls::settle(&s.doc))
            old = element->getParameterValue(param);  // it is computed
        // A parameter that is missing, in error or locked means that the change does not apply to
        // this element. It is not a refusal, so the other elements are still tried.
        if (!old || old->getErr() || !element->isParameterModifiable(param))
            return std::nullopt;
        return element->setParameterValue(param, &value);
    });
}
bool giveHeight(Scene& s) {
    return forEach<FamilyInstance>(s, s.subject, [&](FamilyInstance* component) -> std::optional<Err> {
        const FamilySymbol* type = component->getMasterFamilySymbol();
        // The parameter is looked up for the type of each component. One without a type gets a
        // default id, which the check below turns away.
        const ElementId height = type ? s.drawing.findParameter(type, "Height") : ElementId();
        if (!height.isValid() || !component->isParameterModifiable(height))
            return std::nullopt;
        const DoubleParameterValue value(2.2);
        return component->setParameterValue(height, &value);
    });
}
// Only a type called "Large" in the component's own family will do. A component whose family has
// none is passed over.
bool giveLargeType(Scene& s) {
    return forEach<FamilyInstance>(s, s.subject, [&](FamilyInstance* component) -> std::optional<Err> {
        const Element* large = component->getMasterFamilySymbol()
                                   ? s.drawing.findType(component->getFamInstFamily()->getName(), "Large")
                                   : nullptr;
        if (!large)
            return std::nullopt;
        return Drawing::changeType(component, large->getId());
    });
}
bool thicken(Scene& s) {
    return forEach<HostObj>(
        s, s.base, [&](HostObj* host) -> std::optional<Err> { return Drawing::changeType(host, s.thickLayers); });
}
bool flipWalls(Scene& s) {
    return forEach<VWall>(s, s.base, [&](VWall* wall) -> std::optional<Err> {
        wall->flip_(&s.doc);
        return Err_Success;
    });
}
template <class Flip>
bool flip(Scene& s, Flip work) {
    return forEach<FamilyInstance>(s, s.subject, [&](FamilyInstance* component) -> std::optional<Err> {
        const ElementId category = component->getCategoryId();
        // Other components are passed over, so in a scene without doors and windows this flip
        // answers false and its pairs are dropped.
        if (category != OST_Doors && category != OST_Windows)
            return std::nullopt;
        (component->*work)();
        return Err_Success;
    });
}
bool lengthen(Scene& s) {
    EarlierCalls::settle(&s.doc);  // its end is read
    return forEach<FamilyInstance>(s, s.subject, [&](FamilyInstance* component) -> std::optional<Err> {
        CurveDriver* driver = component->getCurveDriverForWrite();
        const GCurve* curve = driver ? driver->getCurve() : nullptr;
        if (!curve || curve->curveType() != 1)
            return std::nullopt;
        const XYZ end = curve->getEnd(1);
        // Moves end 1 outwards along the line by 1.5 and leaves end 0 where it is: a line from (0,
        // 0, 0) to (4, 0, 0) then ends at (5.5, 0, 0).
        return driver->setLineEnd(component, 1, end + 1.5 * (end - curve->getEnd(0)).unit());
    });
}
bool copyAside(Scene& s) {
    kvo::Map<ElementId, ElementId> copies;
    if (copyElementsInPlace(&s.doc, nullptr, listOf(s.all()), &copies))
        return false;
    // The map leads from each original to its copy. Only the copies are moved, and if there are
    // none, move answers false.
    Ids ids;
    for (const auto& [from, to] : copies)
        ids.insert(to);
    return move(s, ids, {0, 60, 0});
}
bool remove(Scene& s, const Ids& ids) { return !ids.empty() && !s.doc.deleteElementsAndChildren(listOf(ids)); }

std::vector<Change> listOrdinary() {
    std::vector<Change> changes;
    const auto add = [&](const std::string& name, std::function<bool(Scene&)> work) {
        // Ordinary changes need only the scene. The wrapper drops the start, so that they have the
        // same signature as the ways of the matrix.
        changes.push_back({name, [work = std::move(work)](Scene& s, const Start&) { return work(s); }});
    };
    add("its base moved", [](Scene& s) { return move(s, s.base, {3, 2, 0}); });
    add("moved", [](Scene& s) { return move(s, s.subject, 0.25 * s.stepOnHost); });
    add("all moved", [](Scene& s) { return move(s, s.all(), {5, 7, 0}); });
    add("all turned", [](Scene& s) { return turn(s, s.all()); });
    add("its base turned", [](Scene& s) { return turn(s, s.base); });
    add("all mirrored",
        [](Scene& s) { return !mirrorElements(&s.doc, setOf(s.all()), Plane(XYZ(1, 0, 0), XYZ(40, 0, 0))); });
    add("ground floor raised", [](Scene& s) { return raise({s.ground}, 1); });
    add("first floor raised", [](Scene& s) { return raise({s.upper}, 1); });
    add("all levels raised", [](Scene& s) { return raise(s.storeys, 2); });
    add("thicker base", thicken);
    add("larger type", giveLargeType);
    add("height", giveHeight);
    add("flipped to the other hand", [](Scene& s) { return flip(s, &FamilyInstance::flipX); });
    add("flipped to the other side", [](Scene& s) { return flip(s, &FamilyInstance::flipY); });
    add("longer", lengthen);
    add("walls flipped", flipWalls);
    add("copied aside", copyAside);
    add("deleted", [](Scene& s) { return remove(s, s.subject); });
    add("its base deleted", [](Scene& s) { return remove(s, s.base); });
    // Each row becomes a change that gives one parameter a fixed value. Rows may name parameters
    // that a kind lacks, because give then answers false and chooseFitting drops the pair.
    const struct {
        const char* name;
        ElementId param;
        double value;
    } lengths[] = {
        {"offset upwards", Z_OFFSET_VALUE, 0.3},
        {"offset sideways", Y_OFFSET_VALUE, 0.2},
        {"longer at its start", START_EXTENSION, 0.5},
        {"turned about its line", STRUCTURAL_BEND_DIR_ANGLE, 0.3},
        {"higher start", STRUCTURAL_BEAM_END0_ELEVATION, 0.5},
        {"higher top", FAMILY_TOP_LEVEL_OFFSET_PARAM, 0.5},
        {"higher base", FAMILY_BASE_LEVEL_OFFSET_PARAM, 0.5},
        {"elevation", INSTANCE_ELEVATION_PARAM, 0.5},
        {"off its host", INSTANCE_FREE_HOST_OFFSET_PARAM, 0.2},
    };
    // The parameter and the value are captured by copy, since the table is gone when the changes
    // run.
    for (const auto& [name, param, value] : lengths)
        add(name, [param, value](Scene& s) { return give(s, param, DoubleParameterValue(value)); });
    add("justified at its bottom",
        [](Scene& s) { return give(s, Z_JUSTIFICATION, IntegerParameterValue(ZJustification::Bottom)); });
    return changes;
}

// ---- Comparing
struct Outcomes {
    // Starts as true because doApart combines it with the result of each work; one failure makes
    // it false for good.
    bool isDone = true;
    std::string said;
    Looks looks;
};

// Each in a transaction of its own.
Outcomes doApart(ADocument* doc, const std::vector<std::function<bool()>>& works) {
    Outcomes outcomes;
    for (const auto& work : works) {
        // Set anew for each work, which counts only if it answered true and its transaction was
        // accepted as well. A failure does not stop the loop, so the later works still run.
        bool isDone = false;
        const bool isRefused = change(*doc, [&] { isDone = work(); });
        outcomes.isDone &= !isRefused && isDone;
        outcomes.said += told();
        // Emptied after each transaction, so that its messages are not counted again with those of
        // the next.
        told().clear();
    }
    outcomes.looks = measureLooks(*doc);
    return outcomes;
}
// Hands all works to doApart as a single one, so that messages and looks are collected in the same
// way for both sides. Unlike there, the first work that answers false keeps the later ones from
// running.
Outcomes doTogether(ADocument* doc, const std::vector<std::function<bool()>>& works) {
    return doApart(doc, {[&] {
                       const OneTransaction scope(doc);
                       return std::ranges::all_of(works, [](const auto& work) { return work(); });
                   }});
}

// Nothing if they may differ: what is refused in two transactions says nothing about one.
std::string compare(const Outcomes& apart, const Outcomes& together) {
    // Callers have already made sure that the changes were accepted apart, so a refusal here is a
    // difference in itself.
    if (!together.isDone)
        return "refused in one transaction" + together.said;
    // Messages alone are no difference. They are only added to explain one that was found in the
    // looks.
    const std::string difference = differenceOfRedrawn(apart.looks, together.looks);
    return difference.empty() || together.said.empty() ? difference : difference + ", told" + together.said;
}

// Nothing if the comparison doesn't apply, empty if both were the same, otherwise the difference.
using Answer = std::optional<std::string>;

// The position of a line is the number of its question, so an answer must not contain a line
// break. "=" alone means the same result, "=died" is the difference "died", and "-" means that the
// comparison does not apply.
std::vector<Answer> readAnswers(const std::string& path) {
    std::vector<Answer> answers;
    std::ifstream in(path);
    for (std::string line; std::getline(in, line);)
        answers.push_back(line[0] == '=' ? Answer(line.substr(1)) : std::nullopt);
    return answers;
}

// Ends at the scene as it was drawn, because measure clears the history after the drawing. Without
// that the drawing itself could be undone here.
void undoAll(ADocument* doc) {
    while (doc->getTransactions().undo())
        continue;
}

// Asks all questions in a copy of this process, which undoes the changes after each. A question that ends the copy or
// finds a difference is asked again in a new copy, since an earlier one may be the cause.
std::vector<Answer> askAll(ADocument* doc, size_t count, const std::function<Answer(size_t)>& ask) {
    constexpr int kSeconds = 60;  // of processor time for each question
    const TempFile file;
    // The stream is closed at the end of the statement, so the line is in the file even if the
    // process ends during the next question.
    const auto write = [&](const Answer& answer) {
        std::ofstream(file.path, std::ios::app) << (answer ? "=" + *answer : "-") << "\n";
    };
    // An exception becomes a difference like any other, so it is asked again in a new copy before
    // it is believed.
    const auto tryToAsk = [&](size_t index) -> Answer {
        try {
            return ask(index);
        } catch (const std::exception& error) {
            return std::string("threw ") + error.what();
        }
    };
    std::vector<Answer> answers;
    // Each round starts a new copy at the first question without an answer and gains at least one
    // answer, so the loop ends.
    while (answers.size() < count) {
        const size_t first = answers.size();
        runInChildProcess(kSeconds, [&] {
            for (size_t i = first; i < count; ++i, undoAll(doc)) {
                limitTime(kSeconds);
                const Answer answer = tryToAsk(i);
                const bool isDifferent = answer && !answer->empty();
                // A difference is written only if it was the first question of this copy. Say
                // questions 0 and 1 are the same and 2 differs: two lines are written and the copy
                // ends. The next one starts with question 2 in an unused scene, and what it finds
                // there is final.
                if (!isDifferent || i == first)
                    write(answer);
                if (isDifferent)
                    return;
            }
        });
        answers = readAnswers(file.path);
        // No new line means that the copy ended during its very first question, so that one is to
        // blame. The answer goes into the file too, as the next round reads all answers from
        // there. If a later question ended the copy, there are new lines, and that question is
        // simply tried again.
        if (answers.size() == first) {
            write("died");
            answers.push_back("died");
        }
    }
    return answers;
}

Answer compareDrawn(const Kind& kind, Scene& s, const Start& start, const Change& change) {
    const Outcomes apart = doApart(&s.doc, {[&] { return change.work(s, start); }});
    if (!apart.isDone)
        return std::nullopt;
    // The first scene was drawn before its change, so drawing and changing in one transaction
    // needs a second scene of the same kind.
    Scene other;
    const auto draw = [&] {
        kind.draw(other);
        return true;
    };
    return compare(apart, doTogether(&other.doc, {draw, [&] { return change.work(other, start); }}));
}

Answer comparePair(Scene& s, const Start& start, const ChangePair& pair) {
    const std::vector<std::function<bool()>> works = {[&] { return pair.first->work(s, start); },
                                                      [&] { return pair.second->work(s, start); }};
    const Outcomes apart = doApart(&s.doc, works);
    if (!apart.isDone)
        return std::nullopt;
    // Both runs must begin with the same scene. If undoing does not bring it back, that is
    // reported instead, since a comparison from another start would mean nothing.
    undoAll(&s.doc);
    if (const std::string difference = differenceOfRedrawn(start.looks, measureLooks(s.doc)); !difference.empty())
        return "undone, " + difference;
    return compare(apart, doTogether(&s.doc, works));
}

// The exceptions that EarlierCalls.h lists.
bool isException(const Scene& s, const ChangePair& pair) {
    const auto does = [](const Change* change, const char* what) {
        return change && change->name.find(what) != std::string::npos;
    };
    const auto raisesLevels = [&](const Change* change) {
        return does(change, "floor raised") || does(change, "levels raised");
    };
    const auto keepsAngle = [&](ElementId id) {
        const Owner<ParameterValue> form = s.doc.getElement(id)->getParameterValue(SLANTED_COLUMN_TYPE_PARAM);
        return form && !form->getErr() && form->asInteger() == SlantedOrVericalColumnType::CT_AngleDriven;
    };
    if (does(pair.first, "the first moved"))
        return true;  // the other members of the array only follow at the end of the transaction
    // Two level changes are only left out if the subject has a column that is driven by its angle;
    // for other subjects they are compared.
    return raisesLevels(pair.first) && raisesLevels(pair.second) && std::ranges::any_of(s.subject, keepsAngle);
}

// Most changes only fit some kinds.
std::vector<ChangePair> chooseFitting(Scene& s, const Start& start, const std::vector<ChangePair>& pairs) {
    // A set, because the same change occurs in many pairs but has to be tried only once.
    std::set<const Change*> all;
    for (const ChangePair& pair : pairs)
        all.insert({pair.first, pair.second});
    // Null stands for drawing, which cannot be tried like a change. It counts as fitting from the
    // start below.
    all.erase(nullptr);
    const std::vector<const Change*> changes(all.begin(), all.end());
    const std::vector<Answer> answers = askAll(&s.doc, changes.size(), [&](size_t index) {
        return doApart(&s.doc, {[&] { return changes[index]->work(s, start); }}).isDone ? Answer("") : std::nullopt;
    });
    std::set<const Change*> fitting{nullptr};
    // Only an empty answer fits. A change that does not apply, throws or ends its process on its
    // own is dropped with all its pairs.
    for (size_t i = 0; i < changes.size(); ++i)
        if (answers[i] == Answer(""))
            fitting.insert(changes[i]);
    std::vector<ChangePair> chosen;
    std::ranges::copy_if(pairs, std::back_inserter(chosen), [&](const ChangePair& pair) {
        return fitting.contains(pair.first) && fitting.contains(pair.second) && !isException(s, pair);
    });
    return chosen;
}

}  // namespace

const std::vector<Change>& getChanges() {
    // Built once and not changed afterwards, so the pointers that a ChangePair holds into this
    // list stay valid.
    static const std::vector<Change> changes = [] {
        std::vector<Change> all = listOrdinary();
        for (const Way& way : getWays())
            if (!way.name.starts_with("values"))  // these undo what they have done
                all.push_back({way.name,
                               [&way](Scene& s, const Start& start) {
                                   // The trial is only needed to run the way and to learn whether
                                   // it was refused. Any faults it collects are dropped, as the
                                   // looks are compared elsewhere.
                                   Trial trial(s, start);
                                   if (way.fits && !way.fits(s))
                                       return false;
                                   way.work(trial);
                                   return !trial.isRefused();
                               },
                               false});
        return all;
    }();
    return changes;
}

Comparison playTogether(const Kind& kind, const std::vector<ChangePair>& pairs) {
    Scene s;
    kind.draw(s);
    // Must come before any question: it clears the history that undoAll relies on and takes the
    // looks that comparePair checks after undoing.
    const Start start = measure(s);
    const std::vector<ChangePair> fitting = chooseFitting(s, start, pairs);
    const std::vector<Answer> answers = askAll(&s.doc, fitting.size(), [&](size_t index) {
        const ChangePair& pair = fitting[index];
        return pair.first ? comparePair(s, start, pair) : compareDrawn(kind, s, start, *pair.second);
    });
    Comparison comparison;
    for (size_t i = 0; i < answers.size(); ++i) {
        // Answers of nothing, "" and "x" give two compared pairs and one line.
        comparison.numCompared += answers[i].has_value();
        if (answers[i] && !answers[i]->empty())
            comparison.lines.push_back(fitting[i].getName() + ": " + *answers[i]);
    }
    return comparison;
}
