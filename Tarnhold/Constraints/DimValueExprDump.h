// Prints expressions in segment values, for debugging.
#pragma once

class ADumpContext;
class DimValueExpr;
class FamDimConstrMgrImpl;
struct ElementIdIntPair;

// With a manager, each term includes the current value of its segment.
void dumpDimValueExpr(ADumpContext& out, const DimValueExpr& expression, const FamDimConstrMgrImpl* manager = nullptr);
// Prints a complete line with the key and the expression.
void dumpDimValueExprLine(ADumpContext& out, const ElementIdIntPair& key, const DimValueExpr* expression,
                          const FamDimConstrMgrImpl* manager);
