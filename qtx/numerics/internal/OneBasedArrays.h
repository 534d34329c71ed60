#pragma once

#include <cstdint>

namespace ZELM::QTX {

// Vectors v[nl..nh] and matrices m[nrl..nrh][ncl..nch] with first indices of the caller's choice,
// usually 1. They are zero when allocated, and one spare element stands before the first. The
// elements of a matrix are contiguous, row after row. Memory that cannot be had throws
// std::bad_alloc. Each is released by its own free function with the same first indices.

double* dvector(int nl, int nh);
int* ivector(int nl, int nh);
std::int32_t* lvector(int nl, int nh);
unsigned char* cvector(int nl, int nh);
double** dmatrix(int nrl, int nrh, int ncl, int nch);
int** imatrix(int nrl, int nrh, int ncl, int nch);

void free_dvector(double* v, int nl);
void free_ivector(int* v, int nl);
void free_lvector(std::int32_t* v, int nl);
void free_cvector(unsigned char* v, int nl);
void free_dmatrix(double** m, int nrl, int nrh, int ncl, int nch);
void free_imatrix(int** m, int nrl, int nrh, int ncl, int nch);

}  // namespace ZELM::QTX
