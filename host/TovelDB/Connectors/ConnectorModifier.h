// What a connector knows of itself: where it stands, what flows through it, what was computed for it. A connector asks
// its modifiers in their order, and the first that knows the answer gives it.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/Trf.h"
#include "Ostrel/TrueFalseMaybe.h"
#include "Ostrel/WeakPointer.h"
#include "TovelDB/Connectors/ConnectorEnumerations.h"
#include "TovelDB/Parameters/ParameterValue.h"

class Connector;
class ConnectorId;
class Element;

class ConnectorModifier : public AObject, public ReferenceableClass {
    A_CLASS(ConnectorModifier)
public:
    ~ConnectorModifier() override;

    Connector* getConnector_() const { return m_connector; }  // null while it belongs to none
    Element* getElement_() const;
    bool specifiesDomain() const { return specifiesDomain_(); }
    ConnectorDomainType::Enum getDomain() const { return getDomain_(); }
    // Null or Err_NotFound: not this modifier's, the next one is asked.
    Owner<ParameterValue> getParameterValue(ElementId param) const { return getParameterValue_(param); }
    Err setParameterValue(ElementId param, const ParameterValue* value) { return setParameterValue_(param, value); }
    TrueFalseMaybe isParameterModifiable(ElementId param) const { return isParameterModifiable_(param); }

protected:
    virtual bool specifiesDomain_() const { return getDomain_() != ConnectorDomainType::Undefined; }
    virtual ConnectorDomainType::Enum getDomain_() const { return ConnectorDomainType::Undefined; }
    virtual Owner<ParameterValue> getParameterValue_(const ElementId& param) const;
    virtual Err setParameterValue_(const ElementId&, const ParameterValue*) { return Err_NotFound; }
    virtual TrueFalseMaybe isParameterModifiable_(ElementId) const { return TrueFalseMaybe::Maybe; }

    // Elements that are named here, and what becomes of the names of those that go. They are no reason for the owner to
    // go.
    virtual void addDeletionParents_(kvo::Set<ElementId>* /*referenced*/) const {}
    virtual void updateForDeletion_(const kvo::Closure1<ElementId, bool>& /*isDeleted*/) {}
    virtual void onReferenceAdded_(const ConnectorId& /*other*/) {}
    virtual void onReferenceRemoved_(ElementId /*other*/) {}
    virtual Err onFinish_() { return Err_Success; }  // with the finish of the owner

private:
    friend class Connector;
    friend class ConnectorManager;
    Connector* m_connector = nullptr;
};

class ConnectorPositionModifier : public ConnectorModifier {
    A_CLASS(ConnectorPositionModifier)
public:
    Owner<Trf> getCoordinateSystem() const { return getCoordinateSystem_(); }
    Err getOrigin(XYZ* origin) const;
    void setOrigin(const XYZ& origin) { setOrigin_(origin); }

protected:
    friend class Connector;
    // Z points out of the element. Null when the connector has no place.
    virtual bool specifiesCoordinateSystem_() const { return true; }
    virtual Owner<Trf> getCoordinateSystem_() const { return nullptr; }
    virtual XYZ getOrigin_() const;         // the null vector without a place
    virtual void setOrigin_(const XYZ&) {}  // as far as the connector can move within its element
};
