; An RPN calculator for the Nut processor and the display of the Voyager series.
;
; A number is a sign (digit 13: 0 or 9), ten digits d.ddddddddd (12 to 3) and an exponent (2 to 0,
; negative ones as their complement to 1000). Zero is all zeros. Results are rounded to ten digits,
; a half away from zero.
;
; The processor sleeps between keys and wakes at address 0. All that outlasts a key lies in RAM,
; where zeros everywhere are a valid state: FIX 9, an empty stack, nothing being typed.

; RAM, from `system` on
system = $10
x      = 1
y      = 2
z      = 3
t      = 4
last   = 5
state  = 6              ; digits 1, 0: the flags below. 3: decimals typed. 13: 9 less the FIX setting
entry  = 7              ; the number being typed: a 1 and then its digits, the last one in digit 3;
                        ; digit 2: digits before the point less one. 1, 0: the exponent typed
memories = 2            ; STO and RCL: $20 to $29

; the display's RAM
left   = 9
right  = 10

; Flags that are kept. 1 to 3 mean one thing while a number is typed and another while a key waits
; for its digit.
typing   = 0
point    = 1
sto      = 1
eex      = 2
rcl      = 2
minus    = 3
fix      = 3
exponent_minus = 4
no_lift  = 5            ; the next number takes the place of x
waiting  = 6
error    = 7

; Flags for the length of a key
negative = 8
with_point = 9          ; while showing
differ   = 9            ; while calculating
odd      = 9
negative_exponent = 10  ; while showing
lost     = 10           ; while calculating
taken_back = 11         ; the key before waited for a digit, and this one is none

; Characters. A digit is 15 less its value, so that complementing a number makes it text, and the
; empty places of a register are blanks.
blank  = 0
dash   = 1
char_e = 2
char_r = 3
char_o = 4
char_0 = 15

; ---------------------------------------------------------------------------------------------
; Waking up

        org     0
        ?c goto switch_on       ; it slept with the display off, or was reset
        set hex
        ldi     system
        sel ram
        c=reg   state
        st=c
        s=0     taken_back
        ? s=1   error
        ?c goto forget_error
        c=keys
        pt=     4
        c=c+c   p               ; keys that write a number have codes from $80,
        ?nc goto command
        ? s=1   waiting
        ?nc goto press
        ? c#0   p               ; the digits those below $90
        ?c goto cancel
        golong  prefixed

command:
        ? s=1   typing
        ?nc goto cancel
        gosub   take_number
cancel: ? s=1   waiting
        ?nc goto cancel1
        s=1     taken_back
cancel1:
        s=0     typing
        s=0     point
        s=0     eex
        s=0     minus
        s=0     exponent_minus
        s=0     waiting
press:  golong  dispatch

forget_error:
        s=0     error
        golong  show

switch_on:
        disp off
        disp toggle
        set hex
        ldi     system
        sel ram
        c=reg   state
        st=c
        golong  show

switch_off:
        c=reg   state
        c=st
        reg=c   state
        disp off
        ; fall into sleep

; Waits for the key to be released, then sleeps until the next one.
sleep:  clr kb
        ? kb
        ?c goto sleep
        powoff
        nop

; ---------------------------------------------------------------------------------------------
; The keys, by the codes of the definition

        org     $100
dispatch:
        goto keys
        org     $118
        golong  switch_off
        org     $120
        golong  key_plus
        golong  key_minus
        golong  key_times
        golong  key_divide
        golong  key_root
        golong  key_swap
        golong  key_roll
        golong  key_last
        golong  key_clear
        golong  key_enter
        golong  key_sto
        golong  key_rcl
        golong  key_fix
        org     $180
        goto    to_digit
        goto    to_digit
        goto    to_digit
        goto    to_digit
        goto    to_digit
        goto    to_digit
        goto    to_digit
        goto    to_digit
        goto    to_digit
        goto    to_digit
to_digit:
        golong  key_digit
        org     $190
        golong  key_point
        golong  key_chs
        golong  key_eex
        golong  key_back

