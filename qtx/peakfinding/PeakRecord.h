#pragma once

namespace ZELM::QTX {

// One peak of a spectrum. Every value has a flag that tells whether it is known; an unknown one
// is 0. The setters write the value together with its flag.
//
// Indices count the data points of the spectrum; fractional ones lie between them. The width is the
// full width at half maximum, in units of mass.
struct tagPeakFinderResult {
  int m_nPeakIndex = 0;         // the data point at the top
  double m_dDoubleIndex = 0.0;  // the position as a fractional index
  double m_dMass = 0.0;
  double m_dIntensity = 0.0;
  double m_dSNRatio = 0.0;
  double m_dStartIdx = 0.0;  // where the peak begins and ends, as fractional indices
  double m_dEndIdx = 0.0;
  double m_dWidth = 0.0;
  double m_dArea = 0.0;
  double m_dGoodness = 0.0;
  double m_dBaseline = 0.0;  // under the peak
  double m_dStartIntensity = 0.0;
  double m_dEndIntensity = 0.0;

  bool m_bPeakIndex = false;
  bool m_bDoubleIndex = false;
  bool m_bMass = false;
  bool m_bIntensity = false;
  bool m_bSNRatio = false;
  bool m_bStartIdx = false;
  bool m_bEndIdx = false;
  bool m_bWidth = false;
  bool m_bArea = false;
  bool m_bGoodness = false;
  bool m_bBaseline = false;
  bool m_bStartIntensity = false;
  bool m_bEndIntensity = false;

  tagPeakFinderResult() = default;
  tagPeakFinderResult(const tagPeakFinderResult&) = default;
  tagPeakFinderResult& operator=(const tagPeakFinderResult&) = default;
  virtual ~tagPeakFinderResult() = default;

  virtual void Set_PeakIndex(int index) { Set(m_nPeakIndex, m_bPeakIndex, index); }
  virtual void Set_DoubleIndex(double index) { Set(m_dDoubleIndex, m_bDoubleIndex, index); }
  virtual void Set_Mass(double mass) { Set(m_dMass, m_bMass, mass); }
  virtual void Set_Intensity(double height) { Set(m_dIntensity, m_bIntensity, height); }
  virtual void Set_SNRatio(double ratio) { Set(m_dSNRatio, m_bSNRatio, ratio); }
  virtual void Set_StartIdx(double index) { Set(m_dStartIdx, m_bStartIdx, index); }
  virtual void Set_EndIdx(double index) { Set(m_dEndIdx, m_bEndIdx, index); }
  virtual void Set_Width(double width) { Set(m_dWidth, m_bWidth, width); }
  virtual void Set_Area(double area) { Set(m_dArea, m_bArea, area); }
  virtual void Set_Goodness(double quality) { Set(m_dGoodness, m_bGoodness, quality); }
  virtual void Set_Baseline(double level) { Set(m_dBaseline, m_bBaseline, level); }
  virtual void Set_StartIntensity(double y) { Set(m_dStartIntensity, m_bStartIntensity, y); }
  virtual void Set_EndIntensity(double y) { Set(m_dEndIntensity, m_bEndIntensity, y); }

  virtual void Unset_Width() { Unset(m_dWidth, m_bWidth); }
  virtual void Unset_Area() { Unset(m_dArea, m_bArea); }
  virtual void Invalidate() { *this = tagPeakFinderResult(); }  // unsets everything

  // Whether both records know the same values, and these agree. The first three tolerances are
  // absolute (|a - b| < t), the others relative (|a - b| <= t |a + b|); a negative one accepts
  // every difference. Intensities include the baseline and those at the ends, quality is
  // signal-to-noise ratio and goodness. Peak indices must be equal.
  virtual bool CheckEquivalence(const tagPeakFinderResult& other, double absMass, double absIndex,
                                double absIntensity, double relMass, double relIndex,
                                double relIntensity, double relWidth, double relArea,
                                double relQuality) const;

  // Whether a comes before b in a descending or ascending order. A record without the value is
  // before no other, and no other is before it.
  using Order = bool(const tagPeakFinderResult& a, const tagPeakFinderResult& b);
  static Order cmp_MassDesc, cmp_MassAsc;
  static Order cmp_AreaDesc, cmp_AreaAsc;
  static Order cmp_IntensityDesc, cmp_IntensityAsc;
  static Order cmp_SNRatioDesc, cmp_SNRatioAsc;
  static Order cmp_GoodnessDesc, cmp_GoodnessAsc;
  static Order cmp_DoubleIndexDesc, cmp_DoubleIndexAsc;

 private:
  template <class T>
  static void Set(T& value, bool& isSet, T newValue) {
    value = newValue;
    isSet = true;
  }
  static void Unset(double& value, bool& isSet) {
    value = 0.0;
    isSet = false;
  }
};

}  // namespace ZELM::QTX
