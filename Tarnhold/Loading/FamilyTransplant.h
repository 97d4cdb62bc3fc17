// A family that gets no document of its own: all elements of its family document move into the host document.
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

// Tells what belongs to the host document as a whole from what the family owns. Asked while the element is still in the
// document that it comes from.
struct ProjectWideContext {
    ProjectWideContext(const ADocument* familyDoc, const kvo::Set<ElementId>& sharedFamilyIds,
                       const AString& familyName);

    const std::vector<const ARuntimeClass*> m_kinds;  // those that are project-wide wherever they come from
    kvo::Set<ElementId> m_subcategoryIds;
    const kvo::Set<ElementId>& m_sharedFamilyIds;  // shared nested families with their types and members
    const AString m_familyName;                    // for types that are named after their family
};
// The output, which may be null: whether the element goes with a shared nested family.
bool isProjectWideElement(const ProjectWideContext& context, Element* element, bool* isSharedFamilyRelated = nullptr);

// The family document is empty afterwards. Returns the family, now loaded in the host. The count takes the number of
// ids that were used there, the family's first.
Family* transplantFamily(ADocument* host, const GUIDvalue& version, Family* incoming, ADocument* familyDoc,
                         const kvo::Set<ElementId>& sharedFamilyIds, int* numElements, const AString& familyName);

// The version of a document: its last finished episode.
GUIDvalue getLatestFinishedEpisodeGUID(const ADocument* doc);
