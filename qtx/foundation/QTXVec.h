#pragma once

// The name under which hosts know vectors of the library's types. std::vector itself crosses the
// border of the library, so that there is nothing to hold.
template <class T>
class QTXVec {};
