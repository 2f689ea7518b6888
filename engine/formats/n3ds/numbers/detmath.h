// Functions that give the same results on every machine: each works with about 106 bits and rounds once. Arguments far
// outside what a model has, and those that aren't finite, go to the standard library.
#pragma once

namespace dm {

double sin(double x);
double cos(double x);
double atan2(double y, double x);
double asin(double x);
double acos(double x);
double hypot(double a, double b);
double exp(double x);
double log(double x);
double pow(double base, double exponent);
double cbrt(double x);

} // namespace dm
