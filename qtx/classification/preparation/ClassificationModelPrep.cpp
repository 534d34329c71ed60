/*
 * Writes the way in which training spectra were prepared to XML and restores it. The constructors
 * that take a document mirror GetAsXML, so a change to one side needs the same change on the
 * other. The base class handles the NORMALIZATION element, which the derived classes nest inside
 * their own, and its constructor runs before the area part is read, with the same error variable.
 * Lists are filled in document order, and the position in them ties together what belongs to one
 * window.
 */
#include "qtx/classification/preparation/ClassificationModelPrep.h"

#include <algorithm>

#include "qtx/foundation/xml/internal/XmlElements.h"

namespace ZELM::QTX {
namespace {

using internal::XmlReader;
using internal::XmlWriter;
using Methods = CClassificationPrepParameter;

// So many that values such as 0.1 and 1/3 come back as the same double. With the two decimals
// below, 123.456 comes back as 123.46.
constexpr int kDecimals = 25;
constexpr int kDecimalsOfSegmentWidth = 2;

// The reader, the writer and Set_Normalization all ask this, so that they agree on when a list of
// constants exists. Otherwise the reader would demand a list that was never written.
bool IsWithoutConstants(Methods::NORMALIZATION_METHOD method) {
  return method == Methods::ZERO_ONE_SPECTRUM || method == Methods::NO_NORMALIZATION;
}

void WriteConstants(const XmlWriter& xml, const char* firstTag, const std::vector<double>& first,
                    const char* secondTag, const std::vector<double>& second) {
  // Only complete pairs are written, as the reader requires both values: three first and two
  // second values give two PEAK elements.
  for (std::size_t f = 0; f < std::min(first.size(), second.size()); ++f) {
    xml.Element(CClassificationModelPrep::s_XML_Peak, [&] {
      xml.Value(firstTag, first[f]);
      xml.Value(secondTag, second[f]);
    });
  }
}

}  // namespace

// A document without NORMALIZATION leaves kDefaultNormalization in place, whereas a model built
// without a document starts with NO_NORMALIZATION.
CClassificationModelPrep::CClassificationModelPrep(CMarkupSTL& document, ERRORCODES& error)
    : m_normalization(Methods::kDefaultNormalization) {
  const XmlReader xml(document, error);
  // Looks at m_normalization when it is called, so the type must have been read before the list.
  const auto readFeature = [&] {
    if (m_normalization == Methods::ZERO_ONE_PEAK) {
      // The new entry is made whether or not its element exists, so both vectors keep the same
      // length even in a faulty document.
      xml.Required(s_XML_NormalizationMin, m_constants.minimum.emplace_back());
      xml.Required(s_XML_NormalizationMax, m_constants.maximum.emplace_back());
    } else if (m_normalization == Methods::AUTO_SCALING) {
      xml.Required(s_XML_NormalizationAverage, m_constants.average.emplace_back());
      xml.Required(s_XML_NormalizationStdDev, m_constants.stdDev.emplace_back());
    }
  };
  xml.OptionalElement(s_XML_Normalization, [&] {
    xml.Required(s_XML_NormalizationType, m_normalization);
    if (IsWithoutConstants(m_normalization)) return;
    xml.RequiredElement(s_XML_ListOfPeaks, [&] { xml.ForEach(s_XML_Peak, readFeature); });
  });
}

void CClassificationModelPrep::GetAsXML(CMarkupSTL& document) const {
  const XmlWriter xml(document, kDecimals);
  xml.Element(s_XML_Normalization, [&] {
    xml.Value(s_XML_NormalizationType, m_normalization);
    // Leaves only the lambda, after the type has been written.
    if (IsWithoutConstants(m_normalization)) return;
    xml.Element(s_XML_ListOfPeaks, [&] {
      if (m_normalization == Methods::ZERO_ONE_PEAK) {
        WriteConstants(xml, s_XML_NormalizationMin, m_constants.minimum, s_XML_NormalizationMax,
                       m_constants.maximum);
      } else if (m_normalization == Methods::AUTO_SCALING) {
        WriteConstants(xml, s_XML_NormalizationAverage, m_constants.average,
                       s_XML_NormalizationStdDev, m_constants.stdDev);
      }
    });
  });
}

void CClassificationModelPrep::Set_Normalization(const std::vector<double>& first,
                                                 const std::vector<double>& second,
                                                 NORMALIZATION_METHOD method) {
  // Each assignment replaces all four vectors, so no constants of an earlier method remain. The
  // new set is complete before the old one goes, which lets `first` and `second` refer to vectors
  // of this very model.
  m_normalization = method;
  if (IsWithoutConstants(method)) m_constants = {};
  if (method == Methods::ZERO_ONE_PEAK) m_constants = {first, second, {}, {}};
  if (method == Methods::AUTO_SCALING) m_constants = {{}, {}, first, second};
}

void CClassificationModelPrepSimple::GetAsXML(CMarkupSTL& document) const {
  // The base call writes to the same document while the outer element is open, which places
  // NORMALIZATION inside it.
  XmlWriter(document).Element(s_XML_SIMPLE, [&] { CClassificationModelPrep::GetAsXML(document); });
}

CClassificationModelPrepArea::CClassificationModelPrepArea(CMarkupSTL& document, ERRORCODES& error)
    : CClassificationModelPrep(document, error) {
  const XmlReader xml(document, error);
  // The members then keep the defaults of their declarations.
  if (!xml.IsSound()) return;
  xml.Required(s_XML_IntegrationType, m_integrationType);
  xml.Optional(s_XML_PeakWithApproach, m_peakWidthApproach);
  xml.Required(s_XML_PeakWidth, m_peakWidth);
  xml.Required(s_XML_PeakShift, m_maximalPeakShift);
  // Needs the approach and the width, so both are read earlier. A width of 0.5 with a shift of 0
  // gives a shift of 0.5, but a resolution of 5000 is no distance in mass and leaves the shift at
  // 0.
  if (m_maximalPeakShift == 0.0 && !Parameter::IsResolution(m_peakWidthApproach)) {
    m_maximalPeakShift = m_peakWidth;
  }
  xml.Optional(s_XML_BaselineType, m_baselineType);
  xml.Required(s_XML_SegmentWidth, m_segmentWidth);
  xml.Required(s_XML_CentroidMultiplePeaks, m_centroidMultiplePeaks);
  xml.RequiredList(s_XML_ListOfReferenceMasses, s_XML_ReferenceMass, m_referenceMasses);
  xml.RequiredElement(s_XML_ListOfPeaks, [&] {
    xml.ForEach(s_XML_Peak, [&] {
      xml.Required(s_XML_PeakStartMass, m_startMasses.emplace_back());
      xml.Required(s_XML_PeakEndMass, m_endMasses.emplace_back());
      // This PEAK lies within the PEAK of the window and is a different element despite its name.
      // Only masses that exist are added, so m_masses can be shorter than the lists of windows.
      if (double mass = 0.0; xml.Optional(s_XML_PeakMasses, mass)) m_masses.push_back(mass);
    });
  });
  xml.Optional(s_XML_SinglePeakApproach, m_singlePeakApproach);
  // The flag must be read first. Without it, thresholds in the document are ignored.
  if (m_singlePeakApproach) {
    xml.Optional(s_XML_ThresholdSignal2Noise, m_threshSN);
    xml.Optional(s_XML_RelativeThresholdBasePeak, m_relativeThreshold);
  }
  xml.Optional(s_XML_UsePeakAreas, m_usePeakAreas);
}

void CClassificationModelPrepArea::GetAsXML(CMarkupSTL& document) const {
  const XmlWriter xml(document, kDecimals);
  const auto writeWindows = [&] {
    for (std::size_t i = 0; i < std::min(m_startMasses.size(), m_endMasses.size()); ++i) {
      xml.Element(s_XML_Peak, [&] {
        xml.Value(s_XML_PeakStartMass, m_startMasses[i]);
        xml.Value(s_XML_PeakEndMass, m_endMasses[i]);
        // Windows beyond the last known mass are written without one, which the reader accepts.
        if (i < m_masses.size()) xml.Value(s_XML_PeakMasses, m_masses[i]);
      });
    }
  };
  xml.Element(s_XML_AREA, [&] {
    CClassificationModelPrep::GetAsXML(document);
    xml.Value(s_XML_IntegrationType, m_integrationType);
    xml.Value(s_XML_PeakWithApproach, m_peakWidthApproach);
    xml.Value(s_XML_PeakWidth, m_peakWidth);
    xml.Value(s_XML_PeakShift, m_maximalPeakShift);
    xml.Value(s_XML_BaselineType, m_baselineType);
    // A second writer on the same document, because this one value gets fewer decimals. It must
    // stay between its neighbours to keep the order of the elements.
    XmlWriter(document, kDecimalsOfSegmentWidth).Value(s_XML_SegmentWidth, m_segmentWidth);
    xml.Value(s_XML_CentroidMultiplePeaks, m_centroidMultiplePeaks);
    xml.List(s_XML_ListOfReferenceMasses, s_XML_ReferenceMass, m_referenceMasses);
    // Not the LIST_OF_PEAKS of the normalization, which has the same tag but lies one level
    // deeper.
    xml.Element(s_XML_ListOfPeaks, writeWindows);
    xml.Value(s_XML_SinglePeakApproach, m_singlePeakApproach);
    // Mirrors the condition in the constructor: thresholds set while the approach is off are not
    // saved.
    if (m_singlePeakApproach) {
      xml.Value(s_XML_ThresholdSignal2Noise, m_threshSN);
      xml.Value(s_XML_RelativeThresholdBasePeak, m_relativeThreshold);
    }
    xml.Value(s_XML_UsePeakAreas, m_usePeakAreas);
  });
}

void CClassificationModelPrepArea::Set_Masses(const std::vector<double>& startMasses,
                                              const std::vector<double>& endMasses,
                                              const std::vector<double>& masses,
                                              INTEGRATION_TYPE integrationType) {
  Set_Masses(startMasses, endMasses);
  m_masses = masses;
  m_integrationType = integrationType;
}

void CClassificationModelPrepArea::Set_Masses(const std::vector<double>& startMasses,
                                              const std::vector<double>& endMasses) {
  m_startMasses = startMasses;
  m_endMasses = endMasses;
}

void CClassificationModelPrepArea::Set_IntensitiesForNoiseSpectrum(
    std::vector<std::vector<double>> noise) {
  // Makes a new vector and leaves the old one alone, so copies of this model that share the old
  // noise keep it.
  m_noise = std::make_shared<const std::vector<std::vector<double>>>(std::move(noise));
}

const std::vector<std::vector<double>>&
CClassificationModelPrepArea::Get_IntensitiesForNoiseSpectrum() const {
  // Static, so that the reference outlives the call. A reference to real noise lasts only as long
  // as some model still holds that noise.
  static const std::vector<std::vector<double>> kNone;
  return m_noise ? *m_noise : kNone;
}

}  // namespace ZELM::QTX
