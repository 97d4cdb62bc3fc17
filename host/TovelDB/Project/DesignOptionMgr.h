// Design options: alternatives for parts of a building. Only one option of each set will be built, such as one of two
// kitchens. Elements in no option form the main model, which is common to all.
#pragma once

#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/DocumentEnumerations.h"
#include "TovelDB/Document/NamedStyleElem.h"

class DesignOption;

class DesignOptionSet : public NamedStyleElem {
    A_CLASS(DesignOptionSet)
public:
    DesignOptionSet(ADocument* doc, const AString& name) : NamedStyleElem(doc, name) {}
    DesignOption* addOption(const AString& name);  // the first one becomes the primary option
    // The option shown in views unless another is selected for them.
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

// Its elements are deleted with it.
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

// Stores the active option, to which new, pasted and copied elements are added.
class DesignOptionMgr : public AppInfo {
    A_CLASS(DesignOptionMgr)
public:
    using AppInfo::AppInfo;
    static const DesignOptionMgr* get(const ADocument* doc);  // null if the document never had options
    static DesignOptionMgr* getOrCreate(ADocument* doc);
    int getInfoType() const override { return AppInfoType::DesignOptions; }
    Err onElementDeletion(const Arr<ElementId>& ids, ADocument* doc) override;

    static constexpr ElementId kMainModel{-2};
    ElementId getActiveOption() const { return m_activeOptionId; }
    Err setActiveOption(ElementId optionId);
    // Puts the element into the active option, or into the option of the element it belongs to.
    void takeIn(Element* element) const;

private:
    ElementId m_activeOptionId = kMainModel;
};
