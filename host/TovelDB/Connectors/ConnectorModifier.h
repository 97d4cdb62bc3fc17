// Supplies a connector's data: position, flow, computed values. A connector asks its modifiers in order and uses the
// first answer.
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

    Connector* getConnector_() const { return m_connector; }  // null if it belongs to no connector
    Element* getElement_() const;
    bool specifiesDomain() const { return specifiesDomain_(); }
    ConnectorDomainType::Enum getDomain() const { return getDomain_(); }
    // Null or Err_NotFound passes the request to the next modifier.
    Owner<ParameterValue> getParameterValue(ElementId param) const { return getParameterValue_(param); }
    Err setParameterValue(ElementId param, const ParameterValue* value) { return setParameterValue_(param, value); }
    TrueFalseMaybe isParameterModifiable(ElementId param) const { return isParameterModifiable_(param); }

protected:
    virtual bool specifiesDomain_() const { return getDomain_() != ConnectorDomainType::Undefined; }
    virtual ConnectorDomainType::Enum getDomain_() const { return ConnectorDomainType::Undefined; }
    virtual Owner<ParameterValue> getParameterValue_(const ElementId& param) const;
    virtual Err setParameterValue_(const ElementId&, const ParameterValue*) { return Err_NotFound; }
    virtual TrueFalseMaybe isParameterModifiable_(ElementId) const { return TrueFalseMaybe::Maybe; }

    // Elements that this modifier refers to, and how it drops references to deleted ones. Their deletion doesn't delete
    // the owner.
    virtual void addDeletionParents_(kvo::Set<ElementId>* /*referenced*/) const {}
    virtual void updateForDeletion_(const kvo::Closure1<ElementId, bool>& /*isDeleted*/) {}
    virtual void onReferenceAdded_(const ConnectorId& /*other*/) {}
    virtual void onReferenceRemoved_(ElementId /*other*/) {}
    virtual Err onFinish_() { return Err_Success; }  // when the owner finishes its regeneration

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
    // Z points out of the element. Null if the connector has no position.
    virtual bool specifiesCoordinateSystem_() const { return true; }
    virtual Owner<Trf> getCoordinateSystem_() const { return nullptr; }
    virtual XYZ getOrigin_() const;         // the null vector if it has no position
    virtual void setOrigin_(const XYZ&) {}  // moves it as far as the element allows
};
