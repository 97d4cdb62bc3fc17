/*
 * Checks what an operation has done to a scene. measure records the looks beforehand and finds
 * out, by deleting the treated elements and undoing that, what belongs to them and how much volume
 * they give to or take from others. The expect methods measure again, compare the originals with
 * their moved or unmoved looks, and match each expected copy with the nearest one of its kind.
 * Deviations are collected as complaints, so one check can report several. The comparisons share
 * m_way, which move sets and isLeftOut reads.
 */
#include "Trial.h"

#include "Ostrel/ObjectText.h"

namespace {

// The largest distance that still counts as equal. It also limits differences in volume, where
// compare scales it for large solids.
constexpr double kNear = 1e-3;

using Text = std::map<ElementId, std::string>;

// Each bounding box is cut from its key up to the comma after "m_bboxKnown":
// {"a":1,"m_bbox":[0,1],"m_bboxKnown":true,"b":2} becomes {"a":1,,"b":2}. That need not be
// readable again, as both sides of a comparison are cut alike.
Text textOf(const ADocument& doc) {
    Text text;
    ObjectWriter writer;
    for (ElementId id : doc.getAllElementIds()) {
        std::string one(writer.write(*doc.getElement(id)));
        // Ignore bounding boxes: they are calculated on demand, then stored.
        for (size_t at = 0; (at = one.find("\"m_bbox\":[", at)) != std::string::npos;)
            one.erase(at, one.find(',', one.find("\"m_bboxKnown\":", at)) - at);
        text[id] = one;
    }
    return text;
}
// Reports only the first difference, in the order of the ids, or an empty string if there is none.
std::string differenceOf(const Text& expected, const Text& found) {
    for (const auto& [id, text] : expected) {
        const auto other = found.find(id);
        const std::string name = text.substr(0, text.find(','));
        if (other == found.end())
            return name + " is gone";
        if (other->second == text)
            continue;
        size_t at =
            std::mismatch(text.begin(), text.end(), other->second.begin(), other->second.end()).first - text.begin();
        // Shows up to 40 characters before the first difference: one at 100 gives the text from 60
        // to 180, one at 30 gives it from the beginning.
        at = at > 40 ? at - 40 : 0;
        return name + " is " + other->second.substr(at, 120) + " not " + text.substr(at, 120);
    }
    // Everything expected was found by now, so another size can only come from additional
    // elements.
    return expected.size() == found.size() ? "" : "something is new";
}

// The name of the level one storey up, in a value of an element copied to the next storey.
std::string nameUpstairs(std::string value) {
    // Begins below the topmost storey, which has no next one and keeps its name. With three
    // storeys, the second is looked for first and then the first. Returning after one replacement
    // keeps a name from being raised twice.
    for (int i = std::size(Scene::kStoreys) - 1; i-- > 0;)
        if (const size_t at = value.find(Scene::kStoreys[i]); at != std::string::npos)
            return value.replace(at, std::string(Scene::kStoreys[i]).size(), Scene::kStoreys[i + 1]);
    return value;
}

}  // namespace

Start measure(Scene& scene) {
    ADocument& doc = scene.doc;
    DocTransactions& transactions = doc.getTransactions();
    // Without this, the undoing below would go on past the deletion and take back the drawing too.
    transactions.clearHistory();
    const auto undo = [&] {
        while (transactions.undo())
            continue;
    };
    Start start;
    start.looks = measureLooks(doc);
    std::set<ElementId> treated = scene.subject;
    treated.insert(scene.members.begin(), scene.members.end());
    change(doc, [&] { doc.deleteElementsAndChildren(Arr<ElementId>(treated.begin(), treated.end())); });
    const Looks without = measureLooks(doc);
    undo();
    // What disappears with the treated elements is part of the subject. What stays but changes its
    // volume is a host or neighbour: a wall of 9.5 with its door and 10 without it gets a share of
    // -0.5.
    for (const auto& [id, look] : start.looks) {
        const auto other = without.find(id);
        if (other == without.end())
            start.subject.insert(id);
        else if (const double share = look.shape.volume - other->second.shape.volume; std::abs(share) > 1e-6)
            start.volumes[id] = share;
    }
    // Touches everything without changing anything. If the looks differ afterwards, the scene
    // itself is not stable, and expectLasting then skips computing it anew.
    const bool isRefused = change(doc, [&] { markAllAtomsTouched(&doc); });
    start.flaw = isRefused ? told() : differenceOf(start.looks, measureLooks(doc));
    undo();
    // Undoing in a trial must end here, and messages from the two changes above must not be taken
    // for those of the operation.
    transactions.clearHistory();
    ReportSinks::clear();
    return start;
}

