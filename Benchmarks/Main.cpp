/*
 * Runs the chosen benchmarks with ULV_REGISTRY as OpenNI's install path, unless the environment
 * already sets one.
 */
#include <benchmark/benchmark.h>

#include <cstdlib>

int main(int argc, char** argv) {
  setenv("OPEN_NI_INSTALL_PATH", ULV_REGISTRY, 0);
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
