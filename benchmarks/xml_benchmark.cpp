// Documents of peak elements. The time of each byte should not grow with the size, and copying the
// text is the yardstick.

#include <benchmark/benchmark.h>

#include <string>

#include "qtx/foundation/xml/MarkupSTL.h"

namespace ZELM::QTX {
namespace {

// Adds peaks, each with its values as children, until the document has the wanted size.
std::string WritePeaks(std::size_t size) {
  constexpr std::size_t kBytesPerPeak = 70;
  CMarkupSTL xml;
  xml.AddElem("peaks");
  for (std::size_t written = 0; written < size; written += kBytesPerPeak) {
    xml.AddChildElem("peak");
    xml.IntoElem();
    xml.AddChildElem("mass", "1045.564213");
    xml.AddChildElem("intensity", "48213.5");
    xml.OutOfElem();
  }
  return xml.GetDoc();
}

void ReportBytes(benchmark::State& state, const std::string& text) {
  state.SetBytesProcessed(state.iterations() * static_cast<std::int64_t>(text.size()));
}

void CopyText(benchmark::State& state) {
  const std::string text = WritePeaks(state.range(0));
  for (auto _ : state) benchmark::DoNotOptimize(std::string(text));
  ReportBytes(state, text);
}

void Write(benchmark::State& state) {
  std::string text;
  for (auto _ : state) text = WritePeaks(state.range(0));
  ReportBytes(state, text);
}

// All peaks side by side, without a current child: each goes behind the last one.
void Append(benchmark::State& state) {
  std::string text;
  for (auto _ : state) {
    CMarkupSTL xml;
    xml.AddElem("peaks");
    for (std::int64_t written = 0; written < state.range(0); written += 26) {
      xml.AddChildElem("mass", "1045.564213");
      xml.ResetChildPos();
    }
    text = xml.GetDoc();
  }
  ReportBytes(state, text);
}

void Load(benchmark::State& state) {
  const std::string text = WritePeaks(state.range(0));
  CMarkupSTL xml;
  for (auto _ : state) benchmark::DoNotOptimize(xml.SetDoc(text.c_str()));
  ReportBytes(state, text);
}

void Walk(benchmark::State& state) {
  const std::string text = WritePeaks(state.range(0));
  CMarkupSTL xml(text.c_str());
  for (auto _ : state) {
    xml.ResetPos();
    xml.FindElem("peaks");
    while (xml.FindChildElem("peak")) {
      xml.IntoElem();
      for (const char* value : {"mass", "intensity"}) {
        xml.FindChildElem(value);
        benchmark::DoNotOptimize(xml.GetChildData());
      }
      xml.OutOfElem();
    }
  }
  ReportBytes(state, text);
}

BENCHMARK(CopyText)->Arg(1'000'000)->Arg(10'000'000)->Unit(benchmark::kMillisecond);
BENCHMARK(Write)->Arg(1'000'000)->Arg(10'000'000)->Unit(benchmark::kMillisecond);
BENCHMARK(Append)->Arg(1'000'000)->Arg(10'000'000)->Unit(benchmark::kMillisecond);
BENCHMARK(Load)->Arg(1'000'000)->Arg(10'000'000)->Unit(benchmark::kMillisecond);
BENCHMARK(Walk)->Arg(1'000'000)->Arg(10'000'000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace ZELM::QTX
