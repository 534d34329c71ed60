#pragma once

// Marks a function whose loops are made for vector registers. It is compiled for each width of
// them, and the machine takes the widest it has. All versions give the same results: the compiler
// neither reorders sums nor fuses operations.
//
// Such a function must not throw: with g++ 12 its callers cannot catch.
//
// The choice is made while the library is loaded, before the thread sanitizer is ready for it.
#if defined(__x86_64__) && !defined(__clang__) && !defined(__SANITIZE_THREAD__)
#define QTX_VECTORIZED [[gnu::target_clones("avx512f", "avx2", "default")]]
#else
#define QTX_VECTORIZED
#endif