// The element with the lowest id stands for the whole subject. The fixed point serves scenes
// without one.
XYZ Trial::middle() const { return subject().empty() ? XYZ(5, 5, 0) : before().at(*subject().begin()).shape.middle(); }

std::set<ElementId> Trial::everything() const {
    std::set<ElementId> ids;
    for (const auto& [id, look] : m_start.looks)
        if (!scene.bystanders.count(id))
            ids.insert(id);
    return ids;
}

bool Trial::isLeftOut(const std::string& param) const {
    static const std::set<std::string> ofHeight = {"Structural Elevation At Bottom", "Structural Elevation At Top"};
    static const std::set<std::string> ofSides = {"Structural Bend Dir Angle", "Y Justification", "Y Offset Value",
                                                  "Flexible Instance Flip"};
    // Depends on the transform that move stored last. A shift by (0, 0, 3) leaves out the
    // elevations, and a mirroring, whose determinant is negative, leaves out the values that
    // depend on the side.
    return m_ignored.count(param) || (m_way.getOrigin().z != 0 && ofHeight.count(param)) ||
           (m_way.det() < 0 && ofSides.count(param));
}

void Trial::compare(const Look& is, const Look& should, const std::string& what) {
    const double off = is.shape.distanceTo(should.shape), volume = is.shape.volume, wanted = should.shape.volume;
    if (off > kNear)
        complain(what + " is " + say(off) + " off, in the middle at " + say(is.shape.middle()) + " not " +
                     say(should.shape.middle()),
                 is.id);
    // Relative above a volume of 1 and absolute below: 50 may be off by 0.05, and 0.2 by 0.001.
    if (std::abs(volume - wanted) > kNear * std::max(1.0, wanted))
        complain(what + " has a volume of " + say(volume) + " not " + say(wanted), is.id);
    if (is.shape.text != should.shape.text)
        complain(what + " says " + is.shape.text + " not " + should.shape.text, is.id);
    if (is.shape.materials != should.shape.materials)
        complain(what + " is of another material", is.id);
    // Goes through the expected values only, so an additional value is no fault.
    for (const auto& [name, value] : should.values) {
        const auto found = is.values.find(name);
        if (!isLeftOut(name) && (found == is.values.end() || found->second != value))
            complain(what + " has \"" + name + "\" " + (found == is.values.end() ? "no more" : found->second) +
                         " not " + value,
                     is.id);
    }
    if (!is.host.starts_with(should.host))  // copies of in-place components have numbers
        complain(what + " stands on " + is.host + " not " + should.host, is.id);
}

// Besides returning the moved look, this stores the transform for isLeftOut. Each look must
// therefore pass through here just before it is compared, even with an identity transform.
Look Trial::move(const Look& look, const Trf& way) {
    Look there = look;
    there.shape = look.shape.moved(way);
    m_way = way;
    return there;
}

// The volume that the subject adds to its hosts, or cuts out of them, counts once per copy.
void Trial::compareOriginals(const Looks& now, const std::set<ElementId>& ids, const Trf& way, int copies) {
    // Elements that are new are not noticed here; compareCopies finds them.
    for (const auto& [id, look] : m_start.looks) {
        const auto found = now.find(id);
        const auto share = m_start.volumes.find(id);
        if (found == now.end()) {
            complain(look.kind + " is gone", id);
        } else if (ids.count(id) || share == m_start.volumes.end()) {
            compare(found->second, move(look, ids.count(id) ? way : Trf()), look.kind);
        } else {
            // Only the volume of such a host is checked, since its solid changes with every copy.
            // A wall of 9.5 with a share of -0.5 must have 8.5 after two copies.
            const double volume = found->second.shape.volume, wanted = look.shape.volume + copies * share->second;
            if (std::abs(volume - wanted) > kNear)
                complain("the host, " + look.kind + ", has a volume of " + say(volume) + " not " + say(wanted), id);
        }
    }
}

