/*
 * Cuts three built-in protein sequences into peptides and returns their masses as a sorted list.
 * One pass over each protein adds up residue masses, and each cut yields the mass of the finished
 * piece and, from the second piece on, of that piece joined to the one before. The limits and the
 * sorting are applied at the end to all proteins together.
 */
#pragma once

#include <algorithm>
#include <map>
#include <string_view>
#include <vector>

namespace ZELM::QTX::internal {

// The monoisotopic masses from 700 to 3500 of the singly protonated tryptic peptides of bovine
// serum albumin, hen lysozyme and horse myoglobin, with up to one missed cleavage; ascending.
inline std::vector<double> TrypticPeptideMasses() {
  constexpr std::string_view kProteins[] = {
      "DTHKSEIAHRFKDLGEEHFKGLVLIAFSQYLQQCPFDEHVKLVNELTEFAKTCVADESHAGCEKSLHTLFGDELCKVASLRETYGDMADC"
      "CEKQEPERNECFLSHKDDSPDLPKLKPDPNTLCDEFKADEKKFWGKYLYEIARRHPYFYAPELLYYANKYNGVFQECCQAEDKGACLLPK"
      "IETMREKVLASSARQRLRCASIQKFGERALKAWSVARLSQKFPKAEFVEVTKLVTDLTKVHKECCHGDLLECADDRADLAKYICDNQDTI"
      "SSKLKECCDKPLLEKSHCIAEVEKDAIPENLPPLTADFAEDKDVCKNYQEAKDAFLGSFLYEYSRRHPEYAVSVLLRLAKEYEATLEECC"
      "AKDDPHACYSTVFDKLKHLVDEPQNLIKQNCDQFEKLGEYGFQNALIVRYTRKVPQVSTPTLVEVSRSLGKVGTRCCTKPESERMPCTED"
      "YLSLILNRLCVLHEKTPVSEKVTKCCTESLVNRRPCFSALTPDETYVPKAFDEKLFTFHADICTLPDTEKQIKKQTALVELLKHKPKATE"
      "EQLKTVMENFVAFVDKCCAADDKEACFAVEGPKLVVSTQTALA",
      "KVFGRCELAAAMKRHGLDNYRGYSLGNWVCAAKFESNFNTQATNRNTDGSTDYGILQINSRWWCNDGRTPGSRNLCNIPCSALLSSDITA"
      "SVNCAKKIVSDGNGMNAWVAWRNRCKGTDVQAWIRGCRL",
      "GLSDGEWQQVLNVWGKVEADIAGHGQEVLIRLFTGHPETLEKFDKFKHLKTEAEMKASEDLKKHGTVVLTALGGILKKKGHHEAELKPLA"
      "QSHATKHKIPIKYLEFISDAIIHVLHSKHPGDFGADAQGAMTKALELFRNDIAAKYKELGFQG"};
  const std::map<char, double> residues = {
      {'G', 57.02146},  {'A', 71.03711},  {'S', 87.03203},  {'P', 97.05276},  {'V', 99.06841},
      {'T', 101.04768}, {'C', 103.00919}, {'L', 113.08406}, {'I', 113.08406}, {'N', 114.04293},
      {'D', 115.02694}, {'Q', 128.05858}, {'K', 128.09496}, {'E', 129.04259}, {'M', 131.04049},
      {'H', 137.05891}, {'F', 147.06841}, {'R', 156.10111}, {'Y', 163.06333}, {'W', 186.07931}};
  // The table holds residues without the water lost in the chain, so each peptide gets back one
  // water, 18.01056, and a proton, 1.00728.
  constexpr double kWaterAndProton = 19.01784;

  std::vector<double> masses;
  for (const std::string_view protein : kProteins) {
    double before = 0.0, piece = 0.0;
    for (std::size_t i = 0; i < protein.size(); ++i) {
      piece += residues.at(protein[i]);
      // A cut follows K or R unless P comes next: LKPDPNTLCDEFK is not cut at its first K. At the
      // last letter substr yields an empty view, which is no P.
      const bool isCut =
          (protein[i] == 'K' || protein[i] == 'R') && protein.substr(i + 1, 1) != "P";
      // The last letter closes a piece even without a cut, or the tail of the protein would be
      // lost.
      if (!isCut && i + 1 < protein.size()) continue;
      masses.push_back(piece + kWaterAndProton);
      // Both sums are free of water and proton, so the pair gets them once.
      if (before > 0.0) masses.push_back(before + piece + kWaterAndProton);
      before = piece;
      piece = 0.0;
    }
  }
  std::erase_if(masses, [](double mass) { return mass < 700.0 || mass > 3500.0; });
  std::ranges::sort(masses);
  return masses;
}

}  // namespace ZELM::QTX::internal
