// The HP-33E, HP-34C, HP-38E and their siblings, and the HP-95C.
#include "listing/instructions/tables.h"

namespace {
// clang-format off
const instruction_table rows[] = {
    {"33e 33c",
     "0..9=0..9; 12 01..49=GSB 01..49; 13 00..49=GTO 00..49; 14 0=f √x; 14 1=f LN; 14 2=f LOG; "
     "14 3=f yˣ; 14 4=f →R; 14 5=f →RAD; 14 6=f →H.MS; 14 7=f SIN; 14 8=f COS; 14 9=f TAN; "
     "14 11 0..9=f FIX 0..9; 14 12 0..9=f SCI 0..9; 14 13 0..9=f ENG 0..9; 14 21=f x̂; 14 22=f ŷ; "
     "14 23=f r; 14 24=f L.R.; 14 25=f Σ−; 14 33=f CL REG; 14 34=f CL SIGMA; 14 41=f x≤y?; "
     "14 51=f x>y?; 14 61=f x≠y?; 14 71=f x=y?; 14 73=f LST x; 14 74=f PAUSE; 15 0=g x²; "
     "15 1=g eˣ; 15 2=g 10ˣ; 15 3=g 1/x; 15 4=g →P; 15 5=g →DEG; 15 6=g →H; 15 7=g SIN⁻¹; "
     "15 8=g COS⁻¹; 15 9=g TAN⁻¹; 15 12=g RTN; 15 13=g NOP; 15 21=g DEG; 15 22=g RAD; 15 23=g GRD; "
     "15 24=g x̄; 15 25=g s; 15 32=g INT; 15 33=g FRAC; 15 34=g ABS; 15 41=g x<0?; 15 51=g x>0?; "
     "15 61=g x≠0?; 15 71=g x=0?; 15 73=g π; 15 74=g %; 21=X⇄Y; 22=R↓; 23 0..7=STO 0..7; "
     "23 41 0..7=STO − 0..7; 23 51 0..7=STO + 0..7; 23 61 0..7=STO × 0..7; 23 71 0..7=STO ÷ 0..7; "
     "24 0..7=RCL 0..7; 24 25=RCL Σ+; 25=Σ+; 31=ENTER ↑; 32=CHS; 33=EEX; 34=CLx; 41=−; 51=+; 61=×; "
     "71=÷; 73=.; 74=R/S"},
    {"34c",
     "0..9=0..9; 13 0..9=GSB 0..9; 13 11=GSB A; 13 12=GSB B; 13 14 23=GSB I; 14 1=f LN; "
     "14 2=f LOG; 14 3=f √x; 14 4=f →R; 14 5=f →DEG; 14 6=f →H.MS; 14 7=f SIN; 14 8=f COS; "
     "14 9=f TAN; 14 11 0..9=f FIX 0..9; 14 12 0..7=f SCI 0..7; 14 13 0..7=f ENG 0..7; "
     "14 21=f x⇄I; 14 22=f R↑; 14 33=f CL REG; 14 34=f CL SIGMA; 14 41=f x≤y?; 14 51=f x>y?; "
     "14 61=f x≠y?; 14 71=f x=y?; 14 72 0..3=f INTEGRATE 0..3; 14 72 11=f INTEGRATE A; "
     "14 72 12=f INTEGRATE B; 14 73 0..3=f SOLVE 0..3; 14 73 11=f SOLVE A; 14 73 12=f SOLVE B; "
     "14 74=f Σ+; 15 1=g eˣ; 15 2=g 10ˣ; 15 3=g x²; 15 4=g →P; 15 5=g →RAD; 15 6=g →H; "
     "15 7=g SIN⁻¹; 15 8=g COS⁻¹; 15 9=g TAN⁻¹; 15 11=g DEG; 15 12=g RAD; 15 13=g GRD; 15 22=g R↓; "
     "15 23=g DSE; 15 24=g ISG; 15 41=g x<0?; 15 51=g x>0?; 15 61=g x≠0?; 15 71=g x=0?; "
     "15 74=g Σ−; 21=X⇄Y; 22 0..9=GTO 0..9; 22 11=GTO A; 22 12=GTO B; 22 14 23=GTO I; "
     "23 .0..9=STO .0..9; 23 0..9=STO 0..9; 23 14 23=STO I; 23 14 24=STO (i); "
     "23 41 0..9=STO − 0..9; 23 41 24=STO − (i); 23 51 0..9=STO + 0..9; 23 51 24=STO + (i); "
     "23 61 0..9=STO × 0..9; 23 61 24=STO × (i); 23 71 0..9=STO ÷ 0..9; 23 71 24=STO ÷ (i); "
     "24 .0..9=RCL .0..9; 24 0..9=RCL 0..9; 24 14 23=RCL I; 24 14 24=RCL (i); 24 14 74=RCL Σ+; "
     "25 0=h LST x; 25 1=h x!; 25 2=h 1/x; 25 3=h yˣ; 25 4=h ŷ; 25 5=h r; 25 6=h L.R.; 25 7=h ∆%; "
     "25 8=h x̄; 25 9=h s; 25 11=h DSP I; 25 12=h RTN; 25 13 0..9=h LBL 0..9; 25 13 11=h LBL A; "
     "25 13 12=h LBL B; 25 21=h x⇄(i); 25 32=h INT; 25 33=h FRAC; 25 34=h ABS; 25 41=h %; "
     "25 51 0..3=h SF 0..3; 25 61 0..3=h CF 0..3; 25 71 0..3=h F? 0..3; 25 73=h π; 25 74=h PSE; "
     "31=ENTER ↑; 32=CHS; 33=EEX; 34=CLx; 41=−; 51=+; 61=×; 71=÷; 73=.; 74=R/S"},
    {"38e 38c",
     "0..9=0..9; 11=n; 12=i; 13=PV; 14=PMT; 15=FV; 21 0..9=STO 0..9; 21 11=STO n; 21 12=STO i; "
     "21 13=STO PV; 21 14=STO PMT; 21 15=STO FV; 21 41 0..6=STO − 0..6; 21 51 0..6=STO + 0..6; "
     "21 61 0..6=STO × 0..6; 21 71 0..6=STO ÷ 0..6; 21 73 0..9=STO .0..9; 22 0..9=RCL 0..9; "
     "22 11=RCL n; 22 12=RCL i; 22 13=RCL PV; 22 14=RCL PMT; 22 15=RCL FV; 22 25 11=RCL 12×; "
     "22 25 12=RCL 12÷; 22 25 14=RCL CFj; 22 25 15=RCL Nj; 22 73 0..9=RCL .0..9; 23=%; "
     "24 0..9=f FIX 0..9; 24 11=f AMORT; 24 12=f INT; 24 13=f NPV; 24 14=f RND; 24 15=f IRR; "
     "24 21=f √x; 24 22=f %T; 24 23=f ∆%; 24 32=f CL FIN; 24 33=f CL SIGMA; 24 41=f ∆DAYS; "
     "24 51=f DATE; 24 61=f INTGR; 24 71=f 1/x; 24 73=f SCI; 24 74=f Σ+; 25 0=g x̄; 25 1=g x̂,r; "
     "25 2=g ŷ,r; 25 3=g n!; 25 4=g PSE; 25 5=g x≤y?; 25 6=g x=0?; 25 7 00..99=g GTO 00..99; "
     "25 11=g 12×; 25 12=g 12÷; 25 13=g CF₀; 25 14=g CFⱼ; 25 15=g Nⱼ; 25 21=g yˣ; 25 22=g eˣ; "
     "25 23=g LN; 25 31=g LAST X; 25 32=g EEX; 25 33=g R↓; 25 61=g FRAC; 25 71=g x̄w; 25 73=g s; "
     "25 74=g Σ−; 31=ENTER ↑; 32=CHS; 33=X⇄Y; 34=CLx; 41=−; 51=+; 61=×; 71=÷; 73=.; 74=R/S"},
    {"95c",
     "64=R/S; 44=1/x; 42=x²; 41=√x; 51=%; 67=Σ+; 43=yˣ; 61 4=f LN; 62 4=g eˣ; 62 6=g →P; "
     "61 7=f SIN; 61 8=f COS; 61 9=f TAN; 61 6=f →R; 61 53=f RTN; 45 67=RCL Σ+; 0..9=0..9; 66=.; "
     "21=ENTER↑; 22=CHS; 23=EEX; 24=÷; 63 A=GTO A; 61 64=f PAUSE; 62 2=g N!; 61 3=f x̄; 62 3=g s; "
     "62 51=g Δ%; 61 67=f Σ−; 61 2=f ABS; 61 5=f LOG; 62 5=g 10ˣ; 61 1=f INT; 62 7=g SIN⁻¹; "
     "62 8=g COS⁻¹; 62 9=g TAN⁻¹; 62 1=g FRAC; 63 b=GTO b; 63 C=GTO C; 11=x⇄y; 12=R↓; 55=CLx; "
     "63 d=GTO d; A=GSB A; 14=PRINT x; b=GSB b; 59=+; 49=−; 39=×; C=GSB C; d=GSB d; "
     "61 24=f H→H.MS; 61 39=f H.MS→H; 61 35=f STO i; 61 45=f RCL i; 61 59=f H.MS+; 61 14=f SPACE; "
     "61 11=f PRINT STACK; 61 0=f LAST X; 61 13=f PRINT Σ; 61 51=f %Σ; 61 66=f L.R.; 13=R↑; "
     "62 0=g π; 62 21=g DEG; 62 22=g RAD; 62 23=g GRD; 62 66=g ŷ; 62 12=g CLEAR REG; "
     "61 12=f PRINT REG; 61 49=f H.MS−; 61 42=f x≠y; 61 41=f x=y; 61 44=f x>y; 62 42=g x≠0; "
     "62 41=g x=0; 62 44=g x>0; 62 43=g x<0; 61 43=f x≤y; 61 22 6..9=f SCI 6..9; 61 52=f ISZ; "
     "62 11=g CLEAR STACK; 62 52=g DSZ; 62 13=g CLEAR Σ; 61 21 0..9=f FIX 0..9; "
     "61 22 0..5=f SCI 0..5; 45 0..9=RCL 0..9; 45 66 0..4=RCL . 0..4; 52=RCL I; "
     "35 24 0..9=STO ÷ 0..9; 61 23 0..5=f ENG 0..5; 35 0..9=STO 0..9; 35 66 0..4=STO . 0..4; "
     "35 52=STO I; 35 49 0..9=STO − 0..9; 53 0..9=GSB 0..9; 35 59 0..9=STO + 0..9; "
     "63 0..9=GTO 0..9; 35 39 0..9=STO × 0..9; 61 63 0..9=f LBL 0..9; 61 23 6..9=f ENG 6..9; "
     "35 66 5=STO . 5; 45 66 5=RCL . 5; 62 63 A0..9=JUMP A 0..9; 62 63 b0..9=JUMP B 0..9; "
     "62 63 C0..9=JUMP C 0..9; 62 63 d0..9=JUMP D 0..9"},
};
// clang-format on
}  // namespace

// Lets other files see the four rows above without copying them; rows has static storage, so the
// view stays valid for the whole run. The extern declaration in tables.h gives this const object
// its external linkage, so the include must stay. What stands before the counting characters is
// fixed and may differ between the two sides: "21 73 0..9=STO .0..9" makes "21 73 4" the step "STO
// .4". Both sides must count equally far: "25 7 00..99=g GTO 00..99" is a hundred steps. One
// model's run may also be split, as the 95c has "61 22 0..5" and "61 22 6..9" for SCI.
const std::span<const instruction_table> spice_instructions = rows;