; ---------------------------------------------------------------------------------------------
; Typing a number

        org     $1A0
; Starts with a 0, which gives way to the first digit.
begin:  gosub   lift
        s=1     typing
        c=0     w
        pt=     4
        lc      1
        reg=c   entry
        rtn

; Makes room for a new x, unless the last key but for FIX was ENTER or CLx.
lift:   ? s=1   no_lift
        ?c goto lift1
        c=reg   z
        reg=c   t
        c=reg   y
        reg=c   z
        c=reg   x
        reg=c   y
lift1:  s=0     no_lift
        rtn

key_digit:
        ? s=1   typing
        ?c goto digit1
        gosub   begin
digit1: c=reg   entry
        a=c     w
        ? s=1   eex
        ?c goto digit5
        sel q                   ; "pq" is digits 3 to 13
        pt=     13
        sel p
        pt=     3
        ? s=1   point
        ?c goto digit3
        ? a#0   xs
        ?c goto digit2
        ? a#0   p
        ?nc goto digit4         ; a lone 0 gives way
digit2: ? a#0   s
        ?c goto digit6          ; ten digits are there
        a=a+1   xs
        ?nc goto shift
digit3: ? a#0   s
        ?c goto digit6
        c=reg   state           ; one more decimal
        c=c+1   p
        reg=c   state
shift:  a sl    pq
digit4: c=keys                  ; its digit 3 is the key's digit
        a=c     p
        ac ex   w
        reg=c   entry
        golong  show

digit5: pt=     1               ; the exponent keeps its last two digits
        a sl    wp
        c=keys
        rcr     3
        pt=     0
        a=c     p
        ac ex   w
        reg=c   entry
digit6: golong  show

key_point:
        ? s=1   typing
        ?c goto point1
        gosub   begin
point1: ? s=1   eex
        ?c goto digit6
        ? s=1   point
        ?c goto digit6
        s=1     point
        c=reg   state
        pt=     3
        lc      0
        reg=c   state
        goto    digit6

key_eex:
        ? s=1   typing
        ?c goto eex1
        gosub   begin
        c=reg   entry           ; 1 and a power of ten
        pt=     3
        lc      1
        reg=c   entry
eex1:   c=reg   entry           ; at most seven digits before the point leave it a place
        a=c     x
        pt=     2
        lc      7
        ? a<c   xs
        ?nc goto typed
        s=1     eex
        goto    typed

key_chs:
        ? s=1   typing
        ?nc goto chs3
        ? s=1   eex
        ?c goto chs1
        ? s=1   minus
        ?c goto chs2
        s=1     minus
        goto    typed
chs2:   s=0     minus
        goto    typed
chs1:   ? s=1   exponent_minus
        ?c goto chs4
        s=1     exponent_minus
        goto    typed
chs4:   s=0     exponent_minus
        goto    typed
chs3:   s=0     no_lift
        c=reg   x
        ? c#0   m
        ?nc goto typed
        set dec
        c=-c-1  s
        reg=c   x
typed:  golong  show

key_back:
        ? s=1   typing
        ?nc goto clear_x
        c=reg   entry
        ? s=1   eex
        ?nc goto back2
        pt=     1
        ? c#0   wp
        ?c goto back1
        s=0     eex
        s=0     exponent_minus
        goto    typed
back1:  c sr    wp
        reg=c   entry
        goto    typed
back2:  ? s=1   point
        ?nc goto back3
        a=c     w
        c=reg   state
        pt=     3
        c=c-1   p               ; one decimal less
        ?c goto back4
        reg=c   state
        ac ex   w
        goto    back5
back4:  s=0     point           ; there was none: the point goes
        goto    typed
back3:  c=c-1   xs
        ?c goto clear_x         ; it was the last digit
back5:  sel q
        pt=     13
        sel p
        pt=     3
        c sr    pq
        reg=c   entry
        goto    typed

