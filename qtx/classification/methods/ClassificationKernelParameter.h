#pragma once

#include <iosfwd>
#include <vector>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {

class CMarkupSTL;

// The kernel of a support vector machine: its measure of how alike two feature vectors are. With
// the linear kernel a plane parts the classes, with the others a curved surface.
class CClassificationKernelParameter {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;

  enum E_KORVANT_KERNEL_PARAMETER : int {
    KERNEL_LINEAR = 0,        // x·y
    KERNEL_POLYNOMIAL = 1,    // (gamma x·y + r) ^ dimension
    KERNEL_RADIAL_BASIS = 2,  // exp(-gamma |x - y|²)
    KERNEL_TANIMOTO = 3,      // x·y / (x·x + y·y - x·y)
  };

  static constexpr double kDefaultGamma = 1.0;
  static constexpr double kDefaultR = 1.0;
  static constexpr double kDefaultDimension = 2.0;

  static constexpr const char* s_XML_Kernel = "SVM_KERNEL";
  static constexpr const char* s_XML_Kerneltype = "KERNELTYPE";
  static constexpr const char* s_XML_Gamma = "GAMMA";
  static constexpr const char* s_XML_ParameterR = "PARAMETER_R";
  static constexpr const char* s_XML_Dimension = "DIMENSION";

  // The linear kernel.
  CClassificationKernelParameter() = default;
  CClassificationKernelParameter(CMarkupSTL& document, ERRORCODES& error) {
    error = SetFromXML(document);
  }
  CClassificationKernelParameter(const CClassificationKernelParameter&) = default;
  CClassificationKernelParameter& operator=(const CClassificationKernelParameter&) = default;
  virtual ~CClassificationKernelParameter() = default;
  // A new object with the same contents, owned by the caller.
  CClassificationKernelParameter* Copy() const { return new CClassificationKernelParameter(*this); }

  virtual bool operator==(const CClassificationKernelParameter&) const = default;

  // The flags mean nothing. A gamma that is not positive becomes the default.
  //
  // Gamma has to suit the size of the features. For the radial kernel, one over the typical |x -
  // y|² is right: with AUTO_SCALING half of one over the number of features. With much more, every
  // vector is like itself alone, and fresh ones are classified by chance.
  void SetLinearKernel(bool) { m_type = KERNEL_LINEAR; }
  void SetTanimotoKernel(bool) { m_type = KERNEL_TANIMOTO; }
  void SetPolynomialKernel(double gamma, double r, double dimension);
  void SetRadialBasisFunctionKernel(double gamma);

  // Asking for the constants of another kernel gives CCLASSIFICATION_INCORRECT_PARAMETER_SETTING.
  E_KORVANT_KERNEL_PARAMETER GetKernelType() const { return m_type; }
  ERRORCODES GetRBFParameters(double& gamma) const;
  ERRORCODES GetPolynomialParameters(double& gamma, double& r, double& dimension) const;

  // The kernel of two vectors of one length, plus an addend; the Tanimoto kernel adds it above and
  // below the line. i and j number the vectors among the training vectors, or are -1. When they
  // name the same one, its product with itself is taken from the precomputed ones.
  double Kernel(const std::vector<double>& x, const std::vector<double>& y, int i, int j,
                double addend) const;
  void SetPrecomputedSelfInnerProducts(const std::vector<double>& products) {
    m_selfProducts = products;
  }
  // The same from the three inner products of x and y.
  double KernelOfProducts(double xy, double xx, double yy, double addend = 0.0) const;

  // Adds its element to the current child of the document.
  void GetAsXML(CMarkupSTL& document) const;
  // Reads the current element. CCLASSIFICATION_XML_ELEMENT_MISSING for a gap or an unknown kernel,
  // CCLASSIFICATION_INCORRECT_PARAMETER_SETTING for a gamma that is not positive.
  ERRORCODES SetFromXML(CMarkupSTL& document);

  friend std::ostream& operator<<(std::ostream& stream,
                                  const CClassificationKernelParameter& kernel);

 private:
  E_KORVANT_KERNEL_PARAMETER m_type = KERNEL_LINEAR;
  double m_gamma = kDefaultGamma;
  double m_r = kDefaultR;
  double m_dimension = kDefaultDimension;
  std::vector<double> m_selfProducts;
};

}  // namespace ZELM::QTX
