# Draws the picture of the README from the files that the example plot_spectrum writes:
#
#   build/release/examples/plot_spectrum examples/spectrum.txt
#   gnuplot docs/spectrum.gnuplot > docs/spectrum.png
set terminal pngcairo size 960,360 font "sans,10"
set border 3
set tics nomirror out
set key top right
set xlabel "m/z"
set ylabel "intensity"
set xrange [1040:1070]
set yrange [0:*]
plot "plot_spectrum.dat" with lines linecolor "#8c96a0" title "spectrum", \
     "plot_baseline.dat" with lines linewidth 2 linecolor "#1f77b4" title "baseline", \
     "plot_peaks.dat" with lines linewidth 2 linecolor "#d62728" title "peaks and their borders"
