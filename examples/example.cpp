// Explains the status codes given on the command line.
#include <cstdlib>
#include <iostream>

#include "qtx/foundation/QTXError.h"

using ZELM::QTX::CQTXError;

int main(int argc, char** argv) {
  for (int i = 1; i < argc; ++i) {
    CQTXError::ERRORTYPE severity;
    std::string name, message, internalMessage;
    CQTXError::ErrorExplanation(std::atoi(argv[i]), severity, name, message, internalMessage);
    std::cout << argv[i] << ' ' << name << ": " << message << '\n';
  }
}
