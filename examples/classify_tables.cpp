// Trains a support vector machine on every second row of some tables, shows how it classifies the
// other rows, saves it, and shows the same for the model that is read from the file.
//
//   classify_tables model.xml strain_a.txt strain_b.txt strain_c.txt
//
// Each table is one class: a header, the same in all of them, then the feature vector of one
// spectrum on each line, with blanks or tabs between the numbers.
#include <boost/make_shared.hpp>
#include <cstdio>
#include <fstream>
#include <iterator>
#include <string>

#include "Common.h"
#include "qtx/classification/methods/ClassificationMethodSVMLinear.h"
#include "qtx/datainput/DataInput.h"

using namespace ZELM::QTX;

namespace {

using Classes = CClassificationDataContainer::Data;

void PrintDecisions(const char* title, const CClassificationModel& model, const Classes& classes) {
  std::printf("%s\n", title);
  for (std::size_t c = 0; c < classes.size(); ++c) {
    CClassificationModel::Results results;
    std::vector<unsigned int> counts;
    unsigned int unclassified;
    Check(model.Classify(classes[c], results, counts, unclassified, nullptr, nullptr));
    std::printf("  class %zu went to the classes", c);
    for (const unsigned int count : counts) std::printf(" %3u", count);
    std::printf(", unclassified %u\n", unclassified);
  }
}

}  // namespace

int main(int argc, char** argv) try {
  if (argc < 4) {
    std::fprintf(stderr, "usage: classify_tables MODEL_TO_WRITE.xml TABLE TABLE...\n");
    return 2;
  }
  const std::string modelFile = argv[1];
  CheckResultFile(modelFile);
  Classes training(argc - 2), test(argc - 2);
  std::vector<std::string> columns;
  for (std::size_t c = 0; c < training.size(); ++c) {
    const std::string table = argv[c + 2];
    CClassificationModel::Rows rows;
    std::vector<std::string> header;
    CheckRead(read_table(table, rows, header, true), table,
              "a header and rows of equally many numbers between blanks");
    if (c == 0) columns = header;
    if (header != columns)
      throw std::runtime_error(table + ": its header differs from that of " + argv[2]);
    for (std::size_t r = 0; r < rows.size(); ++r)
      (r % 2 == 0 ? training : test)[c].push_back(rows[r]);
  }

  CClassificationMethodParameterSVMLinear settings;
  settings.Set_ClusteringParameter(nullptr, settings.SVM_CLASSIFIER);  // the planes decide
  CClassificationModel model;
  model.Set_NumberOfClasses(training.size());
  Check(CClassificationMethodSVMLinear().ApplyMethod(
      settings, boost::make_shared<CClassificationDataContainer>(training), nullptr, nullptr,
      nullptr, model));
  PrintDecisions("as trained", model, test);

  std::string xml;
  model.GetAsXML(xml);
  if (!(std::ofstream(modelFile) << xml << std::flush))
    throw std::runtime_error(modelFile + ": cannot be written");
  std::ifstream file(modelFile);
  CQTXError::ERRORCODES code;
  const CClassificationModel loaded(std::string(std::istreambuf_iterator<char>(file), {}), code);
  Check(code);
  PrintDecisions("as read from the file", loaded, test);
} catch (const std::exception& failure) {
  std::fprintf(stderr, "%s\n", failure.what());
  return 1;
}
