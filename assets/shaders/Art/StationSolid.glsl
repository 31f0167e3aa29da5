// The parts of the station through which nothing shows.
#pragma blend off
#include Art/StationFloor
