// Copied elements that can be pasted any number of times. Contains copies of the elements at the time of copying, of
// everything that depends on them, and of some of their parents.
//
// Types are copied in case the target lacks them. Parents named by the elements' paste helpers, such as the wall of a
// door, are copied as placeholders ("dummies"): elements that aren't part of the model and are replaced after pasting.
// All other parents, especially levels and views, must exist in the target; a cutting environment looks for them.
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

    // Elements that can't be copied are skipped; `messages`, which may be null, gives the reasons.
    ElementCutting(ADocument* doc, const IdSet& ids, const ElementCuttingOptions& options = {},
                   CuttingEnvOptionsOut* messages = nullptr);
    ~ElementCutting() override;

    ADocument* getDocument() const { return m_source.get(); }  // the source; null if it was closed
    const IdSet& cutRequest() const { return m_request; }
    const IdSet& cutElements() const { return m_elements; }   // the request, what belongs to it, and the cut parents
    const IdSet& roots() const { return m_roots; }            // requested elements that don't depend on others
    const IdSet& cutParents() const { return m_cutParents; }  // parents that had to be copied
    const IdSet& totalParents() const { return m_parents; }   // parents that the target must have or replace
    const IdSet& origTotalParents() const { return m_origParents; }  // the same at the first cut
    const IdSet& specificDBViewIds() const { return m_viewIds; }     // views that requested elements belong to
    void widen(const IdSet& ids);                                    // adds elements to the request

    // A copy by the id of its original. Copies are in no document.
    const Element* getCopy(ElementId id) const;
    int getNumElementCopies() const { return static_cast<int>(m_copies.size()); }
    const kvo::Map<ElementId, Owner<ElementAndGRep>>& getElementCopies() const { return m_copies; }

    // ---- Pasting ------------------------------------------------------------------------------------------------
    // Adds the copies at the positions of their originals, and notifies each of them. `newIds` receives the pairs of
    // original and copy. If `parents` has no mapping for a parent, the copies refer to the same element when pasting
    // into the same document, and drop the reference otherwise. Fails if an element requires the missing parent. All or
    // nothing.
    Err pasteInto(ADocument* destination, ElementId viewId, const ParentMappingForPaste& parents,
                  const CopyPasteOptions& options, IdMap* newIds, const PreservationFlags& flags = PreservationFlags());
    // The current elements of the last paste, and those that are still placeholders.
    IdSet pastedElements() const;
    IdSet pastedTotalParentSet() const;
    const IdMap& getPastedToOriginalMap() const { return m_pastedToOriginal; }

    static bool isDummy(const ADocument* doc, ElementId id);
    static bool isDummyParent(const ADocument* doc, ElementId id) { return isDummy(doc, id); }
    // Turns required placeholders into ordinary elements; the second version includes the placeholders that these
    // require.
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
    long m_numTouches = 0;  // of the source at the time of cutting

    WeakPointer<ADocument> m_destination;
    IdMap m_pastedToOriginal;
    IdSet m_pastedParents;  // pasted as placeholders
};

// Adds elements hosted by copied elements, such as openings and inserts, unless they also need something that isn't
// copied. Dimensions, tags and monitoring elements are not included.
void addHostedElements(const ADocument& doc, kvo::Set<ElementId>* copied);
