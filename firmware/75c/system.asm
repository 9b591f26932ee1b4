; A small system for the HP-75's processor: enough of one to see every part of the machine work
; without the calculator's own ROMs, which have to come from their owners.
;
; It shows what is typed. ATTN clears the line. RETURN prints it on the loop's first printer and
; shows the name of the loop's first device. Between keys the processor sleeps.

; Variables where the calculator's own system has them, for the display and typed keys are found
; there.
has_key    = $8284              ; its lowest bit: `key` waits to be taken
inserting  = $82DB
cursor_on  = $82DC
cursor     = $82E2              ; where the next character goes
window     = $82E4              ; the first character on the LCD
line       = $82E6
line_end   = $8346
annunciate = $834B
key        = $835F
free       = $8450              ; columns that a prompt leaves of 80

; Its own.
stack      = $8600
is_started = $8500              ; 'started' once the variables are valid
is_answer  = $8501              ; not 0: the line is an answer, which the next key replaces
started    = $A5

; I/O registers
interrupts_on  = $FF00
interrupts_off = $FF01
keyboard       = $FF02
hpil           = $FF10
hpil_class     = $FF11
hpil_byte      = $FF12
comparator     = $FF80
timer          = $FF81
power          = $FF82
lcd            = $FFFC

attn   = 128
off    = 160
return = 13
back   = 8

; HP-IL: classes of frames as the interface has them, and frames
data    = $00
command = $80
ready   = $A0
listen  = $20
talk    = $40

        org     0
        DEF     start
        org     4
        DEF     pressed
        DEF     nothing
        DEF     alarm

        org     $20
start:  LDM     R6,=stack
        LDB     R40,=2
        STBD    R40,=keyboard           ; keys interrupt
        LDB     R40,=started
        LDBD    R41,=is_started
        CMB     R41,R40
        JZR     draw_line
        STBD    R40,=is_started
        CLB     R40
        STBD    R40,=has_key
        STBD    R40,=inserting
        STBD    R40,=annunciate
        LDB     R40,=80
        STBD    R40,=free
        STBD    R40,=cursor_on
        JSB     =clear
draw_line:
        JSB     =draw

; A key may come in the moment before the processor sleeps. The clock wakes it once more to look.
        LDMD    R42,=timer
        ADM     R44,=8,0,0,0
        LDB     R42,=2
        STMD    R42,=comparator
sleep:  STBD    R40,=interrupts_on
        LDBD    R40,=has_key
        JOD     take
        LDB     R40,=$60
        STBD    R40,=power
take:   STBD    R40,=interrupts_off
        LDBD    R40,=has_key
        JEV     sleep
        CLB     R40
        STBD    R40,=has_key
        LDBD    R30,=key
        CMB     R30,=off
        JZR     turn_off
        CMB     R30,=return
        JZR     answer
        JSB     =typed
        GTO     draw_line

turn_off:
        LDB     R40,=$40
        STBD    R40,=power

answer: JSB     =print
        JSB     =clear
        JSB     =identify
        LDB     R40,=1
        STBD    R40,=is_answer
        STBD    R40,=annunciate
        GTO     draw_line

; --- Interrupts: a key of the keyboard becomes its character. They come only on the way to sleep,
; which is then the wrong way to go on.

pressed:
        LDM     R6,=stack
        LDMD    R46,=keyboard
        LRB     R47
        LDB     R20,R47
        CLB     R21
        LDBD    R40,X20,characters
        STBD    R40,=key
        LDB     R40,=1
        STBD    R40,=has_key
        GTO     take

alarm:  LDM     R6,=stack
        CLB     R40
        STBD    R40,=comparator
        GTO     take

nothing:
        RTN

; --- The line

clear:  LDM     R40,=32,32,32,32,32,32,32,32
        LDM     R20,=line
        STMD    R20,=cursor
spaces: PUMD    R40,+R20
        CMM     R20,=line_end
        JNZ     spaces
        CLB     R40
        STBD    R40,=is_answer
        STBD    R40,=annunciate
        RTN

; The character in R30
typed:  LDBD    R40,=is_answer
        JZR     more
        JSB     =clear