key_clear:
clear_x:
        ? s=1   taken_back      ; enough is cleared
        ?c goto typed
        s=0     typing
        s=0     minus
        c=0     w
        reg=c   x
        s=1     no_lift
        goto    typed

; x = the number typed.
take_number:
        set dec
        c=reg   entry
        a=c     w
        c sr    x
        c sr    x
        ac ex   x               ; the exponent of its first digit
        c=0     xs              ; and the one typed
        ? s=1   exponent_minus
        ?nc goto take1
        c=-c    x
take1:  c=a+c   x
        a=0     x
take2:  ? a#0   s               ; bring its first digit to digit 12
        ?c goto take3
        a sl    w
        goto    take2
take3:  a=0     s
        s=0     negative
        ? s=1   minus
        ?nc goto take4
        s=1     negative
take4:  gosub   pack
        reg=c   x
        set hex
        rtn

; ---------------------------------------------------------------------------------------------
; The stack and the memories

key_enter:
        s=0     no_lift
        gosub   lift
        s=1     no_lift
        golong  show

key_swap:
        c=reg   y
        a=c     w
        c=reg   x
        reg=c   y
        ac ex   w
        goto    new_x

key_roll:
        c=reg   x
        a=c     w
        c=reg   y
        reg=c   x
        c=reg   z
        reg=c   y
        c=reg   t
        reg=c   z
        ac ex   w
        reg=c   t
        goto    enable

key_last:
        gosub   lift
        c=reg   last
new_x:  reg=c   x
enable: s=0     no_lift
        golong  show

key_sto:
        s=1     sto
        goto    wait
key_rcl:
        s=1     rcl
        goto    wait
key_fix:
        s=1     fix
wait:   s=1     waiting
        golong  show

; A digit after STO, RCL or FIX.
prefixed:
        s=0     waiting
        c=keys
        ? s=1   fix
        ?c goto set_fix
        rcr     3               ; the digit, and the address of its memory
        pt=     2
        lc      0
        lc      memories
        ? s=1   rcl
        ?c goto recall
        s=0     sto
        a=c     x
        c=reg   x
        ac ex   x
        sel ram
        ac ex   x
        data=c
        ldi     system
        sel ram
        goto    enable

recall: s=0     rcl
        n=c
        gosub   lift
        c=n
        sel ram
        c=data
        n=c
        ldi     system
        sel ram
        c=n
        goto    new_x

set_fix:
        s=0     fix
        set dec
        pt=     3
        c=-c-1  p               ; 9 less the digit
        rcr     4
        a=c     s
        c=reg   state
        ac ex   s
        reg=c   state
        golong  show

; ---------------------------------------------------------------------------------------------
; Calculating

key_plus:
        gosub   operands
        gosub   add
        goto    result
key_minus:
        gosub   operands
        gosub   subtract
        goto    result
key_times:
        gosub   operands
        gosub   multiply
        goto    result
key_divide:
        gosub   operands
        ? c#0   m
        ?nc goto fail
        gosub   divide
result: n=c                     ; the stack moves down
        c=reg   z
        reg=c   y
        c=reg   t
        reg=c   z
        goto    result1
key_root:
        gosub   operands
        ? c#0   s
        ?c goto fail
        gosub   root
        n=c
result1:
        c=reg   x
        reg=c   last
        c=n
        reg=c   x
        s=0     no_lift
        golong  show

fail:   s=1     error
        golong  show

operands:
        set dec
        c=reg   y
        a=c     w
        c=reg   x
        rtn

; C = A - C
subtract:
        c=-c-1  s
; C = A + C
add:    ? c#0   m
        ?c goto add1
        ac ex   w
        rtn
add1:   ? a#0   m
        ?nc rtn
add2:   n=c
        c=a-c   x               ; how many places C lies below A
        m=c
        c=c+c   xs
        ?nc goto add3
        c=n                     ; above: change them
        ac ex   w
        goto    add2
add3:   c=m
        s=0     differ
        ? a#c   s
        ?nc goto add4
        s=1     differ
add4:   s=0     negative
        ? a#0   s
        ?nc goto add5
        s=1     negative
