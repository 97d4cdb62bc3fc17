// A piece of graphics. Nodes form trees, and each has at most one owner. The graphics of an element are such a tree.
#pragma once

#include "Formex/GeometryEnumerations.h"
#include "Ostrel/AObject.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"

class GVisitor;
class Outline;
class Trf;

// Data common to all nodes: id, style and flags.
class GInfo {
    A_RECORD(GInfo)
public:
    int getId() const { return m_id; }
    void setId(int id) { m_id = id; }
    ElementId getGStyleId() const { return m_gStyleId; }
    void setGStyleId(ElementId id) { m_gStyleId = id; }
    unsigned getFlags() const { return m_flags; }  // see NodeFlag
    void setFlags(unsigned flags) { m_flags = flags; }
    bool hasFlag(unsigned flag) const { return (m_flags & flag) != 0; }
    void setFlag(unsigned flag, bool on = true) { m_flags = on ? m_flags | flag : m_flags & ~flag; }
    void setFlags2(unsigned flags) { m_flags2 = flags; }
    // See DisplayCode.
    int getDisplayCode() const { return (m_flags & NodeFlag::DisplayCodeMask) >> 5; }
    void setDisplayCode(int code) {
        m_flags = (m_flags & ~NodeFlag::DisplayCodeMask) | (unsigned(code) << 5 & NodeFlag::DisplayCodeMask);
    }
    // The command triggered by clicking the node.
    int getControlCommand() const { return m_controlCommand; }
    void setControlCommand(int command, bool flag = false);

private:
    int m_id = -1;
    ElementId m_gStyleId;
    unsigned m_flags = 0;
    unsigned m_flags2 = 0;
    int m_controlCommand = 0;
    bool m_controlFlag = false;
};

class GNode : public AObject {
    A_CLASS(GNode)
public:
    virtual int getNodeType() const { return GNodeType::Kind27; }  // see GNodeType
    Owner<GNode> deepCopy() const;                                 // includes everything below it

    const GInfo& getGInfo() const { return m_gInfo; }
    GInfo& getGInfoForWrite() { return m_gInfo; }
    void assignGInfo(const GNode& other) { m_gInfo = other.m_gInfo; }
    int getTag() const { return m_gInfo.getId(); }
    void setTag(int tag) { m_gInfo.setId(tag); }
    ElementId getGStyleId() const { return m_gInfo.getGStyleId(); }
    void setGStyleId(ElementId id) { m_gInfo.setGStyleId(id); }
    unsigned getFlags() const { return m_gInfo.getFlags(); }
    void setFlags(unsigned flags) { m_gInfo.setFlags(flags); }
    bool hasFlag(unsigned flag) const { return m_gInfo.hasFlag(flag); }
    void setFlag(unsigned flag, bool on = true) { m_gInfo.setFlag(flag, on); }
    int getDisplayCode() const { return m_gInfo.getDisplayCode(); }
    void setDisplayCode(int code) { m_gInfo.setDisplayCode(code); }
    bool isHidden() const { return getDisplayCode() == DisplayCode::Hidden; }

    virtual int numSubNodes() const { return 0; }
    virtual const GNode* getSubNode(int /*index*/) const { return nullptr; }
    GNode* getSubNode(int index) { return const_cast<GNode*>(static_cast<const GNode*>(this)->getSubNode(index)); }

    int traverseSubnodes(GVisitor& visitor) const;  // stops at the first result other than 0

    // Transforms the node and everything below it. Supports only rigid motions, mirroring and uniform scaling;
    // otherwise it fails and changes nothing.
    virtual Err transform(const Trf& trf) = 0;
    // Adds the extent of this node only, if it has any.
    virtual void addToBBox(Outline* /*box*/) const {}

protected:
    GNode() = default;
    GNode(const GNode& other) : AObject(other), m_gInfo(other.m_gInfo) {}
    GNode& operator=(const GNode& other) {
        m_gInfo = other.m_gInfo;
        return *this;
    }
    virtual GNode* deepCopy_() const = 0;

private:
    friend class GGroup;
    GInfo m_gInfo;
    bool m_hasOwner = false;  // whether it belongs to a group
};
