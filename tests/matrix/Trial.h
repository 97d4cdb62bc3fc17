// Applies one operation to one scene, and checks the result against plain geometry: the treated elements must be at the
// expected position with the same solids, materials and values, and everything else must be unchanged.
#pragma once

#include "Scene.h"
#include "tests/support/Look.h"

// The state of a scene before an operation.
struct Start {
    Looks looks;
    std::set<ElementId> subject;          // the treated elements, and everything deleted with them
    std::map<ElementId, double> volumes;  // the volume it adds to its hosts and neighbours; negative for an opening
    std::string flaw;                     // set if regenerating the scene changes it
};
Start measure(Scene& scene);

class Trial {
public:
    Trial(Scene& scene, const Start& start) : scene(scene), m_start(start) {}

    Scene& scene;
    const Looks& before() const { return m_start.looks; }
    const std::set<ElementId>& subject() const { return m_start.subject; }
    const std::string& flaw() const { return m_start.flaw; }
    XYZ middle() const;                      // of the subject
    std::set<ElementId> everything() const;  // except for the bystanders

    // Changes the scene's project or another one. False if the change was refused, which ends the trial.
    template <class Work>
    bool change(const Work& work, ADocument* in = nullptr) {
        Err err = Err_Success;
        const int refused = ::change(in ? *in : scene.doc, [&] { err = work(); });
        m_postedMessages += told();
        m_named.insert(toldAbout().begin(), toldAbout().end());
        if (!refused && err)
            m_postedMessages += " [answers " + std::to_string(err) + "]";
        m_isRefused = refused || err;
        return !m_isRefused;
    }

    // Checks that `ids` were moved by `way`, that there are copies of them at the other transforms, and that nothing
    // else has changed.
    void expect(const std::set<ElementId>& ids, const Trf& way, const std::vector<Trf>& waysOfCopies = {});
    void expectMoved(const std::set<ElementId>& ids, const Trf& way) { expect(ids, way); }
    void expectCopies(const std::set<ElementId>& ids, const std::vector<Trf>& ways) { expect(ids, Trf(), ways); }
    // Checks that everything has a copy, and that `ids` have moved in the original and in the copy.
    void expectMovedCopies(const std::set<ElementId>& ids, const Trf& way, const Trf& there);
    // Checks that `other` contains copies of everything, and nothing else.
    void expectCopiesIn(const ADocument& other, const std::vector<Trf>& ways, bool withBystanders = false);
    void expectAsBefore() { expectMoved({}, Trf()); }
    // Checks undo and redo, and the saved file before and after regenerating it.
    void expectLasting(ADocument* in = nullptr);
    void goUpstairs() { m_isUpstairs = true; }   // copies belong to the next level
    void stayOnBase() { m_staysOnBase = true; }  // copies have the same base as their originals
    void ignore(const std::set<std::string>& params) { m_ignored = params; }  // the values of these parameters
    void complain(const std::string& text, ElementId about = ElementId()) {
        m_faults.push_back(text);
        m_isUserWarned &= m_named.contains(about) || m_named.contains(scene.findHolder(about));
    }

    const std::vector<std::string>& getFaults() const { return m_faults; }
    const std::string& getPostedMessages() const { return m_postedMessages; }  // the messages shown to the user
    bool isUserWarned() const { return m_isUserWarned; }  // the messages name every element that is wrong
    bool isRefused() const { return m_isRefused; }
    bool isUpstairs() const { return m_isUpstairs; }
    bool staysOnBase() const { return m_staysOnBase; }
    const Trf& getAppliedTransform(bool ofCopies) const {
        return ofCopies ? m_transformOfCopies : m_transformOfOriginals;
    }
    const std::map<ElementId, ElementId>& getCopies() const { return m_copies; }  // the first copy of each element

private:
    using Places = std::vector<std::pair<ElementId, Trf>>;  // of copies: the original, and the transform from it

    bool isLeftOut(const std::string& param) const;  // whether the operation naturally changes this value
    void compare(const Look& is, const Look& should, const std::string& what);
    void compareOriginals(const Looks& now, const std::set<ElementId>& ids, const Trf& way, int copies);
    void compareCopies(const Looks& now, const Places& places, bool isElsewhere = false, bool areMoved = false);
    Look move(const Look& look, const Trf& way);

    const Start& m_start;
    std::vector<std::string> m_faults;
    std::string m_postedMessages;
    std::set<ElementId> m_named;  // by these messages
    bool m_isUserWarned = true;
    std::set<std::string> m_ignored;
    Trf m_transformOfOriginals, m_transformOfCopies;
    std::map<ElementId, ElementId> m_copies;
    Trf m_way;  // the transform currently being checked
    bool m_isUpstairs = false;
    bool m_staysOnBase = false;
    bool m_isRefused = false;
};
