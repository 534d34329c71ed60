/*
 * Reads text files as lines, file lists and tables, and splits and replaces text. The table
 * readers share ReadTable, which takes a line at a time, splits it and lets the ReadRow overload
 * for the row type turn the tokens into a row. Results are appended to the caller's vectors, and
 * what was read ahead of an error stays there.
 */
#include <algorithm>
#include <boost/algorithm/string/replace.hpp>

#include "qtx/datainput/DataInput.h"
#include "qtx/datainput/internal/TextReader.h"
#include "qtx/foundation/internal/Files.h"
#include "qtx/foundation/internal/NumberText.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Tokens = std::vector<std::string>;

// Text rows keep their tokens unchanged, so this overload can't fail. A blank line gives an empty
// row, which ReadTable handles.
bool ReadRow(const Tokens& tokens, Tokens& row) {
  row = tokens;
  return true;
}

// False where a number goes on behind a comma or a semicolon. Either that is a decimal comma, or
// the table has other delimiters.
bool ReadRow(const Tokens& tokens, std::vector<double>& row) {
  row.clear();
  for (const std::string& token : tokens) {
    TextReader reader(token);
    const auto number = reader.Number();
    // Words without a leading number are left out, so "Nano1 1 2" gives 1 and 2, while "4x" counts
    // as 4.
    if (!number) continue;
    const std::string_view rest = reader.Word();
    // A mark at the very end is accepted: "5," is 5, but "1,5" is refused.
    if (const std::size_t mark = rest.find_first_of(",;");
        mark != rest.npos && mark + 1 < rest.size()) {
      return false;
    }
    row.push_back(*number);
  }
  return true;
}

// The header is null for a table that has none.
template <class Row>
int ReadTable(const std::string& fileName, const char* delimiters, Tokens* header,
              std::vector<Row>& rows) {
  const auto file = ReadTextFile(fileName.c_str());
  if (!file) return CQTXError::TESTIO_FILEOPEN;
  // A view into the file's text that TakeLine shortens from the front, so the text must outlive
  // the loop.
  std::string_view text = *file;
  Tokens tokens;
  const auto nextLine = [&]() -> const Tokens& {
    SplitString(std::string(TakeLine(text)), tokens, delimiters);
    return tokens;
  };
  if (header != nullptr) {
    if (nextLine().empty()) return CQTXError::UNKNOWN;
    header->insert(header->end(), tokens.begin(), tokens.end());
  }
  Row row;
  // The first data row fixes the number of columns and may not be blank. Later blank rows are
  // skipped, and a row of another length ends the reading with UNKNOWN.
  if (!ReadRow(nextLine(), row) || row.empty()) return CQTXError::UNKNOWN;
  const std::size_t columns = row.size();
  rows.push_back(row);
  while (!text.empty()) {
    if (!ReadRow(nextLine(), row)) return CQTXError::UNKNOWN;
    if (row.empty()) continue;
    if (row.size() != columns) return CQTXError::UNKNOWN;
    rows.push_back(row);
  }
  return CQTXError::QTX_OK;
}

}  // namespace

CQTXError::ERRORCODES read_text(const std::string& fileName, std::vector<std::string>& lines) {
  const auto file = ReadTextFile(fileName.c_str());
  if (!file) return CQTXError::TESTIO_FILEOPEN;
  std::string_view text = *file;
  // Counting line ends keeps an empty last line: "a\r\n" gives "a" and "". A loop that ran until
  // the text was empty would lose it.
  for (auto count = std::ranges::count(text, '\n') + 1; count > 0; --count)
    lines.emplace_back(TakeLine(text));
  return CQTXError::QTX_OK;
}

int read_filelist(const std::string& fileName, std::vector<std::string>& paths,
                  std::vector<std::string>& names, std::vector<unsigned int>& classes,
                  std::string delimiters) {
  std::vector<std::string> lines;
  if (const auto error = read_text(fileName, lines); error != CQTXError::QTX_OK) return error;
  for (Tokens fields; const std::string& line : lines) {
    SplitString(line, fields, delimiters);
    // Fields are appended just where they exist, so the three vectors can differ in length and an
    // index in one needn't fit the others.
    if (fields.size() > 0) std::ranges::replace(paths.emplace_back(fields[0]), '/', '\\');
    if (fields.size() > 1) names.push_back(fields[1]);
    if (fields.size() > 2) classes.push_back(ParseLeadingInt(fields[2]));
  }
  return CQTXError::QTX_OK;
}

int read_table(std::string fileName, std::vector<std::vector<double>>& rows,
               std::vector<std::string>& header, bool hasHeader) {
  return ReadTable(fileName, " \t", hasHeader ? &header : nullptr, rows);
}

int read_csv_matrix(std::string fileName, std::vector<std::vector<double>>& rows) {
  // A semicolon isn't a delimiter here. "1,5;2,5" splits into "1", "5;2" and "5", and the middle
  // token makes the row fail.
  return ReadTable(fileName, " ,", nullptr, rows);
}

int read_table_as_string(std::string fileName, std::vector<std::vector<std::string>>& rows) {
  return ReadTable(fileName, " \t", nullptr, rows);
}

void SplitString(const std::string& text, std::vector<std::string>& tokens,
                 std::string delimiters) {
  Tokens found;  // the text may be one of the tokens before
  // Runs of delimiters count as one, so no token is empty. For the last token end is npos; substr
  // then takes the rest, and the next search finds nothing and ends the loop.
  for (std::size_t start = text.find_first_not_of(delimiters); start != text.npos;) {
    const std::size_t end = text.find_first_of(delimiters, start);
    found.push_back(text.substr(start, end - start));
    start = text.find_first_not_of(delimiters, end);
  }
  tokens = std::move(found);
}

void ReplaceSymbolsInString(std::string pattern, std::string replacement, std::string& text) {
  // Inserted text isn't searched again, so a replacement may contain the pattern: "e" to "ee"
  // turns "one" into "onee".
  boost::algorithm::replace_all(text, pattern, replacement);
}

}  // namespace ZELM::QTX
