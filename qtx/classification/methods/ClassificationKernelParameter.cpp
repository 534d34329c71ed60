/*
 * Holds the choice of kernel with its constants and evaluates it for pairs of feature vectors.
 * Kernel() gathers the inner products, from the vectors or from the precomputed list, and
 * KernelOfProducts() applies the formula that m_type selects. A new kernel needs a branch in both
 * switches here and in SetFromXML().
 */
#include "qtx/classification/methods/ClassificationKernelParameter.h"

#include <cmath>
#include <ostream>

#include "qtx/classification/internal/FeatureVectors.h"
#include "qtx/foundation/internal/PlainNumbers.h"
#include "qtx/foundation/xml/internal/XmlElements.h"

namespace ZELM::QTX {

using namespace internal;

void CClassificationKernelParameter::SetPolynomialKernel(double gamma, double r, double dimension) {
  m_type = KERNEL_POLYNOMIAL;
  // The comparison is false for NaN too, so NaN also becomes the default.
  m_gamma = gamma > 0.0 ? gamma : kDefaultGamma;
  m_r = r;
  m_dimension = dimension;
}

void CClassificationKernelParameter::SetRadialBasisFunctionKernel(double gamma) {
  m_type = KERNEL_RADIAL_BASIS;
  m_gamma = gamma > 0.0 ? gamma : kDefaultGamma;
}

CQTXError::ERRORCODES CClassificationKernelParameter::GetRBFParameters(double& gamma) const {
  // On a refusal the output argument keeps the caller's value.
  if (m_type != KERNEL_RADIAL_BASIS) return CQTXError::CCLASSIFICATION_INCORRECT_PARAMETER_SETTING;
  gamma = m_gamma;
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CClassificationKernelParameter::GetPolynomialParameters(
    double& gamma, double& r, double& dimension) const {
  if (m_type != KERNEL_POLYNOMIAL) return CQTXError::CCLASSIFICATION_INCORRECT_PARAMETER_SETTING;
  gamma = m_gamma;
  r = m_r;
  dimension = m_dimension;
  return CQTXError::QTX_OK;
}

double CClassificationKernelParameter::Kernel(const std::vector<double>& x,
                                              const std::vector<double>& y, int i, int j,
                                              double addend) const {
  // Vectors outside the training set are numbered -1, so i == j alone would index the list at -1.
  // On a hit x and y are not looked at, and the radial kernel becomes exp(0) = 1 plus the addend.
  if (i >= 0 && i == j && i < std::ssize(m_selfProducts) && m_type != KERNEL_TANIMOTO) {
    const double product = m_selfProducts[i];
    return KernelOfProducts(product, product, product, addend);
  }
  // These two formulas ignore xx and yy, so zeros stand in and two inner products are saved.
  if (m_type == KERNEL_LINEAR || m_type == KERNEL_POLYNOMIAL) {
    return KernelOfProducts(FeatureProduct(x, y), 0.0, 0.0, addend);
  }
  return KernelOfProducts(FeatureProduct(x, y), FeatureProduct(x, x), FeatureProduct(y, y), addend);
}

double CClassificationKernelParameter::KernelOfProducts(double xy, double xx, double yy,
                                                        double addend) const {
  switch (m_type) {
    case KERNEL_LINEAR:
      return xy + addend;
    case KERNEL_POLYNOMIAL:
      return std::pow(m_gamma * xy + m_r, m_dimension) + addend;
    case KERNEL_RADIAL_BASIS:
      // |x - y|² expanded into inner products: x = (1, 2) and y = (3, -1) give 5 - 2 · 1 + 10 =
      // 13.
      return std::exp(-m_gamma * (xx - 2.0 * xy + yy)) + addend;
    case KERNEL_TANIMOTO: {
      const double denominator = xx + yy - xy + addend;
      // Two zero vectors without an addend would give 0 / 0.
      return denominator != 0.0 ? (xy + addend) / denominator : 0.0;
    }
  }
  return 0.0;
}

void CClassificationKernelParameter::GetAsXML(CMarkupSTL& document) const {
  const XmlWriter xml(document);
  if (!document.IntoElem()) return;
  xml.Element(s_XML_Kernel, [&] {
    // All four values are written whatever the kernel; the precomputed products are not.
    xml.Value(s_XML_Kerneltype, m_type);
    xml.Value(s_XML_Gamma, m_gamma);
    xml.Value(s_XML_ParameterR, m_r);
    xml.Value(s_XML_Dimension, m_dimension);
  });
  // Undoes IntoElem(), so the caller gets the document back at its former level.
  document.OutOfElem();
}

CQTXError::ERRORCODES CClassificationKernelParameter::SetFromXML(CMarkupSTL& document) {
  ERRORCODES error = CQTXError::QTX_OK;
  const XmlReader xml(document, error);
  xml.Required(s_XML_Kerneltype, m_type);
  // These kernels have no constants to read; error still carries a missing type.
  if (m_type == KERNEL_LINEAR || m_type == KERNEL_TANIMOTO) return error;
  if (m_type != KERNEL_POLYNOMIAL && m_type != KERNEL_RADIAL_BASIS) {
    return CQTXError::CCLASSIFICATION_XML_ELEMENT_MISSING;
  }
  // The negated comparison refuses NaN as well.
  if (xml.Required(s_XML_Gamma, m_gamma) && !(m_gamma > 0.0)) {
    error = CQTXError::CCLASSIFICATION_INCORRECT_PARAMETER_SETTING;
  }
  if (m_type == KERNEL_RADIAL_BASIS) return error;
  const bool hasR = xml.Optional(s_XML_ParameterR, m_r);
  const bool hasDimension = xml.Optional(s_XML_Dimension, m_dimension);
  // A missing r or dimension outranks a bad gamma: type 1 with nothing but a gamma of -1 counts as
  // a missing element.
  return hasR && hasDimension ? error : CQTXError::CCLASSIFICATION_XML_ELEMENT_MISSING;
}

std::ostream& operator<<(std::ostream& stream, const CClassificationKernelParameter& kernel) {
  const PlainNumbers plain(stream);
  stream << "Kerneltype   : " << kernel.m_type << std::endl;
  switch (kernel.m_type) {
    case CClassificationKernelParameter::KERNEL_LINEAR:
    case CClassificationKernelParameter::KERNEL_TANIMOTO:
      return stream;
    case CClassificationKernelParameter::KERNEL_POLYNOMIAL:
      return stream << "Gamma        : " << kernel.m_gamma << "\nRBF Parameter: " << kernel.m_r
                    << "\nDimension Par: " << kernel.m_dimension << std::endl;
    case CClassificationKernelParameter::KERNEL_RADIAL_BASIS:
      return stream << "Gamma        : " << kernel.m_gamma << std::endl;
  }
  // Reached when m_type is outside the enumeration, as SetFromXML() leaves it after reading an
  // unknown kernel.
  return stream << "Invalid kernel settings" << std::endl;
}

}  // namespace ZELM::QTX
