#pragma once

#include <string>

// Write the annotated peaks of a spectrum for people and for other programs. A file is replaced,
// and the answer is QTX_OK or TESTIO_FILEOPEN.

namespace ZELM::QTX {

class CKirnParameter;
class CKirnResult;

// A page with the settings and a table of the peaks. It has a column for each value that the first
// peak has.
int dump_KirnReportHTML(const char* fileName, const char* title, const CKirnResult& peaks,
                        const CKirnParameter& settings);

// A query for a database search in the Mascot generic format; empty without peaks. Fragment and
// ion-trap spectra, by the kind of spectrum in the settings, give a block of ions of the precursor.
// Others give their singly charged monoisotopic peaks: with kMascotIonBlock as such a block, else
// as a list of masses for the enzyme.
inline constexpr int kMascotIonBlock = 8;
int dump_KirnForMascot(const char* fileName, const char* comment, const CKirnResult& peaks,
                       const CKirnParameter& settings, double precursorMass, double unused1,
                       double unused2, std::string userName, std::string userEmail,
                       std::string enzyme, int queryForm);

// For the peaks that have the patterns with no, one and two O-18 atoms: their intensities and
// areas, and the ratio of the labelled to the unlabelled form. Sorts the peaks by mass.
int dump_KirnICAT(const char* fileName, CKirnResult& peaks);

}  // namespace ZELM::QTX
