// The text form of expressions in segment values, for developers.
#pragma once

class ADumpContext;
class DimValueExpr;
class FamDimConstrMgrImpl;
struct ElementIdIntPair;

// With a manager each term shows its segment's present value.
void dumpDimValueExpr(ADumpContext& out, const DimValueExpr& expression, const FamDimConstrMgrImpl* manager = nullptr);
// A whole line: the key, the expression, and the end of the line.
void dumpDimValueExprLine(ADumpContext& out, const ElementIdIntPair& key, const DimValueExpr* expression,
                          const FamDimConstrMgrImpl* manager);