more:   CMB     R30,=attn
        JZR     clear
        LDMD    R20,=cursor
        CMB     R30,=back
        JZR     rub_out
        CMB     R30,=32
        JNC     typed_all               ; no character
        CMB     R30,=attn
        JCY     typed_all
        CMM     R20,=line_end
        JCY     typed_all               ; no room
        PUBD    R30,+R20
        STMD    R20,=cursor
        RTN
rub_out:
        CMM     R20,=line
        JZR     typed_all
        LDB     R40,=32
        PUBD    R40,-R20
        STMD    R20,=cursor
typed_all:
        RTN

; The LCD shows the end of the line, and the cursor behind it.
draw:   LDMD    R20,=cursor
        SBM     R20,=31,0
        CMM     R20,=line
        JCY     shown
        LDM     R20,=line
shown:  STMD    R20,=window
        LDB     R24,=80                 ; the leftmost cell
cells:  POBD    R25,+R20
        STMD    R24,=lcd
        DCB     R24
        CMB     R24,=48
        JNZ     cells
        RTN

; --- The loop. R30 is a frame's class, R31 its byte

send:   STMD    R30,=hpil_class
wait:   LDBD    R32,=hpil_class
        JEV     wait
        RTN

; Gives the devices their addresses, from 1 on. R33: the first that is free.
address:
        LDB     R40,=$80                ; neither talks nor listens
        STBD    R40,=hpil
        LDM     R30,=command,$9A
        JSB     =send
        LDM     R30,=ready,$81
        JSB     =send
        LDB     R33,=$81
        LRB     R32
        JEV     nobody                  ; it came back as it was sent
        LDBD    R33,=hpil_byte
nobody: RTN

; Asks the device R34 with the ready frame R35. The first byte comes in R36; none: the answer's
; class is not that of data.
ask:    LDB     R40,=$80
        STBD    R40,=hpil
        LDB     R30,=command
        LDB     R31,=talk
        ADB     R31,R34
        JSB     =send
        LDB     R40,=$90                ; the calculator listens
        STBD    R40,=hpil
        LDB     R30,=ready
        LDB     R31,R35
        JSB     =send
received:
        LDB     R37,R32
        LDBD    R36,=hpil_byte
        RTN

; Sends the byte back, for which the device gives the next one.
next:   LDB     R30,=data
        LDB     R31,R36
        JSB     =send
        GTO     received

identify:
        LDB     R34,=1
        LDB     R35,=$62                ; its name
        JSB     =ask
name:   CMB     R37,=$40
        JCY     named
        LDB     R30,R36
        JSB     =typed
        JSB     =next
        GTO     name
named:  RTN

print:  JSB     =address
        LDB     R34,=1
look:   LDB     R40,R34
        ADB     R40,=$80
        CMB     R40,R33
        JCY     printed                 ; there is no printer
        LDB     R35,=$63                ; what it is
        JSB     =ask
        LDB     R50,R36
        JSB     =next
        CMB     R50,=$40
        JZR     found
        ICB     R34
        GTO     look
found:  LDB     R40,=$80
        STBD    R40,=hpil
        LDB     R30,=command
        LDB     R31,=listen
        ADB     R31,R34
        JSB     =send
        LDB     R40,=$A0                ; the calculator talks
        STBD    R40,=hpil
        LDM     R20,=line
bytes:  LDMD    R22,=cursor
        CMM     R20,R22
        JCY     end_line
        LDB     R30,=data
        POBD    R31,+R20
        JSB     =send
        GTO     bytes
end_line:
        LDM     R30,=data,13
        JSB     =send
        LDM     R30,=data,10
        JSB     =send
        LDM     R30,=command,$3F        ; nobody listens any more
        JSB     =send
printed:
        RTN

; What the keys write, by number
characters:
        BYT     0,0,0,47,0,0,0,32,46,0,0,141,0,0,0,0
        BYT     0,0,0,59,0,0,0,13,76,0,0,61,0,0,0,0
        BYT     0,45,0,42,0,139,0,8,80,48,0,142,0,138,0,43
        BYT     0,66,0,90,0,77,0,67,0,78,0,88,0,44,0,86
        BYT     0,71,0,65,0,74,0,68,140,72,0,83,0,75,0,70
        BYT     0,89,0,87,0,73,0,82,81,85,0,69,0,79,0,84
        BYT     0,54,0,50,0,56,0,52,49,55,0,51,0,57,0,53
        BYT     128,134,0,130,0,136,0,132,129,135,0,131,0,137,0,133
