// Checks whether elements can be pasted from one family into another, or between a family and a project. This is done
// before anything is pasted; the message shows the first refused element.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Transactions/FailureDefinition.h"

class ADocument;
class Element;
class ElementAndGRep;
class FamilyBase;

struct FamilyPasteFailures {
    static constexpr FailureDefinitionId NewerAndOlderKind{"C3502C89-E709-4742-88BB-5374030BE8E6"};
    static constexpr FailureDefinitionId GroupsBetweenInPlace{"FE8E4C93-C36D-451E-A621-48BBD3178FEC"};
    static constexpr FailureDefinitionId ModelAndAnnotation{"A795408D-36F8-4189-8F31-33A3C1856C69"};
    static constexpr FailureDefinitionId IntoInPlace{"06659A56-10AE-4477-8DA5-8C36F28A8343"};
    static constexpr FailureDefinitionId FlatIntoSpatial{"18172F7F-E463-4C5C-AB4F-98BE6293AC21"};
    static constexpr FailureDefinitionId SpatialIntoFlat{"B46D006F-F2C0-43B0-B611-00FC4CD98B9F"};
    static constexpr FailureDefinitionId DetailIntoProfile{"1ECF7DE3-903B-408E-9E1B-FED61D560F70"};
    static constexpr FailureDefinitionId DatumsIntoNewerKind{"6D409CDE-9AB3-4CA2-8ABE-B3DC01D0DB3E"};
    static constexpr FailureDefinitionId SlantedIntoSelfOrienting{"19F9E9D1-5FCA-4810-97F8-91B01FC1BCAC"};
};

using PastedElements = kvo::Map<ElementId, Owner<ElementAndGRep>>;  // by the ids of their originals

// The differences between the two families. When pasting from or into a project, there is only one.
struct FamilyPasteCompatibility {
    FamilyPasteCompatibility(const ADocument* from, const ADocument* to, const PastedElements& elements,
                             const FamilyBase* source, const FamilyBase* target, bool isTransfer);
    bool needsNoCheck() const;

    const ADocument* m_from;
    const ADocument* m_to;
    const PastedElements& m_elements;
    const FamilyBase* m_source;  // either may be null
    const FamilyBase* m_target;

    bool m_lacksFamily;        // one side is a project
    bool m_differsInFlatness;  // this and the next are false if a family is missing
    bool m_differsInModel;
    bool m_differsInProfile;
    bool m_isIntoInPlace;
    bool m_areNewerKind;  // both are, and the target isn't a mass
    bool m_isTransfer;    // of project standards, between a family and a project
    bool m_isIntoSelfOrienting;
};

// If the result is false, `shownId` and `failure` are set.
bool canPasteElementIntoFamily(const FamilyPasteCompatibility& record, const Element* element, ElementId* shownId,
                               FailureDefinitionId* failure);
bool canPasteElementWithoutFamily(const FamilyPasteCompatibility& record, const Element* element,
                                  FailureDefinitionId* failure);

// True if something was refused; the failure is then posted.
bool checkPasteBetweenFamilies(const ADocument* from, const ADocument* to, const Element* sourceFamily,
                               const Element* targetFamily, ADocument* postTo, const PastedElements& elements,
                               bool isTransfer, const kvo::Set<ElementId>& exempt);
