#pragma once

#include <string>
#include <vector>

#include "qtx/calibration/Calibrator.h"

// Reads spectra and tables from files.
//
//   std::vector<double> masses, intensities;
//   CCalibrator* calibrator = nullptr;
//   int error = get_TOFbyIoTOF("spot/A1", "1", &masses, &intensities, &calibrator, true, false);
//   if (error == CQTXError::QTX_OK) FindPeaks(masses, intensities, *calibrator);
//   delete calibrator;
//
// The answer is QTX_OK, or TESTIO_FILEOPEN for what cannot be opened or does not hold what it
// should; other codes are named below. A reader that has read its data deletes the calibrator that
// the caller's pointer holds, if any, and leaves a new one there, which the caller owns. Paths may
// have slashes or backslashes, lines may end either way, and numbers are read without the locale;
// "nan" and "inf" are none.

namespace ZELM::QTX {

// Acquisition folders (IoTOF.h), by the folder and the number of the processing. `raw` asks for the
// raw points in place of the processed ones. A folder that cannot be read leaves the outputs as
// they are.

// With the calibrator whose text is among the parameters. Without a readable one all masses are 0.
int get_ANYbyIoTOF(const char* folder, const char* processing, std::vector<double>* masses,
                   std::vector<double>* intensities, CCalibrator** calibrator, bool raw);
// Time of flight.
int get_TOFbyIoTOF(const char* folder, const char* processing, std::vector<double>* masses,
                   std::vector<double>* intensities, CCalibrator** calibrator, bool unused,
                   bool raw);
// Fourier-transform spectra, their real or imaginary part. A processed spectrum whose axis runs
// down to the frequency 0 is cut at the lowest one that was acquired. Prints the calibrator.
int get_FTMSbyIoTOF(const char* folder, const char* processing, std::vector<double>* masses,
                    std::vector<double>* intensities, CCalibrator** calibrator, bool raw,
                    bool real);
// Post-source decay, after the segments were pasted to an even mass axis.
int get_PSDbyIoTOF(const char* folder, const char* processing, std::vector<double>* masses,
                   std::vector<double>* intensities, CCalibrator** calibrator);
// VAUL fragment spectra. The calibrator has what was measured, and still needs a calibration.
int get_VAULbyIoTOF(const char* folder, const char* processing, std::vector<double>* intensities,
                    CCalibrator** calibrator, bool raw);
// One segment of post-source decay; the masses are left as they are. Mode 1 takes the coefficients
// of its reflector value from "psd.coeff", mode 2 the polynomials "spc.coeff" and "ocp.coeff". When
// these fail the answer is IOTOF_LOADSPEC, with the intensities and a calibrator without constants.
int get_RealPSDbyIoTOF(const char* coefficientFolder, const char* folder, const char* processing,
                       std::vector<double>* masses, std::vector<double>* intensities,
                       CCalibrator** calibrator, int mode);

// Columns of numbers between white space. Reading ends at the first thing that is no number, also
// at a heading, and answers QTX_OK. A last record counts only when something follows it, such as
// its line end.
int read_xascii(const char* fileName, std::vector<double>& x);
int read_xyascii(const char* fileName, std::vector<double>& x, std::vector<double>& y);
int read_xyzascii(const char* fileName, std::vector<double>& x, std::vector<double>& y,
                  std::vector<double>& z);
// Any number of columns; here an incomplete last record is kept.
int read_ascii(const char* fileName, unsigned int columnCount,
               std::vector<std::vector<double>>& columns);

// Two columns of masses and intensities, with a calibrator for an ion trap through the first and
// the last mass; with that calibrator fitted to all masses, or its error; or with fixed constants
// of an orthogonal time of flight.
int get_AsciiHalvorn(const char* fileName, std::vector<double>* masses,
                     std::vector<double>* intensities, CCalibrator** calibrator);
int get_AsciiHalvornQuadr(const char* fileName, std::vector<double>* masses,
                          std::vector<double>* intensities, CCalibrator** calibrator);
int get_AsciiOTOF(const char* fileName, std::vector<double>* masses,
                  std::vector<double>* intensities, CCalibrator** calibrator);
// Two columns in baseName.dat, and the text of a calibrator in baseName.Calibrator.
int get_AsciiAny(const char* baseName, std::vector<double>* masses,
                 std::vector<double>* intensities, CCalibrator** calibrator);
// Up to a million intensities as little-endian doubles, and the text of a calibrator. A data file
// that cannot be opened gives IOTOF_LOADSPEC.
int get_BinaryAny(const char* dataFileName, const char* calibratorFileName,
                  std::vector<double>* masses, std::vector<double>* intensities,
                  CCalibrator** calibrator);

// The comma-separated "YX Ascii Export" of a profile spectrum, and that of a run of line spectra,
// of which the complete ones stay after a failure. Both print the head of what they read.
int get_YXAsciiPSD(const char* fileName, std::vector<double>* masses,
                   std::vector<double>* intensities, CCalibrator** calibrator);
int get_YXAsciiLinesChromatogram(const char* fileName, std::vector<double>* times,
                                 std::vector<std::vector<double>>* masses,
                                 std::vector<std::vector<double>>* intensities);

// An NMR spectrum in JCAMP-DX, with four values on each data line; up to three last points stay 0.
// Mind that the shifts, in ppm, run from the last point of the file to the first, and the
// intensities the other way. With a "##DELTAX=" that is not negative the shifts do not rise; the
// calibrator cannot look them up then, and its code is returned.
int get_NMRJCampDX(const char* fileName, std::vector<double>* shifts,
                   std::vector<double>* intensities, CCalibrator** calibrator);

// Lists and tables. These readers append to what their outputs hold.

// What follows the last line end is a line too, also when it is empty.
CQTXError::ERRORCODES read_text(const std::string& fileName, std::vector<std::string>& lines);
// On each line a path, whose slashes become backslashes, and optionally a name and the number of a
// class.
int read_filelist(const std::string& fileName, std::vector<std::string>& paths,
                  std::vector<std::string>& names, std::vector<unsigned int>& classes,
                  std::string delimiters);
// A row on each line, between blanks and tabs, or between blanks and commas for read_csv_matrix. Of
// numeric tables what does not start with a number is dropped, and empty rows are skipped. UNKNOWN
// for an empty header or first row, a row of another length than the first, and numbers with a
// decimal comma or between other delimiters.
int read_table(std::string fileName, std::vector<std::vector<double>>& rows,
               std::vector<std::string>& header, bool hasHeader);
int read_csv_matrix(std::string fileName, std::vector<std::vector<double>>& rows);
int read_table_as_string(std::string fileName, std::vector<std::vector<std::string>>& rows);

// The tokens are what lies between the delimiters; none is empty.
void SplitString(const std::string& text, std::vector<std::string>& tokens, std::string delimiters);
// Replaces every occurrence, but none inside a replacement.
void ReplaceSymbolsInString(std::string pattern, std::string replacement, std::string& text);

}  // namespace ZELM::QTX
