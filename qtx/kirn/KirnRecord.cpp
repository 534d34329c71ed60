/*
 * Keeps the fields of a pattern in step with those of the plain peak that it extends. Clearing and
 * comparing first hand over to the plain peak and then walk one table of values, so both cover the
 * same fields. The comparators either forward to the plain peak or, for area, goodness and index,
 * read the pattern's own fields.
 */
#include "qtx/kirn/KirnRecord.h"

#include "qtx/kirn/internal/KirnValues.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Peak = tagPeakFinderResult;
using Record = tagKirnFinderResult;

template <class T>
bool Agree(const KirnValue<T>& value, const Record& a, const Record& b,
           const PeakTolerances& tolerances) {
  // For these values only the flags count: two known values that differ still agree, a known and
  // an unknown one do not.
  if (value.mark == KirnMark::kNotCompared) return value.IsSet(a) == value.IsSet(b);
  if (!value.Agree(a, b, tolerances)) return false;
  if (value.mark != KirnMark::kAlsoAbsoluteMass || !value.IsSet(a)) return true;
  PeakTolerances absolute = tolerances;
  // A negative tolerance is switched off, so this second check leaves the absolute mass tolerance
  // to decide alone, even where the first check passed.
  absolute.relMass = -1.0;
  return absolute.Agree(PeakQuantity::kMass, value.Get(a), value.Get(b));
}

}  // namespace

void Record::Set_IndexIso(int value) {
  // The link runs one way: writing IndexIso directly, or calling Set_PeakIndex, would let the two
  // indices drift apart.
  Set(IndexIso, m_bIndexIso, value);
  Set_PeakIndex(value);
}

void Record::Set_AreaPattern(double value) {
  Set(AreaPattern, m_bAreaPattern, value);
  Set_Area(value);
}

void Record::Set_BaselinePattern(double value) {
  Set(BaselinePattern, m_bBaselinePattern, value);
  Set_Baseline(value);
}

void Record::Set_StartIndexPattern(double value) {
  Set(StartIndexPattern, m_bStartIndexPattern, value);
  Set_StartIdx(value);
}

void Record::Set_EndIndexPattern(double value) {
  Set(EndIndexPattern, m_bEndIndexPattern, value);
  Set_EndIdx(value);
}

void Record::Invalidate() {
  Peak::Invalidate();
  // A field missing from the table would keep its old value here and go unnoticed in
  // CheckEquivalence.
  ForEachField(KirnValues::kAll, [this](const auto& value) { value.Clear(*this); });
}

bool Record::CheckEquivalence(const Record& other, double absMass, double absIndex,
                              double absIntensity, double relMass, double relIndex,
                              double relIntensity, double relWidth, double relArea,
                              double relQuality) const {
  const PeakTolerances tolerances{absMass,      absIndex, absIntensity, relMass,   relIndex,
                                  relIntensity, relWidth, relArea,      relQuality};
  return Peak::CheckEquivalence(other, absMass, absIndex, absIntensity, relMass, relIndex,
                                relIntensity, relWidth, relArea, relQuality) &&
         AllFields(KirnValues::kAll,
                   [&](const auto& value) { return Agree(value, *this, other, tolerances); });
}

bool Record::cmp_MassDesc(const Record& a, const Record& b) { return Peak::cmp_MassDesc(a, b); }
bool Record::cmp_MassAsc(const Record& a, const Record& b) { return Peak::cmp_MassAsc(a, b); }
bool Record::cmp_IntensityDesc(const Record& a, const Record& b) {
  return Peak::cmp_IntensityDesc(a, b);
}
bool Record::cmp_IntensityAsc(const Record& a, const Record& b) {
  return Peak::cmp_IntensityAsc(a, b);
}
bool Record::cmp_SNRatioDesc(const Record& a, const Record& b) {
  return Peak::cmp_SNRatioDesc(a, b);
}
bool Record::cmp_SNRatioAsc(const Record& a, const Record& b) { return Peak::cmp_SNRatioAsc(a, b); }

// Swaps the arguments instead of negating the result, because a negated order would put two equal
// records each before the other, which sorting does not allow.
bool Record::cmp_AreaDesc(const Record& a, const Record& b) { return cmp_AreaAsc(b, a); }
bool Record::cmp_AreaAsc(const Record& a, const Record& b) {
  return a.m_bAreaPattern && b.m_bAreaPattern && a.AreaPattern < b.AreaPattern;
}

bool Record::cmp_GoodnessDesc(const Record& a, const Record& b) { return cmp_GoodnessAsc(b, a); }
bool Record::cmp_GoodnessAsc(const Record& a, const Record& b) {
  if (!a.m_bGoodness || !b.m_bGoodness) return false;
  // With goodness 0.9 on both sides, area 3 comes before area 5. The flag of the area is not
  // asked, so an unset area counts as 0.
  return a.m_dGoodness == b.m_dGoodness ? a.AreaPattern < b.AreaPattern
                                        : a.m_dGoodness < b.m_dGoodness;
}

bool Record::cmp_DoubleIndexDesc(const Record& a, const Record& b) {
  return cmp_DoubleIndexAsc(b, a);
}
bool Record::cmp_DoubleIndexAsc(const Record& a, const Record& b) {
  return a.m_bIndexIso && b.m_bIndexIso && a.IndexIso < b.IndexIso;
}

}  // namespace ZELM::QTX
