#pragma once

#include "qtx/classification/methods/ClassificationGAModel.h"
#include "qtx/classification/methods/ClassificationModelMethod.h"

namespace ZELM::QTX {

// What the genetic algorithm leaves behind: its best individual.
class CClassificationModelMethodGA : public CClassificationModelMethod {
 public:
  CClassificationModelMethodGA() = default;
  explicit CClassificationModelMethodGA(const CClassificationGAModel& model) : m_model(model) {}
  // Reads the current element. The error becomes QTX_OK or the first failure.
  CClassificationModelMethodGA(CMarkupSTL& document, ERRORCODES& error);

  E_KORVANT_METHOD_MODEL GetClassID() const override { return MODEL_GA; }
  void GetAsXML(CMarkupSTL& document) const override;

  const CClassificationGAModel& Get_Model() const { return m_model; }
  const std::vector<unsigned int>& Get_BestColumns() const override {
    return m_model.Get_ModelIndices();
  }
  // None when the features were drawn evenly.
  const std::vector<double>& Get_BestColumnsWeights() const override {
    return m_model.Get_ModelIndicesWeights();
  }

 private:
  CClassificationGAModel m_model;
};

}  // namespace ZELM::QTX