add5:   b=0     w
        bc ex   m
        ac ex   x
        m=c                     ; the exponent of the larger number
        ac ex   x
        a=0     x
        a=0     s
        s=0     lost
        pt=     0
add6:   c=c-1   x               ; bring the smaller one to its place
        ?c goto add8
        ? b<>0  p
        ?nc goto add7
        s=1     lost
add7:   b sr    w
        ? b<>0  w
        ?c goto add6
add8:   ? s=1   lost
        ?nc goto add9
        c=0     x               ; what was lost still decides whether a half is a whole half
        c=c+1   x
        bc ex   p
add9:   ? s=1   differ
        ?c goto add10
        a=a+b   w
        ?nc goto add12
add10:  a=a-b   w
        ?nc goto add12
        ac ex   w               ; the smaller one was larger after all
        c=-c    w
        ac ex   w
        ? s=1   negative
        ?c goto add11
        s=1     negative
        goto    add12
add11:  s=0     negative
add12:  c=m
        golong  pack

; The sign of a product or quotient.
sign:   s=0     negative
        ? a#c   s
        ?nc rtn
        s=1     negative
        rtn

; C = A x C
multiply:
        gosub   sign
        a=a+c   x
        c=0     x
        c=0     s
        bc ex   w
        ac ex   w               ; the digits of one count down while the other is added
        c=c+1   x
        m=c
        a=0     w
        pt=     3
times1: c=c-1   p
        ?c goto times2
        a=a+b   w
        ?nc goto times1
times2: a sr    w
        inc pt
        ? pt=   13
        ?nc goto times1
        c=m
        golong  pack

; C = A / C
divide: gosub   sign
        a=a-c   x
        c=0     x
        c=0     s
        bc ex   w
        ac ex   x
        m=c
        a=0     x
        a=0     s
        c=0     w
        pt=     12
over1:  a=a-b   w
        ?c goto over2
        c=c+1   p
        ?nc goto over1
over2:  a=a+b   w
        a sl    w
        dec pt
        ? pt=   0
        ?nc goto over1
        ac ex   w
        c=m
        golong  pack

; C = the square root of C, digit by digit: the sum of the first n odd numbers is n squared. With
; all of it times five, the next odd number is the digits found so far and a 5.
root:   ? c#0   m
        ?nc rtn
        s=0     negative
        a=c     w
        c=c+c   x               ; half the exponent is five times it, one digit down
        c=c+c   x
        c=a+c   x
        s=0     odd
        pt=     0
        ? c#0   p
        ?nc goto root1
        s=1     odd
root1:  c sr    x
        ? a#0   xs
        ?nc goto root2
        c=c-1   xs
root2:  m=c
        a=0     x
        ? s=1   odd
        ?c goto root3
        a sr    w
root3:  ac ex   w
        a=c     w
        c=c+c   w
        c=c+c   w
        c=a+c   w
        ac ex   w
        c=0     w
        pt=     11
        lc      5
        pt=     12
root4:  a=a-c   w
        ?c goto root5
        c=c+1   p
        ?nc goto root4
root5:  a=a+c   w
        a sl    w
        dec pt
        ? pt=   1
        ?c goto root6
        lc      0
        lc      5
        inc pt
        inc pt
        goto    root4
root6:  c=0     wp
        ac ex   w
        c=m
        ; fall into pack

; C = the number whose digits lie in A (the one before the point in digit 12), with its exponent in
; C and its sign in `negative`.
pack:   ? a#0   w
        ?nc goto zero
        ? a#0   s
        ?nc goto pack1
        a sr    w
        c=c+1   x
pack1:  pt=     12
pack2:  ? a#0   p
        ?c goto pack3
        c=c-1   x
        a sl    w
        goto    pack2
pack3:  bc ex   x
        c=0     w
        pt=     2
        lc      5
        a=a+c   w
        c=b     x
        ? a#0   s
        ?nc goto pack4
        a sr    w
        c=c+1   x
