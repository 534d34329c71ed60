#pragma once

#include <iosfwd>

namespace ZELM::QTX {

// Something that happens at one point of a chromatogram: a peak starts, reaches its apex or ends.
class CDetectionEvent {
 public:
  enum ENUM_EVENTCODE : int {
    ID_PEAK_START = 0,
    ID_PEAK_MAX = 1,
    ID_PEAK_END = 2,
    ID_PEAK_VALLEY = 3,           // between two peaks that overlap
    ID_PEAK_PENVALLEY = 4,        // a valley so deep that the baseline is taken through it
    ID_PEAK_LEFTSHOULDSTART = 5,  // the start of a small peak on the front of a larger one
    ID_PEAK_RIGHTSHOULDER = 6,    // the start of a small peak on the tail of a larger one
    ID_PEAK_LEFTSHOULDER = 7,     // the end of a small peak on a front
    ID_PEAK_RIGHTSHOULDEND = 8,   // the end of a small peak on a tail
  };

  CDetectionEvent() = default;
  explicit CDetectionEvent(unsigned int index) : m_index(index) {}

  double Get_RetentionTime() const { return m_retentionTime; }
  double Get_Intensity() const { return m_intensity; }  // above the baseline
  double Get_Baseline() const { return m_baseline; }
  double Get_Signal() const { return m_baseline + m_intensity; }
  unsigned int Get_Index() const { return m_index; }  // of the data point
  ENUM_EVENTCODE Get_Code() const { return m_code; }

  void Set_RetentionTime(double time) { m_retentionTime = time; }
  void Set_Intensity(double intensity) { m_intensity = intensity; }
  void Set_Baseline(double baseline) { m_baseline = baseline; }
  void Set_Index(unsigned int index) { m_index = index; }
  void Set_Code(ENUM_EVENTCODE code) { m_code = code; }

  // Valleys and shoulders end one peak and start the next.
  bool Is_PeakStart() const {
    return m_code == ID_PEAK_START || m_code == ID_PEAK_LEFTSHOULDSTART || IsBetweenPeaks();
  }
  bool Is_PeakEnd() const {
    return m_code == ID_PEAK_END || m_code == ID_PEAK_RIGHTSHOULDEND || IsBetweenPeaks();
  }
  bool Is_PeakMax() const { return m_code == ID_PEAK_MAX; }

  static bool cmp_IndexAsc(const CDetectionEvent& a, const CDetectionEvent& b) {
    return a.m_index < b.m_index;
  }

  // A line with the names of the values, and a line with the values, between tabs.
  void GetNamesAsOstream(std::ostream& out) const;
  void GetAsOstream(std::ostream& out) const;

 private:
  bool IsBetweenPeaks() const {
    return m_code == ID_PEAK_VALLEY || m_code == ID_PEAK_PENVALLEY ||
           m_code == ID_PEAK_RIGHTSHOULDER || m_code == ID_PEAK_LEFTSHOULDER;
  }

  double m_retentionTime = 0.0;
  double m_intensity = 0.0;
  double m_baseline = 0.0;
  unsigned int m_index = 0;
  ENUM_EVENTCODE m_code = ID_PEAK_MAX;
};

}  // namespace ZELM::QTX
