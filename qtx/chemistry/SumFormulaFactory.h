#pragma once

namespace ZELM::QTX {

// The third formula service, under both its names. Hosts may hold and copy one; it has no
// operations.
class CSumFormulaFactory {};
class CSumFormulaFactoryImpl : public CSumFormulaFactory {};

}  // namespace ZELM::QTX
