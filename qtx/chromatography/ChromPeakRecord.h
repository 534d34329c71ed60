#pragma once

#include <iosfwd>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {

class CMarkupSTL;

// One peak of a chromatogram. Every value has a flag that tells whether it is known. The setters
// write both; a getter with an argument delivers known values only, the one without an argument
// whatever is stored.
struct tagChromPeakFinderResult {
  // How the baseline was drawn on one side of the peak.
  static constexpr unsigned char kTypeNotSet = 'x';
  static constexpr unsigned char kTypeBaseline = 'B';     // the signal has come down to it
  static constexpr unsigned char kTypeValley = 'V';       // a perpendicular below a valley
  static constexpr unsigned char kTypePenetrating = 'P';  // through a valley that reaches below it
  static constexpr unsigned char kTypeSkimmed = 'S';      // along the flank of a larger peak

  unsigned int m_nIndex = 0;  // the data point of the apex
  double m_dRetTime = 0.0;    // of the apex
  double m_dIntensity = 0.0;  // of the apex, above the baseline
  double m_dSNRatio = 0.0;
  double m_dWidth = 0.0;         // at half height, in units of time
  double m_dArea = 0.0;          // above the baseline; with a peak skimmed off its front
  double m_dBaseline = 0.0;      // under the apex
  double m_dSkewness = 0.0;      // positive for a peak with a tail
  double m_dRetTimeStart = 0.0;  // where the peak begins and ends
  double m_dRetTimeEnd = 0.0;
  double m_dIntStart = 0.0;  // the heights above the baseline there
  double m_dIntEnd = 0.0;
  double m_dBaseIntStart = 0.0;  // the baseline there
  double m_dBaseIntEnd = 0.0;
  double m_dWidthStart = 0.0;  // the times between which the width is measured
  double m_dWidthEnd = 0.0;
  double m_dWidthSignalStart = 0.0;  // half the height plus the baseline at these times
  double m_dWidthSignalEnd = 0.0;
  unsigned char m_cBaselineType[2] = {kTypeNotSet, kTypeNotSet};  // left and right

  bool m_bIndex = false;
  bool m_bRetTime = false;
  bool m_bIntensity = false;
  bool m_bSNRatio = false;
  bool m_bWidth = false;
  bool m_bArea = false;
  bool m_bBaseline = false;
  bool m_bSkewness = false;
  bool m_bRetTimeStart = false;
  bool m_bRetTimeEnd = false;
  bool m_bIntStart = false;
  bool m_bIntEnd = false;
  bool m_bBaseIntStart = false;
  bool m_bBaseIntEnd = false;
  bool m_bWidthStart = false;
  bool m_bWidthEnd = false;
  bool m_bWidthSignalStart = false;
  bool m_bWidthSignalEnd = false;

  tagChromPeakFinderResult() = default;

  void Set_Index(unsigned int value) { Set(m_nIndex, m_bIndex, value); }
  bool Has_Index() const { return m_bIndex; }
  unsigned int Get_Index() const { return m_nIndex; }
  bool Get_Index(unsigned int& value) const { return Get(m_nIndex, m_bIndex, value); }

  void Set_RetTime(double value) { Set(m_dRetTime, m_bRetTime, value); }
  bool Has_RetTime() const { return m_bRetTime; }
  double Get_RetTime() const { return m_dRetTime; }
  bool Get_RetTime(double& value) const { return Get(m_dRetTime, m_bRetTime, value); }

  void Set_Intensity(double value) { Set(m_dIntensity, m_bIntensity, value); }
  bool Has_Intensity() const { return m_bIntensity; }
  double Get_Intensity() const { return m_dIntensity; }
  bool Get_Intensity(double& value) const { return Get(m_dIntensity, m_bIntensity, value); }

  void Set_SNRatio(double value) { Set(m_dSNRatio, m_bSNRatio, value); }
  bool Has_SNRatio() const { return m_bSNRatio; }
  double Get_SNRatio() const { return m_dSNRatio; }
  bool Get_SNRatio(double& value) const { return Get(m_dSNRatio, m_bSNRatio, value); }

  void Set_Width(double value) { Set(m_dWidth, m_bWidth, value); }
  bool Has_Width() const { return m_bWidth; }
  double Get_Width() const { return m_dWidth; }
  bool Get_Width(double& value) const { return Get(m_dWidth, m_bWidth, value); }

  void Set_Area(double value) { Set(m_dArea, m_bArea, value); }
  bool Has_Area() const { return m_bArea; }
  double Get_Area() const { return m_dArea; }
  bool Get_Area(double& value) const { return Get(m_dArea, m_bArea, value); }

  void Set_Baseline(double value) { Set(m_dBaseline, m_bBaseline, value); }
  bool Has_Baseline() const { return m_bBaseline; }
  double Get_Baseline() const { return m_dBaseline; }
  bool Get_Baseline(double& value) const { return Get(m_dBaseline, m_bBaseline, value); }

  void Set_Skewness(double value) { Set(m_dSkewness, m_bSkewness, value); }
  bool Has_Skewness() const { return m_bSkewness; }
  double Get_Skewness() const { return m_dSkewness; }
  bool Get_Skewness(double& value) const { return Get(m_dSkewness, m_bSkewness, value); }

  void Set_RetTimeStart(double value) { Set(m_dRetTimeStart, m_bRetTimeStart, value); }
  bool Has_RetTimeStart() const { return m_bRetTimeStart; }
  double Get_RetTimeStart() const { return m_dRetTimeStart; }
  bool Get_RetTimeStart(double& value) const {
    return Get(m_dRetTimeStart, m_bRetTimeStart, value);
  }

