// What an element contributes to regeneration because of its connectors, in addition to the manager.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/WeakPointer.h"

class Atom;
class ConnectorManager;
class Element;
class RegenStep;
class RegenStepRepository;

class ConnectorManagerModifier : public AObject, public ReferenceableClass {
    A_CLASS(ConnectorManagerModifier)
public:
    ~ConnectorManagerModifier() override;
    ConnectorManager* getConnectorManager_() const { return m_manager; }  // null if it has no manager
    Element* ownerPtr() const;

protected:
    virtual void getDetermRegenSteps_(const Element*, Arr<RegenStep*>*) const {}
    virtual void getAllAtoms_(const Element*, Arr<Atom>*) const {}
    // Like Element::propagateStep.
    virtual bool propagateStep_(const Element*, const Atom&, RegenStepRepository*, bool /*secondPass*/,
                                int /*mode*/) const {
        return false;
    }

private:
    friend class ConnectorManager;
    ConnectorManager* m_manager = nullptr;
};
