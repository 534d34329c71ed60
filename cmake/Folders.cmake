# The folders of the library. Each may include those before it and no later one.
set(QTX_FOLDERS
  foundation numerics calibration datainput noise filters peakfinding chemistry isotopes kirn
  isotopepatterns recalibration spectraseq chromatography compounds precursorselection
  classification wiring testing
)

# The headers of the library that a file includes, as paths from the root.
function(qtx_includes_of file result)
  file(STRINGS ${file} includes REGEX "^#include \"qtx/")
  list(TRANSFORM includes REPLACE "^#include \"([^\"]+)\".*" "\\1")
  set(${result} ${includes} PARENT_SCOPE)
endfunction()
