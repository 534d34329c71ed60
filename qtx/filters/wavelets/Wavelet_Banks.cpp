// The filters of the wavelets.

#include <numbers>

#include "qtx/filters/wavelets/Wavelet.h"

namespace ZELM::QTX {
namespace {

// The root of 2 over a denominator.
template <int Denominator>
constexpr double k = std::numbers::sqrt2 / Denominator;

// A view of a static coefficient array, with the index of the tap that stands at position 0. In
// the symmetric filters below this is the middle tap, or the left one of the middle two: 2 for {0,
// 1, 2, 1} and 1 for {1, 3, 3, 1}. Adding or removing a zero in front therefore needs another
// offset in the table.
struct Taps {
  std::span<const double> values;
  int offset;
};

struct Bank {
  // Not explicit, so that a row of the table can be a single Taps. This suits orthogonal wavelets,
  // where one lowpass serves both directions.
  constexpr Bank(Taps both) : analysis(both), synthesis(both) {}
  constexpr Bank(Taps analysis, Taps synthesis) : analysis(analysis), synthesis(synthesis) {}

  Taps analysis;
  Taps synthesis;
};

CWavelet::Filter Lowpass(const Taps& taps) {
  return {{taps.values.begin(), taps.values.end()}, taps.offset};
}

// The highpass filter that completes the lowpass of the other direction: reversed, with alternating
// signs.
CWavelet::Filter Highpass(const Taps& lowpass) {
  const auto size = static_cast<int>(lowpass.values.size());
  // With an offset o, tap i stands at position i - o. It moves to index size - 1 - i, and the new
  // offset puts it at 1 - (i - o), the mirrored position moved by one. So {1, 3, 3, 1} with offset
  // 1 becomes {1, -3, 3, -1} with offset 4 - 1 - 2 = 1.
  CWavelet::Filter filter{std::vector<double>(size), size - lowpass.offset - 2};
  for (int i = 0; i < size; ++i) {
    // The signs go by index, not by position, so the offsets of a bank's two lowpass filters must
    // both be even or both be odd. Otherwise G and GTilde would get opposite signs, and the sum of
    // their products would be -1 instead of 1.
    filter.m_vdCoeff[size - 1 - i] = i % 2 == 0 ? -lowpass.values[i] : lowpass.values[i];
  }
  return filter;
}

}  // namespace

// Solved from their defining equations at 60 digits; Daubechies' filters are those of least phase.
const double CWavelet::cHDaubechies_2[] = {0.48296291314453416, 0.8365163037378079,
                                           0.2241438680420134, -0.12940952255126037};
const double CWavelet::cHDaubechies_3[] = {0.33267055295008263,  0.8068915093110925,
                                           0.45987750211849154,  -0.13501102001025458,
                                           -0.08544127388202666, 0.03522629188570953};
// The number in the name of a Daubechies filter is half its count of taps, here 8, and the offset
// in the table is one less than that number, here 3.
const double CWavelet::cHDaubechies_4[] = {
    0.2303778133088965,   0.7148465705529157,   0.6308807679298589, -0.027983769416859854,
    -0.18703481171909309, 0.030841381835560764, 0.0328830116668852, -0.010597401785069032};
const double CWavelet::cHDaubechies_5[] = {
    0.16010239797419293,   0.6038292697971896,    0.7243085284377729,  0.13842814590132074,
    -0.24229488706638203,  -0.032244869584638375, 0.07757149384004572, -0.006241490212798274,
    -0.012580751999081999, 0.0033357252854737712};
const double CWavelet::cHDaubechies_6[] = {
    0.11154074335010947,  0.49462389039845306,   0.7511339080210954,   0.31525035170919763,
    -0.22626469396543983, -0.12976686756726194,  0.09750160558732304,  0.027522865530305727,
    -0.03158203931748603, 0.0005538422011614961, 0.004777257510945511, -0.0010773010853084796};
const double CWavelet::cHDaubechies_8[] = {
    0.05441584224310401,   0.31287159091429995,     0.6756307362972898,    0.5853546836542067,
    -0.015829105256349306, -0.2840155429615469,     0.0004724845739132828, 0.12874742662047847,
    -0.017369301001807547, -0.044088253930794755,   0.013981027917398282,  0.008746094047405777,
    -0.004870352993451574, -0.00039174037337694705, 0.0006754494064505693, -0.00011747678412476953};
const double CWavelet::cHDaubechies_10[] = {
    0.026670057900555554,  0.1881768000776915,     0.5272011889317256,
    0.6884590394536035,    0.2811723436605775,     -0.24984642432731538,
    -0.19594627437737705,  0.12736934033579325,    0.09305736460357235,
    -0.07139414716639708,  -0.029457536821875813,  0.033212674059341,
    0.0036065535669561697, -0.010733175483330575,  0.001395351747052901,
    0.001992405295185056,  -0.0006858566949597116, -0.00011646685512928545,
    9.358867032006959e-05, -1.3264202894521244e-05};
const double CWavelet::cHDaubechies_12[] = {
    0.013112257957229518,    0.10956627282118515,    0.37735513521421266,
    0.6571987225793071,      0.5158864784278157,     -0.04476388565377463,
    -0.3161784537527855,     -0.023779257256069726,  0.18247860592757967,
    0.00535956967435215,     -0.09643212009650708,   0.010849130255822185,
    0.04154627749508444,     -0.01221864906974828,   -0.012840825198300683,
    0.00671149900879551,     0.0022486072409952378,  -0.0021795036186277603,
    6.545128212509596e-06,   0.00038865306282093143, -8.850410920820432e-05,
    -2.4241545757030785e-05, 1.2776952219379767e-05, -1.529071758068511e-06};
const double CWavelet::cHDaubechies_20[] = {
    0.0007799536136668463,   0.010549394624950399,   0.06342378045908152,
    0.21994211355139703,     0.4726961853109017,     0.6104932389385939,
    0.36150229873933104,     -0.13921208801148388,   -0.32678680043403496,
    -0.016727088309077008,   0.22829105081991632,    0.0398502464577712,
    -0.15545875070726795,    -0.024716827338613585,  0.10229171917444256,
    0.005632246857307436,    -0.06172289962468046,   0.005874681811811827,
    0.03229429953076958,     -0.00878932492390156,   -0.01381052613715192,
    0.006721627302259457,    0.004420542387045791,   -0.0035814942596096226,
    -0.0008315621728225569,  0.0013925596193231364,  -5.349759843997695e-05,
    -0.00038510474869921763, 0.00010153288973670291, 6.77428082837773e-05,
    -3.710586183394713e-05,  -4.376143862183997e-06, 7.2412482876736205e-06,
    -1.0119940100188862e-06, -6.847079597000557e-07, 2.6339242262700013e-07,
    2.0143220235505126e-10,  -1.814843248299696e-08, 4.056127055551833e-09,
    -2.9988364896193194e-10};
// The coiflets have three taps for each unit of the number in their name: 6, 12 and 18. Their
// offset is half the taps less 1, so Highpass arrives at the same offset again: 6 - 2 - 2 = 2.
const double CWavelet::cHCoiflet_2[] = {-0.07273261951252645, 0.33789766245748176,
                                        0.8525720202116004,   0.3848648468648577,
                                        -0.07273261951252645, -0.015655728135791993};
const double CWavelet::cHCoiflet_4[] = {
    0.01638733646320364, -0.04146493678687178, -0.0673725547237256,   0.38611006682276283,
    0.8127236354494135,  0.41700518442323903,  -0.07648859907828076,  -0.059434418646431085,
    0.02368017194684777, 0.005611434819368834, -0.001823208870911032, -0.000720549445520347};
const double CWavelet::cHCoiflet_6[] = {
    -0.0037935128643808015, 0.0077825964256727454,  0.023452696142077165,  -0.06577191128146936,
    -0.06112339000297254,   0.4051769024091182,     0.7937772226260872,    0.42848347637737,
    -0.07179982161915484,   -0.08230192710629981,   0.03455502757329773,   0.015880544863669452,
    -0.009007976136730624,  -0.002574517688136797,  0.0011175187708306303, 0.0004662169598204029,
    -7.0983302506379e-05,   -3.4599773197272774e-05};

// From here on the taps are fractions times the root of 2. The numerators of an array add up to
// its denominator, so its taps sum to the root of 2: 1 + 1 = 2 here, -1 + 5 + 12 + 5 - 1 = 20 in
// the next. An edit must keep this sum.
const double CWavelet::cHHaar[] = {1 * k<2>, 1 * k<2>};
const double CWavelet::cHBurtAdelson[] = {-1 * k<20>, 5 * k<20>,  12 * k<20>,
                                          5 * k<20>,  -1 * k<20>, 0.0};
// The zero in front puts the middle tap at index 4, even like the 2 of its partner. Without it the
// index would be 3, and the signs that Highpass sets would no longer match.
const double CWavelet::cHTildeBurtAdelson[] = {0.0,          -3 * k<280>,  -15 * k<280>,
                                               73 * k<280>,  170 * k<280>, 73 * k<280>,
                                               -15 * k<280>, -3 * k<280>};
const double CWavelet::cHPseudocoiflet_4[] = {
    -1 * k<512>,  0.0,          18 * k<512>,  -16 * k<512>, -63 * k<512>,
    144 * k<512>, 348 * k<512>, 144 * k<512>, -63 * k<512>, -16 * k<512>,
    18 * k<512>,  0.0,          -1 * k<512>,  0.0};
const double CWavelet::cHTildePseudocoiflet_4[] = {0.0,        -1 * k<32>, 0.0, 9 * k<32>,
                                                   16 * k<32>, 9 * k<32>,  0.0, -1 * k<32>};
// The zero in front gives the offset 2 instead of 1, which agrees in parity with the 2 and 4 of
// its two partners.
const double CWavelet::cHSpline_2[] = {0.0, 1 * k<4>, 2 * k<4>, 1 * k<4>};
const double CWavelet::cHSpline_3[] = {1 * k<8>, 3 * k<8>, 3 * k<8>, 1 * k<8>};
// The table uses the cHTildeSpline filters for analysis and the plain splines for synthesis, the
// other way round than with cHBurtAdelson and cHPseudocoiflet_4.
const double CWavelet::cHTildeSpline_2_2[] = {-1 * k<8>, 2 * k<8>,  6 * k<8>,
                                              2 * k<8>,  -1 * k<8>, 0.0};
const double CWavelet::cHTildeSpline_2_4[] = {3 * k<128>,  -6 * k<128>, -16 * k<128>, 38 * k<128>,
                                              90 * k<128>, 38 * k<128>, -16 * k<128>, -6 * k<128>,
                                              3 * k<128>,  0.0};
const double CWavelet::cHTildeSpline_3_3[] = {3 * k<64>,  -9 * k<64>, -7 * k<64>, 45 * k<64>,
                                              45 * k<64>, -7 * k<64>, -9 * k<64>, 3 * k<64>};
// Mirrored about its middle: the eight numerators of one half add up to 8192, half the
// denominator.
const double CWavelet::cHTildeSpline_3_7[] = {
    35 * k<16384>,    -105 * k<16384>,  -195 * k<16384>,  865 * k<16384>,
    363 * k<16384>,   -3489 * k<16384>, -307 * k<16384>,  11025 * k<16384>,
    11025 * k<16384>, -307 * k<16384>,  -3489 * k<16384>, 363 * k<16384>,
    865 * k<16384>,   -195 * k<16384>,  -105 * k<16384>,  35 * k<16384>};

// Sets the four filters from the row whose index is type, so the order of the rows must follow the
// values of FILTERTYPES. The rows only view the static arrays; Lowpass and Highpass build vectors
// of their own from them.
CWavelet::ERRORCODES CWavelet::SelectWaveletCoefficients(FILTERTYPES type) {
  // By type.
  static constexpr Bank kBanks[] = {
      {Taps{cHBurtAdelson, 2}, Taps{cHTildeBurtAdelson, 4}},
      Taps{cHCoiflet_2, 2},
      Taps{cHCoiflet_4, 5},
      Taps{cHCoiflet_6, 8},
      Taps{cHDaubechies_2, 1},
      Taps{cHDaubechies_3, 2},
      Taps{cHDaubechies_4, 3},
      Taps{cHDaubechies_5, 4},
      Taps{cHDaubechies_6, 5},
      Taps{cHDaubechies_8, 7},
      Taps{cHDaubechies_10, 9},
      Taps{cHDaubechies_12, 11},
      Taps{cHDaubechies_20, 19},
      Taps{cHHaar, 0},
      {Taps{cHPseudocoiflet_4, 6}, Taps{cHTildePseudocoiflet_4, 4}},
      {Taps{cHTildeSpline_2_2, 2}, Taps{cHSpline_2, 2}},
      {Taps{cHTildeSpline_2_4, 4}, Taps{cHSpline_2, 2}},
      {Taps{cHTildeSpline_3_3, 3}, Taps{cHSpline_3, 1}},
      {Taps{cHTildeSpline_3_7, 7}, Taps{cHSpline_3, 1}},
  };
  // Tested before the first member is written, so a refused type leaves the previous filters in
  // place.
  if (type < 0 || type >= std::ssize(kBanks)) return CWaveLibError::WAVELIB_UNDEFINED_WAVELET;
  m_FilterH = Lowpass(kBanks[type].analysis);
  m_FilterHTilde = Lowpass(kBanks[type].synthesis);
  // Built from the synthesis lowpass, as GTilde is from the analysis one. With cHSpline_2 the
  // numerators become 1, -2, 1 and 0, at offset 4 - 2 - 2 = 0: a second difference, which is 0
  // along a straight line.
  m_FilterG = Highpass(kBanks[type].synthesis);
  m_FilterGTilde = Highpass(kBanks[type].analysis);
  return CWaveLibError::WAVELIB_OK;
}

}  // namespace ZELM::QTX
