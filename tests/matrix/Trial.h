// One way to treat one scene, and what plain geometry says about it: what was treated is where the way leads, with the
// same solids, materials and values; all else is as it was.
#pragma once

#include "Look.h"
#include "Scene.h"

// How a scene is before it is treated.
struct Start {
    Looks looks;
    std::set<ElementId> subject;          // what is treated, with all that goes when it goes
    std::map<ElementId, double> volumes;  // that it adds to its hosts and neighbours: less than 0 for a hole
    std::string flaw;                     // it is not the same when it is computed again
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

    // In the scene's project, or in another one. False, and the trial is over, when it was refused.
    template <class Work>
    bool change(const Work& work, ADocument* in = nullptr) {
        Err err = Err_Success;
        const int refused = ::change(in ? *in : scene.doc, [&] { err = work(); });
        if (!told().empty())
            m_told += told();
        if (!refused && err)
            m_told += " [answers " + std::to_string(err) + "]";
        m_isRefused = refused || err;
        return !m_isRefused;
    }

    // The ids have gone this way, there are copies of them on the others, and nothing else has changed.
    void expect(const std::set<ElementId>& ids, const Trf& way, const std::vector<Trf>& waysOfCopies = {});
    void expectMoved(const std::set<ElementId>& ids, const Trf& way) { expect(ids, way); }
    void expectCopies(const std::set<ElementId>& ids, const std::vector<Trf>& ways) { expect(ids, Trf(), ways); }
    // Everything has a copy there; these have moved, and their copies likewise.
    void expectMovedCopies(const std::set<ElementId>& ids, const Trf& way, const Trf& there);
    // Of everything, and nothing else.
    void expectCopiesIn(const ADocument& other, const std::vector<Trf>& ways, bool withBystanders = false);
    void expectAsBefore() { expectMoved({}, Trf()); }
    // Undo and redo, the file, and the same computed again.
    void expectLasting(ADocument* in = nullptr);
    void goUpstairs() { m_isUpstairs = true; }   // copies belong to the next level
    void stayOnBase() { m_staysOnBase = true; }  // copies stand on the one of their originals
    void ignore(const std::set<std::string>& params) { m_ignored = params; }  // their values
    void complain(const std::string& text) { m_faults.push_back(text); }

    const std::vector<std::string>& getFaults() const { return m_faults; }
    const std::string& getTold() const { return m_told; }  // the messages that a user gets
    bool isRefused() const { return m_isRefused; }
    bool isUpstairs() const { return m_isUpstairs; }
    bool staysOnBase() const { return m_staysOnBase; }
    const Trf& getWay(bool ofCopies) const { return ofCopies ? m_wayOfCopies : m_wayOfOriginals; }
    const std::map<ElementId, ElementId>& getCopies() const { return m_copies; }  // the first of each

private:
    using Places = std::vector<std::pair<ElementId, Trf>>;  // of copies: the original, and the way from it

    bool isLeftOut(const std::string& param) const;  // the way changes it by its nature
    void compare(const Look& is, const Look& should, const std::string& what);
    void compareOriginals(const Looks& now, const std::set<ElementId>& ids, const Trf& way, int copies);
    void compareCopies(const Looks& now, const Places& places, bool isElsewhere = false, bool areMoved = false);
    Look move(const Look& look, const Trf& way);

    const Start& m_start;
    std::vector<std::string> m_faults;
    std::string m_told;
    std::set<std::string> m_ignored;
    Trf m_wayOfOriginals, m_wayOfCopies;
    std::map<ElementId, ElementId> m_copies;
    Trf m_way;  // on which is what is compared now
    bool m_isUpstairs = false;
    bool m_staysOnBase = false;
    bool m_isRefused = false;
};
