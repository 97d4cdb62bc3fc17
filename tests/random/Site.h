// The document that a random trial draws and changes, and a folder for its families.
#pragma once

#include "Kernova/Drawing.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Transactions/Transaction.h"
#include "tests/support/TempFile.h"

#include <functional>
#include <map>
#include <random>
#include <set>
#include <string>
#include <type_traits>
#include <vector>

struct PasteOptions;

class Dice {
public:
    explicit Dice(int seed) : m_engine(static_cast<unsigned>(seed)) {}
    int roll(int sides) { return static_cast<int>(m_engine() % sides); }  // from 0
    bool flip() { return roll(2); }
    template <class Things>
    const auto& pick(const Things& things) {
        return things[roll(static_cast<int>(std::size(things)))];
    }

private:
    std::mt19937 m_engine;
};

// Something that users were told.
struct Message {
    std::string name;  // of its text in resources/, or "refused"
    std::string text;
    std::set<ElementId> elements;  // that it names
};
using Messages = std::vector<Message>;
std::string join(const Messages& messages);
std::set<ElementId> getElements(const Messages& messages);

struct Site {
    TempFile files;
    Owner<ADocument> doc{new ADocument};
    std::map<std::string, ElementId> ids;  // of what the trial has drawn, by names of its own choice
    std::map<std::string, int> indices;    // of group members, by names that are the same in all groups

    AString pathOf(const std::string& name) const { return (files.folder + "/" + name).c_str(); }
    template <class T = Element>
    T* get(const std::string& name) const {
        const auto found = ids.find(name);
        return found == ids.end() ? nullptr : doc->getElementAs<T>(found->second);
    }
    void note(const std::string& name, const Element* element) {
        if (element)
            ids[name] = element->getId();
    }

    void noteId(const std::string& name, ElementId id);
    // Notes what a part is copied to. The names of its elements begin with its own and a slash.
    void noteCopies(const std::string& from, const std::string& to,
                    const std::function<ElementId(ElementId)>& findCopy);

    // Runs `work` in one transaction, in the site's document or another one. False if it was refused. If `work` returns
    // an error, everything is rolled back.
    template <class Work>
    bool change(const Work& work, ADocument* in = nullptr) {
        ADocument* changed = in ? in : doc.get();
        AString reason;
        Err err = Err_Success;
        {
            Transaction transaction({"Random", __LINE__}, changed, "Change");
            if constexpr (std::is_void_v<decltype(work())>)
                work();
            else
                err = work();
            if (!err)
                err = transaction.commit(&reason);
        }
        noteMessages(*changed, err ? "refused: " + std::string(reason.c_str()) : "");
        return !err;
    }
    // Runs `work` with the group open, so that all groups of its type change. Without a group, it just runs it.
    template <class Work>
    Err changeInGroup(ElementId group, const Work& work) const {
        openGroup(group);
        const Err err = work(), ofGroup = closeGroup(group);
        return err ? err : ofGroup;
    }
    Messages takeMessages() { return std::exchange(m_messages, {}); }  // since the last call
    // Reports that a call failed which should have worked. This ends the trial as a fault.
    void fail(const std::string& what) { m_fault += what + "\n"; }
    void expect(Err err, const char* what);
    std::string takeFault() { return std::exchange(m_fault, {}); }
    bool reopen();  // saves the document and opens it again; false if that fails

private:
    void openGroup(ElementId group) const;
    Err closeGroup(ElementId group) const;
    void noteMessages(ADocument& changed, const std::string& refusal);
    Messages m_messages;
    std::string m_fault;
};

// Pastes elements into another project or the same one. `copies` receives their copies and those of their members.
Err paste(ADocument* from, ADocument* to, const std::vector<ElementId>& ids, const PasteOptions& options,
          std::map<ElementId, ElementId>* copies);