  void Set_RetTimeEnd(double value) { Set(m_dRetTimeEnd, m_bRetTimeEnd, value); }
  bool Has_RetTimeEnd() const { return m_bRetTimeEnd; }
  double Get_RetTimeEnd() const { return m_dRetTimeEnd; }
  bool Get_RetTimeEnd(double& value) const { return Get(m_dRetTimeEnd, m_bRetTimeEnd, value); }

  void Set_IntStart(double value) { Set(m_dIntStart, m_bIntStart, value); }
  bool Has_IntStart() const { return m_bIntStart; }
  double Get_IntStart() const { return m_dIntStart; }
  bool Get_IntStart(double& value) const { return Get(m_dIntStart, m_bIntStart, value); }

  void Set_IntEnd(double value) { Set(m_dIntEnd, m_bIntEnd, value); }
  bool Has_IntEnd() const { return m_bIntEnd; }
  double Get_IntEnd() const { return m_dIntEnd; }
  bool Get_IntEnd(double& value) const { return Get(m_dIntEnd, m_bIntEnd, value); }

  void Set_BaseIntStart(double value) { Set(m_dBaseIntStart, m_bBaseIntStart, value); }
  bool Has_BaseIntStart() const { return m_bBaseIntStart; }
  double Get_BaseIntStart() const { return m_dBaseIntStart; }
  bool Get_BaseIntStart(double& value) const {
    return Get(m_dBaseIntStart, m_bBaseIntStart, value);
  }

  void Set_BaseIntEnd(double value) { Set(m_dBaseIntEnd, m_bBaseIntEnd, value); }
  bool Has_BaseIntEnd() const { return m_bBaseIntEnd; }
  double Get_BaseIntEnd() const { return m_dBaseIntEnd; }
  bool Get_BaseIntEnd(double& value) const { return Get(m_dBaseIntEnd, m_bBaseIntEnd, value); }

  void Set_WidthStart(double value) { Set(m_dWidthStart, m_bWidthStart, value); }
  bool Has_WidthStart() const { return m_bWidthStart; }
  double Get_WidthStart() const { return m_dWidthStart; }
  bool Get_WidthStart(double& value) const { return Get(m_dWidthStart, m_bWidthStart, value); }

  void Set_WidthEnd(double value) { Set(m_dWidthEnd, m_bWidthEnd, value); }
  bool Has_WidthEnd() const { return m_bWidthEnd; }
  double Get_WidthEnd() const { return m_dWidthEnd; }
  bool Get_WidthEnd(double& value) const { return Get(m_dWidthEnd, m_bWidthEnd, value); }

  void Set_WidthSignalStart(double value) { Set(m_dWidthSignalStart, m_bWidthSignalStart, value); }
  bool Has_WidthSignalStart() const { return m_bWidthSignalStart; }
  double Get_WidthSignalStart() const { return m_dWidthSignalStart; }
  bool Get_WidthSignalStart(double& value) const {
    return Get(m_dWidthSignalStart, m_bWidthSignalStart, value);
  }

  void Set_WidthSignalEnd(double value) { Set(m_dWidthSignalEnd, m_bWidthSignalEnd, value); }
  bool Has_WidthSignalEnd() const { return m_bWidthSignalEnd; }
  double Get_WidthSignalEnd() const { return m_dWidthSignalEnd; }
  bool Get_WidthSignalEnd(double& value) const {
    return Get(m_dWidthSignalEnd, m_bWidthSignalEnd, value);
  }

  // Side 0 is the left one, any other the right one.
  void Set_BaselineType(unsigned char type, int side) { m_cBaselineType[side == 0 ? 0 : 1] = type; }
  // Writes two characters, left and right, unless the pointer is null.
  void Get_BaselineType(unsigned char* types) const;
  void Get_BaselineTypeLeft(unsigned char& type) const { type = m_cBaselineType[0]; }
  unsigned char Get_BaselineTypeLeft() const { return m_cBaselineType[0]; }
  void Get_BaselineTypeRight(unsigned char& type) const { type = m_cBaselineType[1]; }
  unsigned char Get_BaselineTypeRight() const { return m_cBaselineType[1]; }

  // Clears all flags. The values and the baseline types stay.
  void Invalidate();

  // Whether a comes before b in a descending or ascending order. A record without the value is
  // before no other, and no other is before it.
  using Order = bool(const tagChromPeakFinderResult& a, const tagChromPeakFinderResult& b);
  static Order cmp_RetTimeDesc, cmp_RetTimeAsc;
  static Order cmp_IntensityDesc, cmp_IntensityAsc;
  static Order cmp_SNRatioDesc, cmp_SNRatioAsc;
  static Order cmp_AreaDesc, cmp_AreaAsc;

  // A line with the names of the values, and a line with the values, known or not, between tabs.
  void GetNamesAsOstream(std::ostream& out) const;
  void GetAsOstream(std::ostream& out) const;

 private:
  friend class CCompound;
  friend class CCompoundIsotope;

  // Reads the current element of the document, a "CPFResult", unless the code tells of a failure.
  tagChromPeakFinderResult(CMarkupSTL& xml, CQTXError::ERRORCODES& error);
  // Adds a "CPFResult" to the children of the current element.
  void GetAsXML(CMarkupSTL& xml) const;

  template <class T>
  static void Set(T& stored, bool& isSet, T value) {
    stored = value;
    isSet = true;
  }
  template <class T>
  static bool Get(T stored, bool isSet, T& value) {
    if (isSet) value = stored;
    return isSet;
  }
};

}  // namespace ZELM::QTX
