// Design options: alternatives for parts of a building. Each set holds some of which only one will be built, such as
// two kitchens; what is in no option is the main model, and stands beside all of them.
#pragma once

#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/DocumentEnumerations.h"
#include "TovelDB/Document/NamedStyleElem.h"

class DesignOption;

class DesignOptionSet : public NamedStyleElem {
    A_CLASS(DesignOptionSet)
public:
    DesignOptionSet(ADocument* doc, const AString& name) : NamedStyleElem(doc, name) {}
    DesignOption* addOption(const AString& name);  // the first one is the primary one
    // What views show until another was chosen for them, and others take from the document.
    ElementId getPrimaryOptionId() const { return m_primaryOptionId; }
    Err setPrimaryOption(const DesignOption* option);

    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;

protected:
    DesignOptionSet() = default;

private:
    ElementId m_primaryOptionId;
};

// What belongs to it goes with it.
class DesignOption : public NamedStyleElem {
    A_CLASS(DesignOption)
public:
    ElementId getSetId() const { return m_setId; }
    bool isPrimary() const;

    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;

protected:
    DesignOption() = default;

private:
    friend class DesignOptionSet;
    DesignOption(ADocument* doc, const AString& name, ElementId setId) : NamedStyleElem(doc, name), m_setId(setId) {}

    ElementId m_setId;
};

// Knows the option that is worked on: what is drawn, pasted or copied belongs to it.
class DesignOptionMgr : public AppInfo {
    A_CLASS(DesignOptionMgr)
public:
    using AppInfo::AppInfo;
    static const DesignOptionMgr* get(const ADocument* doc);  // null for a document that never had an option
    static DesignOptionMgr* getOrCreate(ADocument* doc);
    int getInfoType() const override { return AppInfoType::DesignOptions; }
    Err onElementDeletion(const Arr<ElementId>& ids, ADocument* doc) override;

    static constexpr ElementId kMainModel{-2};
    ElementId getActiveOption() const { return m_activeOptionId; }
    Err setActiveOption(ElementId optionId);
    // Gives the element the option that is worked on, or that of the element which it goes with.
    void takeIn(Element* element) const;

private:
    ElementId m_activeOptionId = kMainModel;
};
