// The neighbours' towns, from a village to a city with towers that players do not surpass before their fourth week.
// Towns do not grow. After a change here, increase `kTownPlansVersion`: existing neighbours then build theirs again.
//
//   # street   o plot: a home, a shop or an office; without a street beside it, a garden   P park   F factory
//   T stadium, on 2 x 2 plots   Q town square   L library   C schoolyard   M post office   I fire station
//   X hospital   V police station   W water tower   N wind turbine   R highrise   space: meadow
#pragma once

#include <cstdint>
#include <string_view>

namespace backend {

inline constexpr int32_t kTownPlansVersion = 1;

struct TownPlan {
  int32_t west, north;    // the tile of the first letter; each row is one tile further south
  int32_t highest;        // level of the buildings around the town square
  double slope;           // tiles from there until they are a level lower
  std::string_view rows;  // each ends with a line break
};

inline constexpr TownPlan kInesTown{-9, 4, 1, 5, R"(
   oo#o
   oP#Qo
 oooo#ooPo
#############
 oPooooooo#o
  o      o#P
         o#o
)"};

inline constexpr TownPlan kTheosTown{-9, 4, 1, 8, R"(
 P#oo oo#o
oo#oo oo#oo
oo#oPQPo#ooP
#############
ooooPoo#ooooo
  o  oo#oM o
     Po#o P
)"};

inline constexpr TownPlan kJonasTown{-9, 7, 2, 5, R"(
  P  P   P
ooooooooooooo
#############
oooo#oPPo#ooo
oPPo#oQLo#oPP
oooo#oooo#ooo
#############
o#oooTToo#ooW
o#oPPTToo#oPP
o#oooooo #o
)"};

inline constexpr TownPlan kSelmasTown{-9, 7, 3, 5, R"(
 PP  PP  PP
oooooooooooo
#############
oooo#oPPo#ooo
oPPo#oPQo#oPP
oooo#oooo#ooo
#############
oooo#TToo#ooo
oPPo#TTLo#oPC
oooo#oooo#ooo
#############
FooFWooooIooo
 PP  PP  PP
)"};

inline constexpr TownPlan kNoorsTown{-9, 7, 4, 4.5, R"(
 PPP PPPP  PPP
oooooooooooooooo
#################
oooo#oPPo#oooo#oo
oPPo#PPPP#oPPo#PP
oooo#oPQo#oPLo#oo
oooo#oooo#oooo#oo
#################
oooo#ooooooo#oooo
oPPo#oPPPPPo#oPCo
oooo#ooooooo#oooo
#################
oFFo#oPPo#oVoo
 PWo#oPPo#oPP
  Po#oooo#oP
)"};

inline constexpr TownPlan kTariqsTown{-9, 11, 5, 4.5, R"(
   PPP  PPPP  PPP
 ooooooooooooooooooo
P###################P
oooo#oooooo#oooo#oooo
oPPo#oPPPPo#oPPo#oPPo
oooo#oPPPPo#oPPo#oPPo
oooo#oooooo#oooo#oooo
####################P
oooo#RoooooR#ooo#oooN
oPPo#oPPPPPo#oPo#oPPP
oPPo#oPPQPPo#oLo#oPPP
oooo#RoooooR#ooo#oooN
####################P
oooo#oooooo#oooo#oooo
FPPo#oPPPPo#XPPo#oPPo
oFFo#ooooCo#oooo#oooo
####################P
 ooooooVoooooooooIoo
   PP   PPP   PPP
)"};

inline constexpr TownPlan kVerasTown{-12, 11, 5, 9, R"(
  PP  PPP  PPPP  PPP
  ooooooooooooooooooo
 P####################P
oo#oooo#ooooooo#oooo#oo
oP#oPPo#oPPPPPo#oPPo#Po
oP#oPPo#oPPPPPo#oPPo#Po
oo#oooo#ooooooo#oooo#oo
P######################P
oo#oooo#RoooooR#oooo#ooo
Po#oPPo#oPPPPPo#oPPo#oPP
Po#oooo#oPPPPPo#oooo#oPP
oo######oPPQPPo######ooo
oo#oooo#oPPPPPo#oooo#oo
Po#oPLo#oPPPPPo#oPXo#oPP
oo#oooo#RoooooR#oooo#ooo
P######################P
oo#oooo#TTooooo#oooo#ooo
Po#oPPo#TTPPPPo#oPPo#oPP
oo#oooo#oooCooo#oooo#oo
 P####################P
Fo#oooo#oooVooo#oooo#oM
FP#oPPo#oPPPPPo#oPPo#PN
FW#oooo#ooooooo#oIoo#N
  ######       ######
)"};

}  // namespace backend
