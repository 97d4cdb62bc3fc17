// What was copied, to be pasted once or many times: copies of the elements as they were then, with what cannot do
// without them, and what they depend on.
//
// Of their parents, types come along when the target lacks them. Those that the elements' paste helpers name, such as
// the wall of a door, come along as placeholders ("dummies"): elements that are no part of the model, and stand there
// until the copies have found others. Everything else, levels and views above all, the target must have; a cutting
// environment looks for it.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/WeakPointer.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Pasting/PasteArguments.h"

class ADocument;
class ADumpContext;
class Element;
class ElementAndGRep;
class ParentMappingForPaste;

class ElementCutting : public ReferenceableClass {
public:
    using IdSet = kvo::Set<ElementId>;
    using IdMap = kvo::Map<ElementId, ElementId>;

    // Elements that refuse to be copied are left out; the messages (may be null) say why.
    ElementCutting(ADocument* doc, const IdSet& ids, const ElementCuttingOptions& options = {},
                   CuttingEnvOptionsOut* messages = nullptr);
    ~ElementCutting() override;

    ADocument* getDocument() const { return m_source.get(); }  // from which they come; null when that is closed
    const IdSet& cutRequest() const { return m_request; }
    const IdSet& cutElements() const { return m_elements; }   // the request, what belongs to it, and the cut parents
    const IdSet& roots() const { return m_roots; }            // of the request, what belongs to nothing else there
    const IdSet& cutParents() const { return m_cutParents; }  // which came along because the others need them
    const IdSet& totalParents() const { return m_parents; }   // which the target must have or replace
    const IdSet& origTotalParents() const { return m_origParents; }  // the same as first cut
    const IdSet& specificDBViewIds() const { return m_viewIds; }     // to which elements of the request belong
    void widen(const IdSet& ids);                                    // these belong to the request from now on

    // The copies, by the ids of their originals. They are in no document.
    const Element* getCopy(ElementId id) const;
    int getNumElementCopies() const { return static_cast<int>(m_copies.size()); }
    const kvo::Map<ElementId, Owner<ElementAndGRep>>& getElementCopies() const { return m_copies; }

    // ---- Pasting ------------------------------------------------------------------------------------------------
    // Adds new elements where the old ones stood, entered with their originals in the map, and tells each of them. What
    // the mapping lacks is the same element in the same document, and forgotten in another. Fails when something cannot
    // live there without it. All or nothing.
    Err pasteInto(ADocument* destination, ElementId viewId, const ParentMappingForPaste& parents,
                  const CopyPasteOptions& options, IdMap* newIds, const PreservationFlags& flags = PreservationFlags());
    // Of the last paste, as they are now: the new elements, and those of them that are still placeholders.
    IdSet pastedElements() const;
    IdSet pastedTotalParentSet() const;
    const IdMap& getPastedToOriginalMap() const { return m_pastedToOriginal; }

    static bool isDummy(const ADocument* doc, ElementId id);
    static bool isDummyParent(const ADocument* doc, ElementId id) { return isDummy(doc, id); }
    // Placeholders that are needed become elements like all others, in the second case with those that they need.
    Err bringDummyParentsToLife(ADocument* doc, const IdSet& ids);
    Err bringAllNecessaryDummyParentsToLifeInternal(ADocument* doc, const IdSet& ids);

    void dumpTemporaries(ADumpContext& out) const;

private:
    void cut(const IdSet& ids);
    void collectParents();

    WeakPointer<ADocument> m_source;
    ElementCuttingOptions m_options;
    CuttingEnvOptionsOut* m_messages;
    IdSet m_request, m_elements, m_roots, m_cutParents, m_retainedParents, m_parents, m_origParents, m_viewIds;
    kvo::Map<ElementId, Owner<ElementAndGRep>> m_copies;
    long m_numTouches = 0;  // of the source, up to the cut

    WeakPointer<ADocument> m_destination;
    IdMap m_pastedToOriginal;
    IdSet m_pastedParents;  // which came as placeholders
};

// What stands in hosts that are copied, such as openings and inserts, comes along when nothing else keeps it back. Who
// measures, describes or watches them does not.
void addWhatStandsInHosts(const ADocument& doc, kvo::Set<ElementId>* copied);
