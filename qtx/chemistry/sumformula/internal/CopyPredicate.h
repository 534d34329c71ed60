#pragma once

#include <boost/regex.hpp>
#include <boost/shared_ptr.hpp>
#include <string>

#include "qtx/chemistry/sumformula/SymbolType.h"

namespace ZELM::SUMFORMULA {

// Turns one match of a formula expression into a token. The result tells whether to search on.
class ICopyPred {
 public:
  virtual ~ICopyPred() = default;
  virtual bool operator()(const boost::smatch& match) = 0;
};

// For chemical formulas. A label or a brace joins the token before it.
class CopyPredChemicalFormula : public ICopyPred {
 public:
  explicit CopyPredChemicalFormula(Composition& tokens) : m_tokens(&tokens) {}
  bool operator()(const boost::smatch& match) override;

 private:
  Composition* m_tokens;
};

// For single-letter codes and user components.
class CopyPredSingleLetterCode : public ICopyPred {
 public:
  explicit CopyPredSingleLetterCode(Composition& tokens) : m_tokens(&tokens) {}
  bool operator()(const boost::smatch& match) override;

 private:
  Composition* m_tokens;
};

// Either of them as a value. Copies write to the same tokens.
class CopyPredicate : public ICopyPred {
 public:
  explicit CopyPredicate(boost::shared_ptr<ICopyPred> predicate)
      : m_predicate(std::move(predicate)) {}
  bool operator()(const boost::smatch& match) override { return (*m_predicate)(match); }

 private:
  boost::shared_ptr<ICopyPred> m_predicate;
};

}  // namespace ZELM::SUMFORMULA

namespace ZELM::QTX::internal {

// The expression whose groups the predicates above read; null for an unknown type.
const boost::regex* ExpressionOf(SUMFORMULA::SYMBOLTYPE type);

}  // namespace ZELM::QTX::internal