pack4:  ac ex   m
        c=0     s
        ? c#0   xs
        ?nc goto pack6
        a=c     x               ; below 1, or out of range
        c=-c    x
        ? c#0   xs
        ?c goto pack5
        ac ex   x
        goto    pack6
pack5:  ac ex   x
        c=c+c   xs
        ?c goto zero
        c=0     w               ; the largest number
        c=c-1   m
        c=c-1   x
        c=0     xs
pack6:  ? s=1   negative
        ?nc rtn
        c=c-1   s
        rtn
zero:   c=0     w
        rtn

; ---------------------------------------------------------------------------------------------
; Showing

show:   c=reg   state
        c=st
        reg=c   state
        s=0     negative
        s=0     with_point
        s=0     negative_exponent
        ? s=1   error
        ?c goto show_error
        ? s=1   typing
        ?c goto show_typed
        golong  show_x

show_error:
        set hex
        c=0     w
        pt=     10
        lc      char_e
        lc      char_r
        lc      char_r
        lc      char_o
        lc      char_r
        lc      blank
        lc      char_0
        a=c     w
        c=0     w
        golong  render

show_typed:
        c=reg   entry
        a=c     w
        a=0     x
        pt=     2
typed1: ? a#0   s               ; bring its first digit to digit 12
        ?c goto typed2
        a sl    w
        inc pt
        goto    typed1
typed2: a=0     s
        ac ex   w
        c=-c-1  m
        c=0     wp
        ac ex   w
        ? s=1   minus
        ?nc goto typed3
        s=1     negative
typed3: ? s=1   point
        ?nc goto typed4
        s=1     with_point
typed4: ? s=1   eex
        ?nc goto typed6
        ? s=1   exponent_minus
        ?nc goto typed5
        s=1     negative_exponent
typed5: c=reg   entry
        gosub   put_exponent
typed6: c=reg   entry
        rcr     13
        golong  render

; Puts the exponent in digits 1 and 0 of C behind the characters in A.
put_exponent:
        c=-c-1  x
        rcr     11
        pt=     5
        ? s=1   negative_exponent
        ?c goto put1
        lc      blank
        goto    put2
put1:   lc      dash
put2:   sel q
        pt=     5
        sel p
        pt=     3
        a=c     pq
        rtn

; x with the decimals that FIX asks for, as far as they fit.
show_x: set dec
        s=1     with_point
        c=reg   x
        ? c#0   s
        ?nc goto fix1
        s=1     negative
fix1:   a=c     w
        a=0     x
        a=0     s
        ? c#0   xs
        ?nc goto fix3
fix2:   a sr    w               ; below 1: with zeros in front
        c=c+1   x
        ?c goto fix4
        ? a#0   w
        ?c goto fix2
        goto    scientific
fix3:   pt=     1
        ? c#0   p
        ?c goto scientific
fix4:   bc ex   x               ; B = the digits before the point less one
        c=reg   state
        rcr     13
        pt=     0
        a=c     p
        a=a-b   p               ; places that stay empty on the right
        ?nc goto fix5
        a=0     p
fix5:   c=0     x
        ac ex   p
        pt=     2
fix6:   c=c-1   x
        ?c goto fix7
        inc pt
        goto    fix6
fix7:   c=0     w
        lc      5
        inc pt
        a=a+c   w
        ? a#0   s
        ?nc goto fix8
        a sr    w               ; 9.99 has become 10.0
        dec pt
        bc ex   x
        c=c+1   x
        bc ex   x
fix8:   a=0     wp
        ? a#0   w
        ?c goto fix9
        c=reg   x
        ? c#0   m
        ?c goto scientific      ; nothing would be left of it
fix9:   set hex
        ac ex   w
        c=-c-1  m
        c=0     wp
        a=c     w
        c=b     x
        rcr     11
        golong  render