void Trial::compareCopies(const Looks& now, const Places& places, bool isElsewhere, bool areMoved) {
    std::vector<const Look*> copies;
    // In the same document a copy is whatever was not there before. In another one everything
    // counts, since its ids have nothing to do with those of the scene.
    for (const auto& [id, look] : now)
        if (isElsewhere || !m_start.looks.count(id))
            copies.push_back(&look);
    for (const auto& [id, way] : places) {
        const auto old = m_start.looks.find(id);
        if (old == m_start.looks.end())
            continue;
        Look wanted = move(old->second, way);
        if (isElsewhere)  // the other document doesn't have them
            for (const char* name : {"Phase Created", "Phase Demolished", "Design Option"})
                wanted.values.erase(name);
        if (m_isUpstairs) {
            wanted.host = nameUpstairs(wanted.host);
            for (auto& [name, value] : wanted.values)
                value = nameUpstairs(value);
        }
        // Takes the nearest copy of the same kind, however far away it is, so that a misplaced one
        // is reported with its distance and not as missing.
        double nearest = 1e9;
        auto best = copies.end();
        for (auto it = copies.begin(); it != copies.end(); ++it)
            if ((*it)->kind == wanted.kind)
                if (const double off = (*it)->shape.distanceTo(wanted.shape); off < nearest)
                    nearest = off, best = it;
        if (best == copies.end()) {
            complain("there is no copy of " + wanted.kind + " at " + say(wanted.shape.middle()));
            continue;
        }
        // Succeeds only for the first copy of each element, so later copies change neither the map
        // nor the transform that goes with it.
        if (!isElsewhere && m_copies.emplace(id, (*best)->id).second)
            m_transformOfCopies = way;
        if (areMoved && m_start.volumes.count(id))  // its openings are elsewhere
            wanted.shape.points = (*best)->shape.points;
        compare(**best, wanted, "the copy of " + wanted.kind);
        // Each copy can serve only one place. Two copies on the same spot thus leave one over,
        // which is reported below.
        copies.erase(best);
    }
    for (const Look* look : copies)
        complain("there is one more " + look->kind + " at " + say(look->shape.middle()));
}

void Trial::expect(const std::set<ElementId>& ids, const Trf& way, const std::vector<Trf>& waysOfCopies) {
    const Looks now = measureLooks(scene.doc);
    m_transformOfOriginals = way;
    // The shares were measured for the subject as a whole, so they are only counted if exactly the
    // subject was copied.
    compareOriginals(now, ids, way, ids == subject() ? waysOfCopies.size() : 0);
    Places places;
    for (const Trf& there : waysOfCopies)
        for (const ElementId id : ids)
            places.push_back({id, there});
    // Needed even without expected copies, because it then reports every new element.
    compareCopies(now, places);
}

void Trial::expectMovedCopies(const std::set<ElementId>& ids, const Trf& way, const Trf& there) {
    const Looks now = measureLooks(scene.doc);
    // Zero copies, because the hosts are copied as well and the copied openings belong to the
    // copied hosts.
    compareOriginals(now, ids, way, 0);
    Places places;
    for (const ElementId id : everything())
        places.push_back({id, ids.count(id) ? there * way : there});
    compareCopies(now, places, false, true);
}

// Only the other document is examined. Whether the scene has stayed the same needs a check of its
// own.
void Trial::expectCopiesIn(const ADocument& other, const std::vector<Trf>& ways, bool withBystanders) {
    Places places;
    for (const Trf& way : ways)
        for (const auto& [id, look] : m_start.looks)
            if (withBystanders || !scene.bystanders.count(id))
                places.push_back({id, way});
    compareCopies(measureLooks(other), places, true);
}

void Trial::expectLasting(ADocument* in) {
    ADocument& doc = in ? *in : scene.doc;
    // Text and looks are taken before saving, as the reference for the reopened file and for the
    // state after redoing.
    const Text text = textOf(doc);
    const Looks looks = measureLooks(doc);
    const TempFile file;
    if (DocumentFile::saveAs(&doc, file.path))
        return complain("it can't be saved");
    const DocumentFile::OpenResult opened = DocumentFile::open(file.path);
    if (!opened.document)
        return complain(std::string("it can't be opened: ") + opened.message.c_str());
    if (const std::string difference = differenceOf(looks, measureLooks(*opened.document)); !difference.empty())
        complain("opened again, " + difference);
    // If regenerating already changed the scene before the operation, a difference here would say
    // nothing about the operation.
    if (flaw().empty()) {
        if (::change(*opened.document, [&] { markAllAtomsTouched(opened.document.get()); }))
            complain("it can't be computed anew: " + told());
        else if (const std::string anew = differenceOf(looks, measureLooks(*opened.document)); !anew.empty())
            complain("computed anew, " + anew);
    }
    // The recorded start describes the scene's own document, so undoing another one could not be
    // compared with it.
    if (in)
        return;
    // Counted so that exactly as many steps are redone. The undoing ends at the recorded start,
    // because measure cleared the history there.
    int steps = 0;
    while (doc.getTransactions().undo())
        ++steps;
    if (const std::string difference = differenceOf(m_start.looks, measureLooks(doc)); !difference.empty())
        complain("undone, " + difference);
    while (steps-- > 0)
        doc.getTransactions().redo();
    // Compares the written objects and not just their looks, so redoing must also restore data
    // that cannot be seen in the geometry.
    if (const std::string difference = differenceOf(text, textOf(doc)); !difference.empty())
        complain("done again, " + difference);
}
