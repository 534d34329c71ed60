/*
 * Describes the fields of a chromatographic peak record as data, so that code can go through them
 * in one loop over a tuple instead of naming each. An entry joins the pointers to a value and to
 * its flag with two names and a rule for combining peaks. The entries are constants, and kValues
 * gathers them in their written order; a new entry takes no part in such a loop until it is added
 * there too.
 */
#pragma once

#include <tuple>

#include "qtx/chromatography/ChromPeakRecord.h"
#include "qtx/foundation/internal/RecordFields.h"

namespace ZELM::QTX::internal {

// What becomes of a value when peaks are taken together.
enum class Combined { kMean, kSum };

// One value of a chromatographic peak, with its names in tables and in XML.
template <class T = double>
struct ChromPeakValue : RecordField<tagChromPeakFinderResult, T> {
  // The inner braces of each entry fill the base class, and these members follow in order. The
  // name and the tag have the same type, so swapping them would still compile.
  const char* name;
  const char* tag;
  // Only a label: nothing in this table computes with it.
  Combined combined;
};

namespace chrom_peak {

using Peak = tagChromPeakFinderResult;
using enum Combined;

// The one value that is not a double, which is why the entries are gathered in a tuple and not in
// an array.
inline constexpr ChromPeakValue<unsigned int> kIndex{
    {&Peak::m_nIndex, &Peak::m_bIndex}, "Index", "INDEX", kMean};
inline constexpr ChromPeakValue<> kRetTime{
    {&Peak::m_dRetTime, &Peak::m_bRetTime}, "RetTime", "RET_TIME", kMean};
// Peaks of intensity 3 and 5 combine to 8. The other levels of intensity, such as the baseline,
// follow the same rule, so that they stay comparable with this sum.
inline constexpr ChromPeakValue<> kIntensity{
    {&Peak::m_dIntensity, &Peak::m_bIntensity}, "Intensity", "INTENSITY", kSum};
inline constexpr ChromPeakValue<> kSNRatio{
    {&Peak::m_dSNRatio, &Peak::m_bSNRatio}, "SNRatio", "SN_RATIO", kMean};
inline constexpr ChromPeakValue<> kWidth{
    {&Peak::m_dWidth, &Peak::m_bWidth}, "Width", "WIDTH", kMean};
inline constexpr ChromPeakValue<> kArea{{&Peak::m_dArea, &Peak::m_bArea}, "Area", "AREA", kSum};
inline constexpr ChromPeakValue<> kBaseline{
    {&Peak::m_dBaseline, &Peak::m_bBaseline}, "Baseline", "BASELINE", kSum};
inline constexpr ChromPeakValue<> kSkewness{
    {&Peak::m_dSkewness, &Peak::m_bSkewness}, "Skewness", "SKEWNESS", kMean};
inline constexpr ChromPeakValue<> kRetTimeStart{
    {&Peak::m_dRetTimeStart, &Peak::m_bRetTimeStart}, "RetTimeStart", "RET_TIME_START", kMean};
inline constexpr ChromPeakValue<> kRetTimeEnd{
    {&Peak::m_dRetTimeEnd, &Peak::m_bRetTimeEnd}, "RetTimeEnd", "RET_TIME_END", kMean};
// Summed, while the time at the same end of the peak, kRetTimeStart, is averaged.
inline constexpr ChromPeakValue<> kIntStart{
    {&Peak::m_dIntStart, &Peak::m_bIntStart}, "IntStart", "INT_START", kSum};
inline constexpr ChromPeakValue<> kIntEnd{
    {&Peak::m_dIntEnd, &Peak::m_bIntEnd}, "IntEnd", "INT_END", kSum};
inline constexpr ChromPeakValue<> kBaseIntStart{
    {&Peak::m_dBaseIntStart, &Peak::m_bBaseIntStart}, "BaseIntStart", "BASE_INT_START", kSum};
inline constexpr ChromPeakValue<> kBaseIntEnd{
    {&Peak::m_dBaseIntEnd, &Peak::m_bBaseIntEnd}, "BaseIntEnd", "BASE_INT_END", kSum};
inline constexpr ChromPeakValue<> kWidthStart{
    {&Peak::m_dWidthStart, &Peak::m_bWidthStart}, "WidthStart", "WIDTH_START", kMean};
inline constexpr ChromPeakValue<> kWidthEnd{
    {&Peak::m_dWidthEnd, &Peak::m_bWidthEnd}, "WidthEnd", "WIDTH_END", kMean};
// Summed, unlike kWidthStart and kWidthEnd, so the rule cannot be inferred from the similar names.
inline constexpr ChromPeakValue<> kWidthSignalStart{
    {&Peak::m_dWidthSignalStart, &Peak::m_bWidthSignalStart},
    "WidthSignalStart",
    "WIDTH_SIGNAL_START",
    kSum};
inline constexpr ChromPeakValue<> kWidthSignalEnd{
    {&Peak::m_dWidthSignalEnd, &Peak::m_bWidthSignalEnd},
    "WidthSignalEnd",
    "WIDTH_SIGNAL_END",
    kSum};

// In the order in which they are written.
inline constexpr std::tuple kValues{
    kIndex,    kRetTime,          kIntensity,     kSNRatio,      kWidth,
    kArea,     kBaseline,         kSkewness,      kRetTimeStart, kRetTimeEnd,
    kIntStart, kIntEnd,           kBaseIntStart,  kBaseIntEnd,   kWidthStart,
    kWidthEnd, kWidthSignalStart, kWidthSignalEnd};

}  // namespace chrom_peak

inline constexpr const char* kChromPeakTag = "CPFResult";

}  // namespace ZELM::QTX::internal
