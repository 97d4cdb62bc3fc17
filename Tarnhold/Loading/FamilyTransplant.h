// Loads a family without a separate document: all elements of the family document are moved to the host document.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/GUIDvalue.h"
#include "Ostrel/Kvo.h"

#include <vector>

class ADocument;
class ARuntimeClass;
class Element;
class Family;

// Determines whether an element belongs to the host document as a whole, or to the family. This must be called while
// the element is still in its original document.
struct ProjectWideContext {
    ProjectWideContext(const ADocument* familyDoc, const kvo::Set<ElementId>& sharedFamilyIds,
                       const AString& familyName);

    const std::vector<const ARuntimeClass*> m_kinds;  // always project-wide
    kvo::Set<ElementId> m_subcategoryIds;
    const kvo::Set<ElementId>& m_sharedFamilyIds;  // with their types and members
    const AString m_familyName;                    // for types named after their family
};
// `isSharedFamilyRelated`, which may be null, is set if the element belongs to a shared nested family.
bool isProjectWideElement(const ProjectWideContext& context, Element* element, bool* isSharedFamilyRelated = nullptr);

// Leaves the family document empty, and returns the family, which is now loaded in the host. `numElements` receives the
// number of ids used in the host, starting with the family's.
Family* transplantFamily(ADocument* host, const GUIDvalue& version, Family* incoming, ADocument* familyDoc,
                         const kvo::Set<ElementId>& sharedFamilyIds, int* numElements, const AString& familyName);

// The version of a document, which is its last completed episode.
GUIDvalue getLatestFinishedEpisodeGUID(const ADocument* doc);