; Seven digits and an exponent.
scientific:
        c=reg   x
        a=c     w
        a=0     x
        a=0     s
        bc ex   x
        c=0     w
        pt=     5
        lc      5
        a=a+c   w
        c=b     x
        ? a#0   s
        ?nc goto sci1
        a sr    w
        c=c+1   x
        pt=     1
        ? c#0   wp
        ?c goto sci1
        ? c#0   xs
        ?nc goto sci1
        c=c-1   x               ; the exponent would be 100: leave it at 9.999999 99
        a=0     w
        a=a-1   m
sci1:   ? c#0   xs
        ?nc goto sci2
        c=-c    x
        s=1     negative_exponent
sci2:   set hex
        ac ex   m
        c=-c-1  m
        ac ex   m
        gosub   put_exponent
        c=0     w
        ; fall into render

; Shows the ten characters in digits 12 to 3 of A, with a point, if wanted, and commas for the digits
; before it, of which C tells the number less one in digit 3.
render: pt=     6
        lc      0
        lc      characters/256
        ? s=1   with_point
        ?c goto render1
        lc      1
        goto    render2
render1:
        lc      3
render2:
        m=c                     ; M = where the points and commas stand
        pt=     4
        lc      0
        bc ex   w               ; B = where the characters stand
        ac ex   w
        rcr     10
        n=c                     ; N = the characters, the next one in digit 2
        c=0     x
        sel ram
        sel q
        pt=     6
        sel p
        gosub   half
        a=c     w
        c=0     w
        ? s=1   negative
        ?nc goto render3
        pt=     13
        lc      8
render3:
        ? s=1   waiting
        ?nc goto render6
        ? s=1   sto
        ?nc goto render4
        pt=     11
        lc      8
render4:
        ? s=1   rcl
        ?nc goto render5
        pt=     9
        lc      8
render5:
        ? s=1   fix
        ?nc goto render6
        pt=     7
        lc      8
render6:
        c=c|a
        reg=c   left
        gosub   half
        reg=c   right
        golong  sleep

; C = the segments of the next five characters, two digits each from digit 13 on, and below them
; the points and commas.
half:   pt=     4
        a=0     w
        a=a+1   m               ; arrives in digit 13 with the fifth character
half1:  c=n
        rcr     13
        n=c
        c=b     pq
        cxisa
        a sl    w
        a sl    w
        a=a+c   x
        ? a#0   s
        ?nc goto half1
        a sl    w
        a sl    w
        a sl    w
        c=m
        cxisa
        c=c+1   p
        m=c
        c=c+c   x
        c=c+c   x
        a=c     x
        ac ex   w
        rcr     13
        rtn

; The segments of the characters: a is 1, g is 64.
        org     $700
characters:
        con     0               ; blank
        con     $40             ; dash
        con     $79             ; E
        con     $50             ; r
        con     $5C             ; o
        con     0
        con     $6F             ; 9
        con     $7F
        con     $07
        con     $7D
        con     $6D
        con     $66
        con     $4F
        con     $5B
        con     $06
        con     $3F             ; 0

; Points and commas of the left and the right five cells, by the digits before the point less one.
p1 = 1
p2 = 2
p3 = 4
p4 = 8
p5 = 16
c1 = 32+p1                      ; a comma is a point with a tail
c2 = 64+p2
c3 = 128+p3
c4 = 256+p4
c5 = 512+p5

        org     $710            ; left, without a point
        con     0
        con     0
        con     0
        con     c1
        con     c2
        con     c3
        con     c1+c4
        con     c2+c5
        con     c3
        con     c1+c4
        org     $720            ; right, without a point
        con     0
        con     0
        con     0
        con     0
        con     0
        con     0
        con     0
        con     0
        con     c1
        con     c2
        org     $730            ; left, with a point
        con     p1
        con     p2
        con     p3
        con     c1+p4
        con     c2+p5
        con     c3
        con     c1+c4
        con     c2+c5
        con     c3
        con     c1+c4
        org     $740            ; right, with a point
        con     0
        con     0
        con     0
        con     0
        con     0
        con     p1
        con     p2
        con     p3
        con     c1+p4
        con     c2+p5
