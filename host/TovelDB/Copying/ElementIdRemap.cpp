// Walks the stored fields of an object with visitors, each of which handles the fields of one
// type: ids to change, ids to collect, or document pointers. The functions that change ids all go
// through changeIds and differ only in the rule that gives the new id. A visitor returns whether
// it changed the value, and from this the functions tell their callers whether the object was
// modified. A null object is accepted wherever a pointer is taken, and counts as unchanged.
#define A_SOURCE "Elem\\ElementIdRemap"
#include "TovelDB/Copying/ElementIdRemap.h"

#include "Ostrel/DbgWarn.h"
#include "Ostrel/ObjectVisitor.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"

namespace {

// Replaces every non-negative id with the result of a function.
template <class F>
class IdChanger : public SpecificFieldTypeVisitor<ElementId> {
public:
    explicit IdChanger(F newId) : m_newId(std::move(newId)) {}
    bool visitValue(ElementId& id) override {
        // Negative ids stop here, so no rule passed to changeIds has to handle them, and none can
        // be reported as unmapped or lost.
        if (id.getInt() < 0)
            return false;
        const ElementId newId = m_newId(id);
        const bool isChanged = newId != id;
        id = newId;
        return isChanged;
    }

private:
    F m_newId;
};

class IdCollector : public SpecificFieldTypeVisitor<ElementId> {
public:
    explicit IdCollector(kvo::Set<ElementId>* ids) : m_ids(ids) {}
    bool visitValue(ElementId& id) override {
        m_ids->insert(id);
        // Nothing is modified, although the visitor gets the id by reference.
        return false;
    }

private:
    kvo::Set<ElementId>* m_ids;
};

class DocumentPointerChanger : public SpecificFieldTypeVisitor<ADocument*> {
public:
    DocumentPointerChanger(const ADocument* from, ADocument* to) : m_from(from), m_to(to) {}
    bool visitValue(ADocument*& doc) override {
        if (doc != m_from)
            return false;
        doc = m_to;
        return true;
    }

private:
    const ADocument* m_from;
    ADocument* m_to;
};

template <class F>
bool changeIds(AObject* object, F newId) {
    IdChanger<F> changer(std::move(newId));
    return object && visitModelInMemory(*object, changer);
}

}  // namespace

bool remapElementIds(Element* element, const kvo::Map<ElementId, ElementId>& map, bool) {
    // Four arguments select the overload for objects below, with no set for unmapped ids.
    return remapElementIds(element, nullptr, map, nullptr);
}

bool remapElementIds(AObject* object, const ARuntimeClass*, const kvo::Map<ElementId, ElementId>& map,
                     kvo::Set<ElementId>* unmapped) {
    return changeIds(object, [&](ElementId id) {
        auto it = map.find(id);
        if (it != map.end())
            return it->second;
        if (unmapped)
            unmapped->insert(id);
        return id;
    });
}

bool remapElementIdsStrict(AObject* object, const ARuntimeClass*, const kvo::Map<ElementId, ElementId>& map,
                           const ElementIdRemapperStrictOptions& options) {
    // A set, so an id that is stored in several fields is named once in the warning.
    kvo::Set<ElementId> lost;
    const bool isChanged = changeIds(object, [&](ElementId id) {
        // The map comes first: an id that is both mapped and ignored is still replaced.
        if (auto it = map.find(id); it != map.end())
            return it->second;
        if (options.isIgnored(id))
            return id;
        lost.insert(id);
        // This is -1 unless the options set another id.
        return options.getSignatureId();
    });
    if (!lost.empty()) {
        constexpr int kSeverity = 5;
        // With the debug string "Paste" and the lost ids 12 and 40, the text is "Paste: no
        // counterpart for" followed by both numbers.
        AString text = options.getDbgString() + ": no counterpart for";
        for (ElementId id : lost)
            text += AString::format(" %d", id.getInt());
        dbgWarn(__LINE__, A_SOURCE, text, "", "", kSeverity);
    }
    return isChanged;
}

void remapDocumentPointers(AObject* object, const ARuntimeClass*, const ADocument* from, ADocument* to) {
    DocumentPointerChanger changer(from, to);
    if (object)
        visitModelInMemory(*object, changer);
}

void collectElementIds(const AObject& object, kvo::Set<ElementId>* ids, const void*) {
    IdCollector collector(ids);
    visitModelInMemory(object, collector);
}

bool invalidateElementIds(AObject* object, const ARuntimeClass*, const kvo::Closure1<ElementId, bool>& isDoomed) {
    // The predicate is asked only about non-negative ids, so references to built-in elements
    // survive. If it selects 7, a field with 7 becomes -1 and one with 8 stays.
    return changeIds(object, [&](ElementId id) { return isDoomed(id) ? ElementId() : id; });
}
